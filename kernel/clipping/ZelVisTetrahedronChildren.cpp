// The cells that replace a cut tetrahedron, and their links to the cells around it.
#include "kernel/clipping/ZelVisPentahedron.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

#include <utility>

namespace {
// A link holds the parent's face, 0 to 3, or 4 in place of -1. The five faces of a pentahedron
// take 15 bits, so the packed value stays positive in a short.
constexpr int inside = 4, bitsOfFace = 3, maskOfFace = 7;

// The number of vertices is all that tells the two kinds of children apart, and the unchecked
// casts below rely on it.
bool isTetrahedron(const ZelVisPolyhedron* cell) { return cell && cell->GetNumberOfVertices() == 4; }
ZelVisTetrahedron* asTetrahedron(ZelVisPolyhedron* cell) { return static_cast<ZelVisTetrahedron*>(cell); }
ZelVisPentahedron* asPentahedron(ZelVisPolyhedron* cell) { return static_cast<ZelVisPentahedron*>(cell); }
}

// Gives back the one reference held for each cut and each child. Every place is emptied before its
// Release, so nothing that runs during the release can find the old pointer there.
void ZelVisTetrahedron::Subdivision::Clear()
{
    for (auto*& cut : cuts)
        if (auto* old = std::exchange(cut, nullptr)) old->Release();
    for (auto*& child : children)
        if (auto* old = std::exchange(child, nullptr)) old->Release();
    for (short& link : links) link = 0;
    done = false;
}

void ZelVisTetrahedron::InitForSubdivision()
{
    // Must come before a cut: without a subdivision IntersectWithPlane answers -1, and
    // UpdateNeighbourEdge ends its walk at this cell. A second call drops the old cuts and
    // children and keeps the allocation.
    if (m_subdivision)
        m_subdivision->Clear();
    else
        m_subdivision = std::make_unique<Subdivision>();
}

void ZelVisTetrahedron::SetSubdivisionDone(bool done)
{
    if (m_subdivision) m_subdivision->done = done;
}

HRESULT ZelVisTetrahedron::SetNewSubdivision(ZelVisTetrahedron* child, char* link)
{
    // Up to three tetrahedra can replace a cell.
    return SetChild(child, link, 4, 3);
}

HRESULT ZelVisTetrahedron::SetNewSubdivision(ZelVisPentahedron* child, char* link)
{
    // Pentahedra go only into the first two places, so a third child can't be one.
    return SetChild(child, link, 5, 2);
}

