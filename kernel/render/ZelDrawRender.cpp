// What is drawn of each viewpoint, and when.
#include "kernel/render/ZelDrawRender.h"

#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelMaterialTypes.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/effects/l_ZelVisAdvancedHighlight.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/mathematics/ZelMathPlane.h"

using namespace zel;

using namespace ZelVizElementTypes;

namespace {
// Groups of lists in the support's drawing mask.
enum DrawingMask : unsigned int {
    MainLists = 0x1,
    PriorityLists = 0x2,
    HighlightLists = 0x4,
    Lists2D = 0x8,
    Furtive2D = 0x10
};

struct Offset {
    double x, y;
};
constexpr Offset samples1[] = {{0.5, 0.5}};
constexpr Offset samples2[] = {{0.25, 0.75}, {0.75, 0.25}};
constexpr Offset samples4[] = {{0.375, 0.25}, {0.125, 0.75}, {0.875, 0.25}, {0.625, 0.75}};
constexpr Offset samples8[] = {{0.5625, 0.4375}, {0.0625, 0.9375}, {0.3125, 0.6875}, {0.6875, 0.8125},
                               {0.8125, 0.1875}, {0.9375, 0.5625}, {0.4375, 0.0625}, {0.1875, 0.3125}};
constexpr Offset samples16[] = {{0.375, 0.4375}, {0.625, 0.0625}, {0.875, 0.1875}, {0.125, 0.0625},
                                {0.375, 0.6875}, {0.875, 0.4375}, {0.625, 0.5625}, {0.375, 0.9375},
                                {0.625, 0.3125}, {0.125, 0.5625}, {0.125, 0.8125}, {0.375, 0.1875},
                                {0.875, 0.9375}, {0.875, 0.6875}, {0.125, 0.3125}, {0.625, 0.8125}};

constexpr int mostSamples = 16; // more would fall on one another

const Offset* GetSamples(int count) // null: no table for so many
{
    switch (count) {
    case 1: return samples1;
    case 2: return samples2;
    case 4: return samples4;
    case 8: return samples8;
    case 16: return samples16;
    default: return nullptr;
    }
}
}

ZelDrawRender::ZelDrawRender(const ZelSupport& support)
    : ZelRender(support), m_ownMaterial(UseRef<ZelGraphicMaterial>::Share(new ZelGraphicMaterial)),
      m_samples(int(ZelVisBaseEnv::Get_Nb_Samples_FSAA()))
{
    m_drawingRender = 1;
    m_ownMaterial->SetCoefficient(ZelCoefficientSpecular, support.GetDefaultCoefficients()[1]);
    m_ownMaterial->SetCoefficient(ZelCoefficientShininess, support.GetDefaultCoefficients()[2]);
    m_defaultMaterial = m_ownMaterial.Get();
    if (ZelVisuContext* context = m_support->GetVisuContext()) m_stateMachine = context->GetVisuStateMachine();
}

ZelDrawRender::~ZelDrawRender() { OpenGround(); } // which a drawing that was broken off hasn't done

void ZelDrawRender::SetSample(int samples, int sample)
{
    if (const Offset* offsets = GetSamples(samples)) {
        m_pixelOffset[0] = offsets[sample].x;
        m_pixelOffset[1] = offsets[sample].y;
    }
}

// --- The frame ---

void ZelDrawRender::BeginDraw(ZelViewpoint& viewpoint)
{
    m_beginsLate = m_support->IsInterrupted();
    const list<ZelPooledDisplayList>& filled = viewpoint.GetFilledDisplayList();
    if (filled.Count() > 0) {
        auto& planes = filled[0]->GetClippingPlanes();
        SetClippingPlanes(planes.count, planes.points[0], planes.normals[0], planes.mode);
        ActivateSprites(filled[0]->GetSpritesMode());
    }
    ZelRender::BeginDraw(viewpoint);
}

void ZelDrawRender::BeginDrawLeft(ZelViewpoint& viewpoint, int, float) { BeginDraw(viewpoint); }
void ZelDrawRender::BeginDrawRight(ZelViewpoint& viewpoint, int, float) { BeginDraw(viewpoint); }

