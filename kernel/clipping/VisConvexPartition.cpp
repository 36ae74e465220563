#include "kernel/clipping/VisConvexPartition.h"

#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

using namespace zel;

namespace {
constexpr double relativeBand = 1e-12;                          // a thousand times what rounding does
constexpr size_t mostFaces = 300'000, mostVisits = 100'000'000; // one or two seconds each

// Visits the edges of an outline, the one that closes it first.
template<class Visit> void forEdges(const std::vector<int>& corners, Visit visit)
{
    for (int from = corners.back(); int to : corners) {
        visit(from, to);
        from = to;
    }
}

// What occurs twice goes, both of it; the rest comes out sorted.
template<class T> void dropTwins(std::vector<T>& items)
{
    std::sort(items.begin(), items.end());
    size_t count = 0;
    for (size_t i = 0; i < items.size(); ++i) {
        if (i + 1 < items.size() && items[i] == items[i + 1])
            ++i;
        else
            items[count++] = items[i];
    }
    items.resize(count);
}
}

VisConvexPartition::VisConvexPartition(double halfSize, int cube) : m_band(relativeBand * halfSize)
{
    for (int i = 0; i < 8; ++i) {
        const bool low[] = {(i & 1) != 0, (i & 2) != 0, (i & 4) != 0};
        const auto on = [&](int axis) { return low[axis] ? -halfSize : halfSize; };
        const auto vertex = ZelRef<ZelVisPolyhedronVertex>::Take(new ZelVisPolyhedronVertex({on(0), on(1), on(2)}));
        vertex->AddGeomAndSectionNum(cube, low[0] ? 1 : 0);
        vertex->AddGeomAndSectionNum(cube, low[1] ? 2 : 3);
        vertex->AddGeomAndSectionNum(cube, low[2] ? 5 : 4);
        AddCorner(vertex);
    }
    m_cells.emplace_back();
    for (int axis = 0; axis < 3; ++axis)
        for (int start : {0, 1 << axis}) {
            const int p = 1 << (axis + 1) % 3, q = 1 << (axis + 2) % 3;
            m_cells[0].push_back(int(m_faces.size()));
            m_faces.push_back({{start, start + p, start + p + q, start + q}, {0, -1}});
        }
}

VisConvexPartition::~VisConvexPartition() = default;

int VisConvexPartition::AddCorner(const ZelRef<ZelVisPolyhedronVertex>& vertex)
{
    m_corners.push_back({vertex});
    return int(m_corners.size()) - 1;
}

const ZelMathPoint& VisConvexPartition::At(int corner) const { return m_corners[corner].vertex->point; }

// Cutting

HRESULT VisConvexPartition::Cut(const ZelVisClippingGeom& geometry, int geometryNumber, int section)
{
    ZelMathPlane plane;
    ZelMathVector clipVector;
    if (geometry.GetSectionPlane(section, plane, clipVector) != S_OK || clipVector == ZelMathVector())
        return S_OK; // switched off, or without a plane
    m_visits += m_faces.size();
    if (m_faces.size() > mostFaces || m_visits > mostVisits) return E_FAIL;

    // One answer for each corner, so that all cells around it agree.
    for (auto& corner : m_corners) {
        corner.distance = plane.GetNormal() * (corner.vertex->point - plane.GetOrigin());
        corner.side = corner.distance > m_band ? Over : corner.distance < -m_band ? Under : On;
        if (std::abs(corner.distance) <= m_band) corner.vertex->AddGeomAndSectionNum(geometryNumber, section);
    }
    for (auto& face : m_faces) {
        face.sides = On;
        for (int corner : face.corners) face.sides |= m_corners[corner].side;
    }

    l_ZelVisClippingGeom::Limit limits[2];
    const int limitCount = geometry.GetLetter() ? geometry.GetLetter()->GetSectionLimits(section, limits) : 0;
    std::vector<int> entered;
    for (int c = 0; c < int(m_cells.size()); ++c) {
        int sides = On;
        for (int face : m_cells[c]) sides |= m_faces[face].sides;
        if (sides == Across && IsEntered(m_cells[c], {limits, size_t(limitCount)})) entered.push_back(c);
    }

    SplitEdges(entered, ZelVisPolyhedronVertex::Pack(geometryNumber, section));
    for (int c : entered)
        for (size_t i = 0, count = m_cells[c].size(); i < count; ++i)
            if (m_faces[m_cells[c][i]].sides == Across) SplitFace(m_cells[c][i]);
    for (int c : entered)
        if (!SplitCell(c)) return E_FAIL;
    return S_OK;
}

