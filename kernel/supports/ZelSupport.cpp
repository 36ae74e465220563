#include "kernel/supports/ZelSupport.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/gpu/ZelVisuTextureManager.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/render/ZelCullingRenderGLCluster.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/SupportEffects.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "kernel/supports/ZelFPSThread.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <algorithm>
#include <cstdio>

using namespace zel;

int ZelSupport::_MaxNbLight = 0;

namespace {
ZelCharacterFont* s_characterFont;
}

// --- Construction ---

ZelSupport::ZelSupport(const int width, const int height, const void* display)
    : m_letter(new l_ZelSupport(*this)), m_effects(new SupportEffects(*this)), m_colorMap(new ZelColorMap),
      m_updateEvent(ZelRef<ZelUpdateEvent>::Take(new ZelUpdateEvent)),
      m_swapEvent(ZelRef<ZelSwapEvent>::Take(new ZelSwapEvent))
{
    m_display = const_cast<void*>(display);
    m_width = float(width);
    m_height = float(height);
    m_lightViewerMode = ZelGetLightViewerMode();
    ComputeVideoSize(nullptr);
    ZelVisuTextureManager::Instanciate();
}

ZelSupport::ZelSupport(const ZelSupport& source)
    : ZelCallbackManager(), SupportSurface(source), SupportSettings(source), m_viewpoints(source.m_viewpoints),
      m_letter(new l_ZelSupport(*this, *source.m_letter)), m_effects(new SupportEffects(*this)),
      m_colorMap(new ZelColorMap(*source.m_colorMap)), m_updateEvent(ZelRef<ZelUpdateEvent>::Take(new ZelUpdateEvent)),
      m_swapEvent(ZelRef<ZelSwapEvent>::Take(new ZelSwapEvent))
{
    for (int i = 0; i < m_viewpoints.Count(); ++i) m_viewpoints[i]->AddRef();
    m_effects->TakeOver(*source.m_effects);
    ZelVisuTextureManager::Instanciate();
}

ZelSupport::~ZelSupport()
{
    if (m_timerThread) {
        m_timerThread->Stop();
        m_timerThread->Join();
    }
    m_letter.reset(); // its watcher hangs on the viewpoints' bags, as effects do
    m_effects.reset();
    while (const int count = m_viewpoints.Count()) m_viewpoints.RemoveAt(count - 1)->Release();
    m_material = m_defaultFxMaterial = {}; // with their textures
    delete[] m_occlusionMaps.load();
    ZelVisuTextureManager::Release();
}

const ZelSupport& ZelSupport::GetPlain()
{
    static const ZelSupport* const plain = [] {
        const auto* const support = new ZelSupport(100, 100, reinterpret_cast<void*>(-1));
        ZelVisuTextureManager::Release(); // which it would keep for ever
        return support;
    }();
    return *plain;
}

void ZelSupport::ShowAs(const ZelSupport& master)
{
    static_cast<SupportSettings&>(*this) = master;
    *m_colorMap = *master.m_colorMap;
    m_viewMode = unsigned(master.GetViewMode()); // these three as they are in motion
    m_modelSag = master.GetModelSag();
    m_modelCullingSize = master.GetModelCullingSize();
    if (m_viewMode & ZelViewMaterials) TellStorages();
    SetOcclusionMode(master.GetOcclusionMode());
    SetStereoMode(master.m_stereoMode, master.m_stereoValue);
}

// --- Viewpoints ---

void ZelSupport::AddViewpoint(ZelViewpoint* viewpoint, int placement)
{
    if (!viewpoint || m_viewpoints.Locate(viewpoint) >= 0) return;
    const int priority = viewpoint->GetPriority();
    int at = m_viewpoints.Count();
    for (; at > 0; --at) {
        const int before = m_viewpoints[at - 1]->GetPriority();
        if (placement ? before <= priority : before < priority) break;
    }
    m_viewpoints.Insert(at, viewpoint);
}

void ZelSupport::RemoveViewpoint(ZelViewpoint* viewpoint)
{
    if (!viewpoint) return;
    if (GetEnvironments() && viewpoint->Is3D()) GetEnvironments()->Leave(static_cast<Zel3DViewpoint&>(*viewpoint));
    m_viewpoints.Remove(viewpoint);
    viewpoint->Modify(); // its viewer draws what is left
}

