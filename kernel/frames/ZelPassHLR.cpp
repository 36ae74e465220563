#include "kernel/frames/ZelPassHLR.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelGraphicWindow.h"

namespace {
constexpr unsigned int hiddenByDepth = ZelViewHiddenLineCulling | ZelViewDefault | ZelViewOutlines;

// A slave of a wall draws into its master's buffers, which the master has cleared.
bool OwnsBuffers(const ZelSupport& support)
{
    const auto* window = dynamic_cast<const ZelGraphicWindow*>(&support);
    return !window || !window->GetVirtualWindow();
}
}

ZelPassHLR::ZelPassHLR(ZelSupport* support, const char* name) : ZelPass(support, name ? name : "HLR")
{
    UseGraphicsPipe();
    LockSupport();
}

void ZelPassHLR::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame || !m_support->SetContext()) return;
    if (!m_support->GetStereoMode() && OwnsBuffers(*m_support)) m_support->Clear();
    list<ZelViewpoint>& viewpoints = frame->GetMainViewpointList();
    DrawByDepth(viewpoints);
    m_support->ResetDL(viewpoints);
    m_support->UnsetContext();
}

// The mode is changed on the renders: on the support it would ask for another tree of passes.
void ZelPassHLR::DrawByDepth(list<ZelViewpoint>& viewpoints)
{
    ZelVisuContext* const context = m_support->GetVisuContext();
    ZelVisGPUStorageManager* const storage = context ? context->GetGPUStorageManager() : nullptr;
    if (storage) storage->IncreaseFrameCounter();
    const auto draw = [&](ZelRender& render) {
        render.SetGPUStorageManager(storage);
        render.SetTexturesStorageManager(context ? context->GetTexturesStorageManager() : nullptr);
        render.SetViewModeWord((render.GetViewModeWord() & ~ZelViewHiddenLineRemoval) | hiddenByDepth);
        m_support->DrawWithRender(render, viewpoints);
    };
    ZelHRDCullingRender culling(*m_support);
    draw(culling);
    if (const std::unique_ptr<ZelDrawRender> drawing{m_support->CreateDrawingRender()}) draw(*drawing);
}
