#include "kernel/vertexbuffers/ZelOutlineBuilder.h"

#include "kernel/core/PointNumbers.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <unordered_map>
#include <utility>

using namespace zel;

namespace {
constexpr auto Tolerance = float(ZelEpsilon);

// Such neighbours never show an edge.
bool SameDirection(const ZelMathVectorf& a, const ZelMathVectorf& b)
{
    return a * b > 0 && (a ^ b).SquareNorm() < Tolerance * Tolerance;
}

uint64_t GetKey(int first, int second) { return uint64_t(first) << 32 | unsigned(second); }
}

ZelOutlineBuilder::Eye::Eye(const Zel3DViewpoint& viewpoint)
    : position(viewpoint.GetOrigin()), sight(viewpoint.GetSightDirection()), perspective(viewpoint.IsPerspective())
{
}

bool ZelOutlineBuilder::Eye::SeesTheSame(const Eye& other) const
{
    return perspective == other.perspective && (perspective ? position == other.position : sight == other.sight);
}

// --- The edges of the mesh ---

ZelOutlineBuilder::ZelOutlineBuilder(const std::vector<Zel3DBoundingGP*>& surfaces,
                                     const std::vector<Zel3DEdgeGP*>& drawnEdges,
                                     const std::vector<std::vector<float>>& drawnRings, bool areOfSolid)
    : m_isSolid(areOfSolid)
{
    // Where faces were tessellated apart, their common border may differ by a few steps of rounding.
    float largest = 0;
    size_t count = 0;
    for (Zel3DBoundingGP* surface : surfaces) {
        const zel::Mesh mesh(*surface);
        count += mesh.CountTriangles();
        mesh.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            for (const unsigned int offset : {a, b, c})
                for (int i = 0; i < 3; ++i)
                    if (const float x = std::abs(mesh.GetVertices()[offset + i]); std::isfinite(x))
                        largest = std::max(largest, x);
        });
    }
    constexpr double rounding = 2.5e-7;
    const double tolerance = rounding * largest;
    if (!(tolerance > 0)) return;

    PointNumbers points(tolerance, count);
    m_triangles.reserve(count);
    m_edges.reserve(3 * count);
    for (Zel3DBoundingGP* surface : surfaces) {
        const zel::Mesh mesh(*surface);
        const auto find = [&](unsigned int offset) { return points.Find(mesh.Point(offset)); };
        m_surfaces.push_back({int(m_triangles.size()), surface});
        mesh.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            AddTriangle({find(a), find(b), find(c)}, points.GetPoints(), tolerance, mesh.GetNormal(a));
        });
    }
    std::vector<uint64_t> drawn;
    int last = -1;
    const auto drawTo = [&](const float* p) {
        const int point = points.Find({p[0], p[1], p[2]});
        if (last >= 0) drawn.push_back(GetKey(std::min(point, last), std::max(point, last)));
        last = point;
    };
    for (Zel3DEdgeGP* edge : drawnEdges) {
        if (!edge) continue;
        Zel3DBoundingGP *first = nullptr, *second = nullptr;
        float* vertices = nullptr;
        int *offsets = nullptr, size = 0;
        edge->Get(&first, &second, &vertices, &offsets, &size);
        last = -1;
        for (int i = 0; vertices && offsets && i < size; ++i) drawTo(vertices + offsets[i]);
    }
    for (const std::vector<float>& ring : drawnRings) {
        last = -1;
        for (size_t i = 0; i < ring.size(); i += 3) drawTo(&ring[i]);
        if (!ring.empty()) drawTo(ring.data());
    }
    for (const ZelMathPoint& point : points.GetPoints()) m_points.push_back(ZelMathPointf(point));
    PairTriangles();
    std::sort(drawn.begin(), drawn.end());
    for (Edge& edge : m_edges)
        edge.isDrawn = std::binary_search(drawn.begin(), drawn.end(), GetKey(edge.points[0], edge.points[1]));
}

