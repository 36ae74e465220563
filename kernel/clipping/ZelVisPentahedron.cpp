/*
 * Keeps the six corners of a prism, splits it into tetrahedra and answers questions about its
 * faces. A division first asks, for each side face, which diagonal the cell behind it uses, then
 * fills in the free faces, builds three or eight cells and links those that share a triangle.
 * Corners are compared by address throughout, so neighbouring cells have to share the same vertex
 * objects. Queries about the diagonals in use read the stored cells and fail until a division has
 * been made, while the volume doesn't depend on them. Two static methods judge whether two
 * triangles can form a prism and which of their corners belong together.
 */
#include "kernel/clipping/ZelVisPentahedron.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathPlane.h"

namespace {
using Vertex = const ZelVisPolyhedronVertex;

// The lateral edges of the side faces 1 to 3.
constexpr int sides[3][2] = {{0, 1}, {1, 2}, {0, 2}};
// The bound on a sum of two distances below which a corner counts as joined without looking at the
// remaining candidates.
constexpr double joinedScore = 2e-5;

// A diagonal of a side face, by the lateral edge that each base gives an end to.
struct Diagonal {
    // The value -1 stands for a diagonal that isn't chosen yet; otherwise both are 0 to 2.
    int first = -1, second = -1;
    // Ends are compared base by base: {0, 1} and {2, 1} meet in corner 1 of the second base, but
    // {0, 1} and {1, 2} don't meet, since their 1s are in different bases.
    bool SharesEnd(const Diagonal& other) const { return first == other.first || second == other.second; }
};

ZelMathPlane planeThrough(Vertex* a, Vertex* b, Vertex* c)
{
    return {a->point, b->point - a->point, c->point - a->point};
}
}

ZelVisPentahedron* ZelVisPentahedron::Create(Vertex** base1, Vertex** base2)
{
    // The constructor uses all six corners unchecked, so a null one has to be refused here.
    for (int i = 0; i < 3; ++i)
        if (!base1[i] || !base2[i]) return nullptr;
    return new ZelVisPentahedron(base1, base2);
}

ZelVisPentahedron::ZelVisPentahedron(Vertex** base1, Vertex** base2)
{
    // One reference for each corner, given back in the destructor.
    for (int i = 0; i < 3; ++i) {
        (m_corners[0][i] = base1[i])->AddRef();
        (m_corners[1][i] = base2[i])->AddRef();
    }
}

ZelVisPentahedron::~ZelVisPentahedron()
{
    // A division may fill three places, eight or none, so empty places are skipped. Corners are
    // never null.
    for (auto* tetrahedron : m_tetrahedra)
        if (tetrahedron) tetrahedron->Release();
    for (const auto& base : m_corners)
        for (const auto* corner : base) corner->Release();
}

double ZelVisPentahedron::GetVolume() const
{
    const auto& [b1, b2] = m_corners;
    // The same split as that of a prism with three free side faces, whatever division is stored.
    Vertex* parts[3][4] = {{b1[1], b2[0], b2[1], b2[2]}, {b1[0], b1[1], b1[2], b2[0]}, {b1[1], b1[2], b2[2], b2[0]}};
    double volume = 0;
    for (auto& part : parts) {
        // Take adopts the new object's reference, so each temporary cell goes away at the end of
        // its round.
        const auto tetrahedron = ZelRef<ZelVisTetrahedron>::Take(ZelVisTetrahedron::Create(part));
        // A part that can't be made turns the whole result into 0, not into a partial sum.
        if (!tetrahedron) return 0;
        volume += tetrahedron->GetVolume();
    }
    return volume;
}

int ZelVisPentahedron::BelongToPolyhedron(Vertex* vertex) const
{
    // Corner 1 of the second base, for example, gives 3 * 1 + 1 + 1 = 5. The 0 for a stranger lets
    // callers use the result as a truth value.
    for (int base = 0; base < 2; ++base)
        for (int i = 0; i < 3; ++i)
            if (m_corners[base][i] == vertex) return 3 * base + i + 1;
    return 0;
}

HRESULT ZelVisPentahedron::GetPoint(int base, int i, Vertex*& vertex) const
{
    // On failure `vertex` keeps its old value. On success it is lent without a new reference.
    if (base < 1 || base > 2 || i < 1 || i > 3) return E_FAIL;
    vertex = m_corners[base - 1][i - 1];
    return S_OK;
}

