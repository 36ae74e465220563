#include "kernel/passes/ZelPassDrawing.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/passes/ZelPassBlendShadow.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"

ZelPassDrawing::ZelPassDrawing(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    LockSupport(); // until the buffers are swapped
}

void ZelPassDrawing::GiveEffects(ZelDrawRender& render, const ZelSupport& support, ZelFrameData& frame)
{
    render.SetInfiniteEnvironment(frame.GetInfiniteEnvironment());
    render.SetMirroring(frame.GetMirroring());
    render.SetAdvancedHighlight(frame.GetAdvancedHighlight());
    render.SetRenderShadowStage(support.GetShadowOnFlag() == 1 && !support.ViewMode(ZelViewHiddenLineRemoval));
    render.SetShadowMappingDataList(frame.GetShadowDataList());
}

void ZelPassDrawing::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame || !m_support->SetContext()) return;
    list<ZelViewpoint>& viewpoints = frame->GetMainViewpointList();

    if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
        render->SetGPUStorageManager(frame->GetGPUStorageManager());
        render->SetTexturesStorageManager(frame->GetTexturesStorageManager());
        GiveEffects(*render, *m_support, *frame);
        m_support->DrawWithRender(*render, viewpoints);
    }

    // Blended shadows are drawn from the same lists; those go with the frame.
    if (!ZelPassBlendShadow::IsWanted(*m_support)) m_support->ResetDL(viewpoints);
    m_support->UnsetContext();
}