HRESULT ZelVisTetrahedron::SetChild(ZelVisPolyhedron* child, const char* link, int faceCount, int places)
{
    if (!m_subdivision || !child) return E_FAIL;
    // Children fill the places from the front, and the loops that stop at the first null child
    // count on that. All refusals come before AddRef, so a failed call changes nothing.
    int place = 0;
    while (place < places && m_subdivision->children[place]) ++place;
    if (place == places) return E_FAIL;

    child->AddRef();
    m_subdivision->children[place] = child;
    int packed = 0;
    for (int face = 0; face < faceCount; ++face) {
        // Plain char is unsigned on some platforms, where -1 would read as 255 and miss the test
        // for inside.
        const int on = static_cast<signed char>(link[face]);
        // The links -1, -1, 2, 3 pack to 4 + (4 << 3) + (2 << 6) + (3 << 9) = 1700.
        packed |= (on == -1 ? inside : on & maskOfFace) << bitsOfFace * face;
    }
    m_subdivision->links[place] = static_cast<short>(packed);
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetNewSubdivision(ZelVisPolyhedron** children) const
{
    // Fewer than two children don't count as a subdivision. The caller's array needs room for
    // three, the last of which may come back null, and no references are added.
    if (!children || !m_subdivision || !m_subdivision->children[0] || !m_subdivision->children[1]) return E_FAIL;
    for (int i = 0; i < 3; ++i) children[i] = m_subdivision->children[i];
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetNewSubdivisionFaceLink(int i, char* link) const
{
    // Children are numbered from 1 here.
    if (!m_subdivision || i < 1 || i > 3) return E_FAIL;
    // Five entries are written for either kind of child, so `link` needs room for five; for a
    // tetrahedron the fifth reads 0 and means nothing.
    for (int face = 0; face < 5; ++face) {
        const int on = m_subdivision->links[i - 1] >> bitsOfFace * face & maskOfFace;
        link[face] = static_cast<char>(on == inside ? -1 : on);
    }
    return S_OK;
}

int ZelVisTetrahedron::GetSubdivisionType() const
{
    // Children count only once the subdivision is marked done; until then the cell passes for
    // whole.
    if (!IsSubdivisionDone() || !m_subdivision->children[0]) return 0;
    const auto& [first, second, third] = m_subdivision->children;
    if (!second) return 5;
    if (isTetrahedron(first) && isTetrahedron(second)) return !third ? 1 : isTetrahedron(third) ? 2 : 5;
    // In a mixed pair the tetrahedron has to be the first child; the other way round gives 5.
    if (third || isTetrahedron(second)) return 5;
    return isTetrahedron(first) ? 3 : 4;
}

ZelVisTetrahedron* ZelVisTetrahedron::GetSubTetraForFace(const ZelVisPolyhedronVertex* a,
                                                         const ZelVisPolyhedronVertex* b,
                                                         const ZelVisPolyhedronVertex* c)
{
    if (!m_subdivision || !a || !b || !c) return nullptr;
    const int type = GetSubdivisionType();
    // A cell that stays whole answers for itself, so callers needn't know whether a neighbour was
    // cut. It still needs InitForSubdivision, or the answer is null.
    if (type == 0) return HoldsTriangle(a, b, c) ? this : nullptr;
    if (type == 5) return nullptr;

    for (auto* child : m_subdivision->children) {
        if (!child) break;
        // A tetrahedron answers by its own corners; a pentahedron is asked for the one of its
        // tetrahedra that has the face.
        auto* found = !isTetrahedron(child) ? asPentahedron(child)->GetTetraLinkWithFace(a, b, c, -1)
                      : asTetrahedron(child)->HoldsTriangle(a, b, c) ? asTetrahedron(child)
                                                                     : nullptr;
        if (found) return found;
    }
    return nullptr;
}

HRESULT ZelVisTetrahedron::ComputeNeighbourForChildren()
{
    // A single child can't fill the cell, so it fails, while no child at all means that the cell
    // stays.
    if (!IsSubdivisionDone() || (m_subdivision->children[0] && !m_subdivision->children[1])) return E_FAIL;
    const int type = GetSubdivisionType();
    if (type == 5) return E_FAIL;

    // A cell that stays takes the children of cut neighbours for their parents, which are about to die.
    if (type == 0) {
        for (int face = 0; face < 4; ++face) {
            auto* neighbour = m_neighbours[face];
            if (!neighbour || neighbour->GetSubdivisionType() == 0) continue;
            const ZelVisPolyhedronVertex* triangle[3];
            GetOthersVertices(face, triangle);
            // The neighbour has to have its children by now. If none of them holds the triangle,
            // Join gets null and fails; faces joined before that stay joined.
            if (Join(this, neighbour->GetSubTetraForFace(triangle[0], triangle[1], triangle[2]), triangle) != S_OK)
                return E_FAIL;
        }
        return S_OK;
    }

    for (int i = 0; i < 3 && m_subdivision->children[i]; ++i) {
        auto* child = m_subdivision->children[i];
        // Room for five, which GetNewSubdivisionFaceLink fills for a tetrahedron as well.
        char link[5];
        GetNewSubdivisionFaceLink(i + 1, link);
        if (isTetrahedron(child))
            JoinDescendant(*asTetrahedron(child));
        else
            UpdateLinkForPentahedronSubdivision(asPentahedron(child), link);
    }
    return S_OK;
}

HRESULT ZelVisTetrahedron::UpdateLinkForPentahedronSubdivision(ZelVisPentahedron* child, char* /*link*/)
{
    if (!m_subdivision || !child) return E_FAIL;
    // The pentahedron has eight places for its tetrahedra, and empty ones are passed over. Each
    // tetrahedron is joined to the cells around this one, not to the pentahedron.
    for (int i = 0; i < 8; ++i)
        if (auto* tetrahedron = child->GetTetrahedra()[i]) JoinDescendant(*tetrahedron);
    return S_OK;
}

// Links the faces of a child that still lack a neighbour to the cells around this one. What finds none lies on the
// cube, where this cell has no neighbour either.
void ZelVisTetrahedron::JoinDescendant(ZelVisTetrahedron& descendant)
{
    for (int face = 0; face < 4; ++face) {
        // Faces between cells already joined are left alone. Join writes both sides, so a face
        // that was linked while the neighbour's children were handled is skipped here too.
        if (descendant.m_neighbours[face]) continue;
        const ZelVisPolyhedronVertex* triangle[3];
        descendant.GetOthersVertices(face, triangle);
        for (auto* neighbour : m_neighbours) {
            if (!neighbour) continue;
            // Gives the neighbour's child on this face, or the neighbour itself when it is whole.
            // The match goes by vertex pointers, so it works only if both cells use the same
            // vertex for a cut on their shared edge, which ShareCuts sees to.
            auto* found = neighbour->GetSubTetraForFace(triangle[0], triangle[1], triangle[2]);
            if (found && Join(&descendant, found, triangle) == S_OK) break;
        }
    }
}

// Joins cells in pairs across one or two triangles, where f1 to f4 are faces of t1 to t4 in turn.
// The pairs may run straight, t1 with t3 and t2 with t4, or crossed, t1 with t4 and t2 with t3;
// comparing f1 with f3 and then f4 decides which.
HRESULT ZelVisTetrahedron::UpdateLinkForTetraFromPenta(ZelVisTetrahedron* t1, ZelVisTetrahedron* t2,
                                                       ZelVisTetrahedron* t3, ZelVisTetrahedron* t4,
                                                       const ZelVisPolyhedronVertex** f1,
                                                       const ZelVisPolyhedronVertex** f2,
                                                       const ZelVisPolyhedronVertex** f3,
                                                       const ZelVisPolyhedronVertex** f4)
{
    if (!f1 || !f3) return E_FAIL;
    if (AreTriangularFacesEqual(f1, f3) == S_OK) {
        if (Join(t1, t3, f1) != S_OK) return E_FAIL;
        // Without f2 there is only the one triangle to join.
        if (f2) Join(t2, t4, f2);
        return S_OK;
    }
    // The crossed case needs all four faces, as it always joins two pairs.
    if (!f2 || !f4 || AreTriangularFacesEqual(f1, f4) != S_OK || !t2 || !t3) return E_FAIL;
    return Join(t1, t4, f1) == S_OK ? Join(t2, t3, f2) : E_FAIL;
}
