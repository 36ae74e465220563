#include "kernel/hiddenlines/ZelOutlineBuilder.h"

#include "kernel/core/ZelPointNumbers.h"
#include "kernel/primitives/ZelMesh.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <unordered_map>
#include <utility>

namespace {
constexpr auto Tolerance = float(ZelEpsilon);

// Such neighbours never show an edge.
bool SameDirection(const ZelMathVectorf& a, const ZelMathVectorf& b)
{
    return a * b > 0 && (a ^ b).SquareNorm() < Tolerance * Tolerance;
}
}

ZelOutlineBuilder::Eye::Eye(const Zel3DViewpoint& viewpoint)
    : position(viewpoint.GetOrigin()), sight(viewpoint.GetSightDirection()), perspective(viewpoint.IsPerspective())
{
}

// --- The edges of the mesh ---

ZelOutlineBuilder::ZelOutlineBuilder(const std::vector<Zel3DBoundingGP*>& surfaces)
{
    // Where faces were tessellated apart, their common border may differ by a few steps of rounding.
    float largest = 0;
    size_t count = 0;
    for (Zel3DBoundingGP* surface : surfaces) {
        const ZelMesh mesh(*surface);
        count += mesh.CountTriangles();
        mesh.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            for (const unsigned int offset : {a, b, c})
                for (int i = 0; i < 3; ++i)
                    if (const float x = std::abs(mesh.GetVertices()[offset + i]); std::isfinite(x))
                        largest = std::max(largest, x);
        });
    }
    const double tolerance = ZelEpsilon * largest;
    if (!(tolerance > 0)) return;

    ZelPointNumbers points(tolerance, count);
    m_triangles.reserve(count);
    m_edges.reserve(3 * count);
    for (Zel3DBoundingGP* surface : surfaces) {
        const ZelMesh mesh(*surface);
        const auto find = [&](unsigned int offset) { return points.Find(mesh.Point(offset)); };
        m_surfaces.push_back({int(m_triangles.size()), surface});
        mesh.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            AddTriangle({find(a), find(b), find(c)}, points.GetPoints(), tolerance);
        });
    }
    for (const ZelMathPoint& point : points.GetPoints()) m_points.push_back(ZelMathPointf(point));
    PairTriangles();
}

void ZelOutlineBuilder::AddTriangle(const std::array<int, 3>& corners, const std::vector<ZelMathPoint>& points,
                                    double tolerance)
{
    // One with two equal corners joins parts of a strip; its neighbours meet without it.
    if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) return;
    const ZelMathPoint &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
    const ZelMathVector normal = (b - a) ^ (c - a);
    const double length = normal.Norm(), longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
    const int triangle = int(m_triangles.size());
    m_triangles.push_back(
        {length > tolerance * longest ? ZelMathVectorf(normal / length) : ZelMathVectorf(), corners[0]});
    for (int i = 0; i < 3; ++i) {
        const auto [first, second] = std::minmax(corners[i], corners[(i + 1) % 3]);
        m_edges.push_back({{first, second}, {triangle, -1}});
    }
}

void ZelOutlineBuilder::PairTriangles()
{
    const auto key = [](const Edge& edge) { return uint64_t(edge.points[0]) << 32 | unsigned(edge.points[1]); };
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

ZelOutlineBuilder::Outline ZelOutlineBuilder::ComputeOutlines(const Eye& eye) const
{
    // What is seen edge-on faces away.
    const auto isFacing = [&](const Triangle& triangle) {
        const ZelMathVectorf sight = eye.perspective ? m_points[triangle.point] - eye.position : eye.sight;
        return sight * triangle.normal < -Tolerance * sight.Norm();
    };
    std::vector<char> facing(m_triangles.size());
    std::transform(m_triangles.begin(), m_triangles.end(), facing.begin(), isFacing);

    Outline outline;
    for (const Edge& edge : m_edges) {
        const auto [a, b] = edge.triangles;
        if (b >= 0 && facing[a] == facing[b]) continue;
        for (const int point : edge.points) {
            const float* const xyz = m_points[point].Data();
            outline.points.insert(outline.points.end(), xyz, xyz + 3);
        }
        outline.owners.insert(outline.owners.end(), {GetOwner(a), GetOwner(b)});
    }
    return outline;
}

const void* ZelOutlineBuilder::GetOwner(int triangle) const
{
    if (triangle < 0) return nullptr;
    const auto isBehind = [](int number, const Surface& surface) { return number < surface.firstTriangle; };
    return std::prev(std::upper_bound(m_surfaces.begin(), m_surfaces.end(), triangle, isBehind))->owner;
}