void ZelDrawRender::Draw(list<ZelViewpoint>& viewpoints, int mode, float value)
{
    if (!m_support) return;
    if (!GetContent().isPicture) mode = 0;
    const int front = m_support->IsFrontBuffer();
    if (mode) {
        if (front) {
            m_support->SwitchFrontLeft();
        } else {
            m_support->SwitchBackLeft();
            m_support->Clear();
        }
    }

    SetNbJitteringSamples(std::min(m_support->GetNbJitteringSamples(), mostSamples));
    const bool once = l_ZelSupport::IsDynamicMode() && !ZelVisBaseEnv::Is_FSAA_While_Moving();
    if (once || !GetContent().isPicture) m_samples = 1;
    for (int sample = 0; sample < m_samples; ++sample) {
        if (sample > 0) m_support->Clear(ZelSupport::ClearAll);
        SetSample(m_samples, sample);
        if (m_support->IsDrawingRepPath()) SetSampleOfPicture();
        for (int i = 0; i < viewpoints.Count(); ++i) {
            ZelViewpoint* const viewpoint = viewpoints[i];
            if (!viewpoint) continue;
            if (mode)
                BeginDrawLeft(*viewpoint, mode, value);
            else
                BeginDraw(*viewpoint);
            DrawViewpoint(*viewpoint);
            EndDraw(*viewpoint);
        }
        EndJitteringDraw(unsigned(sample));
    }
    if (!mode) return;

    if (front) {
        m_support->SwitchFrontRight();
    } else {
        m_support->SwitchBackRight();
        m_support->Clear();
    }
    for (int i = 0; i < viewpoints.Count(); ++i) {
        if (!viewpoints[i]) continue;
        BeginDrawRight(*viewpoints[i], mode, value);
        DrawViewpoint(*viewpoints[i]);
        EndDraw(*viewpoints[i]);
    }
}

// The depths in it are those of the last one.
void ZelDrawRender::SetSampleOfPicture()
{
    const int samples = std::min(ZelGraphicWindow::_savedNbJitteringSamples, mostSamples);
    SetSample(samples, samples - 1);
}

void ZelDrawRender::DrawFurtive(list<ZelViewpoint>& viewpoints, int mode, float value)
{
    if (!m_support || DrawsGlow()) return;
    if (m_support->IsDrawingRepPath()) SetSampleOfPicture();
    if (!GetContent().isPicture) mode = 0;
    const auto drawAll = [&](bool right) {
        for (int i = 0; i < viewpoints.Count(); ++i) {
            ZelViewpoint* const viewpoint = viewpoints[i];
            if (!viewpoint) continue;
            if (right)
                BeginDrawRight(*viewpoint, mode, value);
            else if (mode)
                BeginDrawLeft(*viewpoint, mode, value);
            else
                BeginDraw(*viewpoint);
            const unsigned int mask = m_support->GetDrawingMask();
            if (viewpoint->Is3D() && mask & HighlightLists) {
                DrawList(*viewpoint, FurtiveLineic, false);
                DrawList(*viewpoint, Furtive, false);
            } else if (!viewpoint->Is3D() && mask & Furtive2D) {
                DrawList(*viewpoint, Furtive, false);
            }
            EndDraw(*viewpoint);
        }
    };

    const int front = m_support->IsFrontBuffer();
    if (mode) front ? m_support->SwitchFrontLeft() : m_support->SwitchBackLeft();
    drawAll(false);
    if (!mode) return;
    front ? m_support->SwitchFrontRight() : m_support->SwitchBackRight();
    drawAll(true);
}

void ZelDrawRender::DrawList(ZelViewpoint& viewpoint, int type, bool leaveOut)
{
    BeginDrawDL(ZelVizElementType(type));
    if (!leaveOut) DrawDLL(viewpoint.GetFilledDisplayList(), ZelVizElementType(type));
    EndDrawDL(ZelVizElementType(type));
}