// Whether a part of the plane in the cell is inside all limits. Corners on a limit count as just there: a section that
// begins on a face of the cell and goes the other way must leave it whole.
bool VisConvexPartition::IsEntered(const Cell& cell, std::span<const l_ZelVisClippingGeom::Limit> limits) const
{
    return std::all_of(limits.begin(), limits.end(), [&](const l_ZelVisClippingGeom::Limit& limit) {
        const auto depth = [&](int corner) {
            const double d = limit.inwards * (At(corner) - limit.point);
            return std::abs(d) <= m_band ? 0 : d;
        };
        bool isInside = false;
        for (int f : cell)
            forEdges(m_faces[f].corners, [&](int a, int b) {
                const Corner &from = m_corners[a], &to = m_corners[b];
                if (isInside) return;
                if (from.side == On)
                    isInside = depth(a) > 0;
                else if ((from.side | to.side) == Across)
                    isInside = depth(a) * std::abs(to.distance) + depth(b) * std::abs(from.distance) > 0;
            });
        return isInside;
    });
}

// New corners where edges of the cells cross the plane, in all faces around these edges.
void VisConvexPartition::SplitEdges(const std::vector<int>& cells, unsigned int pair)
{
    std::unordered_map<uint64_t, int> cuts;
    const auto key = [](int a, int b) { return uint64_t(std::min(a, b)) << 32 | uint64_t(std::max(a, b)); };
    const auto isCrossed = [&](int a, int b) { return (m_corners[a].side | m_corners[b].side) == Across; };
    const auto cut = [&](int a, int b) {
        if (!isCrossed(a, b) || cuts.contains(key(a, b))) return;
        const Corner &from = m_corners[a], &to = m_corners[b];
        const double t = from.distance / (from.distance - to.distance);
        const auto vertex =
            ZelRef<ZelVisPolyhedronVertex>::Take(new ZelVisPolyhedronVertex(At(a) + t * (At(b) - At(a))));
        vertex->SetCommunGeomAndSectionNum(from.vertex.Get(), to.vertex.Get());
        vertex->AddGeomAndSectionNum(pair);
        cuts[key(a, b)] = AddCorner(vertex);
    };
    for (int c : cells)
        for (int f : m_cells[c])
            if (m_faces[f].sides == Across) forEdges(m_faces[f].corners, cut);

    std::vector<int> corners;
    for (auto& face : m_faces) {
        if (face.sides != Across) continue;
        corners.clear();
        forEdges(face.corners, [&](int a, int b) {
            const auto found = isCrossed(a, b) ? cuts.find(key(a, b)) : cuts.end();
            if (found != cuts.end()) corners.push_back(found->second);
            corners.push_back(b);
        });
        if (corners.size() > face.corners.size()) face.corners = corners;
    }
}