HRESULT ZelVisPentahedron::GetPointsFromFace(int face, Vertex** corners) const
{
    const auto& [b1, b2] = m_corners;
    // In a side face the places 0 and 2, and 1 and 3, are opposite, which the search for diagonals
    // relies on. A base has null in the fourth place, so `corners` needs four places for every
    // face.
    Vertex* const faces[5][4] = {{b1[0], b1[1], b1[2], nullptr},
                                 {b1[0], b2[0], b2[1], b1[1]},
                                 {b1[1], b1[2], b2[2], b2[1]},
                                 {b1[0], b1[2], b2[2], b2[0]},
                                 {b2[0], b2[1], b2[2], nullptr}};
    if (face < 0 || face > 4) return E_FAIL;
    for (int i = 0; i < 4; ++i) corners[i] = faces[face][i];
    return S_OK;
}

HRESULT ZelVisPentahedron::GetFaceFromPoints(Vertex** corners, int& face) const
{
    // A failure also leaves 0 here, which is the number of the first base, so callers have to
    // check the result.
    face = 0;
    for (int i = 0; i < 4; ++i) {
        if (i < 3 && !corners[i]) return E_FAIL;
        // Repeated corners would let a mere edge match a face.
        for (int j = 0; j < i; ++j)
            if (corners[i] == corners[j]) return E_FAIL;
    }
    // Three different corners fit at most one face, because two faces share no more than an edge.
    // So three corners of a side face are enough to find it.
    for (int f = 0; f < 5; ++f) {
        Vertex* own[4];
        GetPointsFromFace(f, own);
        bool holdsAll = true;
        for (int i = 0; i < 4 && corners[i]; ++i)
            holdsAll &= corners[i] == own[0] || corners[i] == own[1] || corners[i] == own[2] || corners[i] == own[3];
        if (!holdsAll) continue;
        face = f;
        return S_OK;
    }
    return E_FAIL;
}

// Division

HRESULT ZelVisPentahedron::DivideInTetrahedron(const ZelVisTetrahedron* parent, char* link)
{
    Vertex* ends[3][2] = {};
    HRESULT found[3];
    // A failed query isn't an error here: its negative result marks the face as free to choose its
    // own diagonal.
    for (int k = 0; k < 3; ++k) found[k] = FaceSubdivision(k + 1, parent, link, ends[k][0], ends[k][1]);
    return DivideInTetrahedronWithNeighboursInfo(found[0], found[1], found[2], ends[0][0], ends[0][1], ends[1][0],
                                                 ends[1][1], ends[2][0], ends[2][1]);
}

