#include "kernel/refinement/Mesh.h"
#include "kernel/refinement/lodData.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <new>
#include <span>

namespace {
constexpr double kForbidden = std::numeric_limits<double>::infinity();
constexpr int kMinFacets = 12, kMaxTriangles = 1500000;
constexpr double kMinRatio = 0.3;
// A point with more facets is neither removed nor given further ones: the time for one point stays bounded.
constexpr int kMaxFacetsOfPoint = 128;
constexpr double kMinFacing = 0.4;  // cosine between a facet and the surface that its corners had
constexpr double kThinFacet = 1e-3; // height over length
constexpr float kSameTexture = 1e-5f;
// Another surface may go on at the border, with levels of its own, and a gap between them shows before all else.
constexpr double kBorderWeight = 16;

// Collapses points into neighbours, cheapest first. The cost of a collapse is the distance by which the surface moves.
class Decimator {
public:
    explicit Decimator(MESH& mesh)
        : m_mesh(mesh), m_cost(mesh.points.size(), kForbidden), m_target(mesh.points.size(), -1),
          m_modified(mesh.points.size(), 0), m_mark(mesh.points.size(), 0)
    {
        for (size_t p = 0; p < m_cost.size(); ++p) touch(int(p));
    }

    // One step: everything below a threshold that lies a little above the cheapest collapse. 0 when nothing is left to
    // be done.
    int MeshLodCompute()
    {
        if (m_mesh.facetCount <= kMinFacets) return 0;
        evaluateTouched();
        const double threshold = chooseThreshold();
        if (threshold == kForbidden) return 0;

        std::vector<int> candidates;
        for (int p : m_alive)
            if (m_cost[p] < threshold) candidates.push_back(p);
        while (!candidates.empty()) {
            for (int p : candidates) {
                // What a collapse of this round has touched waits for the next one: so they spread over the surface.
                if (m_modified[p]) continue;
                if (!isCollapsible(p, m_target[p])) {
                    touch(p);
                    continue;
                }
                FacetElimination(p, m_target[p]);
                if (m_mesh.facetCount <= kMinFacets) return 0;
            }
            candidates = evaluateTouched();
            std::erase_if(candidates, [&](int p) { return !(m_cost[p] < threshold); });
        }
        return 1;
    }

private:
    struct Edge {
        int a, b;
        ZelMathVector toA, toB, normal; // from P; the facet's normal
    };
    using Corners = std::array<int, 2>;

    void touch(int p)
    {
        if (m_modified[p]) return;
        m_modified[p] = 1;
        m_touched.push_back(p);
    }

    std::vector<int> evaluateTouched()
    {
        std::vector<int> touched;
        touched.swap(m_touched);
        std::erase_if(touched, [&](int p) { return !m_mesh.points[p].active; });
        for (int p : touched) {
            m_modified[p] = 0;
            evaluate(p);
        }
        return touched;
    }

    double chooseThreshold()
    {
        constexpr double weight = 0.01;
        if (m_alive.empty())
            for (size_t p = 0; p < m_cost.size(); ++p) m_alive.push_back(int(p));
        std::erase_if(m_alive, [&](int p) { return !m_mesh.points[p].active; });
        double least = kForbidden, sum = 0;
        size_t count = 0;
        for (int p : m_alive)
            if (m_cost[p] < kForbidden) least = std::min(least, m_cost[p]), sum += m_cost[p], ++count;
        if (!count) return kForbidden;
        return ((1 - weight) * least + weight * (sum / double(count))) * 1.01 + m_mesh.tolerance * 1e-3;
    }

    const ZelMathPoint& at(int p) const { return m_mesh.points[p].position; }

