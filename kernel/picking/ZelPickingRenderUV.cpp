// Primitives that are drawn finer than they stand in their rep are picked as they are drawn.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"

#include <utility>

// Calls refine(engine), which reports to the callbacks. False: the primitive is good enough as it stands.
template<class Refine> bool ZelPickingRender::PickRefined(Refine refine)
{
    if (!m_engine) // one of its own: others may pick on threads
        m_engine = ZelRef<ZelRefinementEngine>::Take(ZelRefinementEngine::GetEngine(
            ZelRefinementEngine::ZelBuiltInEngine, ZelRefinementEngine::ZelPrivateEngine));
    if (!m_engine || !PrepareRefinement(*m_engine, m_3DViewpoint, m_3DViewport)) return false;
    m_refined = {};
    m_firstCrossing = m_list.GetPathCount();
    m_engine->ActivateFrustumCulling(!AsksForElementsBeside());
    m_engine->SetTextureDimension(0);
    m_engine->SetMeshCallback(UVFacePickingCB, this);
    m_engine->SetBarsCallback(UVEdgePickingCB, this);
    return refine(*m_engine) >= 0;
}

void ZelPickingRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face)
{
    if (!face || !m_vertexBuffer) return;
    if (!PickRefined([&](ZelRefinementEngine& engine) { return engine.Refine(*face, *m_vertexBuffer); }))
        return DrawZelViz3DFace(face);
    if (m_refined.isHit) AddPickPath(); // one for the face, with its nearest hit
}

void ZelPickingRender::DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge)
{
    if (!edge || !m_vertexBuffer) return;
    m_isEdge = true;
    m_edgeOutward = zel::ToVector(edge->GetOutward());
    const bool isRefined =
        PickRefined([&](ZelRefinementEngine& engine) { return engine.Refine(*edge, *m_vertexBuffer); });
    m_edgeOutward = {};
    m_isEdge = false;
    if (!isRefined) return DrawZelViz3DEdge(edge);
    if (m_refined.isHit) AddPickPath(2);
}

void ZelPickingRender::DrawZelVizUV3DLine(ZelVizUV3DLine* line)
{
    if (!line) return;
    if (!PickRefined([&](ZelRefinementEngine& engine) { return engine.Refine(*line); })) return DrawZelViz3DLine(line);
    if (m_refined.isHit) AddPickPath(2);
}

void ZelPickingRender::UVFacePickingCB(void* render, ZelRefinementEngine::MeshCBData& mesh)
{
    auto* const self = static_cast<ZelPickingRender*>(render);
    if (!self) return;
    auto& [isHit, isDone] = self->m_refined;
    const float* const own = self->m_givesNormals ? mesh.faceNormal : nullptr;
    const float* const normals = self->m_givesNormals && !own ? mesh.normals : nullptr;
    for (size_t t = 0; t < mesh.triangleCount && !isDone; ++t) {
        const float* corners[3];
        for (size_t i = 0; i < 3; ++i) {
            const size_t offset = 3 * size_t(ZelLoadIndex(mesh.triangles, 3 * t + i, mesh.indexWidth));
            corners[i] = mesh.vertices + offset;
            self->m_cornerNormals[i] = normals ? normals + offset : nullptr;
        }
        const int before = self->m_list.GetPathCount();
        if (self->PickTriangle3D(corners[0], corners[1], corners[2], own, int(t))) isHit = true;
        self->m_cornerNormals[0] = nullptr;
        isDone = self->m_stopAfterFirst && (isHit || self->m_list.GetPathCount() > before);
        if (self->m_subSubElements & ZelPickEveryTriangle && std::exchange(isHit, false)) self->AddPickPath();
    }
}

void ZelPickingRender::UVEdgePickingCB(void* render, ZelRefinementEngine::BarsCBData& bars)
{
    auto* const self = static_cast<ZelPickingRender*>(render);
    if (!self || bars.kind < 0 || bars.kind > 1) return;
    const auto point = [&bars](size_t i) {
        return bars.points + 3 * (bars.indices ? size_t(ZelLoadIndex(bars.indices, i, bars.indexWidth)) : i);
    };
    const size_t step = bars.kind == 0 ? 2 : 1;
    for (size_t i = 0; i + 1 < bars.count; i += step)
        if (self->PickLine3D(point(i), point(i + 1), 1, nullptr, 0)) self->m_refined.isHit = true;
}
