#include "kernel/passes/ZelPassCulling.h"

#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelShadowMappingTrace.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

namespace {
// The boxes that show how the views of lights were fitted, part of the main viewpoint while it is recorded.
class ShadowFits {
public:
    explicit ShadowFits(ZelFrameData& frame) : m_viewpoint(frame.Get3DViewpointWithEffectList()[0])
    {
        const list<ZelDataShadowMapping>& data = frame.GetShadowDataList();
        if (ShowsShadowFits() && data.Count()) m_boxes = data[0]->GetShadowMappingDebugRep();
        if (m_viewpoint && m_boxes) m_viewpoint->AddRep(m_boxes);
    }
    ~ShadowFits()
    {
        if (m_viewpoint && m_boxes) m_viewpoint->RemoveRep(m_boxes);
    }
    ShadowFits(const ShadowFits&) = delete;
    ShadowFits& operator=(const ShadowFits&) = delete;

private:
    Zel3DViewpoint* const m_viewpoint;
    Zel3DBagRep* m_boxes = nullptr;
};
}

ZelPassCulling::ZelPassCulling(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    // It was locked for what the support holds of this frame until now: the picture of the occluders, the sprites.
    if (support && (support->GetOcclusionMode() || support->GetSpritesActivation())) UnlockSupport();
}

void ZelPassCulling::PreExecute(ZelFrameData* frame)
{
    ZelPass::PreExecute(frame);
    ZelVisuContext* const context = m_support ? m_support->GetVisuContext() : nullptr;
    if (!context) return;
    ZelVisGPUStorageManager* const storage = context->GetGPUStorageManager();
    if (storage) storage->IncreaseFrameCounter();
    if (!frame) return;
    frame->SetGPUStorageManager(storage); // for the drawing too
    frame->SetTexturesStorageManager(context->GetTexturesStorageManager());
}

std::unique_ptr<ZelCullingRender> ZelPassCulling::CreateRender(const ZelFrameData& frame) const
{
    std::unique_ptr<ZelCullingRender> render(m_support->CreateCullingRender());
    if (!render) return nullptr;
    render->SetGPUStorageManager(frame.GetGPUStorageManager());
    render->SetTexturesStorageManager(frame.GetTexturesStorageManager());
    if (ZelPassHighlight::ReplacesColor(frame)) render->DisableMain3DHighlight();
    return render;
}

void ZelPassCulling::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame) return;
    const std::unique_ptr<ZelCullingRender> render = CreateRender(*frame);
    if (!render) return;

    const ShadowFits fits(*frame);
    void *colors = nullptr, *depths = nullptr;
    if (m_support->GetSpritesActivation()) m_support->GetSprites(&colors, &depths);
    if (colors || depths)
        DrawOverSprites(*render, *frame);
    else
        m_support->DrawWithRender(*render, frame->GetMainViewpointList());
}

// There is a picture of all viewpoints up to the main one. Of that one, only what was left out is drawn anew.
void ZelPassCulling::DrawOverSprites(ZelCullingRender& render, ZelFrameData& frame)
{
    list<ZelViewpoint>& viewpoints = frame.GetMainViewpointList();
    ZelViewpoint* main = frame.Get3DViewpointWithEffectList()[0];
    list<ZelViewpoint> above;
    for (int i = viewpoints.Locate(main) + 1; i < viewpoints.Count(); ++i) above.Append(viewpoints[i]);
    if (main) render.DrawPathes(*m_support->GetSpritesList(), *main, 0);
    render.Draw(above, 0, 0);
    render.DrawFurtive(viewpoints, 0, 0);
    render.DrawDialog(viewpoints, 0, 0);
}