    // What P has around it: the edge opposite to it in each facet, and its neighbours in their order, a closed ring
    // around an inner point and an open one on the border. There is no ring where the surface isn't a simple sheet.
    void findRing(int p)
    {
        m_ring.clear();
        m_edges.clear();
        const POINT& point = m_mesh.points[p];
        if (point.facetCount < 2 || point.facetCount > kMaxFacetsOfPoint) return;
        for (int c = point.firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
            const int a = m_mesh.PointOf(NextCorner(c)), b = m_mesh.PointOf(PreviousCorner(c));
            m_edges.push_back({a, b, at(a) - at(p), at(b) - at(p), m_mesh.facets[c / 3].normal});
        }

        // Every neighbour has to be left once and reached once; the one that is never reached begins an open ring.
        int start = m_edges[0].a, starts = 0;
        for (const Edge& edge : m_edges) {
            int reached = 0, left = 0;
            for (const Edge& other : m_edges) reached += other.b == edge.a, left += other.a == edge.a;
            if (left > 1 || reached > 1) return;
            if (!reached) start = edge.a, ++starts;
        }
        if (starts > 1) return;
        m_closed = !starts;
        m_ring.push_back(start);
        for (size_t i = 1; i <= m_edges.size(); ++i) {
            const auto edge =
                std::find_if(m_edges.begin(), m_edges.end(), [&](const Edge& e) { return e.a == m_ring.back(); });
            const bool last = i == m_edges.size();
            if (edge == m_edges.end() || (edge->b == start) != (last && m_closed))
                return m_ring.clear(); // several sheets
            if (!last || !m_closed) m_ring.push_back(edge->b);
        }
        if (m_closed && m_ring.size() < 3) m_ring.clear();
    }

    // Finds the cheapest collapse of P that is allowed. What the surface alone costs is the least that it may be.
    void evaluate(int p)
    {
        m_cost[p] = kForbidden;
        findRing(p);
        if (m_ring.empty()) return;

        m_options.clear();
        if (m_closed) {
            for (int q : m_ring) m_options.push_back({PointInternalEliminationSag(q, p), q});
        } else {
            const double sag = kBorderWeight * PointBoundaryEliminationSag(m_ring.front(), p, m_ring.back());
            for (int q : {m_ring.front(), m_ring.back()})
                m_options.push_back({std::max(sag, PointInternalEliminationSag(q, p)), q});
        }
        std::sort(m_options.begin(), m_options.end());
        for (const auto& [cost, q] : m_options) {
            if (!(cost < m_cost[p])) return;
            if ((m_closed && !VolumicElimination(p, q)) || !keepsShape(p, q) || !isCollapsible(p, q)) continue;
            const double whole = m_mesh.textures ? std::max(cost, TextureEliminationSag(p, q)) : cost;
            if (!(whole < m_cost[p])) continue;
            m_cost[p] = whole;
            m_target[p] = q;
        }
    }

    // The largest distance of P from the planes of the facets that take its place.
    double PointInternalEliminationSag(int q, int p) const
    {
        const ZelMathVector toQ = at(q) - at(p);
        double square = 0;
        for (const Edge& edge : m_edges) {
            const ZelMathVector cross = (edge.toA - toQ) ^ (edge.toB - toQ);
            const double length = cross.SquareNorm(), distance = toQ * cross;
            if (length > 0) square = std::max(square, distance * distance / length); // 0: the facets that vanish
        }
        return std::sqrt(square);
    }

    // From P to the new border between its neighbours.
    double PointBoundaryEliminationSag(int q, int p, int r) const
    {
        const ZelMathVector line = at(r) - at(q), move = at(p) - at(q);
        const double square = line.SquareNorm();
        const double t = square > 0 ? std::clamp(move * line / square, 0.0, 1.0) : 0;
        return (move - t * line).Norm();
    }

    // The largest distance by which a picture moves at P, as the facets that take its place go on there.
    double TextureEliminationSag(int p, int q) const
    {
        constexpr int coordinates = 3;
        std::array<double, coordinates> density{}, moved{}; // in textures for each length, and in textures
        const ZelMathVector toQ = at(q) - at(p);
        const Corners removed = findRemoved(p, q);
        for (int c = m_mesh.points[p].firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
            const int a = NextCorner(c), b = PreviousCorner(c);
            const ZelMathVector toA = at(m_mesh.PointOf(a)) - at(p), toB = at(m_mesh.PointOf(b)) - at(p);
            const float *const here = m_mesh.TextureOf(c), *const atA = m_mesh.TextureOf(a),
                               *const atB = m_mesh.TextureOf(b);
            for (size_t k = 0; k < coordinates; ++k)
                density[k] = std::max({density[k], std::abs(double(atA[k]) - double(here[k])) / toA.Norm(),
                                       std::abs(double(atB[k]) - double(here[k])) / toB.Norm()});
            const ZelMathVector cross = (toA - toQ) ^ (toB - toQ);
            const double square = cross.SquareNorm();
            const int source = findTexture(c, q, removed);
            if (source < 0 || !(square > 0) || c == removed[0] || c == removed[1]) continue;
            const double shareOfA = (toB ^ toQ) * cross / square, shareOfB = (toQ ^ toA) * cross / square;
            for (size_t k = 0; k < coordinates; ++k) {
                const double atQ = double(m_mesh.TextureOf(source)[k]);
                const double there = atQ + shareOfA * (double(atA[k]) - atQ) + shareOfB * (double(atB[k]) - atQ);
                moved[k] = std::max(moved[k], std::abs(there - double(here[k])) - kSameTexture);
            }
        }
        double largest = 0;
        for (size_t k = 0; k < coordinates; ++k)
            if (moved[k] > 0) largest = std::max(largest, moved[k] / density[k]);
        return largest;
    }