void ZelSupport::InitViewpoints()
{
    // With the list's cursor: an event of the first frame may take viewpoints away.
    m_viewpoints.First();
    while (ZelViewpoint* viewpoint = m_viewpoints.Next())
        if (!viewpoint->IsInitDone()) viewpoint->Reframe(m_width, m_height, m_pixelDensity, m_pixelAspect);
}

Zel3DViewpoint* ZelSupport::GetMain3DViewpoint() const
{
    for (int i = 0; i < m_viewpoints.Count(); ++i) {
        if (!m_viewpoints[i]->Is3D()) continue;
        auto* viewpoint = static_cast<Zel3DViewpoint*>(m_viewpoints[i]);
        if (viewpoint->IsMainViewpoint()) return viewpoint;
    }
    return nullptr;
}

void ZelSupport::SetSize(float width, float height)
{
    void *colors = nullptr, *depths = nullptr;
    if (width != m_width || height != m_height) GetSprites(&colors, &depths);
    if (colors || depths) SetUpdateSpritesMapsFlag(1); // the kept picture is of another size
    m_width = width;
    m_height = height;
}

void ZelSupport::ScaleTo(float width, float height)
{
    const float scale = m_height > 0 ? height / m_height : 1;
    m_pixelDensity *= scale;
    m_pixelScale = std::max(m_pixelScale * scale, 1.0f); // smaller ones would lose them
    SetSize(width, height);
}

// --- Frames ---

ZelCullingRender* ZelSupport::CreateCullingRender()
{
    if (!m_seeThru && ViewMode(ZelViewHiddenLineCulling)) return new ZelHRDCullingRender(*this);
    if (!m_seeThru && ViewMode(ZelViewOutlines)) return new ZelOutlineCullingRender(*this);
    ZelClusterEngine* const cluster = ZelClusterEngine::GetClusterEngine();
    if (cluster && cluster->IsGLClusterWindow(this)) return new ZelCullingRenderGLCluster(*this);
    return new ZelCullingRender(*this);
}

ZelDrawRender* ZelSupport::CreateDrawingRender() { return new ZelDrawRender(*this); }

void ZelSupport::DrawWithRender(ZelRender& render, list<ZelViewpoint>& viewpoints)
{
    // The computers of a cluster see one walk with two eyes. Only the walks for each eye clear the picture themselves.
    const ZelClusterEngine* const cluster = ZelClusterEngine::GetClusterEngine();
    const int stereoMode = cluster && cluster->IsClusterActive() ? 0 : m_stereoMode;
    if (stereoMode != m_stereoMode && render.IsDrawingRender() && !m_drawingRepPath) Clear();
    render.Draw(viewpoints, stereoMode, m_stereoValue);
    // Furtive elements and dialogs can later be drawn anew over the saved picture.
    if (render.IsDrawingRender() && !m_drawingRepPath) SaveRenderBuffer();
    render.DrawFurtive(viewpoints, stereoMode, m_stereoValue);
    render.DrawDialog(viewpoints, 0, m_stereoValue);
}

list<ZelViewpoint> ZelSupport::Culling(list<ZelViewpoint>& viewpoints)
{
    list<ZelViewpoint> walked;
    for (int i = 0; i < viewpoints.Count(); ++i)
        if (ZelViewpoint* const viewpoint = viewpoints[i];
            viewpoint && !viewpoint->IsEmpty() && walked.Locate(viewpoint) < 0)
            walked.Append(viewpoint);
    if (const std::unique_ptr<ZelCullingRender> render{CreateCullingRender()}) DrawWithRender(*render, walked);
    return walked;
}

void ZelSupport::ResetDL(list<ZelViewpoint>& viewpoints)
{
    for (int i = 0; i < viewpoints.Count(); ++i) viewpoints[i]->ResetFilledDisplayLists();
}

void ZelSupport::Drawing(list<ZelViewpoint>&)
{
    std::fputs("RuvirAraraduz : the Drawing function of ZelSupport does nothing anymore\n", stderr);
}

void ZelSupport::SetUpdatePassAlgoFlag(short value)
{
    if (m_updatePassAlgoLocks == 0) m_updatePassAlgo = value;
}

void ZelSupport::SetMultiThreadCullingMode(int mode)
{
    if (mode == 0 || !ZelGetEnv("ZelSortRep")) return;
    const int threads = std::max(mode, 0);
    if (m_multiThreadCullingMode == threads) return;
    m_multiThreadCullingMode = threads;
    SetUpdatePassAlgoFlag(1);
}

