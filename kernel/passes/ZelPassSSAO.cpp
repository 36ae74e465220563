#include "kernel/passes/ZelPassSSAO.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/effects/ZelVisSSAO.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <memory>

using namespace zel;

ZelPassSSAO::ZelPassSSAO(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    LockSupport();
}

void ZelPassSSAO::Execute(ZelFrameData* frame)
{
    const l_ZelVisInfiniteEnvironment* const environment =
        m_support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    ZelVisSSAO* const occlusion = environment ? environment->GetSSAO() : nullptr;
    if (!occlusion || !occlusion->Start(frame->IsDynamicMode() ? &frame->GetDynamicRenderingQuality()._ssao : nullptr))
        return;
    if (!m_support->ViewMode(ZelViewFaces) || m_support->ViewMode(ZelViewHiddenLineCulling)) return;
    const list<Zel3DViewpoint>& effects = frame->Get3DViewpointWithEffectList();
    if (!effects.Count() || !m_support->GetVisuContext() || !m_support->SetContext()) return;

    m_support->Clear(ZelSupport::ClearColorsAndDepths, ZelVisColorf(0, 0, 0, 1));
    if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
        const EffectPicture picture{*m_support, ZelViewFaces};
        render->FilterDialog(1);
        render->SetInfiniteEnvironment(frame->GetInfiniteEnvironment());
        render->SetRenderMode(ZelRenderDepth);
        picture.ReplayScene(*frame, *render);
        occlusion->SetZMapTexture(EffectPicture::Keep(*m_support, *frame, "ZMap", true).Get());

        render->SetRenderMode(ZelRenderOcclusion);
        for (; !occlusion->IsLastStep(); occlusion->SetCurrentStep(occlusion->GetCurrentStep() + 1)) {
            picture.ReplayScene(*frame, *render);
            occlusion->SetSSAOMapTexture(EffectPicture::Keep(*m_support, *frame, "SSAOMap").Get());
        }
    }
    m_support->UnsetContext();
}