    // The move must not point into the surface.
    bool VolumicElimination(int p, int q) const
    {
        const ZelMathVector move = at(q) - at(p);
        for (const Edge& edge : m_edges)
            if (edge.a == q) return edge.normal * move >= -0.2 * move.Norm();
        return false;
    }

    // No facet turns by more than 60 degrees at once, nor away from its corners bit by bit, nor becomes a sliver that
    // it wasn't.
    bool keepsShape(int p, int q) const
    {
        const ZelMathVector toQ = at(q) - at(p);
        const auto longest = [](const ZelMathVector& a, const ZelMathVector& b, const ZelMathVector& c) {
            return std::max({a.SquareNorm(), b.SquareNorm(), c.SquareNorm()});
        };
        for (const Edge& edge : m_edges) {
            if (edge.a == q || edge.b == q) continue;
            const ZelMathVector a = edge.toA - toQ, b = edge.toB - toQ, cross = a ^ b;
            const double area = cross.Norm();
            if (!(cross * edge.normal >= 0.5 * area)) return false;
            const ZelMathVector facing =
                m_mesh.points[q].normal + m_mesh.points[edge.a].normal + m_mesh.points[edge.b].normal;
            if (!(cross * facing >= kMinFacing * area * facing.Norm())) return false;

            const double length = longest(a, b, b - a);
            if (area >= kThinFacet * length) continue;
            const double oldArea = (edge.toA ^ edge.toB).Norm(), oldLength = longest(edge.toA, edge.toB, b - a);
            if (area * oldLength < oldArea * length) return false;
        }
        return true;
    }

    // The surface stays what it is when P and Q have no neighbours in common but those of their own edge: otherwise it
    // would be pinched, a hole would close or two facets would fall together.
    bool isCollapsible(int p, int q)
    {
        const POINT &from = m_mesh.points[p], &to = m_mesh.points[q];
        if (!to.active || from.facetCount + to.facetCount > kMaxFacetsOfPoint) return false;
        m_marks += 2;
        Corners removed{-1, -1}; // corners at P of the facets on the edge
        int shared = 0;
        for (int c = from.firstCorner; c >= 0; c = m_mesh.NextInPoint(c))
            for (int other : {NextCorner(c), PreviousCorner(c)}) {
                const int third = m_mesh.PointOf(other == NextCorner(c) ? PreviousCorner(c) : NextCorner(c));
                if (m_mesh.PointOf(other) == q) {
                    if (shared == 2) return false;
                    removed[shared++] = c;
                    m_mark[third] = m_marks + 1;
                } else if (m_mark[m_mesh.PointOf(other)] != m_marks + 1)
                    m_mark[m_mesh.PointOf(other)] = m_marks;
            }
        if (!shared) return false;
        m_mark[q] = 0;
        for (int c = to.firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
            const int a = m_mesh.PointOf(NextCorner(c)), b = m_mesh.PointOf(PreviousCorner(c));
            if (a == p || b == p) continue;
            if (m_mark[a] == m_marks || m_mark[b] == m_marks) return false;
            if (m_mark[a] > m_marks && m_mark[b] > m_marks && from.facetCount == 3) return false;
        }
        return !m_mesh.textures || mapTextures(p, q, removed, false);
    }

    Corners findRemoved(int p, int q) const // the corners at P of the facets on the edge
    {
        Corners removed{-1, -1};
        for (int c = m_mesh.points[p].firstCorner; c >= 0; c = m_mesh.NextInPoint(c))
            if (m_mesh.PointOf(NextCorner(c)) == q || m_mesh.PointOf(PreviousCorner(c)) == q)
                removed[removed[0] >= 0] = c;
        return removed;
    }

