// Curved solids, as finely as the view needs them: what is refined lives for this frame.
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>

using namespace zel;

// Calls refine(engine), which reports to this render. False: the primitive is good enough as it stands.
template<class Refine>
bool ZelOpenGLDrawRender::DrawRefined(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport, Refine refine)
{
    using Engine = ZelRefinementEngine;
    if (!m_engine)
        m_engine = ZelRef<Engine>::Take(Engine::GetEngine(Engine::ZelBuiltInEngine, Engine::ZelPrivateEngine));
    if (!m_engine || !PrepareRefinement(*m_engine, viewpoint, viewport)) return false;
    m_engine->SetTextureDimension(m_drawing.WantsCoordinates() ? 2 : 0);
    m_engine->SetMeshCallback(TakeRefined, this);
    m_engine->SetBarsCallback(TakeRefined, this);
    return refine(*m_engine) >= 0;
}

void ZelOpenGLDrawRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    if (!face || !m_vertexBuffer) return;
    const auto refine = [&](ZelRefinementEngine& engine) { return engine.Refine(*face, *m_vertexBuffer); };
    if (!DrawRefined(viewpoint, viewport, refine)) DrawZelViz3DFace(face);
}

void ZelOpenGLDrawRender::DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    if (!edge || !m_vertexBuffer) return;
    const auto refine = [&](ZelRefinementEngine& engine) { return engine.Refine(*edge, *m_vertexBuffer); };
    if (!DrawRefined(viewpoint, viewport, refine)) DrawZelViz3DEdge(edge);
}

void ZelOpenGLDrawRender::DrawZelVizUV3DLine(ZelVizUV3DLine* line, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    if (!line) return;
    const auto refine = [&](ZelRefinementEngine& engine) { return engine.Refine(*line); };
    if (!DrawRefined(viewpoint, viewport, refine)) DrawZelViz3DLine(line);
}

void ZelOpenGLDrawRender::AddRefined(const ZelRefinementEngine::MeshCBData& mesh)
{
    // Triangles that stay as they are come with all vertices of their rep.
    const size_t indexCount = 3 * size_t(mesh.triangleCount);
    uint32_t first = ~0u, last = 0;
    for (size_t i = 0; i < indexCount; ++i) {
        const uint32_t vertex = ZelLoadIndex(mesh.triangles, i, mesh.indexWidth);
        first = std::min(first, vertex);
        last = std::max(last, vertex);
    }
    if (first > last) return;

    const unsigned dimension = mesh.GetTextureDimension();
    const bool hasCoordinates = m_drawing.WantsCoordinates() && mesh.textures && dimension >= 2;
    const OpenGLDrawing::Room room = m_drawing.AddMesh(last - first + 1, unsigned(indexCount), hasCoordinates);
    for (size_t vertex = first; vertex <= last; ++vertex) {
        OpenGLVertex& to = room.vertices[vertex - first];
        to.Set(mesh.vertices + 3 * vertex, room.record);
        if (mesh.faceNormal || mesh.normals)
            to.SetNormal(mesh.faceNormal ? mesh.faceNormal : mesh.normals + 3 * vertex);
        if (hasCoordinates) std::copy_n(mesh.textures + dimension * vertex, 2, room.coordinates + 2 * (vertex - first));
    }
    for (size_t i = 0; i < indexCount; ++i)
        room.indices[i] = room.first + ZelLoadIndex(mesh.triangles, i, mesh.indexWidth) - first;
}

void ZelOpenGLDrawRender::AddRefined(const ZelRefinementEngine::BarsCBData& bars)
{
    if (bars.kind == 1) return m_drawing.AddLine(bars.points, bars.count, false);
    std::vector<float>& points = m_drawing.GetPoints();
    points.clear();
    for (size_t i = 0; i < bars.count; ++i) {
        const size_t point = bars.indices ? ZelLoadIndex(bars.indices, i, bars.indexWidth) : i;
        points.insert(points.end(), bars.points + 3 * point, bars.points + 3 * point + 3);
    }
    m_drawing.AddSegments(points.data(), bars.count);
}
