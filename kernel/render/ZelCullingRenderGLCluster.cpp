#include "kernel/render/ZelCullingRenderGLCluster.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"

using namespace zel;

using Opcode = DisplayListOpcode;

namespace {
constexpr float s_farAway = 500; // where a size in pixels counts as it is
enum PixelCulling { KeepsSmall = 2, SmallByDistance = 3 };
enum LevelOfDetail { Coarsest = 2, Medium = 3, Finest = 4, ByDistance = 5 };
}

ZelCullingRenderGLCluster::ZelCullingRenderGLCluster(const ZelSupport& support)
    : ZelCullingRender(support), m_sagRatio(support.GetModelSag() / support.GetPixelDensity() / s_farAway),
      m_cullingRatio(float(support.GetModelCullingSize()) / support.GetPixelDensity() / s_farAway),
      m_marksSpheres(ZelGetEnv("ZelClusterSendBoundingSpheres") != nullptr)
{
    const ZelClusterEngine* const engine = ZelClusterEngine::GetClusterEngine();
    if (!engine) return;
    m_cullsFrustum = engine->DoFrustumCulling(1);
    m_pixelCulling = engine->GetPixelCullingMode(1);
    m_levelOfDetail = engine->GetLODMode(1);
    m_childrenOfABlock = engine->GetMinNumberOfChildrenToMakeABlock();
}

// --- Culling ---

int ZelCullingRenderGLCluster::IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius,
                                          int element)
{
    return m_cullsFrustum ? ZelCullingRender::IsDrawable(set, center, radius, element) : IsDrawable(set);
}

int ZelCullingRenderGLCluster::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere,
                                          const ZelRep& rep, ZelGraphicMaterial* material)
{
    return m_cullsFrustum ? ZelCullingRender::IsDrawable(set, sphere, rep, material) : IsDrawable(set);
}

int ZelCullingRenderGLCluster::IsSeen(const float* point, const float* normal)
{
    return !m_cullsFrustum || ZelCullingRender::IsSeen(point, normal);
}

float ZelCullingRenderGLCluster::GetDistance(const Zel3DBoundingSphere& inScene) const
{
    return (inScene.center - m_3DViewpoint->GetOrigin()).Norm();
}

int ZelCullingRenderGLCluster::IsToSmall(const Zel3DBoundingSphere& sphere)
{
    if (m_pixelCulling == KeepsSmall) return 0;
    if (m_pixelCulling != SmallByDistance) return ZelCullingRender::IsToSmall(sphere);
    if (!sphere.IsFinite() || sphere.IsUnbounded()) return 0;
    const Zel3DBoundingSphere inScene = InScene(sphere);
    if (!m_3DViewpoint) return 0;
    const float radius = inScene.radius + inScene.pixelSize * GetMMFromModelRatio(sphere.center);
    return radius != 0 && radius < m_cullingRatio * GetDistance(inScene);
}

int ZelCullingRenderGLCluster::Get3DLODNumber(const Zel3DBoundingSphere& sphere, int count, const float* sags)
{
    switch (m_levelOfDetail) {
    case Coarsest: return count - 1;
    case Medium: return (count - 1) / 2;
    case Finest: return 0;
    case ByDistance: break;
    default: return ZelCullingRender::Get3DLODNumber(sphere, count, sags);
    }
    const Zel3DBoundingSphere inScene = InScene(sphere);
    if (!m_3DViewpoint) return 0;
    const float sag = m_sagRatio * (GetDistance(inScene) + inScene.radius);
    for (int i = 1; i < count; ++i)
        if (sag < sags[i]) return i - 1;
    return count - 1;
}

// --- Marks ---

bool ZelCullingRenderGLCluster::IsBlock(ZelRep& rep) const
{
    const list<ZelRep>* const children = rep.GetChildren();
    return children && children->Count() > m_childrenOfABlock;
}

bool ZelCullingRenderGLCluster::HasMarkedSphere(ZelRep& rep) const
{
    const list<ZelRep>* const children = m_marksSpheres && rep.IsA3DRep() ? rep.GetChildren() : nullptr;
    return children && children->Count() >= 2;
}

int ZelCullingRenderGLCluster::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    if (IsBlock(rep)) BeginBlockDL();
    if (HasMarkedSphere(rep)) BeginBoundingSphereObjectDL(rep);
    return ZelCullingRender::DrawRepresentation(rep, inside, cookie);
}

int ZelCullingRenderGLCluster::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const int answer = ZelCullingRender::EndDrawRepresentation(rep, cookie);
    if (HasMarkedSphere(rep)) EndBoundingSphereObjectDL();
    if (IsBlock(rep)) EndBlockDL();
    return answer;
}

void ZelCullingRenderGLCluster::Mark(void* value, DisplayListOpcode opcode)
{
    if (m_displayList) m_displayList->AppendToAllLists(value, opcode);
}

void ZelCullingRenderGLCluster::BeginBlockDL() { Mark(ZelDisplayList::FromInt(0), Opcode::ClusterBlock); }
void ZelCullingRenderGLCluster::EndBlockDL() { Mark(ZelDisplayList::FromInt(1), Opcode::ClusterBlock); }
void ZelCullingRenderGLCluster::EndBoundingSphereObjectDL() { Mark(nullptr, Opcode::ClusterEndBoundingSphere); }

void ZelCullingRenderGLCluster::BeginBoundingSphereObjectDL(ZelRep& rep)
{
    if (!m_displayList || !rep.IsA3DRep()) return;
    const Zel3DBoundingSphere& sphere = static_cast<Zel3DRep&>(rep).GetBoundingElement();
    constexpr float everywhere = 1e10f;
    const float radius = sphere.IsUnbounded() ? everywhere
                         : sphere.IsFinite()  ? sphere.radius + sphere.pixelSize * GetMMFromModelRatio(sphere.center)
                                              : 0;
    const float record[] = {sphere.center.x, sphere.center.y, sphere.center.z, radius};
    Mark(m_displayList->DuplicateElem(record, sizeof(record)), Opcode::ClusterBoundingSphere);
}