    // The corner at Q whose coordinates a corner at P takes over; -1: there is none, or no single one.
    int findTexture(int corner, int q, const Corners& removed) const
    {
        const auto same = [&](int c, int d) {
            const float *a = m_mesh.TextureOf(c), *b = m_mesh.TextureOf(d);
            return std::abs(a[0] - b[0]) <= kSameTexture && std::abs(a[1] - b[1]) <= kSameTexture &&
                   std::abs(a[2] - b[2]) <= kSameTexture;
        };
        int found = -1;
        for (int r : removed) {
            if (r < 0 || !same(corner, r)) continue;
            const int atTarget = m_mesh.PointOf(NextCorner(r)) == q ? NextCorner(r) : PreviousCorner(r);
            if (found >= 0 && !same(found, atTarget)) return -1;
            found = atTarget;
        }
        return found;
    }

    // Texture coordinates go on along the collapsed edge, on each side of a seam for itself. A facet that has no part
    // in the edge's coordinates, or that could take either side's, forbids the collapse.
    bool mapTextures(int p, int q, const Corners& removed, bool apply)
    {
        for (int c = m_mesh.points[p].firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
            if (c == removed[0] || c == removed[1]) continue;
            const int found = findTexture(c, q, removed);
            if (found < 0) return false;
            if (apply) m_mesh.facets[c / 3].textures[c % 3] = m_mesh.facets[found / 3].textures[found % 3];
        }
        return true;
    }

    void FacetElimination(int p, int q)
    {
        Corners removed{-1, -1};
        m_corners.clear();
        for (int c = m_mesh.points[p].firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
            m_corners.push_back(c);
            m_mesh.facets[c / 3].sag += m_cost[p];
            const int a = m_mesh.PointOf(NextCorner(c)), b = m_mesh.PointOf(PreviousCorner(c));
            touch(a);
            touch(b);
            if (a == q || b == q) removed[removed[0] >= 0] = c;
        }
        if (m_mesh.textures) mapTextures(p, q, removed, true);
        for (int c : m_corners) {
            if (c == removed[0] || c == removed[1]) {
                FacetRemove(m_mesh, c / 3);
                continue;
            }
            PointRemoveFacetReference(m_mesh, c);
            PointAddFacetReference(m_mesh, q, c);
            FacetGeometry(m_mesh, m_mesh.facets[c / 3]);
        }
        m_mesh.points[p].active = false;
        m_mesh.points[q].collapsed = m_mesh.points[q].changed = true;
    }