HRESULT ZelVisPentahedron::DivideInTetrahedronWithNeighboursInfo(HRESULT r1, HRESULT r2, HRESULT r3, Vertex* d1a,
                                                                 Vertex* d1b, Vertex* d2a, Vertex* d2b, Vertex* d3a,
                                                                 Vertex* d3b)
{
    // The old cells go before anything is checked, so after a failure the prism has no division at
    // all.
    for (auto*& tetrahedron : m_tetrahedra) {
        if (tetrahedron) tetrahedron->Release();
        tetrahedron = nullptr;
    }
    const auto& [b1, b2] = m_corners;

    if (r1 < 0 && r2 < 0 && r3 < 0) {
        m_tetrahedra[0] = ZelVisTetrahedron::Create(b2[0], b2[1], b2[2], b1[1]);
        m_tetrahedra[1] = ZelVisTetrahedron::Create(b1[0], b1[1], b1[2], b2[0]);
        m_tetrahedra[2] = ZelVisTetrahedron::Create(b1[1], b1[2], b2[2], b2[0]);
        CreateInternalLink();
        return S_OK;
    }

    // Imposed diagonals must really be ones of their faces.
    const bool imposed[3] = {r1 >= 0, r2 >= 0, r3 >= 0};
    Vertex* const ends[3][2] = {{d1a, d1b}, {d2a, d2b}, {d3a, d3b}};
    Diagonal diagonals[3];
    for (int k = 0; k < 3; ++k) {
        if (!imposed[k]) continue;
        // Places 1 to 3 are in the first base and 4 to 6 in the second, so after the swap `a` is
        // the end in the first base. For face 1 with the ends b1[1] and b2[0], they are 2 and 4,
        // which gives the diagonal {1, 0}.
        int a = BelongToPolyhedron(ends[k][0]), b = BelongToPolyhedron(ends[k][1]);
        if (a > b) std::swap(a, b);
        diagonals[k] = {a - 1, b - 4};
        const auto& [p, q] = sides[k];
        // This also refuses a foreign corner, whose place is 0, and two ends in the same base.
        if (!(a == p + 1 && b == q + 4) && !(a == q + 1 && b == p + 4)) return E_FAIL;
    }

    // Free faces follow the others, so that a split into three exists.
    auto& [side1, side2, side3] = diagonals;
    // With two free faces, the fixed pair meets in one corner or, in the third case, has an end
    // for either diagonal of face 1. With one free face, its diagonal is made to meet a
    // neighbour's. A centre is thus needed only when all three are imposed.
    if (!imposed[0] && !imposed[1]) {
        side1 = {0, 1}, side2 = {2, 1};
    } else if (!imposed[0] && !imposed[2]) {
        side1 = {1, 0}, side3 = {2, 0};
    } else if (!imposed[1] && !imposed[2]) {
        side2 = {2, 1}, side3 = {2, 0};
    } else if (!imposed[0]) {
        side1 = side3.first == 0 ? Diagonal{0, 1} : Diagonal{1, 0};
    } else if (!imposed[1]) {
        side2 = side1.first == 1 ? Diagonal{1, 2} : Diagonal{2, 1};
    } else if (!imposed[2]) {
        side3 = side2.first == 2 ? Diagonal{2, 0} : Diagonal{0, 2};
    }

    // Testing side 1 is enough: when it meets neither of the others, they are {1, 2} and {2, 0},
    // or {2, 1} and {0, 2}, and these don't meet each other either.
    if (side1.SharesEnd(side2) || side1.SharesEnd(side3)) {
        // A corner without a diagonal is cut off with its base; between the two caps the third cell remains.
        int freeFirst = 0, freeSecond = 0;
        // The member pointer selects the base whose ends are searched.
        const auto isEnd = [&](int Diagonal::*base, int i) {
            return side1.*base == i || side2.*base == i || side3.*base == i;
        };
        while (isEnd(&Diagonal::first, freeFirst)) ++freeFirst;
        while (isEnd(&Diagonal::second, freeSecond)) ++freeSecond;
        // The two free corners never have the same number, since each side face at a lateral edge
        // has a diagonal ending on that edge. With {1, 0}, {1, 2} and {2, 0}, corner 0 is free in
        // the first base and 1 in the second, so the third is 3 - 0 - 1 = 2.
        const int third = 3 - freeFirst - freeSecond;
        m_tetrahedra[0] = ZelVisTetrahedron::Create(b1[0], b1[1], b1[2], b2[freeFirst]);
        m_tetrahedra[1] = ZelVisTetrahedron::Create(b2[0], b2[1], b2[2], b1[freeSecond]);
        m_tetrahedra[2] = ZelVisTetrahedron::Create(b1[freeSecond], b1[third], b2[third], b2[freeFirst]);
        CreateInternalLink();
        return S_OK;
    }

    // Around a centre: two cells for each side face, one for each base.
    ZelMathPoint centre;
    for (const auto& base : m_corners)
        for (const auto* corner : base) centre = centre + corner->point;
    // The mean of the six corners. The holder gives up the creator's reference when the method
    // ends.
    const auto middle =
        ZelRef<Vertex>::Take(new ZelVisPolyhedronVertex({centre.x / 6.0, centre.y / 6.0, centre.z / 6.0}));
    for (int k = 0; k < 3; ++k) {
        const auto& [first, second] = diagonals[k];
        // The two cells lie on either side of the diagonal and take places 0 to 5; the bases
        // follow in 6 and 7.
        m_tetrahedra[2 * k] = ZelVisTetrahedron::Create(middle.Get(), b1[first], b2[second], b1[second]);
        m_tetrahedra[2 * k + 1] = ZelVisTetrahedron::Create(middle.Get(), b1[first], b2[second], b2[first]);
    }
    m_tetrahedra[6] = ZelVisTetrahedron::Create(middle.Get(), b1[0], b1[1], b1[2]);
    m_tetrahedra[7] = ZelVisTetrahedron::Create(middle.Get(), b2[0], b2[1], b2[2]);
    CreateInternalLink();
    return S_OK;
}

