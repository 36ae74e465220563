// Triangles laid over the partition of the screen, one after the other: each cell is split into the part below the
// triangle and the parts beside it.
#include "kernel/clipping/ZelVisClipGeomScreenPartitionGenerator.h"
#include "kernel/clipping/ZelVisPolygon2D.h"
#include "kernel/clipping/ZelVisTriangleMerge.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathLine2D.h"

#include <algorithm>
#include <array>
#include <map>
#include <span>

namespace {
using Vertex = const ZelVisTriangle2DVertex;
using Corners = std::array<Vertex*, 3>;
using Chain = std::span<Vertex* const>;

constexpr double parameterBand = 1e-9;
constexpr double lineBand = 1e-6;    // pixels
constexpr size_t mostCells = 50'000; // a few seconds' work
constexpr double nothing = 1e-8;     // square pixels; what is merely thin stays, else there would be gaps

double turn(Vertex* a, Vertex* b, Vertex* c) { return ZelVisTurn(a->point, b->point, c->point); }

// How far to the right of the way from a to b, in pixels; 0 without a way.
double beyond(Vertex* a, Vertex* b, Vertex* c)
{
    const double length = (b->point - a->point).Norm();
    return length > 0 ? -turn(a, b, c) / length : 0;
}

// In the order in which the turn isn't negative.
Corners GiveSameOrientationToTriangles2D(const ZelVisTriangle2D& triangle)
{
    Corners corners{triangle.GetVertex(0), triangle.GetVertex(1), triangle.GetVertex(2)};
    if (turn(corners[0], corners[1], corners[2]) < 0) std::swap(corners[0], corners[2]);
    return corners;
}

// Whether an edge of the first has the whole other one beyond it.
bool areApart(const Corners& a, const Corners& b)
{
    for (int i = 0; i < 3; ++i)
        if (std::ranges::all_of(b, [&](Vertex* corner) { return turn(a[i], a[(i + 1) % 3], corner) <= 0; }))
            return true;
    return false;
}

// Where edges cross. Neighbouring cells ask for the same edges, and so keep common corners.
class Crossings {
public:
    // Null when the edges a-b and c-d don't meet.
    Vertex* ComputeIntersectionPoint(Vertex* a, Vertex* b, Vertex* c, Vertex* d)
    {
        std::array<Vertex*, 2> first{std::min(a, b), std::max(a, b)}, second{std::min(c, d), std::max(c, d)};
        if (second < first) std::swap(first, second);
        const auto [entry, isNew] = m_known.try_emplace({first[0], first[1], second[0], second[1]});
        if (isNew) {
            for (int i = 0; i < 4; ++i) entry->second.ends[i] = ZelRef<Vertex>::Share(entry->first[i]);
            entry->second.crossing = Cross(a, b, c, d);
        }
        return entry->second.crossing.Get();
    }

private:
    struct Known {
        ZelRef<Vertex> ends[4], crossing; // the ends are held, since they are found by their addresses
    };
    static ZelRef<Vertex> Cross(Vertex* a, Vertex* b, Vertex* c, Vertex* d)
    {
        const ZelMathPoint2D &p = a->point, &q = b->point, &r = c->point, &s = d->point;
        if (p == q || r == s) return {};
        if (p == r || p == s) return ZelRef<Vertex>::Share(a);
        if (q == r || q == s) return ZelRef<Vertex>::Share(b);

        double t = 0, u = 0;
        if (!ZelMathLine2D(p, q).Intersect({r, s}, t, u)) return {};
        const auto isOn = [](double x) { return x >= -parameterBand && x <= 1 + parameterBand; };
        if (!isOn(t) || !isOn(u)) return {};
        if (t <= parameterBand) return ZelRef<Vertex>::Share(a);
        if (t >= 1 - parameterBand) return ZelRef<Vertex>::Share(b);
        if (u <= parameterBand) return ZelRef<Vertex>::Share(c);
        if (u >= 1 - parameterBand) return ZelRef<Vertex>::Share(d);
        return ZelRef<Vertex>::Take(new ZelVisTriangle2DVertex(p.x + t * (q.x - p.x), p.y + t * (q.y - p.y)));
    }

