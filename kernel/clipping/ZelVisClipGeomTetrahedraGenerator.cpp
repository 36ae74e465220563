/*
 * Turns clipping geometries into tetrahedra in two separate ways. For a whole list,
 * SetClippingGeomList sizes a cube around the geometries, ComputeTetrahedronList cuts it with one
 * section after another inside m_partition, and GetTetrahedronList reads the cells out into
 * m_tetrahedra, which stays filled until the next cut or the next list. The other methods never
 * touch that partition: they work on tetrahedra the caller passes in, replace a cut cell by its
 * children, link these as neighbours, and collapse edges of cells that came out degenerate.
 * Throughout, face i of a cell lies opposite corner i, and edges given by callers count from 1.
 */
#include "kernel/clipping/ZelVisClipGeomTetrahedraGenerator.h"

#include "kernel/clipping/VisConvexPartition.h"
#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPentahedron.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <vector>

using namespace zel;

namespace {
using Vertex = const ZelVisPolyhedronVertex;

// One side of the cube must hold all three corners. Three corners that each lie on a different
// side span a face through the inside, which does not count.
bool isOnCube(const ZelVisTetrahedron& tetrahedron, int face, int cube)
{
    Vertex* corners[3];
    tetrahedron.GetOthersVertices(face, corners);
    for (int side = 0; side < 6; ++side)
        if (corners[0]->IsInsideSection(cube, side) && corners[1]->IsInsideSection(cube, side) &&
            corners[2]->IsInsideSection(cube, side))
            return true;
    return false;
}
}

// Constructor and destructor are defined here because the header only declares VisConvexPartition,
// and the unique_ptr needs the complete type to delete it.
ZelVisClipGeomTetrahedraGenerator::ZelVisClipGeomTetrahedraGenerator() = default;

ZelVisClipGeomTetrahedraGenerator::~ZelVisClipGeomTetrahedraGenerator()
{
    EmptyClippingGeomList();
    EmptyTetrahedron();
}

void ZelVisClipGeomTetrahedraGenerator::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisClipGeomTetrahedraGenerator::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }

// Drops the cells and the partition along with the old geometries, so that the next
// GetTetrahedronList computes afresh with the new cube size.
HRESULT ZelVisClipGeomTetrahedraGenerator::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    EmptyTetrahedron();
    m_partition.reset();

    // Corners of trihedra count too, though a trihedron names no biggest coordinate: all must lie inside the cube.
    double biggest = 0;
    for (int g = 0; g < m_geometries.Count(); ++g) {
        biggest = std::max(biggest, double(m_geometries[g]->GetBiggestCoordinate()));
        int sections = 0;
        m_geometries[g]->GetSectionCount(sections);
        for (int s = 0; s < sections; ++s) {
            ZelMathPlane plane;
            ZelMathVector clipVector;
            // A section that gives no plane has no say in the size of the cube.
            if (m_geometries[g]->GetSectionPlane(s, plane, clipVector) != S_OK) continue;
            for (double x : {plane.GetOrigin().x, plane.GetOrigin().y, plane.GetOrigin().z})
                if (std::isfinite(x)) biggest = std::max(biggest, std::floor(std::abs(x)));
        }
    }
    // Leaves at least a hundredfold margin: a biggest coordinate of 0 gives 1000, 9 still gives
    // 1000, 10 gives 2000 and 25 gives 3000. An infinite origin would make the cube infinite,
    // hence the test for finite values above.
    m_halfSize = (std::floor(biggest / 10) + 1) * 1000;
    return S_OK;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::GetTetrahedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    const HRESULT result = m_partition ? S_OK : ComputeTetrahedronList();
    // The list is filled only when asked for, since each cut empties it again.
    if (m_partition && !m_tetrahedra.Count()) m_partition->GetTetrahedra(m_tetrahedra);
    // The copy points to the same tetrahedra as the member, so they need a further reference for
    // the caller before both lists can be released independently.
    tetrahedra = m_tetrahedra;
    ZelVisShareAll(tetrahedra);
    return result;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::ComputeTetrahedronList()
{
    // The geometries are numbered from 0 to Count() - 1 in the loop below, so Count() is the first
    // number that none of them uses.
    m_partition = std::make_unique<VisConvexPartition>(m_halfSize, m_geometries.Count());
    bool hasSection = false;
    for (int g = 0; g < m_geometries.Count(); ++g) {
        int sections = 0;
        m_geometries[g]->GetSectionCount(sections);
        hasSection |= sections > 0;
        for (int s = 0; s < sections; ++s) {
            // Such a section is passed over because its letter reports it as a continuation of the
            // one before, which has had its turn by then.
            if (m_geometries[g]->GetLetter() && m_geometries[g]->GetLetter()->ContinuesSectionBefore(s)) continue;
            if (DividedSpaceByPlanSection(m_geometries[g], g, s) == S_OK) continue;
            m_partition.reset(); // a space without some of its sections is no answer
            return E_FAIL;
        }
    }
    // Without any section the bare cube is not an answer either. With the partition gone, the next
    // GetTetrahedronList tries again.
    if (!hasSection) m_partition.reset();
    return hasSection ? S_OK : E_FAIL;
}