void ZelDrawRender::DrawViewpoint(ZelViewpoint& viewpoint)
{
    if (!viewpoint.Is3D()) {
        if (m_support->GetDrawingMask() & Lists2D) DrawList(viewpoint, Default2D, false);
        return;
    }
    auto& viewpoint3D = static_cast<Zel3DViewpoint&>(viewpoint);
    if (!viewpoint3D.IsMainViewpoint()) return DrawStandard3DViewpoint(&viewpoint3D);
    DrawInfiniteEnvironment();
    DrawScene(viewpoint3D);
    EndDrawInfiniteEnvironment();
}

bool ZelDrawRender::IsInterrupted() const { return !m_beginsLate && m_support->IsInterrupted(); }

void ZelDrawRender::DrawScene(Zel3DViewpoint& viewpoint)
{
    if (m_renderMode == ZelRenderOcclusion) return DrawSSAO(m_environment ? m_environment->GetSSAO() : nullptr);
    if (DrawsOneShadow()) return DrawShadowInScene(&viewpoint);
    if (DrawWithShadows(viewpoint)) return;
    if (m_support->GetSeeThruMode())
        DrawSeeThru(&viewpoint);
    else if (m_renderMode == ZelRenderDepth)
        DrawZ(&viewpoint);
    else
        DrawStandard3DViewpoint(&viewpoint);
}

void ZelDrawRender::SetMirroring(l_Zel3DMirroring* mirroring)
{
    m_mirroring = ZelRef<l_Zel3DMirroring>::Share(mirroring);
}

void ZelDrawRender::SetAdvancedHighlight(l_ZelVisAdvancedHighlight* highlight)
{
    m_highlight = ZelRef<l_ZelVisAdvancedHighlight>::Share(highlight);
}

int ZelDrawRender::IsAdvancedHighlightActivated() const { return m_highlight && m_highlight->GetVisuTexture(); }

HRESULT ZelDrawRender::GetClippingVolumeDomains(float*& positions, float*& normals, int& floatCount, int*& indices,
                                                int*& trianglesPerZone, int& zoneCount)
{
    return m_sections ? m_sections->GetClippingVolumeDomains(positions, normals, floatCount, indices, trianglesPerZone,
                                                             zoneCount)
                      : E_FAIL;
}

bool ZelDrawRender::DrawWithShadows(Zel3DViewpoint& viewpoint)
{
    if (m_shadowStage == 0 || !m_support->GetAllowAdvancedDrawingCapabilities()) return false;
    const int version = m_support->GetShadowVersion(); // the pictures of version 5 aren't blended over reflections
    if (version >= 1 && version <= 3 && IsDualMapShadowingEnabled())
        DrawDualMapShadowing(&viewpoint);
    else if ((version == 4 || (version == 5 && DrawsReflection())) && IsHardwareShadowingEnabled())
        DrawHardwareShadowing(&viewpoint);
    else
        return false;
    return true;
}

void ZelDrawRender::DrawStandard3DViewpoint(Zel3DViewpoint* viewpoint)
{
    if (!m_support || !viewpoint) return;
    const unsigned int mask = m_support->GetDrawingMask();
    const auto draw = [&](int first, int last) {
        for (int type = first; type <= last; ++type)
            DrawList(*viewpoint, type, viewpoint->IsMainViewpoint() && IsInterrupted());
    };
    // Planes that hide parts of the scene come before what shows through; before all faces where those only hide lines.
    const int firstBehind = ViewMode(ZelViewHiddenLineCulling) ? ClosedFaces : TransparentFaces;
    if (mask & MainLists) {
        draw(LightSources, firstBehind - 1);
        DrawInfinitePlane(0, 1);
        DrawInfinitePlane(1, 1);
        if (GetContent().isPicture && viewpoint->IsMainViewpoint()) {
            if (m_shadowStage != 0 && m_support->GetAllowAdvancedDrawingCapabilities()) BlendShadowOnScene();
            if (m_environment) DrawSSAO(m_environment->GetSSAO());
        }
        draw(firstBehind, DrawsGlow() ? TransparentFaces : RepEdges);
    }
    if (DrawsGlow()) return;
    if (GetContent().isPicture && viewpoint->IsMainViewpoint() && m_environment)
        DrawGlowing(m_environment->GetGlowing());
    if (mask & PriorityLists) draw(Default2DMode, Level15Alt);
    if (!(mask & HighlightLists)) return;
    draw(HighlightPath, Highlight);
    if (viewpoint->IsMainViewpoint() && IsAdvancedHighlightActivated()) DrawAdvancedHighlight(m_highlight.Get());
}