std::vector<float> ZelSupport::GetCullingTimes() const
{
    const std::scoped_lock lock(m_cullingTimesLock);
    return m_cullingTimes;
}

void ZelSupport::SetCullingTimes(std::vector<float> times)
{
    const std::scoped_lock lock(m_cullingTimesLock);
    m_cullingTimes = std::move(times);
}

void ZelSupport::SetOcclusionMode(const short mode)
{
    if (mode == m_occlusionMode) return;
    m_occlusionMode = mode;
    SetUpdatePassAlgoFlag(1);
}

short ZelSupport::GetOcclusionMode() const
{
    const bool impossible =
        m_drawingRepPath || m_stereoMode || ViewMode(ZelViewHiddenLineRemoval) || m_width < 128 || m_height < 128;
    return impossible ? 0 : m_occlusionMode;
}

float* ZelSupport::GetOcclusionMap(int level)
{
    if (level < 0 || level >= OcclusionLevelCount) return nullptr;
    int start[OcclusionLevelCount + 1] = {};
    for (int i = 0; i < OcclusionLevelCount; ++i)
        start[i + 1] = start[i] + GetOcclusionMapSize(i) * GetOcclusionMapSize(i);

    float* maps = m_occlusionMaps;
    if (!maps) { // culling threads may come here together: the first one's maps are kept
        auto* fresh = new float[start[OcclusionLevelCount]];
        std::fill_n(fresh, start[OcclusionLevelCount], 1.0f);
        if (m_occlusionMaps.compare_exchange_strong(maps, fresh))
            maps = fresh;
        else
            delete[] fresh;
    }
    return maps + start[level];
}

// --- Font ---

ZelCharacterFont* ZelSupport::GetCharacterFont() const { return s_characterFont; }
ZelCharacterFont* ZelSupport::FindCharacterFont() { return s_characterFont; }

void ZelSupport::SetCharacterFont(ZelCharacterFont* font) { s_characterFont = font; }

// --- Materials ---

void ZelSupport::SetGraphicMaterial(ZelGraphicMaterial* material)
{
    m_material = UseRef<ZelGraphicMaterial>::Share(material);
    if (material) material->MappingChanged();
}

void ZelSupport::ResetGraphicMaterial() { SetGraphicMaterial(nullptr); }

void ZelSupport::SetDefaultFxMaterial(ZelGraphicMaterial* material)
{
    m_defaultFxMaterial = UseRef<ZelGraphicMaterial>::Share(material);
}

void ZelSupport::SetDynamicRenderingQuality(const ZelVisDynamicRenderingQualityData& quality)
{
    m_letter->SetDynamicRenderingQuality(quality);
    InvalidInfiniteEnv();
}

// --- In the GL context ---

void ZelSupport::EnableStencil()
{
    ZelVisuContext* const context = GetVisuContext();
    if (context && context->GetVisuStateMachine()) context->GetVisuStateMachine()->SetStencilTest(1);
}

void ZelSupport::DisableStencil()
{
    ZelVisuContext* const context = GetVisuContext();
    if (context && context->GetVisuStateMachine()) context->GetVisuStateMachine()->SetStencilTest(0);
}

void ZelSupport::GrabZToTexture(int x, int y, int width, int height, ZelVisuTexture* texture)
{
    if (!texture || !SetContext()) return;
    texture->Bind(GetVisuContext());
    texture->CopyDepthFromFrameBuffer(x, y, width, height);
    texture->UnBind(GetVisuContext());
    UnsetContext();
}

// --- Effects ---

void ZelSupport::ActivateSprites(int on)
{
    if (!m_effects->ActivateSprites(on)) return;
    SetUpdatePassAlgoFlag(1);
    EmptySprites();
}
int ZelSupport::GetSpritesActivation() const { return m_effects->AreSpritesActivated(); }
void ZelSupport::SetSpritesList(const list<ZelRepPath>& paths) { m_effects->GetSprites() = paths; }
list<ZelRepPath>* ZelSupport::GetSpritesList() { return &m_effects->GetSprites(); }
void ZelSupport::ResetSpritesList() { m_effects->ResetSprites(); }
void ZelSupport::SetUpdateSpritesMapsFlag(short on) { m_effects->SetSpritesOutdated(on); }
short ZelSupport::GetUpdateSpritesMapsFlag() const { return m_effects->AreSpritesOutdated(); }

