/*
 * Splits a large cube into tetrahedra so that the sections of the clipping geometries come to lie
 * on cell faces. Setting the geometries sizes the cube and drops old cells; asking for the list
 * computes it on demand, from five cells divided by one section after another. For an active
 * section, corners near its plane are marked, the cells it reaches are cut, the others follow
 * their neighbours, children are linked, and needless corners collapse. The steps share
 * m_tetrahedra and the geometry and section pairs on the corners, where the cube counts as one
 * more geometry after the last.
 */
#include "kernel/filters/ZelVisClipGeomTetrahedraGenerator.h"

#include "kernel/filters/ZelVisClippingGeom.h"
#include "kernel/filters/ZelVisCountedLists.h"
#include "kernel/filters/ZelVisPentahedron.h"
#include "kernel/filters/ZelVisPolyhedronVertex.h"
#include "kernel/filters/ZelVisTetrahedron.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>
#include <unordered_set>

namespace {
using Vertex = const ZelVisPolyhedronVertex;

constexpr int mostTetrahedra = 2'000'000, mostWork = 3'000'000; // cells, and cells met by all sections
// squaredShortEdge is compared with squared distances, so it stands for a length of 0.0002. sliver
// is multiplied by the third power of a cell's size, so the volume it allows grows with the cell.
constexpr double onPlaneBand = 0.01, squaredShortEdge = 4e-8, sliver = 1e-11;
// Below twice this number, 4000 cells, a partition is not coarsened in full.
constexpr int fewTetrahedra = 2000;

// What a cut hands out, with its references on the cut points.
struct Cut {
    ZelVisPolyhedronVertex* points[4] = {};
    // Edges count from 1, so a 0 in edges means no cut there, while onPlane holds corner indices
    // from 0 to 3. A type left at -1 matches no case when the children are made and ends in
    // E_FAIL.
    int edges[4] = {}, onPlane[3] = {}, type = -1;

    Cut() = default;
    // A copy would release the same points a second time.
    Cut(const Cut&) = delete;
    Cut& operator=(const Cut&) = delete;
    ~Cut()
    {
        for (auto* point : points)
            if (point) point->Release();
    }
};

// Whether a cell that has one corner drawn elsewhere is turned inside out or loses its volume, as it does when all its
// corners come to lie on one section.
bool turnsOver(const ZelVisTetrahedron& cell, Vertex& from, Vertex& to)
{
    Vertex* corners[4];
    // The cell as it would be after the move; the cell itself stays untouched, so a refusal needs
    // no undoing.
    for (int i = 0; i < 4; ++i) corners[i] = cell.GetVertices()[i] == &from ? &to : cell.GetVertices()[i];
    // A pair found on four corners means a flat cell, even if rounding still gives it some volume.
    // Going through the pairs of one corner is enough, since a common pair must be among them.
    for (unsigned int pair : corners[0]->GetPairs())
        if (corners[1]->IsInsideSection(pair) && corners[2]->IsInsideSection(pair) && corners[3]->IsInsideSection(pair))
            return true;

    const ZelMathPoint& origin = corners[0]->point;
    const ZelMathVector a = corners[1]->point - origin, b = corners[2]->point - origin, c = corners[3]->point - origin;
    const double volume = (a ^ b) * c / 6, before = cell.GetSignedVolume(),
                 size = std::max({a.Norm(), b.Norm(), c.Norm()});
    // Written as a negation so that a NaN volume counts as turned over too. The limit is the
    // smaller of two: at size 10 a sound cell must keep 1e-8, but one that had just 1e-9 before
    // need only not shrink further. Otherwise cells that are already thin would block their own
    // repair.
    return !(volume * before > 0) || std::abs(volume) < std::min(sliver * size * size * size, std::abs(before));
}

// Whether a section's faces end at a corner, at an edge that is on nothing else. Such a corner has to stay: the section
// would shrink. Faces that end at another section or at the cube may slide along it.
bool holdsOpenEnd(const std::vector<ZelVisTetrahedron*>& ring, Vertex& corner, unsigned int pair)
{
    // A cell with two other corners on the section adds one face, a flat one with three adds its
    // three faces.
    std::vector<std::pair<Vertex*, Vertex*>> faces; // by their other corners, both ways round
    for (const auto* cell : ring) {
        Vertex* others[3];
        int count = 0;
        for (int i = 0; i < 4; ++i)
            if (auto* other = cell->GetVertices()[i]; other != &corner && other->IsInsideSection(pair))
                others[count++] = other;
        for (int i = 0; i < count; ++i)
            for (int j = 0; j < count; ++j)
                if (i != j) faces.emplace_back(others[i], others[j]);
    }
    // Two cells that share a face both report it. Without removing the duplicates, a face inside
    // the space would count twice and its open edge would look continued.
    std::sort(faces.begin(), faces.end());
    faces.erase(std::unique(faces.begin(), faces.end()), faces.end());

    for (size_t i = 0, end = 0; i < faces.size(); i = end) {
        // Sorted by first corner, the entries of one edge stand together, and their number is the
        // number of section faces that meet at this edge.
        Vertex* other = faces[i].first;
        while (end < faces.size() && faces[end].first == other) ++end;
        if (end - i != 1) continue;
        // Sections that hold both ends of the edge. If there is just one, it is the section asked
        // about, and nothing else carries its faces on.
        int common = 0;
        for (unsigned int shared : corner.GetPairs()) common += other->IsInsideSection(shared);
        if (common == 1) return true;
    }
    return false;
}

bool isShorter(Vertex* a, Vertex* b, Vertex* c, Vertex* d)
{
    // Equal lengths count as shorter, so a tie goes to the first pair.
    return a->point.SquareDistanceTo(b->point) <= c->point.SquareDistanceTo(d->point);
}

int countCuts(const ZelVisTetrahedron& cell)
{
    // Cut points are stored on the cell by edge number, 1 to 6, so this count shows whether
    // following the neighbours has brought a new one.
    int count = 0;
    for (int edge = 1; edge <= 6; ++edge) count += cell.GetCutVertex(edge) != nullptr;
    return count;
}

bool isOnCube(const ZelVisTetrahedron& tetrahedron, int face, int cube)
{
    Vertex* corners[3];
    tetrahedron.GetOthersVertices(face, corners);
    // The three corners must share the same side. Corners that lie on the cube, but on different
    // sides, span a face through its inside.
    for (int side = 0; side < 6; ++side)
        if (corners[0]->IsInsideSection(cube, side) && corners[1]->IsInsideSection(cube, side) &&
            corners[2]->IsInsideSection(cube, side))
            return true;
    return false;
}
}