void ZelVisPentahedron::CreateInternalLink()
{
    // Each cell is left out of its own search. A face on the outside of the prism finds no partner
    // and is given null, so calling this again also resets the links of outer faces.
    for (int i = 0; i < 8; ++i)
        for (int face = 0; m_tetrahedra[i] && face < 4; ++face) {
            Vertex* triangle[3];
            m_tetrahedra[i]->GetOthersVertices(face, triangle);
            m_tetrahedra[i]->SetAdjacentTetrahedron(face,
                                                    GetTetraLinkWithFace(triangle[0], triangle[1], triangle[2], i));
        }
}

ZelVisTetrahedron* ZelVisPentahedron::GetTetraLinkWithFace(Vertex* a, Vertex* b, Vertex* c, int exclude) const
{
    // The cell is lent without a reference; -1 as `exclude` searches them all.
    for (int i = 0; i < 8; ++i)
        if (i != exclude && m_tetrahedra[i] && m_tetrahedra[i]->HoldsTriangle(a, b, c)) return m_tetrahedra[i];
    return nullptr;
}

HRESULT ZelVisPentahedron::FaceSubdivision(int face, const ZelVisTetrahedron* parent, char* link, Vertex*& a,
                                           Vertex*& b) const
{
    a = b = nullptr;
    ZelVisPolyhedron* children[3] = {};
    // The bases are refused, because a triangle has no diagonal.
    if (face < 1 || face > 3 || !parent) return E_FAIL;
    Vertex* q[4];
    GetPointsFromFace(face, q);

    // On the cutting plane the other piece of the parent lies behind the face.
    if (link[face] == -1) {
        if (parent->GetNewSubdivision(children) != S_OK) return E_FAIL;
        // Picks the child that isn't this prism: index 1 if this is the first one, otherwise 0.
        const ZelVisPolyhedron* sibling = children[children[0] == this];
        // The cast below is valid only for a prism; a sibling with another number of corners has
        // no four-cornered face to match.
        if (sibling->GetNumberOfVertices() != 6) return E_FAIL;
        // A sibling that isn't divided yet fails here and leaves the face free, so whichever piece
        // is divided first makes the choice.
        return static_cast<const ZelVisPentahedron*>(sibling)->FaceSubdivision(q[0], q[1], q[2], q[3], a, b);
    }

    auto* neighbour = parent->GetAdjacentTetrahedronFromFace(link[face]);
    if (!neighbour || neighbour->GetNewSubdivision(children) != S_OK) return E_FAIL;
    // The neighbour's triangle q0 q1 q2 means the diagonal from q0 to q2, and q1 q2 q3 the one
    // from q1 to q3.
    for (int i = 0; i < 2; ++i) {
        if (!neighbour->GetSubTetraForFace(q[i], q[i + 1], q[i + 2])) continue;
        a = q[i];
        b = q[i + 2];
        return S_OK;
    }
    return E_FAIL;
}

HRESULT ZelVisPentahedron::FaceSubdivision(Vertex* p0, Vertex* p1, Vertex* p2, Vertex* p3, Vertex*& a, Vertex*& b) const
{
    // Every division fills at least three places, so an empty third one means there is none.
    if (!m_tetrahedra[2]) return E_FAIL;
    Vertex* const pairs[2][2] = {{p0, p2}, {p1, p3}};
    for (const auto& [from, to] : pairs)
        for (const auto* tetrahedron : m_tetrahedra) {
            // A cell that holds both ends has the diagonal as one of its edges.
            if (!tetrahedron || !tetrahedron->BelongToPolyhedron(from) || !tetrahedron->BelongToPolyhedron(to))
                continue;
            a = from;
            b = to;
            return S_OK;
        }
    return E_FAIL;
}

