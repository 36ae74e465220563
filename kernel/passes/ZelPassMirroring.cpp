#include "kernel/passes/ZelPassMirroring.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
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
            Draw(*frame, Content::Surfaces, viewpoints);
            count = std::min(count, (1 << std::popcount(bits)) - 1);
        }
        for (int i = 1; i <= count; ++i) {
            mirroring->SetCurrentID(unsigned(i));
            for (int k = 0; k < viewpoints.Count(); ++k) DrawReflection(*frame, *viewpoints[k]);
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
    m_support->Clear(ZelSupport::ClearColorsAndDepths, color);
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
    m_support->Clear(ZelSupport::ClearDepths);
}

// The ground is seen through parts that only hide lines, but no lines are reflected behind them.
void ZelPassMirroring::DrawReflection(ZelFrameData& frame, Zel3DViewpoint& viewpoint)
{
    m_support->Clear(ZelSupport::ClearDepths);
    list<Zel3DViewpoint> alone;
    alone.Append(&viewpoint);
    const l_ZelVisInfiniteEnvironment* const environment = frame.GetInfiniteEnvironment();
    const bool isGround = environment && frame.GetMirroring()->IsCurrent(environment->GetMirrorData());
    if (isGround && GetReflectedMode() & ZelViewHiddenLineCulling) DrawPartsBefore(frame, alone);
    Draw(frame, Content::Reflection, alone);
}

// Their depths do it: what is reflected lies farther away than the mirror, and they are nearer.
void ZelPassMirroring::DrawPartsBefore(ZelFrameData& frame, const list<Zel3DViewpoint>& viewpoint)
{
    ZelMathPointf point;
    ZelMathVectorf normal;
    frame.GetMirroring()->GetCurrentClippingPlane(point, normal);
    if (normal * (viewpoint[0]->GetOrigin() - point) < 0) normal = normal * -1.f;
    double equation[] = {normal.x, normal.y, normal.z, -double(normal * ZelMathVectorf(point))};
    struct Plane {
        ZelVisuStateMachine* states;
        int id = -1;
        ~Plane()
        {
            if (id >= 0) states->ReleaseClippingID(id);
        }
    } plane{m_support->GetVisuContext()->GetVisuStateMachine()};
    if (!plane.states || !plane.states->GetClippingID(plane.id)) return;
    plane.states->SetClippingPlane(plane.id, equation);
    plane.states->SetClippingTest(plane.id, 1);
    Draw(frame, Content::PartsBefore, viewpoint);
}

unsigned int ZelPassMirroring::GetReflectedMode() const
{
    const auto mode = unsigned(m_support->GetViewMode());
    const bool removesLines = mode & ZelViewHiddenLineRemoval;
    return (removesLines ? (mode & ~ZelViewHiddenLineRemoval) | ZelViewHiddenByDepth : mode) & ~ZelViewOutlines;
}

// One walk and one drawing of a view made for each of the viewpoints.
void ZelPassMirroring::Draw(ZelFrameData& frame, Content content, const list<Zel3DViewpoint>& seen)
{
    l_Zel3DMirroring& mirroring = *frame.GetMirroring();
    const bool isReflection = content == Content::Reflection;
    const auto create = [&](const Zel3DViewpoint& viewpoint) {
        switch (content) {
        case Content::Surfaces: return mirroring.CreateMirrorViewpoint(viewpoint);
        case Content::Reflection: return mirroring.CreateMirroredViewpoint(viewpoint);
        default: break;
        }
        Zel3DViewpoint* const parts = viewpoint.Clone();
        if (const list<ZelRep>* const reps = viewpoint.GetRepList())
            for (int i = 0; i < reps->Count(); ++i) parts->AddRep(static_cast<Zel3DRep*>((*reps)[i]));
        return parts;
    };
    OwnViewpoints viewpoints;
    for (int i = 0; i < seen.Count(); ++i) {
        auto viewpoint = ZelRef<Zel3DViewpoint>::Take(create(*seen[i]));
        if (!viewpoint) continue;
        if (content != Content::Surfaces && frame.GetInfiniteEnvironment())
            viewpoint->SetMainViewpoint(1); // only these show it
        viewpoints.Append(viewpoint.Get());
        viewpoint.Detach();
    }

    const unsigned int mode = content == Content::Surfaces ? unsigned(ZelViewFaces) : GetReflectedMode();
    EffectPicture{*m_support, mode, !isReflection}.Draw(viewpoints, [&](ZelDrawRender& render) {
        render.SetRenderMode(content == Content::Surfaces ? ZelRenderMirrorMarks : ZelRenderReflection);
        if (content == Content::PartsBefore) return; // as the eye itself sees them
        render.SetMirroring(&mirroring);
        if (isReflection) render.SetInfiniteEnvironment(frame.GetInfiniteEnvironment());
        render.SetShadowMappingDataList(frame.GetShadowDataList());
        render.SetRenderShadowStage(isReflection && m_support->GetShadowOnFlag() == 1);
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