ZelVisClipGeomTetrahedraGenerator::~ZelVisClipGeomTetrahedraGenerator()
{
    EmptyClippingGeomList();
    EmptyTetrahedron();
}

void ZelVisClipGeomTetrahedraGenerator::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisClipGeomTetrahedraGenerator::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }

HRESULT ZelVisClipGeomTetrahedraGenerator::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    // An empty list is what makes GetTetrahedronList compute again, so old cells must go whenever
    // the geometries change.
    EmptyTetrahedron();

    // Corners of trihedra count too, though a trihedron names no biggest coordinate: all must lie inside the cube.
    double biggest = 0;
    for (int g = 0; g < m_geometries.Count(); ++g) {
        biggest = std::max(biggest, double(m_geometries[g]->GetBiggestCoordinate()));
        int sections = 0;
        m_geometries[g]->GetSectionCount(sections);
        for (int s = 0; s < sections; ++s) {
            ZelMathPlane plane;
            ZelMathVector clipVector;
            if (m_geometries[g]->GetSectionPlane(s, plane, clipVector) != S_OK) continue;
            // Infinite and NaN coordinates are left out, as one of them would spoil the size of
            // the whole cube.
            for (double x : {plane.GetOrigin().x, plane.GetOrigin().y, plane.GetOrigin().z})
                if (std::isfinite(x)) biggest = std::max(biggest, std::floor(std::abs(x)));
        }
    }
    // A biggest coordinate of 25 gives (2 + 1) * 1000 = 3000, and 0 gives 1000. The half size is
    // thus more than a hundred times the biggest coordinate, and at least 1000.
    m_halfSize = (std::floor(biggest / 10) + 1) * 1000;
    return S_OK;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::GetTetrahedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    // A failed computation leaves no cells behind, so the next call tries again instead of
    // returning half a partition.
    const HRESULT result = m_tetrahedra.Count() ? S_OK : ComputeTetrahedronList();
    tetrahedra = m_tetrahedra;
    ZelVisShareAll(tetrahedra);
    return result;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::ComputeTetrahedronList()
{
    EmptyTetrahedron();
    bool hasSection = false;
    for (int g = 0; g < m_geometries.Count(); ++g) {
        int sections = 0;
        // One geometry with a section is enough. Without any there is nothing to divide, and the
        // caller gets E_FAIL rather than a bare cube.
        hasSection |= m_geometries[g]->GetSectionCount(sections) == S_OK && sections > 0;
    }
    if (!hasSection || createCube() != S_OK) return E_FAIL;
    // Left over from an earlier computation, this value would put off the first full coarsening.
    m_afterCoarsening = 0;

    int64_t work = 0; // profiles of some hundred segments would take minutes
    for (int g = 0; g < m_geometries.Count(); ++g) {
        int sections = 0;
        m_geometries[g]->GetSectionCount(sections);
        // The cells present before a section are what it has to meet. At a steady 100,000 cells,
        // thirty sections use up the allowance and the next one fails. Sections must come in
        // rising order, because forgetOutside judges by number which ones are finished.
        for (int s = 0; s < sections; ++s)
            if (m_tetrahedra.Count() > mostTetrahedra || (work += m_tetrahedra.Count()) > mostWork ||
                DividedSpaceByPlanSection(m_geometries[g], g, s) != S_OK) {
                EmptyTetrahedron(); // a space without some of its sections is no answer
                return E_FAIL;
            }
    }
    return S_OK;
}

