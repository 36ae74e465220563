#include "kernel/frames/ZelPassCulling.h"

#include "kernel/effects/ZelVisGPUStorageManager.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelVisuContext.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/supports/ZelSupport.h"

ZelPassCulling::ZelPassCulling(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    // The occluders were drawn into the support before; it was locked for that.
    if (support && support->GetOcclusionMode()) UnlockSupport();
}

void ZelPassCulling::PreExecute(ZelFrameData* frame)
{
    ZelPass::PreExecute(frame);
    ZelVisuContext* context = m_support ? m_support->GetVisuContext() : nullptr;
    ZelVisGPUStorageManager* storage = context ? context->GetGPUStorageManager() : nullptr;
    if (storage) storage->IncreaseFrameCounter();
}

void ZelPassCulling::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame) return;
    ZelVisuContext* context = m_support->GetVisuContext();
    if (context) { // for the drawing too
        frame->SetGPUStorageManager(context->GetGPUStorageManager());
        frame->SetTexturesStorageManager(context->GetTexturesStorageManager());
    }

    const std::unique_ptr<ZelCullingRender> render{m_support->CreateCullingRender()};
    if (!render) return;
    render->SetGPUStorageManager(context ? context->GetGPUStorageManager() : nullptr);
    render->SetTexturesStorageManager(context ? context->GetTexturesStorageManager() : nullptr);
    m_support->DrawWithRender(*render, frame->GetMainViewpointList());
}
