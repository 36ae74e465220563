#include "tests/support/CurvedSolids.h"

#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/uv/ZelUVCylinder.h"
#include "kernel/uv/ZelUVPlane.h"
#include "kernel/uv/ZelUVSphere.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"

#include <cmath>
#include <cstdlib>
#include <numbers>
#include <vector>

namespace {
using Indices = std::vector<unsigned int>;
constexpr double turn = 2 * std::numbers::pi;

class Solid {
public:
    unsigned int AddVertex(const ZelMathPointf& point, const ZelMathVectorf& normal)
    {
        m_points.insert(m_points.end(), {point.x, point.y, point.z});
        m_normals.insert(m_normals.end(), {normal.x, normal.y, normal.z});
        return unsigned(m_points.size() / 3 - 1);
    }
    // Takes over a reference on the surface.
    ZelVizUV3DFace* AddFace(const Indices& triangles, ZelUVGeometry* surface, const float* normal = nullptr)
    {
        auto* const face = new ZelVizUV3DCanonicalFace(triangles.data(), unsigned(triangles.size() / 3), nullptr, 0,
                                                       nullptr, nullptr, 0, nullptr, ZelIntIndices, normal, 1, surface);
        surface->Release();
        m_faces.push_back(face);
        face->SetId(unsigned(m_faces.size()));
        return face;
    }
    void AddCircle(ZelUVCircle* circle, const Indices& inFace1, ZelVizUV3DFace* face1, const Indices& inFace2,
                   ZelVizUV3DFace* face2)
    {
        auto* const edge = new ZelVizUV3DCanonicalEdge;
        edge->SetGeometry(circle);
        circle->Release();
        void *own = nullptr, *second = nullptr;
        edge->Allocate(unsigned(inFace1.size()), own, second, ZelIntIndices, 1);
        std::copy(inFace1.begin(), inFace1.end(), static_cast<unsigned int*>(own));
        std::copy(inFace2.begin(), inFace2.end(), static_cast<unsigned int*>(second));
        edge->SetAdjacentFaces(face1, face2);
        m_edges.push_back(edge);
        edge->SetId(unsigned(100 + m_edges.size()));
    }
    ZelVizUV3DRep* Make(float radius)
    {
        for (ZelVizPrimitive* face : m_faces) {
            std::vector<ZelViz3DEdge*> around;
            for (ZelVizPrimitive* primitive : m_edges)
                if (auto* edge = static_cast<ZelVizUV3DEdge*>(primitive);
                    edge->GetFace1() == face || edge->GetFace2() == face)
                    around.push_back(edge);
            auto& uvFace = static_cast<ZelVizUV3DFace&>(*face);
            uvFace.SetNumberOfEdges(unsigned(around.size()));
            unsigned int count = 0;
            ZelViz3DEdge** edges = nullptr;
            uvFace.GetBorderEdges(count, edges);
            std::copy(around.begin(), around.end(), edges);
        }
        auto** const sets = static_cast<ZelVizPrimitiveSet**>(std::malloc(2 * sizeof(ZelVizPrimitiveSet*)));
        sets[0] = MakeSet(m_faces, ZelGeomFaces);
        sets[1] = MakeSet(m_edges, ZelGeomBorderEdges);
        const auto count = unsigned(m_points.size() / 3);
        const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer(
            count, count, m_points.data(), m_normals.data(), nullptr, 0, nullptr, nullptr));
        auto* const rep = new ZelVizUV3DRep(buffer.Get(), 2, sets);
        rep->SetBoundingElement(Zel3DBoundingSphere({}, radius, 0));
        return rep;
    }

private:
    static ZelVizPrimitiveSet* MakeSet(const std::vector<ZelVizPrimitive*>& primitives, ZelVizGeomType kind)
    {
        auto** const array = new ZelVizPrimitive*[primitives.size()];
        std::copy(primitives.begin(), primitives.end(), array);
        return new ZelVizSimplePrimitiveSet(unsigned(primitives.size()), array, nullptr, kind, 0);
    }
    std::vector<float> m_points, m_normals;
    std::vector<ZelVizPrimitive*> m_faces, m_edges;
};

ZelMathVectorf OnCircle(int i, int segments)
{
    const double angle = turn * (i % segments) / segments;
    return {float(std::cos(angle)), float(std::sin(angle)), 0};
}
}

