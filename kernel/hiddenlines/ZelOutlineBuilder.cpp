#include "kernel/hiddenlines/ZelOutlineBuilder.h"

#include "kernel/core/ZelFloatOrder.h"
#include "kernel/primitives/ZelMesh.h"

#include <algorithm>
#include <utility>

namespace {
constexpr auto Tolerance = float(ZelEpsilon);

bool Close(const float* a, const float* b, float tolerance)
{
    for (int i = 0; i < 6; ++i)
        if (!(std::abs(a[i] - b[i]) <= tolerance)) return false;
    return true;
}

// Such neighbours never show an edge. Nor does a flat triangle: it only fills a gap between others.
bool SameDirection(const ZelMathVectorf& a, const ZelMathVectorf& b)
{
    if (a.SquareNorm() == 0 || b.SquareNorm() == 0) return true;
    return a * b > 0 && (a ^ b).SquareNorm() < Tolerance * Tolerance;
}
}

void ZelOutlineBuilder::SetEye(const ZelMathPointf& position, const ZelMathVectorf& sight, bool perspective)
{
    m_eye = position;
    m_sight = sight;
    m_perspective = perspective;
}

ZelMathVectorf ZelOutlineBuilder::SightVector(const ZelMathPointf& point) const
{
    return m_perspective ? ZelMathVectorf(m_eye, point) : m_sight;
}

// What is seen edge-on faces away.
bool ZelOutlineBuilder::IsFacing(const ZelMathVectorf& normal, const ZelMathPointf& point) const
{
    const ZelMathVectorf sight = SightVector(point);
    return sight * normal < -Tolerance * sight.Norm() * normal.Norm();
}

// --- Collecting ---

void ZelOutlineBuilder::AddTesselation(const float* vertices, const int* triangles, int triangleCount,
                                       const int* strips, const int* stripSizes, int stripCount, const int* fans,
                                       const int* fanSizes, int fanCount, const void* owner)
{
    const auto indices = [](const int* array) { return reinterpret_cast<const unsigned int*>(array); };
    const auto count = [](int given) { return unsigned(std::max(given, 0)); };
    AddTesselation(vertices,
                   ZelViz3DFace(indices(triangles), count(triangleCount), indices(strips), count(stripCount),
                                indices(stripSizes), indices(fans), count(fanCount), indices(fanSizes), nullptr),
                   owner);
}

void ZelOutlineBuilder::AddTesselation(Zel3DBoundingGP& gp)
{
    const ZelMesh mesh(gp);
    if (mesh.GetFace()) AddTesselation(mesh.GetVertices(), *mesh.GetFace(), &gp);
}

void ZelOutlineBuilder::AddTesselation(const float* vertices, const ZelViz3DFace& face, const void* owner)
{
    m_handedOver += face.CountTriangles();
    if (m_paired || !vertices) return;
    face.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        AddTriangle(vertices + a, vertices + b, vertices + c, owner);
    });
}

void ZelOutlineBuilder::AddTriangle(const float* a, const float* b, const float* c, const void* owner)
{
    const ZelMathPointf p(a[0], a[1], a[2]), q(b[0], b[1], b[2]), r(c[0], c[1], c[2]);
    ZelMathVectorf normal = ZelMathVectorf(p, q) ^ ZelMathVectorf(p, r);
    if (const float length = normal.Norm(); length > 0) normal = normal / length;
    const int triangle = int(m_triangles.size());
    m_triangles.push_back({p, normal});

    // One with two equal corners joins parts of a strip; its neighbours meet without it.
    if (!ZelCompareFloats(a, b, 3) || !ZelCompareFloats(b, c, 3) || !ZelCompareFloats(c, a, 3)) return;
    AddEdge(a, b, triangle, owner);
    AddEdge(b, c, triangle, owner);
    AddEdge(c, a, triangle, owner);
}

void ZelOutlineBuilder::AddEdge(const float* a, const float* b, int triangle, const void* owner)
{
    Edge edge{{}, {triangle, -1}, {owner, nullptr}};
    if (ZelCompareFloats(a, b, 3) > 0) std::swap(a, b);
    std::copy_n(a, 3, edge.points);
    std::copy_n(b, 3, edge.points + 3);
    m_edges.push_back(edge);
}

void ZelOutlineBuilder::PairTriangles()
{
    std::sort(m_edges.begin(), m_edges.end(), [](const Edge& a, const Edge& b) {
        const int order = ZelCompareFloats(a.points, b.points, 6);
        return order < 0 || (order == 0 && a.triangles[0] < b.triangles[0]);
    });

    const float tolerance = Tolerance * m_toleranceScale;
    size_t kept = 0;
    for (size_t first = 0, end; first < m_edges.size(); first = end) {
        end = first + 1;
        while (end < m_edges.size() && Close(m_edges[end - 1].points, m_edges[end].points, tolerance)) ++end;
        Edge edge = m_edges[first];
        if (end - first > 1) { // of three triangles or more, the last two count
            edge.triangles[0] = m_edges[end - 1].triangles[0];
            edge.owners[0] = m_edges[end - 1].owners[0];
            edge.triangles[1] = m_edges[end - 2].triangles[0];
            edge.owners[1] = m_edges[end - 2].owners[0];
            if (SameDirection(m_triangles[edge.triangles[0]].normal, m_triangles[edge.triangles[1]].normal)) continue;
        }
        m_edges[kept++] = edge;
    }
    m_edges.resize(kept);
    m_edges.shrink_to_fit();
    m_paired = true;
}

// --- The outline ---

void ZelOutlineBuilder::ComputeOutlines()
{
    ClearOutlines();
    const size_t handedOver = std::exchange(m_handedOver, 0);
    if (handedOver == 0) return;
    if (!m_paired) {
        PairTriangles();
    } else if (handedOver != m_triangles.size()) { // another tessellation: the next cycle collects it
        ClearOutlinesTables();
        return;
    }

    std::vector<char> facing(m_triangles.size());
    std::transform(m_triangles.begin(), m_triangles.end(), facing.begin(),
                   [this](const Triangle& triangle) { return IsFacing(triangle.normal, triangle.point); });
    for (const Edge& edge : m_edges)
        if (edge.triangles[1] < 0 || facing[edge.triangles[0]] != facing[edge.triangles[1]])
            AddOutline(edge.points, edge.owners[0], edge.owners[1]);
}

void ZelOutlineBuilder::AddOutline(const float* points, const void* firstOwner, const void* secondOwner)
{
    m_outlines.insert(m_outlines.end(), points, points + 6);
    m_outlineOwners.insert(m_outlineOwners.end(), {firstOwner, secondOwner});
}

void ZelOutlineBuilder::ClearOutlines()
{
    std::vector<float>().swap(m_outlines);
    std::vector<const void*>().swap(m_outlineOwners);
}

void ZelOutlineBuilder::ClearOutlinesTables()
{
    std::vector<Triangle>().swap(m_triangles);
    std::vector<Edge>().swap(m_edges);
    m_paired = false;
    m_handedOver = 0;
}