    MESH& m_mesh;
    std::vector<double> m_cost; // of the cheapest collapse of each point, into m_target
    std::vector<int> m_target;
    std::vector<char> m_modified; // waits in m_touched for a new cost
    std::vector<int> m_touched, m_alive;
    std::vector<int64_t> m_mark;
    int64_t m_marks = 0;
    // Of the point that is being evaluated: see findRing.
    std::vector<Edge> m_edges;
    std::vector<int> m_ring;
    bool m_closed = false;
    std::vector<std::pair<double, int>> m_options; // cost and target
    std::vector<int> m_corners;
};

// Half the chord times the mean tangent of half the angle between the end normals and u, whichever way they point.
double CircularEdgeSag(const ZelMathPoint& a, const ZelMathPoint& b, const ZelMathVectorf& nA, const ZelMathVectorf& nB,
                       const ZelMathVector& u)
{
    double sum = 0;
    for (const ZelMathVectorf& normal : {nA, nB}) {
        const double angle = std::acos(std::min(std::abs(ZelMathVector(normal) * u), 1.0)), sine = std::sin(angle);
        if (std::abs(sine) >= 1e-6) sum += (1 - std::cos(angle)) / sine;
    }
    return 0.25 * a.DistanceTo(b) * sum;
}

// What the tessellation itself deviates from a smooth surface with its normals.
double MeshApproximativeSag(MESH& mesh)
{
    const CornerNormals normals = MeshShading(mesh);
    double sum = 0;
    size_t count = 0;
    const auto add = [&](double sag) {
        if (sag > 0.1 * mesh.tolerance) sum += sag, ++count;
    };
    for (size_t f = 0; f < normals.size(); ++f) {
        const FACET& facet = mesh.facets[f];
        if (!facet.active) continue;
        const auto& n = normals[f];
        const auto at = [&](int k) { return mesh.points[facet.points[k]].position; };
        const auto agree = [&](int k, int l) { return std::abs(ZelMathVector(n[k]) * ZelMathVector(n[l]) - 1) < 1e-6; };

        // A facet that bends in one direction only (a cylinder's) counts once, across the edge that doesn't bend.
        int k = 2;
        while (k >= 0 && !agree(k, (k + 1) % 3)) --k;
        if (k < 0) {
            for (int i = 0; i < 3; ++i)
                add(CircularEdgeSag(at(i), at((i + 1) % 3), n[i], n[(i + 1) % 3], facet.normal));
            continue;
        }
        const int l = (k + 1) % 3, c = (k + 2) % 3;
        const ZelMathVector edge = at(l) - at(k);
        const ZelMathPoint foot = at(k) + edge * ((at(c) - at(k)) * edge / edge.SquareNorm());
        add(CircularEdgeSag(at(c), foot, n[c], n[k], facet.normal));
    }
    return count ? sum / double(count) : 0;
}

void MeshStartingSag(MESH& mesh, double sag)
{
    for (FACET& facet : mesh.facets) facet.sag = sag;
}

double MeshSag(const MESH& mesh)
{
    double sum = 0;
    for (const FACET& facet : mesh.facets)
        if (facet.active) sum += facet.sag;
    return sum / std::max(1, mesh.facetCount);
}

bool areUsable(std::span<const double> ratios)
{
    for (size_t i = 0; i + 1 < ratios.size(); ++i)
        if (!(ratios[i] > 0 && ratios[i] < 1 && ratios[i] <= ratios[i + 1])) return false;
    return !std::isnan(ratios.back());
}

struct Level {
    lodData* mesh;
    double sag;
};

// Levels are exported as the decimation passes their ratios, at most one a step.
std::vector<Level> decimate(const lodData& in, std::span<const double> ratios, double& sag, bool estimate)
{
    std::vector<Level> levels;
    MESH mesh;
    BuildMesh(mesh, in);
    if (!mesh.facetCount) return levels;
    MeshCleanup(mesh);
    if (estimate) sag = MeshApproximativeSag(mesh);
    MeshStartingSag(mesh, sag);

    levels.reserve(ratios.size());
    const auto add = [&] {
        if (lodData* level = Export(mesh)) levels.push_back({level, MeshSag(mesh)});
    };
    const int initial = mesh.facetCount;
    double removed = 0, exported = 0;
    try {
        Decimator decimator(mesh);
        while (removed < ratios.back()) {
            const int stable = decimator.MeshLodCompute();
            removed = 1 - double(mesh.facetCount) / initial;
            if (!stable) {
                if (removed >= kMinRatio && removed > exported) add();
                break;
            }
            if (removed < ratios[levels.size()]) continue;
            add();
            exported = removed;
            if (levels.size() == ratios.size()) break;
        }
    } catch (const std::bad_alloc&) { // the levels that are there are good
    }
    return levels;
}
}

int MakeLods(lodData* in, int* count, const double* ratios, double* sag, int estimate, double** sags, lodData*** meshes)
{
    if (!count) return 0;
    const int wanted = *count;
    *count = 0;
    if (sags) *sags = nullptr;
    if (meshes) *meshes = nullptr;
    if (wanted < 1 || !in || !ratios || !sag || !sags || !meshes || !areUsable({ratios, size_t(wanted)})) return 0;
    const long long triangles = CountTriangles(*in);
    if (triangles * (1 - kMinRatio) <= kMinFacets || triangles >= kMaxTriangles) return 0;

    std::vector<Level> levels;
    try {
        levels = decimate(*in, {ratios, size_t(wanted)}, *sag, estimate != 0);
    } catch (const std::bad_alloc&) {
    }
    if (levels.empty()) return 0;
    *sags = static_cast<double*>(std::malloc(levels.size() * sizeof(double)));
    *meshes = static_cast<lodData**>(std::malloc(levels.size() * sizeof(lodData*)));
    if (!*sags || !*meshes) {
        for (Level& level : levels) ClearStripAndFanStructure(&level.mesh);
        std::free(*sags), std::free(*meshes);
        *sags = nullptr, *meshes = nullptr;
        return 0;
    }
    for (const Level& level : levels) {
        (*sags)[*count] = level.sag;
        (*meshes)[(*count)++] = level.mesh;
    }
    return 1;
}

void ClearLods(lodData*** meshes, double** sags, int count)
{
    if (count < 1) return;
    if (meshes && *meshes) {
        for (int i = 0; i < count; ++i) ClearStripAndFanStructure(&(*meshes)[i]);
        std::free(*meshes);
        *meshes = nullptr;
    }
    if (sags) {
        std::free(*sags);
        *sags = nullptr;
    }
}
