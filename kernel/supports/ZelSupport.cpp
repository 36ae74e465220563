#include "kernel/supports/ZelSupport.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/Zel3DMirroring.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/gpu/ZelVisuTextureManager.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelFPSThread.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <algorithm>
#include <cstdio>

int ZelSupport::_MaxNbLight = 0;

namespace {
ZelCharacterFont* s_characterFont;
}

// --- Construction ---

ZelSupport::ZelSupport(const int width, const int height, const void* display)
    : m_letter(new l_ZelSupport(*this)), m_colorMap(new ZelColorMap),
      m_updateEvent(ZelRef<ZelUpdateEvent>::Take(new ZelUpdateEvent)),
      m_swapEvent(ZelRef<ZelSwapEvent>::Take(new ZelSwapEvent))
{
    m_display = const_cast<void*>(display);
    m_width = float(width);
    m_height = float(height);
    ComputeVideoSize(nullptr);
    ZelVisuTextureManager::Instanciate();
}

ZelSupport::ZelSupport(const ZelSupport& source)
    : ZelCallbackManager(), ZelSupportSettings(source), m_viewpoints(source.m_viewpoints),
      m_letter(new l_ZelSupport(*this, *source.m_letter)), m_colorMap(new ZelColorMap(*source.m_colorMap)),
      m_updateEvent(ZelRef<ZelUpdateEvent>::Take(new ZelUpdateEvent)),
      m_swapEvent(ZelRef<ZelSwapEvent>::Take(new ZelSwapEvent))
{
    for (int i = 0; i < m_viewpoints.Count(); ++i) m_viewpoints[i]->AddRef();
    if (source.m_2DModePlane) m_2DModePlane = std::make_unique<ZelMathPlane>(*source.m_2DModePlane);
    SetGraphicMaterial(source.m_material);
    SetShadowOnFlag(source.m_shadowOn);
    for (int i = 0; i < source.m_shadowData.Count(); ++i) AddShadowingLight(source.m_shadowData[i]->GetLightSource());
    ZelVisuTextureManager::Instanciate();
}

ZelSupport::~ZelSupport()
{
    if (m_timerThread) {
        m_timerThread->Stop();
        m_timerThread->Join();
    }
    m_letter.reset(); // its watcher hangs on the viewpoints' bags, as the shadowing rep does
    if (m_shadowingRep) {
        m_shadowingRep->Empty();
        m_shadowingRep->Destroy();
    }
    while (const int count = m_viewpoints.Count()) m_viewpoints.RemoveAt(count - 1)->Release();
    ResetSpritesList();
    SetDefaultFxMaterial(nullptr);
    ResetGraphicMaterial();
    if (m_mirroring) m_mirroring->Destroy();
    while (const int count = m_shadowData.Count()) m_shadowData.RemoveAt(count - 1)->Release();
    delete[] m_occlusionMaps.load();
    ZelVisuTextureManager::Release();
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
    m_width = width;
    m_height = height;
}

// --- Frames ---

ZelCullingRender* ZelSupport::CreateCullingRender()
{
    if (!m_seeThru && ViewMode(ZelViewHiddenLineCulling)) return new ZelHRDCullingRender(*this);
    if (!m_seeThru && ViewMode(ZelViewOutlines)) return new ZelOutlineCullingRender(*this);
    return new ZelCullingRender(*this);
}

ZelDrawRender* ZelSupport::CreateDrawingRender() { return new ZelDrawRender(*this); }

void ZelSupport::DrawWithRender(ZelRender& render, list<ZelViewpoint>& viewpoints)
{
    render.Draw(viewpoints, m_stereoMode, m_stereoValue);
    // Furtive elements and dialogs can later be drawn anew over the saved picture.
    if (render.IsDrawingRender() && !m_drawingRepPath) SaveRenderBuffer();
    render.DrawFurtive(viewpoints, m_stereoMode, m_stereoValue);
    render.DrawDialog(viewpoints, 0, m_stereoValue);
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
    if (m_multiThreadCullingMode == (mode > 0)) return;
    m_multiThreadCullingMode = std::max(mode, 0);
    SetUpdatePassAlgoFlag(1);
}

void ZelSupport::SetOcclusionMode(const short mode)
{
    if (mode == m_occlusionMode) return;
    m_occlusionMode = mode;
    SetUpdatePassAlgoFlag(1);
}

short ZelSupport::GetOcclusionMode() const
{
    return m_drawingRepPath || m_stereoMode || m_width < 128 || m_height < 128 ? 0 : m_occlusionMode;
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

void ZelSupport::SetCharacterFont(ZelCharacterFont* font) { s_characterFont = font; }

// --- Sprites ---

void ZelSupport::ActivateSprites(int on)
{
    if (on == m_spritesActivation) return;
    m_spritesActivation = on;
    SetUpdatePassAlgoFlag(1);
    m_updateSpritesMaps = 1;
    EmptySprites();
}

void ZelSupport::SetSpritesList(const list<ZelRepPath>& paths) { m_sprites = paths; }

void ZelSupport::ResetSpritesList()
{
    for (int i = 0; i < m_sprites.Count(); ++i) m_sprites[i]->Release();
    m_sprites.Empty();
}

void ZelSupport::PrepareSpotShadowMap(float, float, Zel4x4Matrix) {}