// With the backs of solids: those that are cut open show them, and a mirroring matrix turns all faces round.
void ZelDrawRender::DrawZ(Zel3DViewpoint* viewpoint)
{
    if (!m_stateMachine || !viewpoint) return;
    const list<ZelPooledDisplayList>& filled = viewpoint->GetFilledDisplayList();
    m_stateMachine->PushAttrib(ZelVisuStateMachine::AllGroups);
    m_stateMachine->SetLighting(0);
    m_stateMachine->SetBlend(0);
    m_stateMachine->SetDepthTest(1);
    m_stateMachine->DepthMask(1);
    m_stateMachine->ColorMask(0, 0, 0, 0);
    for (const ZelVizElementType type : {LightSources, ClosedFaces, OpenFaces}) DrawDLL(filled, type);
    m_stateMachine->PopAttrib();
    DrawInfinitePlane(0, 1);
}

// Glass casts no shadow, and is drawn over those that lie behind it.
void ZelDrawRender::DrawShadowInScene(Zel3DViewpoint* viewpoint)
{
    if (!m_stateMachine || !viewpoint) return;
    BindShaderShadowTexture();
    DrawList(*viewpoint, LightSources, false);
    const ZelVisInfinitePlane* const ground = GetInfinitePlane(0);
    if (ground && !ground->_inDepthBuffer) DrawInfinitePlane(0, 0);
    DrawList(*viewpoint, ClosedFaces, false);
    DrawList(*viewpoint, OpenFaces, false);
    DrawInfinitePlane(0, 1);
    UnbindShaderShadowTexture();
}

void ZelDrawRender::DrawSeeThru(Zel3DViewpoint* viewpoint)
{
    const ZelMathPlane* const plane = m_support ? m_support->GetSeeThruPlane() : nullptr;
    if (!plane || !viewpoint) return;
    const auto cut = [&](double side) {
        const ZelMathPoint& origin = plane->GetOrigin();
        const ZelMathDirection& normal = plane->GetNormal();
        float* const n = m_seeThruNormal;
        m_seeThruOrigin[0] = float(origin.x), m_seeThruOrigin[1] = float(origin.y),
        m_seeThruOrigin[2] = float(origin.z);
        n[0] = float(side * normal.x), n[1] = float(side * normal.y), n[2] = float(side * normal.z);
        m_clippingViewport = {}; // made anew for the plane
        SetClippingPlanes(1, m_seeThruOrigin, n, 0);
    };
    const auto draw = [&](int first, int last) {
        for (int type = first; type <= last; ++type) DrawList(*viewpoint, type, IsInterrupted());
    };
    cut(1);
    draw(LightSources, TransparentFaces);

    cut(-1);
    if (m_3DViewport && m_clippingViewport) *m_3DViewport += *m_clippingViewport;
    static constexpr float white[] = {1, 1, 1, 1};
    auto* const glass = new ZelGraphicMaterial(white, white, white, 1, 1, 1, 1, 0.7f, 0);
    glass->AddReference();
    ZelGraphicMaterial* const current = m_currentMaterial;
    SetCurrentMaterial(glass);
    LockMaterialChg(1);
    draw(LineicElements, LineicElements);
    UnlockMaterialChg();
    SetCurrentMaterial(current);
    glass->SubReference();
    glass->Destroy();

    draw(RepEdges, Level15Alt);
    draw(HighlightPath, Highlight); // on both sides: one sees what is chosen, or its lines
    cut(1);
    draw(HighlightPath, Highlight);
    if (IsAdvancedHighlightActivated()) DrawAdvancedHighlight(m_highlight.Get());
}
