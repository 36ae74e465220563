#include "kernel/render/ZelOcclusionRender.h"

#include "kernel/reps/Zel3DRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cmath>

using namespace ZelVizElementTypes;

ZelOcclusionRender::ZelOcclusionRender(const ZelSupport& support) : ZelCullingRender(support)
{
    DisableLineicElements();
    DisableMarkerElements();
    DisableDynamicElements();
}

int ZelOcclusionRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere,
                                   const ZelRep& rep, ZelGraphicMaterial* material)
{
    SetOccluder(false);
    return ZelCullingRender::IsDrawable(set, sphere, rep, material) && Select(set, sphere, const_cast<ZelRep&>(rep));
}

int ZelOcclusionRender::IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial* material)
{
    SetOccluder(false);
    auto& visited = const_cast<ZelRep&>(rep); // asked only
    if (!ZelCullingRender::IsDrawable(set, rep, material) || !visited.IsA3DRep()) return 0;
    return Select(set, static_cast<Zel3DRep&>(visited).GetBoundingElement(), visited);
}

int ZelOcclusionRender::IsToSmall(const Zel3DBoundingSphere& sphere) { return ZelRender::IsToSmall(InScene(sphere)); }

// 0: too small to hide much, with all that is below it.
int ZelOcclusionRender::Select(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, ZelRep& rep)
{
    if (!m_3DViewpoint) return 0;
    if (set.GetGeometryKind() < ZelKindSkin || m_list == TransparentFaces) return 1;
    const Zel3DBoundingSphere seen = InScene(sphere);
    const float depth = (seen.center - m_3DViewpoint->GetOrigin()) * m_3DViewpoint->GetSightDirection();
    const float ratio = seen.radius / std::fabs(depth - m_3DViewpoint->GetNearPlane());
    constexpr float smallest = 0.3f;
    if (!(ratio >= smallest)) return 0;
    SetOccluder(!rep.GetChildren() && !IsCut() && m_scissors == 0); // one sees through what is cut
    return 1;
}

void ZelOcclusionRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    const bool isOccluder = m_isOccluder;
    SetOccluder(false);
    ZelCullingRender::SetCurrentAttribute(set);
    SetOccluder(isOccluder);
}

void ZelOcclusionRender::SetOccluder(bool on)
{
    constexpr int lists[2][2] = {{ClosedFaces, OccluderClosedFaces}, {OpenFaces, OccluderOpenFaces}};
    for (const auto& list : lists)
        if (m_list == list[m_isOccluder]) {
            m_list = list[on];
            break;
        }
    m_isOccluder = on;
}