    std::map<std::array<Vertex*, 4>, Known> m_known;
};

// The triangles that replace a cell.
class Pieces {
public:
    Pieces(const ZelVisTriangle2D& cell, const ZelVisTriangle2D& laid, list<ZelVisTriangle2D>& pieces)
        : m_cell(cell), m_laid(laid), m_pieces(pieces)
    {
    }
    bool AddCovered(Chain outline) // a convex one; false when there is next to nothing in it
    {
        const int before = m_pieces.Count();
        for (size_t i = 2; i < outline.size(); ++i) Add(outline[0], outline[i - 1], outline[i], true);
        return m_pieces.Count() > before;
    }
    // The ring between the cell and a convex outline within it, which may touch it. Each corner of the cell takes the
    // edges that it sees, from one that is seen best on.
    void AddBeside(const Corners& cell, Chain outline)
    {
        const size_t count = outline.size();
        size_t first = 0, start = 0;
        double farthest = lineBand;
        for (size_t i = 0; i < 3; ++i)
            for (size_t k = 0; k < count; ++k)
                if (const double far = beyond(outline[k], outline[(k + 1) % count], cell[i]); far > farthest) {
                    farthest = far;
                    first = i;
                    start = k;
                }
        for (size_t i = 0, k = 0; i < 3 || k < count;) {
            Vertex *corner = cell[(first + i) % 3], *from = outline[(start + k) % count],
                   *to = outline[(start + k + 1) % count];
            if (k < count && (i == 3 || beyond(from, to, corner) >= -lineBand)) {
                Add(corner, to, from, false);
                ++k;
            } else {
                Add(corner, cell[(first + i + 1) % 3], from, false);
                ++i;
            }
        }
    }

private:
    void Add(Vertex* a, Vertex* b, Vertex* c, bool isCovered)
    {
        auto* const piece = new ZelVisTriangle2D(a, b, c);
        if (piece->GetArea() < nothing) {
            piece->Release();
            return;
        }
        piece->SetGeomAndSectionNum(&m_cell);
        if (isCovered) piece->AddFirstGeomAndSectionNum(&m_laid);
        m_pieces.Append(piece);
    }

    const ZelVisTriangle2D &m_cell, &m_laid;
    list<ZelVisTriangle2D>& m_pieces;
};

// False when the cell stays as it is; otherwise its reference goes over to the pieces.
bool ComputeTriangle2DOverlapping(ZelVisTriangle2D& cell, const ZelVisTriangle2D& laid, Crossings& crossings,
                                  list<ZelVisTriangle2D>& pieces)
{
    const Corners u = GiveSameOrientationToTriangles2D(cell), t = GiveSameOrientationToTriangles2D(laid);
    if (areApart(u, t) || areApart(t, u) || cell.IsCoveredByFirstOf(laid)) return false;

    // Along the cell's border: its corners, and where the laid triangle's border crosses it.
    struct Stop {
        Vertex* vertex;
        bool isBelow;
    };
    std::vector<Stop> border;
    const auto stopAt = [&](Vertex* vertex) { return std::ranges::find(border, vertex, &Stop::vertex); };
    for (Vertex* corner : u) {
        int isBelow = 0;
        laid.IsVertexInside(corner, isBelow);
        border.push_back({corner, isBelow != 0});
    }
    for (int i = 0; i < 3; ++i) {
        Vertex *from = u[i], *to = u[(i + 1) % 3];
        const auto along = [&](const Stop& stop) {
            return (stop.vertex->point - from->point) * (to->point - from->point);
        };
        std::vector<Stop> met;
        for (int k = 0; k < 3; ++k) {
            Vertex* const crossing = crossings.ComputeIntersectionPoint(from, to, t[k], t[(k + 1) % 3]);
            if (const auto known = stopAt(crossing); known != border.end())
                known->isBelow = true;
            else if (crossing && std::ranges::find(met, crossing, &Stop::vertex) == met.end())
                met.push_back({crossing, true});
        }
        std::ranges::sort(met, {}, along);
        border.insert(stopAt(from) + 1, met.begin(), met.end());
    }
    if (std::ranges::all_of(border, &Stop::isBelow)) {
        cell.AddFirstGeomAndSectionNum(&laid);
        pieces.Append(&cell);
        return true;
    }

    // Corners of the laid triangle within the cell stand side by side in the outline of what lies below, at the place
    // that they bulge out from most.
    std::vector<Vertex*> within, below;
    for (Vertex* corner : t) {
        int isWithin = 0;
        cell.IsVertexInside(corner, isWithin);
        if (isWithin && std::ranges::none_of(border, [&](const Stop& s) { return s.vertex->point == corner->point; }))
            within.push_back(corner);
    }
    if (within.size() == 2 && within[0] == t[0] && within[1] == t[2]) std::swap(within[0], within[1]);
    std::erase_if(border, [](const Stop& stop) { return !stop.isBelow; });
    size_t place = 0;
    double farthest = -1;
    for (size_t i = 0; i < border.size(); ++i) {
        below.push_back(border[i].vertex);
        if (within.empty()) continue;
        const double far = beyond(border[i].vertex, border[(i + 1) % border.size()].vertex, within[0]);
        if (far <= farthest) continue;
        farthest = far;
        place = i + 1;
    }
    below.insert(below.begin() + place, within.begin(), within.end());

    Pieces parts(cell, laid, pieces);
    if (!parts.AddCovered(below)) return false; // they only touch
    parts.AddBeside(u, below);
    cell.Release();
    return true;
}

// The cells with their boxes side by side, since each laid triangle is compared with them all.
class Partition {
public:
    Partition() = default;
    Partition(const Partition&) = delete;
    Partition& operator=(const Partition&) = delete;
    ~Partition()
    {
        for (const Cell& cell : m_cells) cell.triangle->Release();
    }

