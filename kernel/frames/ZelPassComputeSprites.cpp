#include "kernel/frames/ZelPassComputeSprites.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/render/ZelSpritesRender.h"
#include "kernel/supports/ZelSupport.h"

void ZelPassComputeSprites::Execute(ZelFrameData* frame)
{
    // Without a context the request stays for the next frame.
    if (!frame || !m_support || !m_support->GetUpdateSpritesMapsFlag() || !m_support->SetContext()) return;
    list<ZelViewpoint>& viewpoints = frame->GetMainViewpointList();

    ZelSpritesRender culling(*m_support);
    if (ZelVisuContext* context = m_support->GetVisuContext()) {
        culling.SetGPUStorageManager(context->GetGPUStorageManager());
        culling.SetTexturesStorageManager(context->GetTexturesStorageManager());
    }
    m_support->DrawWithRender(culling, viewpoints);
    m_support->ResetSpritesList();
    m_support->SetSpritesList(culling.TakePaths());

    m_support->Clear();
    // The driver keeps the picture behind the main viewpoint, as long as the request stands.
    if (const std::unique_ptr<ZelDrawRender> drawing{m_support->CreateDrawingRender()})
        m_support->DrawWithRender(*drawing, viewpoints);
    m_support->ResetDL(viewpoints);
    m_support->SetUpdateSpritesMapsFlag(0);
    m_support->UnsetContext();
}
