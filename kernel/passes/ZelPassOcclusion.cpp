#include "kernel/passes/ZelPassOcclusion.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/render/ZelOcclusionRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

void ZelPassOcclusionCulling::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame) return;
    list<ZelViewpoint> walked;
    if (Zel3DViewpoint* main = frame->Get3DViewpointWithEffectList()[0]) {
        walked.Append(main);
        ZelOcclusionRender render(*m_support);
        render.SetContentLevel(-1);
        m_support->DrawWithRender(render, walked);
    }
    frame->SetOcclusionCullingViewpointList(walked);
}

ZelPassOcclusionDrawing::ZelPassOcclusionDrawing(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    LockSupport(); // until the culling has ended
}

void ZelPassOcclusionDrawing::Execute(ZelFrameData* frame)
{
    ZelViewpoint* viewpoint = frame ? frame->GetOcclusionCullingViewpointList()[0] : nullptr;
    if (!m_support || !viewpoint) return;

    if (m_support->SetContext()) {
        m_support->Clear();
        if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
            render->BeginDraw(*viewpoint);
            for (ZelVizElementType type :
                 {ZelVizElementTypes::OccluderClosedFaces, ZelVizElementTypes::OccluderOpenFaces}) {
                render->BeginDrawDL(type);
                render->DrawDLL(viewpoint->GetFilledDisplayList(), type);
                render->EndDrawDL(type);
            }
            render->EndDraw(*viewpoint);
        }
        m_support->UnsetContext();
    }
    viewpoint->ResetFilledDisplayLists();
}