    size_t Count() const { return m_cells.size(); }
    void Add(const list<ZelVisTriangle2D>& triangles) // with their references
    {
        for (int i = 0; i < triangles.Count(); ++i) m_cells.push_back({triangles[i], BoxOf(*triangles[i])});
    }
    void TakeAll(list<ZelVisTriangle2D>& triangles)
    {
        for (const Cell& cell : m_cells) triangles.Append(cell.triangle);
        m_cells.clear();
    }
    void Lay(const ZelVisTriangle2D& triangle, list<ZelVisTriangle2D>& pieces)
    {
        const Box box = BoxOf(triangle);
        for (size_t i = 0; i < m_cells.size();) {
            const Box& other = m_cells[i].box;
            if (other.left >= box.right || other.right <= box.left || other.top >= box.bottom ||
                other.bottom <= box.top ||
                !ComputeTriangle2DOverlapping(*m_cells[i].triangle, triangle, m_crossings, pieces)) {
                ++i;
                continue;
            }
            m_cells[i] = m_cells.back();
            m_cells.pop_back();
        }
    }

private:
    struct Box {
        double left, right, top, bottom;
    };
    struct Cell {
        ZelVisTriangle2D* triangle;
        Box box;
    };
    static Box BoxOf(const ZelVisTriangle2D& triangle)
    {
        const ZelMathPoint2D &a = triangle.GetVertex(0)->point, &b = triangle.GetVertex(1)->point,
                             &c = triangle.GetVertex(2)->point;
        return {std::min({a.x, b.x, c.x}), std::max({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}),
                std::max({a.y, b.y, c.y})};
    }

    std::vector<Cell> m_cells;
    Crossings m_crossings;
};
}

HRESULT ZelVisClipGeomScreenPartitionGenerator::ComputeTriangles2DOverlapping(
    list<ZelVisTriangle2D>& triangles, float width, float height, const ZelVisTriangle2DVertex* leftTop,
    const ZelVisTriangle2DVertex* leftBottom, const ZelVisTriangle2DVertex* rightTop,
    const ZelVisTriangle2DVertex* rightBottom, list<ZelVisTriangle2D>& partition)
{
    const auto hold = [](Vertex* corner, double x, double y) {
        return corner ? ZelRef<Vertex>::Share(corner) : ZelRef<Vertex>::Take(new ZelVisTriangle2DVertex(x, y));
    };
    const auto a = hold(leftTop, 0, 0), b = hold(rightTop, width, 0), c = hold(rightBottom, width, height),
               d = hold(leftBottom, 0, height);
    list<ZelVisTriangle2D> laid, cells;
    cells.Append(new ZelVisTriangle2D(a.Get(), b.Get(), c.Get()));
    cells.Append(new ZelVisTriangle2D(a.Get(), c.Get(), d.Get()));
    SimplifyTriangle2DList(triangles, laid);

    Partition all;
    all.Add(cells);
    size_t many = 16;
    for (int i = 0; i < laid.Count() && all.Count() <= mostCells; ++i) {
        if (!laid[i]->IsValid()) continue;
        list<ZelVisTriangle2D> pieces, merged;
        all.Lay(*laid[i], pieces);
        // Merging all cells each time would take too long.
        const bool isTimeToMerge = all.Count() + pieces.Count() > many || i + 1 == laid.Count();
        if (isTimeToMerge) all.TakeAll(pieces);
        SimplifyTriangle2DList(pieces, merged);
        all.Add(merged);
        if (isTimeToMerge) many = 2 * all.Count();
    }
    ZelVisReleaseAll(laid);
    if (all.Count() > mostCells) return E_FAIL;
    all.TakeAll(partition);
    return S_OK;
}

// Fewer, larger triangles

void ZelVisClipGeomScreenPartitionGenerator::SimplifyTriangle2DList(list<ZelVisTriangle2D>& triangles,
                                                                    list<ZelVisTriangle2D>& simplified)
{
    ZelVisMergeByKind(
        triangles,
        [](const ZelVisTriangle2D& triangle) {
            ZelRawCollint geometries, sections, facings;
            triangle.GetGeomAndSectionNum(geometries, sections, facings);
            std::vector<int> key;
            for (int i = 1; i <= geometries.Size(); ++i) key.insert(key.end(), {geometries[i], sections[i]});
            return key;
        },
        [this](list<ZelVisTriangle2D>& kind) {
            list<ZelVisTriangle2D> larger;
            SimplifyCoPlanarTriangle2DList(kind, larger);
            kind = larger;
        });
    for (int i = 0; i < triangles.Count(); ++i) simplified.Append(triangles[i]);
    triangles.Empty();
}

void ZelVisClipGeomScreenPartitionGenerator::SimplifyCoPlanarTriangle2DList(list<ZelVisTriangle2D>& triangles,
                                                                            list<ZelVisTriangle2D>& simplified)
{
    ZelVisPolygon2DFromTriangle polygon;
    ZelVisMergeTriangles(triangles, polygon, [](const ZelVisTriangle2D& t) { return t.GetArea(); });
    for (int i = 0; i < triangles.Count(); ++i) simplified.Append(triangles[i]);
    triangles.Empty();
}
