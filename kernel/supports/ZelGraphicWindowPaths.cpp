#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <utility>

int ZelGraphicWindow::_savedNbJitteringSamples = 0;

namespace {
// Frames without hidden lines leave their removal to depths, too.
void HideLinesByDepth(ZelRender& render)
{
    if (render.GetViewModeWord() & ZelViewHiddenLineRemoval)
        render.SetViewModeWord((render.GetViewModeWord() & ~ZelViewHiddenLineRemoval) | ZelViewHiddenByDepth);
}
}

bool ZelGraphicWindow::IsFrameComing()
{
    return ZelVisualizationScheduler::GetInstance()->GetFrameManager()->GetGWIteratorList(this);
}

template<class Walk> void ZelGraphicWindow::DrawOverPicture(ZelViewpoint& viewpoint, bool hasScene, Walk walk)
{
    SetDrawingRepPath(1);
    ZelFailWhenMemoryIsShort(false, [&] {
        const zel::DeferredDestructions deferred; // the lists name what they draw
        const struct Lists {
            ZelViewpoint& viewpoint;
            ~Lists() { viewpoint.ResetFilledDisplayLists(); }
        } lists{viewpoint};
        // Such frames have a render of their own, which effects don't take.
        const bool isLineDrawing = ViewMode(ZelViewHiddenLineRemoval) != 0;
        if (const std::unique_ptr<ZelCullingRender> render{isLineDrawing ? new ZelHRDCullingRender(*this)
                                                                         : CreateCullingRender()}) {
            render->SetContentLevel(-1);
            render->ActivateSprites(0);
            HideLinesByDepth(*render);
            walk(*render);
        }
        DrawingRepPath(&viewpoint, hasScene);
        return true;
    });
    SetDrawingRepPath(0);
}

// In space their faces are part of the scene, and so of the saved picture.
void ZelGraphicWindow::DrawFurtiveReps(std::span<ZelRepPath* const> but)
{
    if (IsFrameComing() || GetSlaveMode()) return;
    const bool isHeld = std::exchange(m_holdsPicture, true);
    const list<ZelViewpoint>& viewpoints = GetViewpoints();
    for (int i = 0; i < viewpoints.Count(); ++i) {
        const list<ZelRep>* const furtive = viewpoints[i]->GetFurtiveRepList();
        if (!furtive || !furtive->Count()) continue;
        DrawOverPicture(*viewpoints[i], false, [&](ZelCullingRender& render) {
            list<ZelRep> reps(*furtive);
            for (const ZelRepPath* const path : but)
                if (path->Size() == 1) reps.Remove((*path)[0]);
            render.DrawFurtiveReps(*viewpoints[i], &reps);
        });
    }
    m_holdsPicture = isHeld;
}

void ZelGraphicWindow::DrawRepPath(ZelRepPath& path, const int mode)
{
    ZelFailWhenMemoryIsShort(false, [&] {
        list<ZelRepPath> paths;
        paths.Append(&path);
        DrawRepPathes(paths, mode);
        return true;
    });
}

void ZelGraphicWindow::DrawRepPathes(list<ZelRepPath>& paths, const int mode)
{
    if (!paths.Count() || GetSlaveMode() || IsFrameComing()) return;
    ZelViewpoint* viewpoint = paths[0]->GetViewpoint();
    if (GetViewpoints().Locate(viewpoint) < 0) return;

    // What stays and shows through the scene must be drawn with it.
    if (!paths[0]->GetFurtive() && viewpoint->Is3D() &&
        (ZelGetNoZBufferSelectionMode() || IsAdvancedHighlightActivated()))
        return ZelVisualizationScheduler::GetInstance()->DrawRequest(this);

    DrawOverPicture(*viewpoint, true, [&](ZelCullingRender& render) { render.DrawPathes(paths, *viewpoint, mode); });
}

// The window is as it was, also when memory is short.
void ZelGraphicWindow::DrawingRepPath(ZelViewpoint* viewpoint, bool hasScene)
{
    if (!SetContext()) return;
    SwitchFront();
    _savedNbJitteringSamples = GetNbJitteringSamples();
    SetNbJitteringSamples(0);
    ZelFailWhenMemoryIsShort(false, [&] {
        const std::unique_ptr<ZelDrawRender> render{CreateDrawingRender()};
        ZelVisuContext* context = GetVisuContext();
        if (!render || !context) return false;
        render->SetGPUStorageManager(context->GetGPUStorageManager());
        render->SetTexturesStorageManager(context->GetTexturesStorageManager());
        HideLinesByDepth(*render);
        list<ZelViewpoint> viewpoints;
        viewpoints.Append(viewpoint);
        if (hasScene)
            DrawWithRender(*render, viewpoints);
        else
            render->DrawFurtive(viewpoints, GetStereoMode(), GetStereoValue());
        return true;
    });
    SetNbJitteringSamples(_savedNbJitteringSamples);
    if (m_holdsPicture) ZelSupport::SwitchBack(); // who comes from there has nothing to show
    SwitchBack();
    UnsetContext();
}

void ZelGraphicWindow::UnDrawRepPath(ZelRepPath& path)
{
    list<ZelRepPath> paths;
    paths.Append(&path);
    if (path.GetPSOFaceZ())
        ZelVisualizationScheduler::GetInstance()->DrawRequest(this);
    else
        UnDrawRepPathes(paths);
}

void ZelGraphicWindow::UnDrawRepPathes(list<ZelRepPath>& paths)
{
    if (!paths.Count()) return;
    if (!paths[0]->GetFurtive()) return ZelVisualizationScheduler::GetInstance()->DrawRequest(this);
    if (!GetUndrawMode()) return DrawRepPathes(paths, 1);
    EraseFurtivePathes({paths.Items(), size_t(paths.Count())});
}

void ZelGraphicWindow::EraseFurtivePathes(std::span<ZelRepPath* const> paths)
{
    if (IsFrameComing()) return;
    RestoreRenderBuffer();
    DrawFurtiveReps(paths);
    SwapBackBuffer();
}