void ZelOutlineBuilder::AddTriangle(const std::array<int, 3>& corners, const std::vector<ZelMathPoint>& points,
                                    double tolerance, const float* outward)
{
    // One with two equal corners joins parts of a strip; its neighbours meet without it.
    if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) return;
    const ZelMathPoint &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
    const ZelMathVector normal = (b - a) ^ (c - a);
    const double length = normal.Norm(), longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
    const int triangle = int(m_triangles.size());
    const bool isFlat = length <= tolerance * longest;
    const bool looksInwards = outward && normal * ZelMathVector(outward[0], outward[1], outward[2]) < 0;
    m_triangles.push_back({isFlat ? ZelMathVectorf() : ZelMathVectorf(normal / length), corners[0], looksInwards});
    for (int i = 0; i < 3; ++i) {
        const auto [first, second] = std::minmax(corners[i], corners[(i + 1) % 3]);
        m_edges.push_back({{first, second}, {triangle, -1}});
    }
}

void ZelOutlineBuilder::PairTriangles()
{
    const auto key = [](const Edge& edge) { return GetKey(edge.points[0], edge.points[1]); };
    std::sort(m_edges.begin(), m_edges.end(), [&](const Edge& a, const Edge& b) {
        return key(a) != key(b) ? key(a) < key(b) : a.triangles[0] < b.triangles[0];
    });
    size_t kept = 0;
    for (size_t first = 0, end; first < m_edges.size(); first = end) {
        end = first + 1;
        while (end < m_edges.size() && key(m_edges[end]) == key(m_edges[first])) ++end;
        Edge edge = m_edges[end - 1]; // of three triangles or more, the last two count
        if (end - first > 1) edge.triangles[1] = m_edges[end - 2].triangles[0];
        m_edges[kept++] = edge;
    }
    m_edges.resize(kept);

    JoinFlatTriangles();
    std::erase_if(m_edges, [this](const Edge& edge) {
        const auto [a, b] = edge.triangles;
        return b >= 0 && (a == b || SameDirection(m_triangles[a].normal, m_triangles[b].normal));
    });
    m_edges.shrink_to_fit();
    m_isSolid = m_isSolid && std::ranges::none_of(m_edges, [](const Edge& edge) { return edge.triangles[1] < 0; });
}

// A triangle without height only fills the gap between others: it counts as a part of the one along its longest side.
void ZelOutlineBuilder::JoinFlatTriangles()
{
    struct Neighbour {
        int triangle = -1;
        float length = 0;
    };
    std::unordered_map<int, std::array<Neighbour, 2>> flat; // with their neighbours along the two longest sides
    const auto isFlat = [this](int triangle) {
        return triangle >= 0 && m_triangles[triangle].normal == ZelMathVectorf();
    };
    for (const Edge& edge : m_edges)
        for (const int side : {0, 1}) {
            const int triangle = edge.triangles[side], other = edge.triangles[1 - side];
            if (!isFlat(triangle) || other < 0) continue;
            Neighbour neighbour{other, m_points[edge.points[0]].DistanceTo(m_points[edge.points[1]])};
            for (Neighbour& known : flat[triangle])
                if (neighbour.length > known.length) std::swap(neighbour, known);
        }
    if (flat.empty()) return;

    const auto getPartner = [&](int triangle) {
        const auto& neighbours = flat[triangle];
        const int partner = neighbours[0].triangle;
        const bool isMutual = isFlat(partner) && flat[partner][0].triangle == triangle;
        return neighbours[isMutual && triangle < partner].triangle;
    };
    constexpr int mostInARow = 100;
    for (Edge& edge : m_edges)
        for (int& triangle : edge.triangles)
            for (int i = 0; isFlat(triangle) && i < mostInARow; ++i) {
                const int partner = getPartner(triangle);
                if (partner < 0) break;
                triangle = partner;
            }
}

// --- The outline ---

