#include "kernel/passes/ZelPassMirroring.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/gpu/ZelVisuTextureManager.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <bit>

using namespace zel;

namespace {
constexpr int colorAndDepth = 0x4100, depth = 0x100;
}

ZelPassMirroring::ZelPassMirroring(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    LockSupport();
}

float ZelPassMirroring::Next2Power(float x)
{
    float power = 1;
    while (power < x) power *= 2;
    return power;
}

void ZelPassMirroring::Execute(ZelFrameData* frame)
{
    l_Zel3DMirroring* const mirroring = m_support && frame ? frame->GetMirroring() : nullptr;
    if (!mirroring || !ZelVisuTextureManager::Get()) return;
    if (frame->KeepsReflections() && mirroring->GetVisuTexture()) return; // as it is, blurred or not
    const list<Zel3DViewpoint>& viewpoints = frame->Get3DViewpointWithEffectList();
    int count = viewpoints.Count() ? mirroring->Update(viewpoints[0], frame->GetInfiniteEnvironment()) : 0;
    if (count == 0 || !m_support->GetVisuContext() || !m_support->SetContext()) return;

    const unsigned int bits = count > 1 ? TakeStencilBits(count) : 0;
    mirroring->SetStencilMask(bits);
    ZelFailWhenMemoryIsShort(false, [&] { // the rest ends what has begun
        DrawBackground(*frame);
        if (count > 1) { // each mirror's place, so that none is drawn over another
            m_support->ClearStencil(0);
            Draw(*frame, Content::Surfaces);
            m_support->Clear(depth);
            count = std::min(count, (1 << std::popcount(bits)) - 1);
        }
        for (int i = 1; i <= count; ++i) {
            mirroring->SetCurrentID(unsigned(i));
            Draw(*frame, Content::Reflection);
        }
        return true;
    });
    mirroring->SetCurrentID(0);
    mirroring->SetStencilMask(0);
    ZelVisuStateMachine* const states = m_support->GetVisuContext()->GetVisuStateMachine();
    if (states && bits) states->ReleaseStencilMaskBit(bits);
    mirroring->SetVisuTexture(EffectPicture::Keep(*m_support, *frame, "MirroringMap").Get());
    if (mirroring->GetVisuTexture()) ShowBlurred(*frame);
    m_support->UnsetContext();
}

unsigned int ZelPassMirroring::TakeStencilBits(int mirrorCount)
{
    ZelVisuStateMachine* const states = m_support->GetVisuContext()->GetVisuStateMachine();
    unsigned int mask = 0, bit = 0;
    for (int power = 1; states; power *= 2) {
        if (states->GetStencilMaskBit(bit)) mask |= bit;
        if (power >= mirrorCount) break;
    }
    return mask;
}

// What the window shows behind the scene belongs to no place in it: mirrors show it as it is.
void ZelPassMirroring::DrawBackground(ZelFrameData& frame)
{
    ZelVisColorf color(0, 0, 0, 1);
    m_support->GetBackgroundColor(&color.red, &color.green, &color.blue);
    m_support->Clear(colorAndDepth, color);
    const list<ZelViewpoint>& all = frame.GetMainViewpointList();
    OwnViewpoints viewpoints;
    for (int i = 0; i < all.Count() && !all[i]->Is3D(); ++i) {
        ZelViewpoint* made = nullptr; // the lists of the frame's own wait for the picture itself
        auto copy = ZelRef<ZelViewpoint>::Take(all[i]->Clone(&made));
        viewpoints.Append(copy.Get());
        copy.Detach();
    }
    if (viewpoints.Count() == 0) return;
    EffectPicture{*m_support, unsigned(m_support->GetViewMode())}.Draw(viewpoints, [](ZelDrawRender&) {});
    m_support->Clear(depth);
}

// One walk and one drawing of a view made for each of the frame's viewpoints.
void ZelPassMirroring::Draw(ZelFrameData& frame, Content content)
{
    l_Zel3DMirroring& mirroring = *frame.GetMirroring();
    const bool surfaces = content == Content::Surfaces;
    unsigned int mode = unsigned(m_support->GetViewMode());
    if (mode & ZelViewHiddenLineRemoval) mode = (mode & ~ZelViewHiddenLineRemoval) | ZelViewHiddenByDepth;
    mode = surfaces ? unsigned(ZelViewFaces) : mode & ~ZelViewOutlines;
    const list<Zel3DViewpoint>& effects = frame.Get3DViewpointWithEffectList();
    OwnViewpoints viewpoints;
    for (int i = 0; i < effects.Count(); ++i) {
        auto viewpoint = ZelRef<Zel3DViewpoint>::Take(surfaces ? mirroring.CreateMirrorViewpoint(*effects[i])
                                                               : mirroring.CreateMirroredViewpoint(*effects[i]));
        if (!viewpoint) continue;
        if (!surfaces && frame.GetInfiniteEnvironment()) viewpoint->SetMainViewpoint(1); // only these show it
        viewpoints.Append(viewpoint.Get());
        viewpoint.Detach();
    }

    EffectPicture{*m_support, mode, surfaces}.Draw(viewpoints, [&](ZelDrawRender& render) {
        render.SetMirroring(&mirroring);
        if (!surfaces) render.SetInfiniteEnvironment(frame.GetInfiniteEnvironment());
        render.SetShadowMappingDataList(frame.GetShadowDataList());
        render.SetRenderShadowStage(!surfaces && m_support->GetShadowOnFlag() == 1);
        render.SetRenderMode(surfaces ? ZelRenderMirrorMarks : ZelRenderReflection);
    });
}

// Blurred mirrors have a later pass, which finds the picture by its name.
void ZelPassMirroring::ShowBlurred(ZelFrameData& frame)
{
    l_Zel3DMirroring& mirroring = *frame.GetMirroring();
    const bool withoutBlur = frame.IsDynamicMode() && frame.GetDynamicRenderingQuality()._mirror._noBlur;
    if (mirroring.HasBlurredMirror() && !withoutBlur)
        frame.AddVisuTexture("AdvancedMirroring", mirroring.GetVisuTexture());
}