// Tetrahedra read out earlier no longer match the partition once it is cut, so the list is emptied
// first and GetTetrahedronList fills it again. Before a successful computation there is no
// partition and the call fails.
HRESULT ZelVisClipGeomTetrahedraGenerator::DividedSpaceByPlanSection(const ZelVisClippingGeom* geometry,
                                                                     int geometryNumber, int section)
{
    if (!geometry || !m_partition) return E_FAIL;
    EmptyTetrahedron();
    return m_partition->Cut(*geometry, geometryNumber, section);
}

// Cells of a caller's own partition: their children, and the collapse of degenerate ones

HRESULT ZelVisClipGeomTetrahedraGenerator::AddTetrahedron(list<ZelVisTetrahedron>& tetrahedra,
                                                          ZelVisTetrahedron* tetrahedron)
{
    if (!tetrahedron) return E_FAIL;
    tetrahedra.Append(tetrahedron);
    tetrahedron->AddRef();
    return S_OK;
}

// Appends the children of t to newList, links them to the parent's faces and then to each other.
// All four entries of cutPoints are read whatever the type, so the array must have that length
// even for one cut. cutEdges holds edge numbers from 1, onPlane corner numbers from 0. After a
// failure, children made so far remain in newList.
HRESULT ZelVisClipGeomTetrahedraGenerator::ComputeTetrahedronChildren(ZelVisTetrahedron* t, int type,
                                                                      ZelVisPolyhedronVertex** cutPoints, int* cutEdges,
                                                                      int* onPlane, list<ZelVisTetrahedron>& newList)
{
    if (!t) return E_FAIL;
    auto* const* v = t->GetVertices();
    Vertex* const p[] = {cutPoints[0], cutPoints[1], cutPoints[2], cutPoints[3]};
    const int first = newList.Count();

    // Each child lies on the parent faces that its link tells, and joins the list.
    const auto addTetrahedron = [&](Vertex* a, Vertex* b, Vertex* c, Vertex* d, int on0, int on1, int on2, int on3) {
        // Link entry i names the parent face on which the child's face i lies, or -1 for a face
        // inside the parent. The ZelRef gives back the reference from Create, so the one taken by
        // AddTetrahedron keeps the child in the list.
        const auto child = ZelRef<ZelVisTetrahedron>::Take(ZelVisTetrahedron::Create(a, b, c, d));
        char link[] = {char(on0), char(on1), char(on2), char(on3)};
        return child && t->SetNewSubdivision(child.Get(), link) == S_OK ? AddTetrahedron(newList, child.Get()) : E_FAIL;
    };
    const auto divide = [&](ZelVisPentahedron& child, char* link) {
        if (child.DivideInTetrahedron(t, link) != S_OK) return E_FAIL;
        // Unused slots are null and AddTetrahedron turns them away, so their results are ignored.
        // A pentahedron needs at least three tetrahedra, which is why the third slot decides
        // below.
        for (int i = 0; i < 8; ++i) AddTetrahedron(newList, child.GetTetrahedra()[i]);
        return child.GetTetrahedra()[2] ? S_OK : E_FAIL;
    };
    const auto otherEnd = [&](int edge, int end) {
        const auto& [i, j] = ZelVisTetrahedron::EdgeEnds[edge - 1];
        return i == end ? j : i;
    };
    const auto isEnd = [&](int edge, int i) {
        return ZelVisTetrahedron::EdgeEnds[edge - 1][0] == i || ZelVisTetrahedron::EdgeEnds[edge - 1][1] == i;
    };

    switch (type) {
    case 5:
        // Only a valid cell is downgraded; one already marked otherwise, such as Removed, keeps
        // its mark. The flat cell itself then goes into the list, as an uncut one does.
        if (t->GetValidity() == ZelVisTetrahedron::Valid) t->SetValidity(ZelVisTetrahedron::Degenerate);
        [[fallthrough]];
    case 0: return AddTetrahedron(newList, t);
    case 6: t->SetSubdivisionDone(false); return S_OK;

    // The plane runs through corners a and b and the cut point between i and j. Each child keeps
    // one of i and j, and so lies on the parent face opposite the other; face -1 is the new one on
    // the plane.
    case 4: {
        const auto& [i, j] = ZelVisTetrahedron::EdgeEnds[cutEdges[0] - 1];
        const int a = onPlane[0], b = onPlane[1];
        if (addTetrahedron(v[a], v[b], p[0], v[i], a, b, j, -1) != S_OK ||
            addTetrahedron(v[a], v[b], p[0], v[j], a, b, i, -1) != S_OK)
            return E_FAIL;
        break;
    }

    case 3: {
        // A corner comes off; the pyramid that remains stands on a quadrilateral, split as the cell behind it has it.
        const int w = onPlane[0];
        // The two cut edges meet in corner s, the one that comes off. Edges without a common
        // corner do not belong to this type.
        int s = 0;
        while (s < 4 && !(isEnd(cutEdges[0], s) && isEnd(cutEdges[1], s))) ++s;
        if (s == 4) return E_FAIL;
        const int o0 = otherEnd(cutEdges[0], s), o1 = otherEnd(cutEdges[1], s);
        if (addTetrahedron(v[w], p[0], p[1], v[s], w, o0, o1, -1) != S_OK) return E_FAIL;

        auto* behind = t->GetAdjacentTetrahedronFromFace(w);
        const bool isSplit = behind && behind->GetSubdivisionType() != 0;
        // The quadrilateral p0, p1, o1, o0 lies on face w, which the cell behind shares. Both must
        // use the same diagonal, or their triangles would not match and the cells could not be
        // neighbours. If the cell behind is already split and lacks the triangle p0, p1, o0, the
        // diagonal runs from p0 to o1; otherwise it runs from p1 to o0.
        const bool fromP1 = !isSplit || behind->GetSubTetraForFace(p[0], p[1], v[o0]);
        const HRESULT result = fromP1 ? addTetrahedron(v[w], p[0], p[1], v[o0], w, -1, o1, -1) |
                                            addTetrahedron(v[w], v[o1], p[1], v[o0], w, -1, s, o0)
                                      : addTetrahedron(v[w], p[0], p[1], v[o1], w, o0, -1, -1) |
                                            addTetrahedron(v[w], p[0], v[o0], v[o1], w, s, -1, o1);
        if (result != S_OK) return E_FAIL;
        break;
    }

    case 1: {
        int apex = 0;
        while (apex < 4 && !(isEnd(cutEdges[0], apex) && isEnd(cutEdges[1], apex) && isEnd(cutEdges[2], apex))) ++apex;
        // Three cut edges must meet in one corner, and the fourth entry must be 0 to show that
        // there is no further cut.
        if (apex == 4 || cutEdges[3]) return E_FAIL;
        const int o[] = {otherEnd(cutEdges[0], apex), otherEnd(cutEdges[1], apex), otherEnd(cutEdges[2], apex)};
        if (addTetrahedron(v[apex], p[0], p[1], p[2], -1, o[0], o[1], o[2]) != S_OK) return E_FAIL;

        Vertex *base1[] = {p[0], p[1], p[2]}, *base2[] = {v[o[0]], v[o[1]], v[o[2]]};
        // The five faces run base1, the sides between corners 0-1, 1-2 and 2-0, then base2. With
        // apex 0 and cuts on the edges to 1, 2 and 3, the link is -1, 3, 1, 2, 0: the cut itself,
        // three parent faces, and the face opposite the apex.
        char link[] = {-1, char(o[2]), char(o[0]), char(o[1]), char(apex)};
        const auto rest = ZelRef<ZelVisPentahedron>::Take(ZelVisPentahedron::Create(base1, base2));
        if (!rest || t->SetNewSubdivision(rest.Get(), link) != S_OK || divide(*rest, link) != S_OK) return E_FAIL;
        break;
    }

    case 2: {
        Vertex *cuts[] = {p[0], p[1], p[2], p[3]}, *bases[4][3];
        char links[2][5];
        // Two corners lie on each side of the plane, so both halves are pentahedra that share the
        // cut quadrilateral.
        if (CreatePentahedraFromTetrahedron(cuts, cutEdges, t, bases[0], bases[1], bases[2], bases[3], links[0],
                                            links[1]) != S_OK)
            return E_FAIL;
        const ZelRef<ZelVisPentahedron> halves[] = {
            ZelRef<ZelVisPentahedron>::Take(ZelVisPentahedron::Create(bases[0], bases[1])),
            ZelRef<ZelVisPentahedron>::Take(ZelVisPentahedron::Create(bases[2], bases[3]))};
        // Both are known before either is divided: the second follows the first on the cut between them.
        for (int i = 0; i < 2; ++i)
            if (!halves[i] || t->SetNewSubdivision(halves[i].Get(), links[i]) != S_OK) return E_FAIL;
        for (int i = 0; i < 2; ++i)
            if (divide(*halves[i], links[i]) != S_OK) return E_FAIL;
        break;
    }
    default: return E_FAIL;
    }

    // The children among themselves.
    for (int i = first; i < newList.Count(); ++i)
        for (int face = 0; face < 4; ++face) {
            // Faces linked through the parent are done. One that finds no partner here stays open,
            // as on the outside of the space. Types 0, 5 and 6 returned earlier and have no
            // children to link.
            if (newList[i]->GetAdjacentTetrahedronFromFace(face)) continue;
            Vertex* triangle[3];
            newList[i]->GetOthersVertices(face, triangle);
            for (int j = i + 1; j < newList.Count(); ++j)
                if (ZelVisTetrahedron::Join(newList[i], newList[j], triangle) == S_OK) break;
        }
    return S_OK;
}

