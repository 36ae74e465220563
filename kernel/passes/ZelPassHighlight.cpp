#include "kernel/passes/ZelPassHighlight.h"

#include "kernel/core/ZelVisColor.h"
#include "kernel/effects/ZelAdvancedHighlightCullingRender.h"
#include "kernel/effects/l_ZelVisAdvancedHighlight.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <memory>

using namespace zel;

namespace {
constexpr unsigned int always = 0x207, different = 0x205, keep = 0x1E00, replace = 0x1E01;
}

ZelPassHighlight::ZelPassHighlight(ZelSupport* support, const char* name)
    : ZelPassAdvancedEffetOnTexture("AdvancedHighlightTexture", "HighlightGlow.fx", 1, support, name)
{
}

bool ZelPassHighlight::ReplacesColor(const ZelFrameData& frame)
{
    const l_ZelVisAdvancedHighlight* const highlight = frame.GetAdvancedHighlight();
    return highlight && highlight->IsPossible() && !highlight->GetData()._keepsMainHighlight && frame.GetAlgorithm() &&
           frame.GetAlgorithm()->Holds(MetaObject());
}

list<ZelViewpoint> ZelPassHighlight::ShowHighlighted(ZelFrameData& frame)
{
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // asking for children brings nothing in
    list<ZelViewpoint> viewpoints;
    const list<Zel3DViewpoint>& effects = frame.Get3DViewpointWithEffectList();
    for (int i = 0; i < effects.Count(); ++i) {
        const list<ZelRep>* const reps = effects[i]->GetHighlightRepList();
        Zel3DViewpoint* alone = nullptr;
        for (int k = 0; reps && k < reps->Count(); ++k) {
            ZelRep& rep = *(*reps)[k];
            if (!rep.IsA3DRep() || !rep.GetChildren() || !rep.GetChildren()->Count()) continue;
            if (!alone) viewpoints.Append(alone = effects[i]->Clone());
            alone->AddRep(static_cast<Zel3DRep*>(&rep));
        }
    }
    return viewpoints;
}

void ZelPassHighlight::Execute(ZelFrameData* frame)
{
    l_ZelVisAdvancedHighlight* const highlight = m_support && frame ? frame->GetAdvancedHighlight() : nullptr;
    if (!highlight || !highlight->IsPossible() || !m_support->GetVisuContext()) return;
    list<ZelViewpoint> viewpoints = ShowHighlighted(*frame);
    if (viewpoints.Count() && m_support->SetContext()) {
        DrawOutlines(*frame, *highlight, viewpoints);
        m_support->UnsetContext();
    }
    for (int i = 0; i < viewpoints.Count(); ++i) viewpoints[i]->Release();
}

// The halo grows around the reps, which are marked in the stencil.
void ZelPassHighlight::DrawOutlines(ZelFrameData& frame, l_ZelVisAdvancedHighlight& highlight,
                                    list<ZelViewpoint>& viewpoints)
{
    ZelVisuStateMachine* const states = m_support->GetVisuContext()->GetVisuStateMachine();
    m_passCount = unsigned(std::clamp(highlight.GetData()._numPass - 1, 0, 100));
    unsigned int bit = 0;
    if (m_passCount > 0 && (!states || !states->GetStencilMaskBit(bit))) m_passCount = 0;

    m_support->Clear(ZelSupport::ClearAll, ZelVisColorf(1, 0, 0, 0));
    if (bit) {
        states->SetStencilTest(1);
        states->StencilFunc(always, bit, bit);
        states->StencilOp(keep, keep, replace);
    }
    Draw(viewpoints);
    const ZelRef<ZelVisuTexture> texture = EffectPicture::Keep(*m_support, frame, "AdvancedHighlightMap");
    highlight.SetVisuTexture(texture.Get());
    if (!bit) return;
    states->StencilFunc(different, bit, bit);
    states->StencilOp(keep, keep, keep);
    frame.AddVisuTexture(m_textureName, texture.Get());
    ZelPassAdvancedEffetOnTexture::Execute(&frame);
    states->SetStencilTest(0);
    states->ReleaseStencilMaskBit(bit);
}

void ZelPassHighlight::Draw(list<ZelViewpoint>& viewpoints)
{
    constexpr unsigned int facesOnly = 1;
    const EffectPicture picture{*m_support, facesOnly};
    ZelAdvancedHighlightCullingRender walk(*m_support);
    walk.SetContentLevel(-1); // light scenes stay light
    picture.Walk(viewpoints, &walk);
    if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
        render->SetRenderMode(ZelRenderHighlight);
        render->LockMaterialChg(1);
        picture.Replay(viewpoints, *render);
    }
    m_support->ResetDL(viewpoints);
}