HRESULT ZelVisPentahedron::GetSubdivisionTetrahedraFromFace(int face, Vertex** triangle1, ZelVisTetrahedron*& t1,
                                                            Vertex** triangle2, ZelVisTetrahedron*& t2) const
{
    t1 = t2 = nullptr;
    for (int i = 0; i < 3; ++i) triangle1[i] = triangle2[i] = nullptr;
    Vertex* q[4];
    if (GetPointsFromFace(face, q) != S_OK) return E_FAIL;
    // A base isn't split: it succeeds with one triangle, and the second cell stays null.
    if (!q[3]) {
        for (int i = 0; i < 3; ++i) triangle1[i] = q[i];
        t1 = GetTetraLinkWithFace(q[0], q[1], q[2], -1);
        return t1 ? S_OK : E_FAIL;
    }

    Vertex *a = nullptr, *b = nullptr;
    if (FaceSubdivision(q[0], q[1], q[2], q[3], a, b) != S_OK) return E_FAIL;
    const int start = a == q[0] ? 0 : 1; // where the diagonal begins
    for (int i = 0; i < 3; ++i) {
        // Both triangles run the same way around the face. For the diagonal from q1 to q3 they are
        // q1 q2 q3 and q3 q0 q1.
        triangle1[i] = q[(start + i) % 4];
        triangle2[i] = q[(start + 2 + i) % 4];
    }
    t1 = GetTetraLinkWithFace(triangle1[0], triangle1[1], triangle1[2], -1);
    t2 = GetTetraLinkWithFace(triangle2[0], triangle2[1], triangle2[2], -1);
    return t1 && t2 ? S_OK : E_FAIL;
}

// The shape of a prism

int ZelVisPentahedron::ComputeValidity(Vertex** base1, Vertex** base2)
{
    for (int i = 0; i < 3; ++i)
        if (!base1[i] || !base2[i]) return 0;
    ZelMathPlane plane1, plane2;
    // A base that gives no plane can't carry a prism.
    if (plane1.SetVectors(base1[1]->point - base1[0]->point, base1[2]->point - base1[0]->point) != S_OK ||
        plane2.SetVectors(base2[1]->point - base2[0]->point, base2[2]->point - base2[0]->point) != S_OK)
        return 0;
    plane1.SetOrigin(base1[0]->point);
    plane2.SetOrigin(base2[0]->point);
    // No corner of one base may lie exactly in the plane of the other.
    for (int i = 0; i < 3; ++i)
        if (plane1.DistanceTo(base2[i]->point) == 0 || plane2.DistanceTo(base1[i]->point) == 0) return 0;

    int joined = 0;
    // Each partner sets its own bit, so 0, 1 and 2 give 1 + 2 + 4 = 7, while 0, 1 and 1 give 3:
    // two lateral edges would end in the same corner.
    for (int i = 0; i < 3; ++i) joined |= 1 << DefineLinkPointInSecondBase(base1, base2, i);
    return joined == 7;
}

int ZelVisPentahedron::DefineLinkPointInSecondBase(Vertex** base1, Vertex** base2, int i)
{
    if (i < 0 || i > 2) return -1;
    const int i1 = (i + 1) % 3, i2 = (i + 2) % 3;
    const int candidates[3][3] = {{i, i1, i2}, {i1, i, i2}, {i2, i, i1}}; // each with the other two

    // On a lateral edge, both side faces through it hold one of the others.
    int best = -1;
    double bestScore = 0;
    for (int k = 0; k < 3; ++k) {
        const auto& [c, x, y] = candidates[k];
        const ZelMathPlane a = planeThrough(base1[i], base1[i1], base2[c]),
                           b = planeThrough(base1[i], base1[i2], base2[c]);
        // The order of the second base is unknown, so the other two corners are tried on the
        // planes both ways round and the better fit counts.
        const double straight = a.DistanceTo(base2[x]->point) + b.DistanceTo(base2[y]->point),
                     crossed = a.DistanceTo(base2[y]->point) + b.DistanceTo(base2[x]->point),
                     score = straight < crossed ? straight : crossed;
        // The last candidate needs no early exit, since the smallest score is returned anyway; on
        // a tie the earlier one stays.
        if (k < 2 && score < joinedScore) return c;
        if (best < 0 || score < bestScore) best = c, bestScore = score;
    }
    return best;
}