// Recognises the cut by its set of edges, so the order of cutPoints does not matter as long as
// cutEdges has the same order. Edges 2, 3, 4 and 5 give the mask 0b111100 and the first row: one
// half around corners 0 and 1, the other around 2 and 3. A repeated edge sets fewer bits, matches
// no row and fails with the outputs untouched.
HRESULT ZelVisClipGeomTetrahedraGenerator::CreatePentahedraFromTetrahedron(Vertex** cutPoints, const int* cutEdges,
                                                                           const ZelVisTetrahedron* t, Vertex** baseA1,
                                                                           Vertex** baseA2, Vertex** baseB1,
                                                                           Vertex** baseB2, char* linkA, char* linkB)
{
    // Corners of the four bases: 0 to 3 of the tetrahedron, from 11 the cut point on edge 1 and so on.
    struct Split {
        int edges; // one bit each
        int bases[4][3];
        // Same face order as for a single pentahedron. In the first row, base {0, 12, 13} lies on
        // the face opposite corner 1, hence the leading 1, and -1 in the middle is the cut.
        int links[2][5];
    };
    static constexpr Split splits[] = {
        {0b111100, {{0, 12, 13}, {1, 14, 15}, {2, 12, 14}, {3, 13, 15}}, {{1, 3, -1, 2, 0}, {3, 1, -1, 0, 2}}},
        {0b1011010, {{1, 11, 14}, {3, 13, 16}, {0, 11, 13}, {2, 14, 16}}, {{3, 2, -1, 0, 1}, {2, 3, -1, 1, 0}}},
        {0b1100110, {{1, 11, 15}, {2, 12, 16}, {0, 11, 12}, {3, 15, 16}}, {{2, 3, -1, 0, 1}, {3, 2, -1, 1, 0}}}};

    if (!t) return E_FAIL;
    int edges = 0;
    Vertex* onEdge[7] = {};
    for (int i = 0; i < 4; ++i) {
        if (cutEdges[i] < 1 || cutEdges[i] > 6) return E_FAIL;
        edges |= 1 << cutEdges[i];
        onEdge[cutEdges[i]] = cutPoints[i];
    }
    for (const auto& split : splits) {
        if (split.edges != edges) continue;
        Vertex** const bases[] = {baseA1, baseA2, baseB1, baseB2};
        for (int b = 0; b < 4; ++b)
            for (int k = 0; k < 3; ++k) {
                const int corner = split.bases[b][k];
                bases[b][k] = corner < 4 ? t->GetVertices()[corner] : onEdge[corner - 10];
            }
        for (int face = 0; face < 5; ++face) {
            linkA[face] = char(split.links[0][face]);
            linkB[face] = char(split.links[1][face]);
        }
        return S_OK;
    }
    return E_FAIL;
}