ZelVizUV3DRep* MakeCoarseSphere(float radius, int segments)
{
    Solid solid;
    const int rows = segments / 4 * 2; // from pole to pole, the equator in the middle
    std::vector<Indices> rings;
    for (int row = 0; row <= rows; ++row) {
        const double polar = turn / 2 * row / rows;
        Indices& ring = rings.emplace_back();
        for (int i = 0; i < segments; ++i) {
            ZelMathVectorf out = float(std::sin(polar)) * OnCircle(i, segments);
            out.z = float(std::cos(polar));
            const bool isPole = row == 0 || row == rows;
            ring.push_back(isPole && i > 0 ? ring[0] : solid.AddVertex(ZelMathPointf() + radius * out, out));
        }
        ring.push_back(ring[0]);
    }
    ZelVizUV3DFace* halves[2];
    for (const int half : {0, 1}) {
        Indices triangles;
        for (int row = half * rows / 2; row < (half + 1) * rows / 2; ++row)
            for (size_t i = 0; i < size_t(segments); ++i) {
                const Indices &above = rings[size_t(row)], &below = rings[size_t(row) + 1];
                if (row > 0) triangles.insert(triangles.end(), {above[i], below[i], above[i + 1]});
                if (row + 1 < rows) triangles.insert(triangles.end(), {above[i + 1], below[i], below[i + 1]});
            }
        halves[half] = solid.AddFace(triangles, new ZelUVSphere({}, {0, 0, 1}, radius));
    }
    const Indices& equator = rings[size_t(rows) / 2];
    solid.AddCircle(new ZelUVCircle({}, {0, 0, 1}, radius), equator, halves[0], equator, halves[1]);
    return solid.Make(radius);
}

ZelVizUV3DRep* MakeCoarsePipe(float radius, float length, int segments)
{
    Solid solid;
    Indices wallRings[2], triangles;
    for (const int end : {0, 1}) {
        for (int i = 0; i < segments; ++i) {
            const ZelMathVectorf out = OnCircle(i, segments);
            wallRings[end].push_back(
                solid.AddVertex({radius * out.x, radius * out.y, (float(end) - 0.5f) * length}, out));
        }
        wallRings[end].push_back(wallRings[end][0]);
    }
    const auto& [low, high] = wallRings;
    for (size_t i = 0; i < size_t(segments); ++i)
        triangles.insert(triangles.end(), {low[i], low[i + 1], high[i], high[i], low[i + 1], high[i + 1]});
    ZelVizUV3DFace* const wall = solid.AddFace(triangles, new ZelUVCylinder({}, {0, 0, 1}, radius));

    for (const int end : {0, 1}) {
        const float z = (float(end) - 0.5f) * length, normal[] = {0, 0, end ? 1.f : -1.f};
        const float plane[] = {0, 0, normal[2], -normal[2] * z};
        const ZelMathVectorf out(0, 0, normal[2]);
        const unsigned int middle = solid.AddVertex({0, 0, z}, out);
        Indices ring;
        for (int i = 0; i < segments; ++i) {
            const ZelMathVectorf at = OnCircle(i, segments);
            ring.push_back(solid.AddVertex({radius * at.x, radius * at.y, z}, out));
        }
        ring.push_back(ring[0]);
        triangles.clear();
        for (size_t i = 0; i < size_t(segments); ++i)
            triangles.insert(triangles.end(), {middle, ring[i + (end ? 0 : 1)], ring[i + (end ? 1 : 0)]});
        ZelVizUV3DFace* const disc = solid.AddFace(triangles, new ZelUVPlane(plane), normal);
        solid.AddCircle(new ZelUVCircle({0, 0, z}, {0, 0, 1}, radius), wallRings[end], wall, ring, disc);
    }
    return solid.Make(std::hypot(radius, length / 2));
}

Zel3DCurvedPipeRep* MakeBend(float radius)
{
    constexpr int bends = 9, facets = 16;
    std::vector<float> centers, rings;
    for (int i = 0; i < bends; ++i) {
        const float t = float(i) / (bends - 1) * float(turn / 4);
        const ZelMathVectorf out(std::cos(t), std::sin(t), 0), up(0, 0, 1);
        const ZelMathPointf center = ZelMathPointf(-1, -1, 0) + 3.0f * out;
        centers.insert(centers.end(), center.Data(), center.Data() + 3);
        for (int k = 0; k < facets; ++k) {
            const float angle = float(turn) * float(k) / facets;
            const ZelMathPointf point = center + radius * (std::cos(angle) * out + std::sin(angle) * up);
            rings.insert(rings.end(), point.Data(), point.Data() + 3);
        }
    }
    const float start[] = {0, -1, 0}, end[] = {-1, 0, 0};
    auto* const rep = new Zel3DCurvedPipeRep(radius, 0.3f * radius); // one tube, and a line for the distance
    rep->AddLOD(0, new Zel3DCurvedPipeGP(ZelCopyArray(centers.data(), centers.size()), bends,
                                         ZelCopyArray(rings.data(), rings.size()), facets, start, end, radius));
    rep->AddLOD(1, new Zel3DLineGP(centers.data(), bends, 1, ZelLineOpen));
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0.5f, 0.5f, 0), 3.5f, 0));
    return rep;
}
