#include "kernel/passes/ZelPassOcclusion.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/render/ZelOcclusionRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

namespace {
list<ZelViewpoint> Record(ZelSupport& support, ZelFrameData& frame)
{
    list<ZelViewpoint> walked;
    if (Zel3DViewpoint* main = frame.Get3DViewpointWithEffectList()[0]) {
        walked.Append(main);
        ZelOcclusionRender render(support);
        render.SetContentLevel(-1);
        support.DrawWithRender(render, walked);
    }
    return walked;
}

void Draw(ZelSupport& support, const list<ZelViewpoint>& recorded)
{
    ZelViewpoint* const viewpoint = recorded[0];
    if (!viewpoint) return;

    if (support.SetContext()) {
        support.Clear();
        if (const std::unique_ptr<ZelDrawRender> render{support.CreateDrawingRender()}) {
            render->BeginDraw(*viewpoint);
            for (ZelVizElementType type :
                 {ZelVizElementTypes::OccluderClosedFaces, ZelVizElementTypes::OccluderOpenFaces}) {
                render->BeginDrawDL(type);
                render->DrawDLL(viewpoint->GetFilledDisplayList(), type);
                render->EndDrawDL(type);
            }
            render->EndDraw(*viewpoint);
        }
        support.UnsetContext();
    }
    viewpoint->ResetFilledDisplayLists();
}
}

void ZelPassOcclusionCulling::Execute(ZelFrameData* frame)
{
    if (m_support && frame) frame->SetOcclusionCullingViewpointList(Record(*m_support, *frame));
}

ZelPassOcclusionDrawing::ZelPassOcclusionDrawing(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    LockSupport(); // until the culling has ended
}

void ZelPassOcclusionDrawing::Execute(ZelFrameData* frame)
{
    if (m_support && frame) Draw(*m_support, frame->GetOcclusionCullingViewpointList());
}

ZelPassOcclusion::ZelPassOcclusion(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
}

void ZelPassOcclusion::Execute(ZelFrameData* frame)
{
    if (m_support && frame) Draw(*m_support, Record(*m_support, *frame));
}