// Five tetrahedra: one in the middle, the others at every second corner.
HRESULT ZelVisClipGeomTetrahedraGenerator::createCube()
{
    // The number after the last real geometry. Corners store the six sides of the cube as its
    // sections 0 to 5, so code that compares sections treats the sides alike.
    const int cube = m_geometries.Count();
    ZelRef<ZelVisPolyhedronVertex> c[8];
    for (int i = 0; i < 8; ++i) {
        // The index tells the position: corner 5 is at least 4 and has bit 1 but not bit 2, so it
        // is low in x and y and high in z, and lies on sides 1, 2 and 4.
        const bool low[] = {i >= 4, (i & 1) != 0, (i & 2) != 0};
        const auto at = [&](int axis) { return low[axis] ? -m_halfSize : m_halfSize; };
        c[i] = ZelRef<ZelVisPolyhedronVertex>::Take(new ZelVisPolyhedronVertex({at(0), at(1), at(2)}));
        c[i]->SetGeomAndSectionNum(cube, low[0] ? 1 : 0);
        c[i]->AddGeomAndSectionNum(cube, low[1] ? 2 : 3);
        c[i]->AddGeomAndSectionNum(cube, low[2] ? 5 : 4);
    }

    // Cell 2 is the middle one. A face has the index of the corner opposite to it, so the order of
    // corners here decides the face numbers in the joints below.
    constexpr int corners[5][4] = {{1, 4, 5, 7}, {2, 4, 6, 7}, {1, 2, 4, 7}, {0, 1, 2, 4}, {1, 2, 3, 7}};
    for (const auto& [p, q, r, s] : corners)
        m_tetrahedra.Append(ZelVisTetrahedron::Create(c[p].Get(), c[q].Get(), c[r].Get(), c[s].Get()));
    // For example, cell 0 without its corner 5 has the face 1, 4, 7, which is the middle's face
    // opposite corner 2. The other faces of the outer cells keep no neighbour, which marks the
    // surface of the cube.
    constexpr int joints[4][3] = {
        {0, 2, 1}, {1, 2, 0}, {3, 0, 3}, {4, 2, 2}}; // outer cell, its face, the middle's face
    for (const auto& [outer, itsFace, face] : joints) {
        m_tetrahedra[outer]->SetAdjacentTetrahedron(itsFace, m_tetrahedra[2]);
        m_tetrahedra[2]->SetAdjacentTetrahedron(face, m_tetrahedra[outer]);
    }
    return S_OK;
}

// All cells must agree on which corners lie on the plane before the first of them is cut.
void ZelVisClipGeomTetrahedraGenerator::markVerticesOnPlane(const ZelMathPlane& plane, int geometryNumber, int section)
{
    // On edges across a huge cube the ends take in more than the band.
    const double band = std::max(onPlaneBand, 4e-13 * m_halfSize);
    for (int i = 0; i < m_tetrahedra.Count(); ++i)
        for (int k = 0; k < 4; ++k) {
            auto* corner = m_tetrahedra[i]->GetVertices()[k];
            if (plane.DistanceTo(corner->point) < band) corner->AddGeomAndSectionNum(geometryNumber, section);
        }
}