// The cells along the edge vanish, the others around the removed corner are drawn to the one that stays.
HRESULT ZelVisClipGeomTetrahedraGenerator::ReplacePoint(Vertex* a, Vertex* b, ZelVisTetrahedron* t)
{
    if (!t || !a || !b || a == b) return E_FAIL;
    if (a->GetPairs().size() < b->GetPairs().size()) std::swap(a, b);
    // These references keep both corners alive while the cells exchange one for the other.
    const auto kept = ZelRef<ZelVisPolyhedronVertex>::Share(const_cast<ZelVisPolyhedronVertex*>(a)),
               removed = ZelRef<ZelVisPolyhedronVertex>::Share(const_cast<ZelVisPolyhedronVertex*>(b));

    // Spreads from t across faces to the cells that contain the removed corner. The cell t must
    // itself have the edge, as it enters the ring unchecked.
    std::vector<ZelVisTetrahedron*> ring{t};
    std::unordered_set<ZelVisTetrahedron*> seen{t};
    for (size_t i = 0; i < ring.size(); ++i)
        for (int face = 0; face < 4; ++face) {
            auto* neighbour = ring[i]->GetAdjacentTetrahedronFromFace(face);
            if (neighbour && neighbour->BelongToPolyhedron(removed.Get()) &&
                neighbour->GetValidity() != ZelVisTetrahedron::Removed && seen.insert(neighbour).second)
                ring.push_back(neighbour);
        }

    // Where two cells would come to lie on each other, the space would fold.
    const auto apexBehind = [](ZelVisTetrahedron* cell, Vertex* opposite) -> Vertex* {
        // Gives the corner of the neighbour that the cell does not share, or null at the outside.
        auto* neighbour = cell->GetAdjacentTetrahedronFromOppositeVertex(opposite);
        for (int i = 0; neighbour && i < 4; ++i)
            if (!cell->BelongToPolyhedron(neighbour->GetVertices()[i])) return neighbour->GetVertices()[i];
        return nullptr;
    };
    for (auto* cell : ring) {
        // Take a vanishing cell K, R, x, y with neighbours R, x, y, z and K, x, y, z. Once R
        // becomes K, both neighbours have the same four corners. A cell that stays folds if the
        // corner behind its face opposite R is K. The whole ring is tested before anything
        // changes, so a refusal leaves the cells as they were.
        Vertex* apex = apexBehind(cell, removed.Get());
        if (apex && apex == (cell->BelongToPolyhedron(kept.Get()) ? apexBehind(cell, kept.Get()) : kept.Get()))
            return E_FAIL;
    }

    for (auto* cell : ring) {
        if (!cell->BelongToPolyhedron(kept.Get())) continue;
        // The neighbours on both sides of the vanishing cell become neighbours of each other. At
        // the outside one is null, and the other then gets an open face.
        auto *first = cell->GetAdjacentTetrahedronFromOppositeVertex(kept.Get()),
             *second = cell->GetAdjacentTetrahedronFromOppositeVertex(removed.Get());
        if (first) first->ReplaceAdjacentTetrahedron(cell, second);
        if (second) second->ReplaceAdjacentTetrahedron(cell, first);
        // The cell is only marked. It stays in the caller's lists until RemoveTetrahedron takes it
        // out.
        cell->SetValidity(ZelVisTetrahedron::Removed);
    }
    // The corner that stays takes over the geometry and section numbers of the other, whose place
    // it now fills.
    kept->AddGeomAndSectionNum(removed.Get());
    for (auto* cell : ring)
        if (cell->GetValidity() != ZelVisTetrahedron::Removed) cell->ReplacePoint(removed.Get(), kept.Get());
    return S_OK;
}