// The part above the plane becomes a face of its own.
void VisConvexPartition::SplitFace(int f)
{
    auto& corners = m_faces[f].corners;
    const auto hasSide = [&](Sides side) {
        return [this, side](int corner) { return m_corners[corner].side == side; };
    };
    std::rotate(corners.begin(), std::find_if(corners.begin(), corners.end(), hasSide(Over)), corners.end());
    const auto before = std::find_if(corners.begin(), corners.end(), hasSide(Under)) - 1,
               after = std::find_if(corners.rbegin(), corners.rend(), hasSide(Under)).base();

    // Where the plane grazes an edge, more than two corners lie on it. The cut is between the nearest.
    auto from = before, to = after;
    for (auto i = before; hasSide(On)(*i); --i)
        for (auto j = after; j != corners.end() && hasSide(On)(*j); ++j)
            if (At(*i).SquareDistanceTo(At(*j)) < At(*from).SquareDistanceTo(At(*to))) from = i, to = j;

    Face above{{to, corners.end()}, {m_faces[f].cells[0], m_faces[f].cells[1]}, Over};
    above.corners.insert(above.corners.end(), corners.begin(), from + 1);
    corners = {from, to + 1};
    m_faces[f].sides = Under;
    for (int cell : above.cells)
        if (cell >= 0) m_cells[cell].push_back(int(m_faces.size()));
    m_faces.push_back(std::move(above));
}

// The part above the plane becomes a cell of its own. A new face between them has the border of the faces below.
bool VisConvexPartition::SplitCell(int c)
{
    Cell below, above;
    std::set<std::array<int, 2>> border; // edges of one face below, both ways
    const auto toggle = [&](int a, int b) {
        if (!border.insert({a, b}).second) border.erase({a, b});
    };
    for (int f : m_cells[c]) {
        const bool isBelow = (m_faces[f].sides & Under) != 0;
        (isBelow ? below : above).push_back(f);
        if (!isBelow) continue;
        forEdges(m_faces[f].corners, [&](int a, int b) {
            if (m_corners[a].side == On && m_corners[b].side == On) toggle(a, b), toggle(b, a);
        });
    }
    const int newCell = int(m_cells.size());
    for (int f : above) std::replace(m_faces[f].cells, m_faces[f].cells + 2, c, newCell);

    // One way round, as a rule. Where the cell is thinner than the band, there may be several or none.
    for (std::vector<int> way; !border.empty();) {
        if (way.size() < 2) way = {(*border.begin())[0]};
        const auto edge = border.lower_bound({way.back(), -1});
        if (edge == border.end() || (*edge)[0] != way.back()) return false;
        const auto [from, to] = *edge;
        border.erase({from, to});
        border.erase({to, from});
        const auto loop = std::find(way.begin(), way.end(), to);
        if (loop == way.end()) {
            way.push_back(to);
            continue;
        }
        for (Cell* part : {&below, &above}) part->push_back(int(m_faces.size()));
        m_faces.push_back({{loop, way.end()}, {c, newCell}});
        way.erase(loop + 1, way.end());
    }
    m_cells[c] = std::move(below);
    m_cells.push_back(std::move(above));
    return true;
}

// Tetrahedra

// In the middle, on all sections that the corners share.
int VisConvexPartition::AddCentre(const std::vector<int>& corners)
{
    const auto vertex = ZelRef<ZelVisPolyhedronVertex>::Take(new ZelVisPolyhedronVertex(MiddleOf(corners)));
    vertex->AddGeomAndSectionNum(m_corners[corners[0]].vertex.Get());
    for (int c : corners) vertex->SetCommunGeomAndSectionNum(vertex.Get(), m_corners[c].vertex.Get());
    return AddCorner(vertex);
}

ZelMathPoint VisConvexPartition::MiddleOf(const std::vector<int>& corners) const
{
    ZelMathVector sum;
    for (int c : corners) sum += ZelMathVector(At(c));
    return ZelMathPoint() + sum / double(corners.size());
}

// All around the newest corner: if one lies on the straight between others it is that. Where several do, a new one in
// the middle helps.
std::vector<VisConvexPartition::Triangle> VisConvexPartition::CutIntoTriangles(const std::vector<int>& corners)
{
    int apex = *std::max_element(corners.begin(), corners.end());
    const auto normalOver = [&](int a, int b) { return (At(a) - At(apex)) ^ (At(b) - At(apex)); };
    ZelMathVector normal;
    forEdges(corners, [&](int a, int b) { normal += normalOver(a, b); });
    normal.Normalize();

    bool isSound = true;
    std::vector<Triangle> triangles;
    const auto add = [&](int a, int b) {
        if (a == apex || b == apex) return;
        const double longest = std::max(
            {At(a).SquareDistanceTo(At(b)), At(a).SquareDistanceTo(At(apex)), At(b).SquareDistanceTo(At(apex))});
        isSound &= normalOver(a, b) * normal > 2 * m_band * std::sqrt(longest);
        triangles.push_back({std::min(a, b), std::max(a, b), apex});
    };
    forEdges(corners, add);
    if (isSound) return triangles;

    triangles.clear();
    apex = AddCentre(corners);
    forEdges(corners, add);
    return triangles;
}