// Old cells stay alive and in place until their children have been linked, since children find
// their neighbours through the parents. On failure the old cells remain in m_tetrahedra, and
// ComputeTetrahedronList then drops them.
HRESULT ZelVisClipGeomTetrahedraGenerator::DividedSpaceByPlanSection(const ZelVisClippingGeom* geometry,
                                                                     int geometryNumber, int section)
{
    if (!geometry) return E_FAIL;
    ZelMathPlane plane;
    ZelMathVector clipVector;
    if (geometry->GetSectionPlane(section, plane, clipVector) != S_OK || clipVector == ZelMathVector())
        return S_OK; // switched off, or without a plane
    markVerticesOnPlane(plane, geometryNumber, section);

    const int count = m_tetrahedra.Count();
    // Done for the whole partition before the first cut, as cutting one cell also looks at the
    // state of its neighbours.
    for (int i = 0; i < count; ++i) m_tetrahedra[i]->InitForSubdivision();

    list<ZelVisTetrahedron> next;
    const auto replace = [&](ZelVisTetrahedron* cell, Cut& cut) {
        // Checked while cutting too, so that a single section cannot run far past the limit before
        // the caller counts the cells.
        if (next.Count() > mostTetrahedra) return E_FAIL;
        return ComputeTetrahedronChildren(cell, cut.type, cut.points, cut.edges, cut.onPlane, next);
    };

    // Cells that the section reaches.
    HRESULT result = S_OK;
    list<ZelVisTetrahedron> waiting;
    for (int i = 0; i < count && result == S_OK; ++i) {
        auto* cell = m_tetrahedra[i];
        Cut cut;
        // Set beforehand, because type 6 takes it back in ComputeTetrahedronChildren. A cell that
        // is not done afterwards has given no child yet and goes to the waiting list.
        cell->SetSubdivisionDone(true);
        cut.type =
            cell->IntersectWithPlane(geometry, plane, geometryNumber, section, cut.points, cut.edges, cut.onPlane);
        result = replace(cell, cut);
        if (!cell->IsSubdivisionDone()) waiting.Append(cell);
    }

    // The others follow the cuts of their neighbours. Some of these don't close, and lead to new ones further on; a
    // sweep without a new one is the last.
    const auto follow = [&](ZelVisTetrahedron* cell, Cut& cut) {
        int computed = 0;
        cut.type = cell->IntersectWithPlaneForLimitrophTetrahedron(geometry, plane, geometryNumber, section, cut.points,
                                                                   cut.edges, cut.onPlane, computed);
    };
    for (bool hasNew = true; hasNew && result == S_OK;) {
        hasNew = false;
        for (int i = 0; i < waiting.Count(); ++i) {
            const int known = countCuts(*waiting[i]);
            if (known < 2) continue; // one always closes
            Cut cut;
            // The resulting cut is dropped here. What matters is the cut points this leaves on the
            // cell's edges, which the count then compares.
            follow(waiting[i], cut);
            hasNew |= countCuts(*waiting[i]) > known;
        }
    }
    // Division waits until the sweeps bring no new cut point, so that a cell is not divided before
    // a neighbour has passed on its last cut.
    for (int i = 0; i < waiting.Count() && result == S_OK; ++i) {
        Cut cut;
        waiting[i]->SetSubdivisionDone(true);
        follow(waiting[i], cut);
        result = replace(waiting[i], cut);
    }

    // This needs a loop of its own: a child can only be linked to the children of a neighbour once
    // that neighbour has been divided.
    for (int i = 0; i < count && result == S_OK; ++i) result = m_tetrahedra[i]->ComputeNeighbourForChildren();
    if (result != S_OK) {
        ZelVisReleaseAll(next);
        return E_FAIL;
    }
    EmptyTetrahedron();
    // The references pass over with the list, so next must not be released afterwards.
    m_tetrahedra = next;
    // Degenerate cells go at once, needless ones when the partition has grown.
    if (m_tetrahedra.Count() < 2 * std::max(fewTetrahedra, m_afterCoarsening)) {
        coarsen(false);
        return S_OK;
    }
    // Comes before coarsening because a corner with fewer pairs finds more corners to collapse
    // onto.
    forgetOutside(geometryNumber, section);
    // A pass tries a corner once, and its collapses can open the way for others. From 5000 cells,
    // another pass follows if fewer than 4500 remain.
    do {
        m_afterCoarsening = m_tetrahedra.Count();
        coarsen(true);
    } while (m_tetrahedra.Count() < 0.9 * m_afterCoarsening);
    return S_OK;
}

// Children

HRESULT ZelVisClipGeomTetrahedraGenerator::AddTetrahedron(list<ZelVisTetrahedron>& tetrahedra,
                                                          ZelVisTetrahedron* tetrahedron)
{
    if (!tetrahedron) return E_FAIL;
    // The list holds a reference of its own, so callers may let go of theirs, and an undivided
    // cell survives the release of the old list.
    tetrahedron->AddRef();
    tetrahedra.Append(tetrahedron);
    return S_OK;
}