// Tries the unsound edges in turn and stops at the first that ReplacePoint collapses. It fails if
// no edge is unsound or each collapse is refused. Edges count from 0 here.
HRESULT ZelVisClipGeomTetrahedraGenerator::RemoveInvalidTetrahedron(ZelVisTetrahedron* t)
{
    if (!t) return E_FAIL;
    int isSound[6];
    t->ComputeValidity(isSound);
    for (int e = 0; e < 6; ++e) {
        Vertex* ends[2];
        t->GetVerticesFromEdge(e, ends);
        if (!isSound[e] && ReplacePoint(ends[0], ends[1], t) == S_OK) return S_OK;
    }
    return E_FAIL;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::RemoveTetrahedron(list<ZelVisTetrahedron>& tetrahedra, ZelVisTetrahedron* t)
{
    if (!t || tetrahedra.Remove(t) < 0) return E_FAIL;
    t->Release();
    return S_OK;
}

HRESULT CheckTetraedraList(list<ZelVisTetrahedron> tetrahedra, int cube)
{
    // The list yields null past its end, which stops the loop; a null entry would stop it as well.
    for (int i = 0; tetrahedra[i]; ++i) {
        auto* t = tetrahedra[i];
        for (int face = 0; face < 4; ++face) {
            auto* neighbour = t->GetAdjacentTetrahedronFromFace(face);
            if (!neighbour && !isOnCube(*t, face, cube)) return E_FAIL;
            if (!neighbour) continue;

            Vertex* corners[3];
            int itsFace = 0;
            t->GetOthersVertices(face, corners);
            // The link must lead back to t across the same face. If both cells also had the same
            // corner opposite that face, they would lie on each other instead of side by side.
            if (neighbour->GetFaceNumFromVertices(corners, itsFace) != S_OK ||
                neighbour->GetAdjacentTetrahedronFromFace(itsFace) != t ||
                neighbour->GetVertices()[itsFace] == t->GetVertices()[face])
                return E_FAIL;
        }
    }
    return S_OK;
}

int GetVerticesOfEdge(int edge, int& i, int& j)
{
    // The edge is not checked and must be from 1 to 6.
    i = ZelVisTetrahedron::EdgeEnds[edge - 1][0];
    j = ZelVisTetrahedron::EdgeEnds[edge - 1][1];
    return S_OK;
}