// Whether the corner is inside of a triangle of the surface, by more than what the band makes uncertain.
bool VisConvexPartition::IsOver(const Triangle& t, int corner, const ZelMathPoint& inside) const
{
    const ZelMathVector u = At(t[1]) - At(t[0]), v = At(t[2]) - At(t[0]), w = At(corner) - At(t[0]), normal = u ^ v;
    const double lengths[] = {u.Norm(), v.Norm(), w.Norm()}, volume = normal * w,
                 least = 2 * m_band * (lengths[0] * lengths[1] + lengths[1] * lengths[2] + lengths[2] * lengths[0]);
    return normal * (inside - At(t[0])) > 0 ? volume > least : volume < -least;
}

void VisConvexPartition::GetTetrahedra(list<ZelVisTetrahedron>& tetrahedra)
{
    const auto cornerCount = std::ptrdiff_t(m_corners.size());
    std::vector<std::vector<Triangle>> triangles;
    for (const auto& face : m_faces) triangles.push_back(CutIntoTriangles(face.corners));

    struct Wall {
        Triangle corners;
        ZelVisTetrahedron* cell;
    };
    std::vector<Wall> walls;
    std::vector<int> corners;
    std::vector<Triangle> surface;
    for (const Cell& cell : m_cells) {
        corners.clear();
        surface.clear();
        for (int f : cell) {
            corners.insert(corners.end(), m_faces[f].corners.begin(), m_faces[f].corners.end());
            surface.insert(surface.end(), triangles[f].begin(), triangles[f].end());
        }
        dropTwins(surface); // where two faces meet, the cell has no inside

        // From the newest corner to all triangles, or from the middle when that one lies in a plane with some.
        int apex = *std::max_element(corners.begin(), corners.end());
        const ZelMathPoint middle = MiddleOf(corners);
        if (!std::all_of(surface.begin(), surface.end(),
                         [&](const Triangle& t) { return t[2] == apex || IsOver(t, apex, middle); }))
            apex = AddCentre(corners);

        for (const Triangle& t : surface) {
            if (t[2] == apex) continue;
            const int own[] = {t[0], t[1], t[2], apex};
            const ZelVisPolyhedronVertex* vertices[4];
            for (int i = 0; i < 4; ++i) vertices[i] = m_corners[own[i]].vertex.Get();
            auto made = ZelRef<ZelVisTetrahedron>::Take(ZelVisTetrahedron::Create(vertices));
            tetrahedra.Append(made.Get());
            made.Detach();
            for (const auto& [p, q, r] : ZelVisTetrahedron::FaceCorners)
                walls.push_back({{own[p], own[q], own[r]}, tetrahedra[tetrahedra.Count() - 1]});
        }
    }

    // Corners come by rising numbers everywhere, so that the two sides of a wall are equal.
    std::sort(walls.begin(), walls.end(), [](const Wall& a, const Wall& b) { return a.corners < b.corners; });
    for (size_t i = 1; i < walls.size(); ++i) {
        const Wall &one = walls[i - 1], &other = walls[i];
        if (one.corners != other.corners) continue;
        const ZelVisPolyhedronVertex* shared[3];
        for (int k = 0; k < 3; ++k) shared[k] = m_corners[one.corners[k]].vertex.Get();
        ZelVisTetrahedron::Join(one.cell, other.cell, shared);
        ++i;
    }
    m_corners.erase(m_corners.begin() + cornerCount, m_corners.end());
}