ZelOutlineBuilder::Outline ZelOutlineBuilder::ComputeOutlines(const Eye& eye, bool alsoDrawnEdges) const
{
    // What is seen edge-on faces away.
    const auto isFacing = [&](const Triangle& triangle) {
        const ZelMathVectorf sight = eye.perspective ? m_points[triangle.point] - eye.position : eye.sight;
        return sight * triangle.normal < -Tolerance * sight.Norm();
    };
    std::vector<char> facing(m_triangles.size());
    std::transform(m_triangles.begin(), m_triangles.end(), facing.begin(), isFacing);

    std::vector<const Edge*> seen;
    for (const Edge& edge : m_edges) {
        const auto [a, b] = edge.triangles;
        if ((b < 0 || facing[a] != facing[b]) && (alsoDrawnEdges || !edge.isDrawn)) seen.push_back(&edge);
    }
    return Chain(seen);
}

std::shared_ptr<Zel3DLineGP> ZelOutlineBuilder::GetLine(const Eye& eye, bool alsoDrawnEdges) const
{
    {
        const std::scoped_lock lock(m_lock);
        if (m_last && m_last->hasDrawnEdges == alsoDrawnEdges && m_last->eye.SeesTheSame(eye)) return m_last->line;
    }
    Outline outline = ComputeOutlines(eye, alsoDrawnEdges);
    std::shared_ptr<Zel3DLineGP> line;
    if (const int count = outline.GetCount()) {
        line.reset(new Zel3DLineGP(outline.points.data(), 2 * count, 1, ZelLineSegments), ZelGraphicPrimitive::Destroy);
        line->SetOutline();
        if (!outline.outwards.empty()) line->SetOutwards(std::move(outline.outwards));
    }
    const std::scoped_lock lock(m_lock);
    m_last = {eye, alsoDrawnEdges, line};
    return line;
}

// The segments follow each other along the silhouette: the dashes of a pattern are longer than many of them.
ZelOutlineBuilder::Outline ZelOutlineBuilder::Chain(const std::vector<const Edge*>& edges) const
{
    std::vector<std::pair<int, size_t>> ends; // a point and an edge that ends there
    for (size_t i = 0; i < edges.size(); ++i)
        for (const int point : edges[i]->points) ends.emplace_back(point, i);
    std::sort(ends.begin(), ends.end());

    struct Joint {
        int point;
        size_t next, end; // of its edges in the list above, those that are left
    };
    std::vector<Joint> joints;
    for (size_t first = 0, end; first < ends.size(); first = end) {
        for (end = first; end < ends.size() && ends[end].first == ends[first].first;) ++end;
        joints.push_back({ends[first].first, first, end});
    }
    const auto find = [&](int point) -> Joint& {
        return *std::lower_bound(joints.begin(), joints.end(), point,
                                 [](const Joint& joint, int number) { return joint.point < number; });
    };

    Outline outline;
    std::vector<bool> isDone(edges.size());
    const auto takeNext = [&](Joint& joint) { // an edge that is left there, or the number of edges
        while (joint.next < joint.end && isDone[ends[joint.next].second]) ++joint.next;
        return joint.next < joint.end ? ends[joint.next].second : edges.size();
    };
    for (size_t first = 0; first < edges.size(); ++first) {
        if (isDone[first]) continue;
        Joint* from = &find(edges[first]->points[0]);
        for (size_t i = first; i < edges.size(); i = takeNext(*from)) {
            const Edge& edge = *edges[i];
            const auto [a, b] = edge.triangles;
            isDone[i] = true;
            Joint* const to = &find(edge.points[edge.points[0] == from->point]);
            for (const int point : {from->point, to->point})
                outline.points.insert(outline.points.end(), m_points[point].Data(), m_points[point].Data() + 3);
            outline.owners.insert(outline.owners.end(), {GetOwner(a), GetOwner(b)});
            if (m_isSolid) outline.outwards.push_back(MakeOutward(GetOutward(a) + GetOutward(b)));
            from = to;
        }
    }
    return outline;
}

ZelMathVectorf ZelOutlineBuilder::GetOutward(int triangle) const
{
    const Triangle& found = m_triangles[triangle];
    return found.looksInwards ? -found.normal : found.normal;
}

const void* ZelOutlineBuilder::GetOwner(int triangle) const
{
    if (triangle < 0) return nullptr;
    const auto isBehind = [](int number, const Surface& surface) { return number < surface.firstTriangle; };
    return std::prev(std::upper_bound(m_surfaces.begin(), m_surfaces.end(), triangle, isBehind))->owner;
}
