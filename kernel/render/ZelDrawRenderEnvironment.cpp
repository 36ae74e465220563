// The infinite environment: backgrounds before the scene of a viewer, and the planes before, with or after it.
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace zel;

void ZelDrawRender::SetInfiniteEnvironment(l_ZelVisInfiniteEnvironment* environment)
{
    m_environment = ZelRef<l_ZelVisInfiniteEnvironment>::Share(environment);
}

ZelVisInfinitePlane* ZelDrawRender::GetInfinitePlane(unsigned int plane) const
{
    if (!m_environment || !m_stateMachine || plane > 1) return nullptr;
    return plane == 0 ? m_environment->GetPlane() : m_environment->GetGridPlane();
}

void ZelDrawRender::DrawInfiniteEnvironment()
{
    if (!m_environment || !m_stateMachine) return;
    m_environment->SetBeingDrawn(true);
    m_planeRatios[0] = m_planeRatios[1] = 0;
    if (m_renderMode == ZelRenderGroundShadow) { // what lies below the ground leaves no shadow there
        const ZelVisInfinitePlane* const ground = m_environment->GetPlane();
        if (!ground || !m_stateMachine->GetClippingID(m_groundClippingId)) return;
        const ZelMathVectorf &n = ground->_normal, place(ground->_position);
        double equation[] = {n.x, n.y, n.z, -double(n * place)};
        m_stateMachine->SetClippingTest(m_groundClippingId, 1);
        m_stateMachine->SetClippingPlane(m_groundClippingId, equation);
        return;
    }

    const RenderContent content = GetContent();
    const bool isShadow = DrawsOneShadow(); // falls on the ground once its light is known
    if (content.backgrounds) DrawInfiniteBackgrounds(m_environment->GetBackgrounds());
    if (m_support->IsDrawingRepPath() || !m_3DViewpoint || !m_3DViewpoint->IsMainViewpoint()) return;
    for (const unsigned int i : {0u, 1u}) {
        ZelVisInfinitePlane* const plane = GetInfinitePlane(i);
        if (!(i == 0 ? content.ground : content.grid) || !plane || !plane->IsOkToDraw()) continue;
        if (DrawsReflection() && m_mirroring->IsCurrent(plane->GetMirrorData())) continue;
        const float ratio = plane->ComputeDrawRatio(*m_3DViewpoint);
        if (ratio > 0 || (plane->_backFaceActivation && !isShadow)) m_planeRatios[i] = ratio;
    }
    const ZelVisInfinitePlane* const ground = m_environment->GetPlane();
    if (m_planeRatios[0] > 0 && !ground->_inDepthBuffer && !isShadow) DrawInfinitePlane(0, 0);
}

// To what lies below it
void ZelDrawRender::OpenGround()
{
    if (m_groundClippingId >= 0) m_stateMachine->ReleaseClippingID(std::exchange(m_groundClippingId, -1));
}

void ZelDrawRender::EndDrawInfiniteEnvironment()
{
    if (!m_environment || !m_stateMachine) return;
    OpenGround();
    // Seen from below, the ground lies before the scene.
    const ZelVisInfinitePlane* const ground = m_environment->GetPlane();
    if (ground && !ground->_inDepthBuffer && m_planeRatios[0] < 0) DrawInfinitePlane(0, 2);
    m_environment->SetBeingDrawn(false);
}

void ZelDrawRender::DrawInfinitePlane(unsigned int plane, unsigned int stage)
{
    ZelVisInfinitePlane* const drawn = GetInfinitePlane(plane);
    if (!drawn || m_planeRatios[plane] == 0 || (stage == 1 && !drawn->_inDepthBuffer)) return;
    const float ratio = std::exchange(m_planeRatios[plane], 0.f);
    m_stateMachine->PushAttrib(ZelVisuStateMachine::AllGroups);
    const bool hidden = drawn->_inDepthBuffer && !LiesOnClippingPlane(*drawn, ratio);
    m_stateMachine->SetDepthTest(hidden);
    m_stateMachine->SetPolygonOffsetFill(plane == 0); // what stands on the ground wins
    DrawInfinitePlane(*drawn, ratio);
    m_stateMachine->PopAttrib();
}

// Then the scene was cut off along it, and all that is left lies behind.
bool ZelDrawRender::LiesOnClippingPlane(const ZelVisInfinitePlane& plane, float ratio) const
{
    constexpr float tolerance = 1e-5f;
    const auto isNull = [](float value) { return std::abs(value) <= tolerance; };
    for (int i = 0; i < m_clippingPlaneCount; ++i) {
        const float* const p = m_clippingPoints + 3 * i;
        const float* const n = m_clippingNormals + 3 * i;
        const ZelMathVectorf normal(n[0], n[1], n[2]);
        const ZelMathVectorf apart = ratio < 0 ? plane._normal - normal : plane._normal + normal;
        if (isNull(apart.x) && isNull(apart.y) && isNull(apart.z) &&
            isNull(normal * (plane._position - ZelMathPointf(p[0], p[1], p[2]))))
            return true;
    }
    return false;
}