// Types 0 and 5 pass the cell on whole and 6 puts it off. Type 4 cuts through two corners and one
// edge into two cells, type 3 through one corner and two edges into three. Type 1 takes one corner
// off and leaves a prism, type 2 cuts four edges and leaves two prisms. Prisms are divided further
// into tetrahedra.
HRESULT ZelVisClipGeomTetrahedraGenerator::ComputeTetrahedronChildren(ZelVisTetrahedron* t, int type,
                                                                      ZelVisPolyhedronVertex** cutPoints, int* cutEdges,
                                                                      int* onPlane, list<ZelVisTetrahedron>& newList)
{
    if (!t) return E_FAIL;
    auto* const* v = t->GetVertices();
    Vertex* const p[] = {cutPoints[0], cutPoints[1], cutPoints[2], cutPoints[3]};
    // Children of other cells are already in newList. Those from this index on belong to t and are
    // joined at the end.
    const int first = newList.Count();

    // Each child lies on the parent faces that its link tells, and joins the list.
    const auto addTetrahedron = [&](Vertex* a, Vertex* b, Vertex* c, Vertex* d, int on0, int on1, int on2, int on3) {
        const auto child = ZelRef<ZelVisTetrahedron>::Take(ZelVisTetrahedron::Create(a, b, c, d));
        // Entry k is the parent face that holds the child's face opposite its corner k, or -1 for
        // a face inside the parent.
        char link[] = {char(on0), char(on1), char(on2), char(on3)};
        return child && t->SetNewSubdivision(child.Get(), link) == S_OK ? AddTetrahedron(newList, child.Get()) : E_FAIL;
    };
    const auto divide = [&](ZelVisPentahedron& child, char* link) {
        // Side faces that no neighbour has split yet take the shorter diagonal: thin cells multiply at later cuts.
        HRESULT found[3];
        Vertex* ends[3][2];
        for (int side = 0; side < 3; ++side) {
            found[side] = child.FaceSubdivision(side + 1, t, link, ends[side][0], ends[side][1]);
            if (found[side] == S_OK) continue;
            Vertex* q[4];
            found[side] = child.GetPointsFromFace(side + 1, q);
            // The four points go around the face, so its diagonals run from 0 to 2 and from 1 to
            // 3.
            const int from = isShorter(q[0], q[2], q[1], q[3]) ? 0 : 1;
            ends[side][0] = q[from], ends[side][1] = q[from + 2];
        }
        // The three diagonals must be settled first. A side split differently from the cell next
        // to it would leave triangles without a partner.
        if (child.DivideInTetrahedronWithNeighboursInfo(found[0], found[1], found[2], ends[0][0], ends[0][1],
                                                        ends[1][0], ends[1][1], ends[2][0], ends[2][1]) != S_OK)
            return E_FAIL;
        // There are eight places for the cells, and AddTetrahedron passes over the empty ones. A
        // prism needs at least three tetrahedra, which is why the third place decides about
        // success.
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
        // The mark lets coarsen find the cell even while the partition is small. A cell that is
        // already marked otherwise keeps its mark.
        if (t->GetValidity() == ZelVisTetrahedron::Valid) t->SetValidity(ZelVisTetrahedron::Degenerate);
        [[fallthrough]];
    case 0: return AddTetrahedron(newList, t);
    case 6: t->SetSubdivisionDone(false); return S_OK;

    case 4: {
        // The plane holds corners a and b and cuts the edge from i to j. With a = 0, b = 1, i = 2
        // and j = 3 the first child has corners 0, 1, the cut point and 2, and the links 0, 1, 3
        // and -1; the -1 is the cut itself.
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
        int s = 0;
        while (s < 4 && !(isEnd(cutEdges[0], s) && isEnd(cutEdges[1], s))) ++s;
        if (s == 4) return E_FAIL;
        // s is the corner where both cut edges meet, and o0 and o1 are their far ends. The pyramid
        // has its top at w and stands on the two cut points with o1 and o0.
        const int o0 = otherEnd(cutEdges[0], s), o1 = otherEnd(cutEdges[1], s);
        if (addTetrahedron(v[w], p[0], p[1], v[s], w, o0, o1, -1) != S_OK) return E_FAIL;

        auto* behind = t->GetAdjacentTetrahedronFromFace(w);
        // If the cell behind has been divided, its children tell the diagonal: a triangle of both
        // cut points and o0 exists there only if it runs from the second cut point to o0.
        // Otherwise the shorter diagonal is taken, and that cell follows later.
        const bool isSplit = behind && behind->GetSubdivisionType() != 0;
        const bool fromP1 =
            isSplit ? behind->GetSubTetraForFace(p[0], p[1], v[o0]) != nullptr : isShorter(p[1], v[o0], p[0], v[o1]);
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
        // Edges count from 1, so a fourth entry other than 0 is a fourth cut, which does not fit
        // one corner coming off.
        if (apex == 4 || cutEdges[3]) return E_FAIL;
        const int o[] = {otherEnd(cutEdges[0], apex), otherEnd(cutEdges[1], apex), otherEnd(cutEdges[2], apex)};
        if (addTetrahedron(v[apex], p[0], p[1], p[2], -1, o[0], o[1], o[2]) != S_OK) return E_FAIL;

        // Both bases keep the same order: cut point k lies on the edge that leads to o[k]. Mixed
        // up, the side faces of the prism would twist.
        Vertex *base1[] = {p[0], p[1], p[2]}, *base2[] = {v[o[0]], v[o[1]], v[o[2]]};
        // First base, three sides, second base. The first is the cut and lies inside the parent.
        // The side between corners 0 and 1 lies on the face opposite o[2], the next opposite o[0],
        // the last opposite o[1], and the second base opposite the apex.
        char link[] = {-1, char(o[2]), char(o[0]), char(o[1]), char(apex)};
        const auto rest = ZelRef<ZelVisPentahedron>::Take(ZelVisPentahedron::Create(base1, base2));
        if (!rest || t->SetNewSubdivision(rest.Get(), link) != S_OK || divide(*rest, link) != S_OK) return E_FAIL;
        break;
    }

    case 2: {
        Vertex *cuts[] = {p[0], p[1], p[2], p[3]}, *bases[4][3];
        char links[2][5];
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
            if (newList[i]->GetAdjacentTetrahedronFromFace(face)) continue;
            Vertex* triangle[3];
            newList[i]->GetOthersVertices(face, triangle);
            // Later cells are enough, as earlier ones have already looked for this one. Faces on
            // the parent's own faces find no partner here and get theirs from
            // ComputeNeighbourForChildren.
            for (int j = i + 1; j < newList.Count(); ++j)
                if (ZelVisTetrahedron::Join(newList[i], newList[j], triangle) == S_OK) break;
        }
    return S_OK;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::CreatePentahedraFromTetrahedron(Vertex** cutPoints, const int* cutEdges,
                                                                           const ZelVisTetrahedron* t, Vertex** baseA1,
                                                                           Vertex** baseA2, Vertex** baseB1,
                                                                           Vertex** baseB2, char* linkA, char* linkB)
{
    // Corners of the four bases: 0 to 3 of the tetrahedron, from 11 the cut point on edge 1 and so on.
    struct Split {
        int edges; // one bit each
        int bases[4][3];
        int links[2][5];
    };
    // A plane that cuts four edges misses two opposite ones, which leaves three cases. Cut edges
    // 2, 3, 4 and 5 give 4 + 8 + 16 + 32 = 0b111100: corners 0 and 1 lie on one side, 2 and 3 on
    // the other, and each pair makes a prism. Links have the order of type 1, and the -1 marks the
    // side where both prisms meet.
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
        // Stored by edge number, so the order in which the cuts were found does not matter.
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

// Collapse of degenerate cells

HRESULT ZelVisClipGeomTetrahedraGenerator::ReplacePoint(Vertex* a, Vertex* b, ZelVisTetrahedron* t)
{
    if (!t || !a || !b || a == b) return E_FAIL;
    // The corner on more sections stays, as moving it would disturb more of them. With equal
    // numbers a stays.
    const bool keepsA = a->GetPairs().size() >= b->GetPairs().size();
    Vertex &kept = keepsA ? *a : *b, &removed = keepsA ? *b : *a;
    return collapse(kept, removed, cellsAround(removed, t));
}

// Spreads from cell to cell through shared faces. The first cell must hold the corner, since it is
// taken without a test.
std::vector<ZelVisTetrahedron*> ZelVisClipGeomTetrahedraGenerator::cellsAround(Vertex& corner, ZelVisTetrahedron* first)
{
    std::vector<ZelVisTetrahedron*> ring{first};
    std::unordered_set<ZelVisTetrahedron*> seen{first};
    // By index, because the ring grows during the loop and its storage may move.
    for (size_t i = 0; i < ring.size(); ++i)
        for (int face = 0; face < 4; ++face) {
            auto* neighbour = ring[i]->GetAdjacentTetrahedronFromFace(face);
            if (neighbour && neighbour->BelongToPolyhedron(&corner) &&
                neighbour->GetValidity() != ZelVisTetrahedron::Removed && seen.insert(neighbour).second)
                ring.push_back(neighbour);
        }
    return ring;
}

// The cells along the edge vanish, the others around the removed corner are drawn to the one that stays.
HRESULT ZelVisClipGeomTetrahedraGenerator::collapse(Vertex& keptCorner, Vertex& removedCorner,
                                                    const std::vector<ZelVisTetrahedron*>& ring)
{
    // Held for the whole function: the cells let go of the removed corner one by one, and the last
    // of them could free it while it is still needed.
    const auto kept = ZelRef<ZelVisPolyhedronVertex>::Share(const_cast<ZelVisPolyhedronVertex*>(&keptCorner)),
               removed = ZelRef<ZelVisPolyhedronVertex>::Share(const_cast<ZelVisPolyhedronVertex*>(&removedCorner));

    // Where two cells would come to lie on each other, the space would fold.
    const auto apexBehind = [](ZelVisTetrahedron* cell, Vertex* opposite) -> Vertex* {
        // Gives the corner of the neighbour that the cell does not share, or null where the cell
        // has no neighbour.
        auto* neighbour = cell->GetAdjacentTetrahedronFromOppositeVertex(opposite);
        for (int i = 0; neighbour && i < 4; ++i)
            if (!cell->BelongToPolyhedron(neighbour->GetVertices()[i])) return neighbour->GetVertices()[i];
        return nullptr;
    };
    for (auto* cell : ring) {
        // A cell along the edge vanishes and brings the neighbours on its two sides together; with
        // the same far corner, both would have the same four corners. Any other cell would fall
        // onto its neighbour if that one already ends at the kept corner. Nothing has been changed
        // up to here, so a refusal leaves the partition as it was.
        Vertex* apex = apexBehind(cell, removed.Get());
        if (apex && apex == (cell->BelongToPolyhedron(kept.Get()) ? apexBehind(cell, kept.Get()) : kept.Get()))
            return E_FAIL;
    }

    for (auto* cell : ring) {
        if (!cell->BelongToPolyhedron(kept.Get())) continue;
        auto *first = cell->GetAdjacentTetrahedronFromOppositeVertex(kept.Get()),
             *second = cell->GetAdjacentTetrahedronFromOppositeVertex(removed.Get());
        // The two neighbours of a vanishing cell close the gap by taking each other in its place.
        // One may be missing at the surface of the cube, and then the other receives null.
        if (first) first->ReplaceAdjacentTetrahedron(cell, second);
        if (second) second->ReplaceAdjacentTetrahedron(cell, first);
        cell->SetValidity(ZelVisTetrahedron::Removed);
    }
    // The kept corner takes on the sections of the removed one, so that faces drawn to it still
    // count as part of them.
    kept->AddGeomAndSectionNum(removed.Get());
    for (auto* cell : ring)
        if (cell->GetValidity() != ZelVisTetrahedron::Removed) cell->ReplacePoint(removed.Get(), kept.Get());
    return S_OK;
}

// Unlike ReplacePoint, which does what it is told: only where all sections and the cube keep their shape.
bool ZelVisClipGeomTetrahedraGenerator::collapseSafely(Vertex& kept, Vertex& removed,
                                                       const std::vector<ZelVisTetrahedron*>& ring) const
{
    const bool hardlyMoves = removed.point.SquareDistanceTo(kept.point) < squaredShortEdge;
    for (unsigned int pair : removed.GetPairs()) {
        // The upper bits of a pair hold the geometry number.
        const bool onCube = int(pair >> 16) == m_geometries.Count();
        // A corner on sections A and B may move to one that also lies on both, but not to one on A
        // alone, because B would bend. Over a very short edge this is tolerated for sections,
        // though not for the cube, whose surface must stay flat.
        if ((!hardlyMoves || onCube) && !kept.IsInsideSection(pair)) return false;
    }
    for (const auto* cell : ring)
        if (!cell->BelongToPolyhedron(&kept) && turnsOver(*cell, removed, kept)) return false;
    return collapse(kept, removed, ring) == S_OK;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::RemoveInvalidTetrahedron(ZelVisTetrahedron* t)
{
    if (!t) return E_FAIL;
    int isSound[6];
    t->ComputeValidity(isSound);
    for (int e = 0; e < 6; ++e) {
        Vertex* ends[2];
        t->GetVerticesFromEdge(e, ends);
        // One collapse is enough, since t lies along the edge and vanishes with it. It is marked
        // as removed but stays in the list.
        if (!isSound[e] && ReplacePoint(ends[0], ends[1], t) == S_OK) return S_OK;
    }
    return E_FAIL;
}

// Cuts reach beyond their sections. Once the sections around one are cut too, the corners that hold none of its faces
// need not stay on its plane any longer.
void ZelVisClipGeomTetrahedraGenerator::forgetOutside(int lastGeometry, int lastSection)
{
    int sections = 0;
    m_geometries[lastGeometry]->GetSectionCount(sections);
    const auto isSurrounded = [&](int geometry, int section) {
        // After section 5 of 8, sections 0 to 3 count as surrounded, while 4 and 5 still wait.
        // After the last section, 7, the whole geometry does. The cube's number is higher than
        // that of any geometry, so its sides are never forgotten.
        return geometry < lastGeometry ||
               (geometry == lastGeometry && (section + 1 < lastSection || lastSection == sections - 1));
    };

    std::unordered_map<Vertex*, std::vector<unsigned int>> held;
    for (int i = 0; i < m_tetrahedra.Count(); ++i)
        for (int face = 0; face < 4; ++face) {
            Vertex* c[3];
            m_tetrahedra[i]->GetOthersVertices(face, c);
            // A section that holds the face must be on the three corners, so the pairs of the
            // first one suffice.
            for (unsigned int pair : c[0]->GetPairs()) {
                if (!c[1]->IsInsideSection(pair) || !c[2]->IsInsideSection(pair)) continue;
                int g = 0, s = 0;
                c[0]->ConvertGeomAndSectionNum(pair, g, s);
                // The order matters: isSurrounded turns away the cube's number, which is no valid
                // index into m_geometries.
                if (isSurrounded(g, s) && m_geometries[g]->IsTriangleInsideSection(g, s, c[0], c[1], c[2]))
                    for (Vertex* corner : c) held[corner].push_back(pair);
            }
        }

    std::unordered_set<ZelVisPolyhedronVertex*> visited;
    for (int i = 0; i < m_tetrahedra.Count(); ++i)
        for (int k = 0; k < 4; ++k) {
            auto* corner = m_tetrahedra[i]->GetVertices()[k];
            if (!visited.insert(corner).second) continue;
            // A corner without any such face gets an empty list here and so loses the pairs of its
            // surrounded sections.
            const auto& own = held[corner];
            corner->RemovePairs([&](unsigned int pair) {
                int g = 0, s = 0;
                corner->ConvertGeomAndSectionNum(pair, g, s);
                return isSurrounded(g, s) && std::find(own.begin(), own.end(), pair) == own.end();
            });
        }
}

// Cutting leaves degenerate cells, and far more corners than the sections need: without this, cells multiply with each
// section until nothing more fits. A partition that is still small only loses its degenerate cells.
void ZelVisClipGeomTetrahedraGenerator::coarsen(bool all)
{
    std::unordered_set<Vertex*> visited;
    std::vector<Vertex*> targets;
    bool collapsed = false;
    for (int i = 0; i < m_tetrahedra.Count(); ++i) {
        auto* t = m_tetrahedra[i];
        if (!all && t->GetValidity() != ZelVisTetrahedron::Degenerate) continue;
        // The mark is asked again for each corner, because collapsing one of them can remove the
        // cell itself.
        for (int k = 0; k < 4 && t->GetValidity() != ZelVisTetrahedron::Removed; ++k) {
            Vertex* corner = t->GetVertices()[k];
            if (!visited.insert(corner).second) continue;
            const auto ring = cellsAround(*corner, t);
            bool stays = false;
            // The cube's sides are left out here, because collapseSafely keeps corners on them
            // anyway.
            for (unsigned int pair : corner->GetPairs())
                stays |= int(pair >> 16) != m_geometries.Count() && holdsOpenEnd(ring, *corner, pair);
            if (stays) continue;

            // To the nearest corner that will have it.
            targets.clear();
            for (const auto* cell : ring)
                for (int j = 0; j < 4; ++j)
                    if (cell->GetVertices()[j] != corner) targets.push_back(cell->GetVertices()[j]);
            std::sort(targets.begin(), targets.end(), [corner](Vertex* a, Vertex* b) {
                const double toA = a->point.SquareDistanceTo(corner->point),
                             toB = b->point.SquareDistanceTo(corner->point);
                // Equal distances are ordered by address. The same corner then stands in
                // neighbouring places, which unique needs to drop the repeats from several cells.
                return toA != toB ? toA < toB : a < b;
            });
            targets.erase(std::unique(targets.begin(), targets.end()), targets.end());
            // A refused target changes nothing, so the ring stays right for the next one.
            for (Vertex* target : targets)
                if (collapseSafely(*target, *corner, ring)) {
                    collapsed = true;
                    break;
                }
        }
    }
    if (!collapsed) return;

    // Removed cells stay listed until the loop above has ended, as it goes by index. Their
    // references are released here, and those of the others move to the new list.
    list<ZelVisTetrahedron> remaining;
    for (int i = 0; i < m_tetrahedra.Count(); ++i) {
        if (m_tetrahedra[i]->GetValidity() == ZelVisTetrahedron::Removed)
            m_tetrahedra[i]->Release();
        else
            remaining.Append(m_tetrahedra[i]);
    }
    m_tetrahedra = remaining;
}

HRESULT ZelVisClipGeomTetrahedraGenerator::RemoveTetrahedron(list<ZelVisTetrahedron>& tetrahedra, ZelVisTetrahedron* t)
{
    if (!t || tetrahedra.Remove(t) < 0) return E_FAIL;
    // Gives up the reference that the list held.
    t->Release();
    return S_OK;
}

// Tests that the cells fit together without gaps. A face without a neighbour must lie on one side
// of the cube, so cube has to be the geometry number used when the cube was made.
HRESULT CheckTetraedraList(list<ZelVisTetrahedron> tetrahedra, int cube)
{
    // Ends at the first null entry, so reading past the last cell has to give null.
    for (int i = 0; tetrahedra[i]; ++i) {
        auto* t = tetrahedra[i];
        for (int face = 0; face < 4; ++face) {
            auto* neighbour = t->GetAdjacentTetrahedronFromFace(face);
            if (!neighbour && !isOnCube(*t, face, cube)) return E_FAIL;
            if (!neighbour) continue;

            Vertex* corners[3];
            int itsFace = 0;
            t->GetOthersVertices(face, corners);
            // The neighbour must have the same three corners, point back through that very face,
            // and have another fourth corner; with the same one, both cells would fill the same
            // space.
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
    // The edge must be from 1 to 6, because it is used as an index without a check.
    i = ZelVisTetrahedron::EdgeEnds[edge - 1][0];
    j = ZelVisTetrahedron::EdgeEnds[edge - 1][1];
    return S_OK;
}
