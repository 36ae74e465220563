#include "kernel/passes/ZelPassBlendShadow.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <memory>

using namespace zel;

ZelPassBlendShadow::ZelPassBlendShadow(ZelSupport* support, const char* name, int lightIndex)
    : ZelPass(support, name), m_lightIndex(lightIndex)
{
    UseGraphicsPipe();
    LockSupport();
}

bool ZelPassBlendShadow::IsWanted(const ZelSupport& support)
{
    return support.GetShadowOnFlag() == 1 && support.GetShadowVersion() == 5;
}

void ZelPassBlendShadow::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame || m_lightIndex < 0 || m_lightIndex >= frame->GetShadowDataList().Count()) return;
    ZelDataShadowMapping& data = *frame->GetShadowDataList()[m_lightIndex];
    const list<Zel3DViewpoint>& effects = frame->Get3DViewpointWithEffectList();
    bool hasMap = false;
    for (int i = 0; i < effects.Count(); ++i) hasMap |= data.GetForView(i).HasMap();
    if (!hasMap || data.GetShadowColor().alpha == 0) return;
    if (!m_support->ViewMode(ZelViewFaces) || m_support->ViewMode(ZelViewHiddenLineCulling)) return;
    if (!m_support->GetVisuContext() || !m_support->SetContext()) return;

    m_support->Clear(ZelSupport::ClearColorsAndDepths, ZelVisColorf(0, 0, 0, 0));
    if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
        render->SetRenderMode(ZelRenderBlendShadow);
        render->SetInfiniteEnvironment(frame->GetInfiniteEnvironment());
        render->SetMirroring(frame->GetMirroring());
        render->SetShadowMappingDataList(frame->GetShadowDataList());
        render->SetWorkingShadowLightNumber(unsigned(m_lightIndex));
        EffectPicture{*m_support, ZelViewFaces}.ReplayScene(*frame, *render);
        data.SetBlendTexture(EffectPicture::Keep(*m_support, *frame, "BlendShadowMap").Get());
    }
    m_support->UnsetContext();
}