int ZelSupport::IsShadowMappingPossible() { return IsShadowMappingPossible(ZelVisShadowVersion{3}); }
int ZelSupport::IsShadowMappingPossible(ZelVisShadowVersion version) { return GetShadowMappingAbilityFlag(version); }

void ZelSupport::SetShadowMode(const ZelVisShadowMode mode)
{
    SetShadowOnFlag(mode != 0);
    SetShadowVersion(ZelVisShadowVersion(mode >= 1 && mode <= 4 ? mode - 1 : 3));
}

ZelVisShadowMode ZelSupport::GetShadowMode() const
{
    const ZelVisShadowVersion version = GetShadowVersion();
    return ZelVisShadowMode(GetShadowOnFlag() && version >= 0 && version <= 3 ? version + 1 : 0);
}

void ZelSupport::SetShadowVersion(const ZelVisShadowVersion version)
{
    if (version == GetShadowVersion() || !IsShadowMappingPossible(version)) return;
    const unsigned char on = GetShadowOnFlag();
    SetShadowOnFlag(0);
    m_effects->ChangeShadows().version = version;
    SetShadowOnFlag(on);
}

void ZelSupport::SetShadowOnFlag(unsigned char on)
{
    if (on == GetShadowOnFlag() || !IsShadowMappingPossible(GetShadowVersion())) return;
    SetUpdatePassAlgoFlag(1);
    m_effects->SwitchShadows(on);
    if (!on) SetDefaultFxMaterial(nullptr);
}

ZelVisShadowVersion ZelSupport::GetShadowVersion() const { return m_effects->GetShadows().version; }
unsigned char ZelSupport::GetShadowOnFlag() const { return m_effects->AreShadowsOn(); }
Zel3DBagRepWithBox* ZelSupport::GetShadowingRep() const { return m_effects->GetCasters(); }
void ZelSupport::AddShadowingLight(Zel3DLightSourceRep* light) { m_effects->AddLight(light); }
void ZelSupport::RemoveShadowingLight(Zel3DLightSourceRep* light) { m_effects->RemoveLight(light); }
void ZelSupport::SetShadowingLight(Zel3DLightSourceRep* light) { m_effects->SetOnlyLight(light); }
ZelDataShadowMapping* ZelSupport::GetShadowMappingData(int index) { return m_effects->GetShadowData(index); }
void ZelSupport::UpdateLightShadowData(ZelDataShadowMapping* data) { m_effects->ReplaceShadowData(data); }
void ZelSupport::SetShadowMapSize(const int pixels) { m_effects->ChangeShadows().mapSize = pixels; }
int ZelSupport::GetShadowMapSize() const { return m_effects->GetShadows().mapSize; }
ZelVisLightViewFittingMode ZelSupport::GetLightViewFitting() const { return m_effects->GetShadows().lightViewFitting; }

Zel3DLightSourceRep* ZelSupport::GetShadowingLight(int index)
{
    ZelDataShadowMapping* const data = GetShadowMappingData(index);
    return data ? data->GetLightSource() : nullptr;
}

void ZelSupport::SetLightViewFitting(const ZelVisLightViewFittingMode mode)
{
    m_effects->ChangeShadows().lightViewFitting = mode;
}

void ZelSupport::SetShadowPolygonOffset(int factor, int units)
{
    m_effects->ChangeShadows().offsetFactor = factor;
    m_effects->ChangeShadows().offsetUnits = units;
}

void ZelSupport::GetShadowPolygonOffset(int& factor, int& units) const
{
    factor = m_effects->GetShadows().offsetFactor;
    units = m_effects->GetShadows().offsetUnits;
}

void ZelSupport::ActivateAdvancedHighlight(unsigned int on, const ZelVisAdvancedHighlightData& data)
{
    m_effects->SwitchHighlight(on ? &data : nullptr);
}
bool ZelSupport::IsAdvancedHighlightActivated() const { return m_effects->GetHighlight() != nullptr; }

void ZelSupport::ActivateMirroring(int on) { m_effects->SwitchMirrors(on != 0); }
void ZelSupport::UpdateMirroring() { m_effects->FollowMainViewpoint(); }
Zel3DMirroring* ZelSupport::GetMirroring() const { return m_effects->GetMirrors(); }

void ZelSupport::PrepareSpotShadowMap(float, float, Zel4x4Matrix) {}
