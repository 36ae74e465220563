#include "kernel/passes/ZelPassComputeSprites.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/passes/ZelPassDrawing.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/passes/ZelPassUpdateEnvironment.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>

namespace {
// Records the part of a scene that a picture is kept of: the viewpoints up to the viewer's main one, without the reps
// that are to be drawn anew in each frame. It remembers the ways to those, and to the lights, which they need.
template<class Culling> class SpritesRender : public Culling {
public:
    explicit SpritesRender(const ZelSupport& support) : Culling(support) { this->SetContentLevel(-1); }
    list<ZelRepPath> TakePaths() { return std::exchange(m_paths, {}); } // each with a reference for the caller

    void Draw(list<ZelViewpoint>& viewpoints, int, float) override
    {
        for (int i = 0; viewpoints[i]; ++i) {
            this->DrawViewpoint(viewpoints[i]);
            if (viewpoints[i]->Is3D() && static_cast<Zel3DViewpoint*>(viewpoints[i])->IsMainViewpoint()) return;
        }
    }
    void DrawFurtive(list<ZelViewpoint>&, int, float) override {}
    void DrawDialog(list<ZelViewpoint>&, int, float) override {}

    using Culling::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override
    {
        m_path->AddRep(&rep, 0);
        m_leftOut = rep.CollectsPath();
        if (m_leftOut || rep.IsAKindOf(Zel3DLightSourceRep::MetaObject())) m_paths.Append(new ZelRepPath(*m_path));
        return m_leftOut ? 0 : Culling::DrawRepresentation(rep, inside, cookie);
    }
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override
    {
        m_path->RemoveRep(&rep);
        return std::exchange(m_leftOut, false) ? 0 : Culling::EndDrawRepresentation(rep, cookie);
    }

private:
    const ZelRef<ZelRepPath> m_path = ZelRef<ZelRepPath>::Take(new ZelRepPath); // to the rep being visited
    list<ZelRepPath> m_paths;
    bool m_leftOut = false; // the rep just refused
};

template<class Culling> void Walk(ZelSupport& support, ZelFrameData& frame)
{
    SpritesRender<Culling> culling(support);
    if (ZelPassHighlight::ReplacesColor(frame)) culling.DisableMain3DHighlight();
    if (ZelVisuContext* const context = support.GetVisuContext()) {
        culling.SetGPUStorageManager(context->GetGPUStorageManager());
        culling.SetTexturesStorageManager(context->GetTexturesStorageManager());
    }
    support.DrawWithRender(culling, frame.GetMainViewpointList());
    support.ResetSpritesList();
    support.SetSpritesList(culling.TakePaths());
}

// Parts may be dragged out of the scene. Before and behind the depths of the picture they would cover each other in any
// order, so these leave as much room as the picture is high. In deep scenes that would make them too coarse: there,
// parts come half the way to the eye.
void LeaveRoom(Zel3DViewpoint& viewpoint)
{
    zel::View3D view = viewpoint.GetView();
    const float nearest = view.GetNearPlane(), farthest = view.GetFarPlane(), room = 2 * view.focus * view.tangent;
    view.nearDistance = nearest - room;
    if (view.IsPerspective())
        view.nearDistance = std::max(view.nearDistance, std::min(nearest / 2, farthest / 8));
    else
        view.minimumNear = view.nearDistance;
    view.farDistance = farthest + room;
    view.ComputeObliqueShift();
    viewpoint.PutBack(view);
}
}

ZelPassComputeSprites::ZelPassComputeSprites(ZelSupport* support, const char* name)
    : ZelPass(support, name), m_preparations(ZelRef<ZelPassContainer>::Take(new ZelPassContainerAtomic(support, name)))
{
    UseGraphicsPipe();
    LockSupport(); // until the culling has walked the sprites
}

void ZelPassComputeSprites::Execute(ZelFrameData* frame)
{
    // Without a context the request stays for the next frame.
    if (!frame || !m_support || !m_support->GetUpdateSpritesMapsFlag() || !m_support->SetContext()) return;
    ZelRef<ZelPass>::Take(new ZelPassUpdateEnvironment(m_support, ZelPassUpdateEnvironment::Geometry, "Environment"))
        ->Run(frame);
    list<ZelViewpoint>& viewpoints = frame->GetMainViewpointList();
    if (m_support->ViewMode(ZelViewHiddenLineCulling))
        Walk<ZelHRDCullingRender>(*m_support, *frame);
    else if (m_support->ViewMode(ZelViewOutlines))
        Walk<ZelOutlineCullingRender>(*m_support, *frame);
    else
        Walk<ZelCullingRender>(*m_support, *frame);

    m_preparations->Run(frame);
    if (Zel3DViewpoint* const view = frame->Get3DViewpointWithEffectList()[0]) LeaveRoom(*view);
    m_support->Clear();
    // The driver keeps the picture behind the main viewpoint, as long as the request stands.
    if (const std::unique_ptr<ZelDrawRender> drawing{m_support->CreateDrawingRender()}) {
        ZelPassDrawing::GiveEffects(*drawing, *m_support, *frame);
        drawing->SetAdvancedHighlight(nullptr); // each frame lays it over the picture
        m_support->DrawWithRender(*drawing, viewpoints);
    }
    m_support->ResetDL(viewpoints);
    m_support->SetUpdateSpritesMapsFlag(0);
    m_support->UnsetContext();
}
