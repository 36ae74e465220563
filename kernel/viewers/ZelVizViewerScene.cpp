// The reps and lights that an application puts into its viewer.
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/render/ZelUpdateActiveLightSourceRender.h"
#include "kernel/reps/RepClimb.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <utility>

void ZelVizViewer::AddRep(Zel2DRep* rep) { _2DViewpoint->AddRep(rep); }
void ZelVizViewer::RemoveRep(Zel2DRep* rep) { _2DViewpoint->RemoveRep(rep); }
void ZelVizViewer::RemoveReps(Zel2DRep* rep) { _2DViewpoint->RemoveReps(rep); }
void ZelVizViewer::End2DRemoveReps() { _2DViewpoint->EndRemoveReps(); }
void ZelVizViewer::AddRepFurtive(Zel2DRep* rep) { _2DViewpoint->AddFurtiveRep(rep); }
void ZelVizViewer::RemoveRepFurtive(Zel2DRep* rep) { _2DViewpoint->RemoveFurtiveRep(rep); }
void ZelVizViewer::RemoveRepsFurtive(Zel2DRep* rep) { _2DViewpoint->RemoveFurtiveReps(rep); }
void ZelVizViewer::End2DRemoveRepsFurtive() { _2DViewpoint->EndRemoveFurtiveReps(); }

void ZelVizViewer::AddRep(Zel3DRep* rep) { _3DViewpoint->AddRep(rep); }
void ZelVizViewer::RemoveRep(Zel3DRep* rep) { _3DViewpoint->RemoveRep(rep); }
void ZelVizViewer::RemoveReps(Zel3DRep* rep) { _3DViewpoint->RemoveReps(rep); }
void ZelVizViewer::EndRemoveReps() { _3DViewpoint->EndRemoveReps(); }
void ZelVizViewer::AddRepFurtive(Zel3DRep* rep) { GetMain3DViewpoint()->AddFurtiveRep(rep); }
void ZelVizViewer::RemoveRepFurtive(Zel3DRep* rep)
{
    if (!rep) return;
    Zel3DViewpoint& main = *GetMain3DViewpoint();
    if (zel::IsChildOf(*rep, *main.GetFurtiveBag())) return main.RemoveFurtiveRep(rep);
    for (int i = 0; const zel::ViewpointEdition* edition = _viewpointEditionList[i]; ++i) {
        if (!edition->viewpoint->Is3D()) continue;
        auto& other = static_cast<Zel3DViewpoint&>(*edition->viewpoint);
        if (zel::IsChildOf(*rep, *other.GetFurtiveBag())) return other.RemoveFurtiveRep(rep);
    }
}
void ZelVizViewer::RemoveRepsFurtive(Zel3DRep* rep) { _3DViewpoint->RemoveFurtiveReps(rep); }
void ZelVizViewer::EndRemoveRepsFurtive() { _3DViewpoint->EndRemoveFurtiveReps(); }

// --- Single elements ---

void ZelVizViewer::BeginDrawElement()
{
    if (_window) _window->RestoreRenderBuffer();
    if (_window) _window->HoldPicture(true);
    _inDrawElementBracket = 1;
    _hasFurtiveReps = false;
}

void ZelVizViewer::EndDrawElement(unsigned int save)
{
    if (_window) _window->HoldPicture(false);
    if (_window && save) _window->SaveRenderBuffer();
    if (_window && !_hasFurtiveReps) _window->DrawFurtiveReps();
    if (_window) _window->SwapBackBuffer();
    _inDrawElementBracket = 0;
}

// Where paths lie that name no viewpoint.
ZelViewpoint* ZelVizViewer::GetViewpointOfPaths() const
{
    if (IsAKindOf(ZelViz3DViewer::MetaObject())) return GetMain3DViewpoint();
    return GetMain2DViewpoint();
}

bool ZelVizViewer::PrepareElement(ZelRepPath& path) const
{
    if (!path.GetViewpoint()) path.SetViewpoint(GetViewpointOfPaths());
    return bool(_window);
}

// Furtive paths lie over furtive reps, others below them, as parts of the scene.
template<class Step> void ZelVizViewer::DrawNow(std::span<ZelRepPath* const> paths, Step draw)
{
    if (!PrepareElement(*paths[0])) return;
    const bool isFurtive = paths[0]->GetFurtive();
    if (_inDrawElementBracket) {
        if (isFurtive && !std::exchange(_hasFurtiveReps, true)) _window->DrawFurtiveReps(paths);
        return draw(*_window);
    }
    if (_window->IsFrameComing()) return;
    _window->RestoreRenderBuffer();
    if (isFurtive) _window->DrawFurtiveReps(paths);
    _window->HoldPicture(true);
    draw(*_window);
    _window->HoldPicture(false);
    if (!isFurtive) {
        _window->SaveRenderBuffer();
        _window->DrawFurtiveReps(paths);
    }
    _window->SwapBackBuffer();
}

void ZelVizViewer::DrawElement(ZelRepPath& path)
{
    DrawNow(std::array{&path}, [&](ZelGraphicWindow& window) { window.DrawRepPath(path, 0); });
}

void ZelVizViewer::DrawElements(list<ZelRepPath>& paths)
{
    if (!paths.Count()) return;
    DrawNow({paths.Items(), size_t(paths.Count())}, [&](ZelGraphicWindow& window) { window.DrawRepPathes(paths, 0); });
}

template<class Step> void ZelVizViewer::UndrawNow(std::span<ZelRepPath* const> paths, Step undraw)
{
    if (!PrepareElement(*paths[0])) return;
    if (!_window->GetUndrawMode())
        undraw(*_window);
    else if (paths[0]->GetFurtive())
        _window->EraseFurtivePathes(paths);
    else
        ZelVisualizationScheduler::GetInstance()->DrawRequest(_window.Get());
}

void ZelVizViewer::UndrawElement(ZelRepPath& path)
{
    UndrawNow(std::array{&path}, [&](ZelGraphicWindow& window) { window.UnDrawRepPath(path); });
}

void ZelVizViewer::UndrawElements(list<ZelRepPath>& paths)
{
    if (!paths.Count()) return;
    UndrawNow({paths.Items(), size_t(paths.Count())}, [&](ZelGraphicWindow& window) { window.UnDrawRepPathes(paths); });
}

// --- Default lights ---

void ZelVizViewer::SetLightSourceReps(Zel3DLightSourceRep* first, Zel3DLightSourceRep* second)
{
    if (!first) std::swap(first, second);
    if (second == first) second = nullptr;
    for (Zel3DLightSourceRep* old : {_lightSource1, _lightSource2}) {
        if (!old) continue;
        _3DViewpoint->RemoveRep(old);
        if (old != first && old != second) old->Destroy();
    }
    _lightSource1 = first;
    _lightSource2 = second;
    for (Zel3DLightSourceRep* light : {first, second}) {
        _3DViewpoint->AddRep(light);
        if (light) light->SetApplicativeMode(1);
    }
}

void ZelVizViewer::GetLightSourceReps(const Zel3DLightSourceRep*& first, const Zel3DLightSourceRep*& second) const
{
    first = _lightSource1;
    second = _lightSource2;
}

// When this viewer ends: others get light of their own for what would be dark.
void ZelVizViewer::LeaveLightToOthers()
{
    if (!_lightSource1) return;
    const auto isLitByOthers = [this](const Zel3DBagRep& scene) {
        for (int i = 0; const ZelVizViewer* viewer = _viewerClass[i]; ++i)
            if (viewer != this && viewer->_lightSource1 && zel::IsChildOf(*viewer->_lightSource1, scene)) return true;
        return false;
    };
    const auto leave = [&] {
        for (int i = _viewerClass.Count(); --i >= 0;) {
            ZelVizViewer& other = *_viewerClass[i];
            if (&other == this) continue;
            for (int j = 0; const zel::ViewpointEdition* edition = other._viewpointEditionList[j]; ++j) {
                if (!edition->viewpoint->Is3D()) continue;
                auto& viewpoint = static_cast<Zel3DViewpoint&>(*edition->viewpoint);
                const Zel3DBagRep& scene = *viewpoint.GetMainBag();
                if (zel::IsChildOf(*_lightSource1, scene) && !isLitByOthers(scene)) other.UpdateLights(&viewpoint);
            }
        }
        return true;
    };
    ZelFailWhenMemoryIsShort(false, leave);
}

void ZelVizViewer::UpdateActiveLightSource()
{
    Zel3DViewpoint* const viewpoint = GetMain3DViewpoint();
    if (!_window || !viewpoint) return;
    _window->SetActiveLightCount(0);
    const zel::DeferredDestructions deferred; // other threads may bring in solids
    ZelUpdateActiveLightSourceRender render(*_window);
    if (Zel3DBagRep* scene = viewpoint->GetMainBag()) scene->Draw(render, 1);
}

void ZelVizViewer::UpdateLights(Zel3DViewpoint* viewpoint)
{
    if (viewpoint) {
        if (!viewpoint->IsMainViewpoint()) return;
        viewpoint->AddRep(_lightSource1);
        viewpoint->AddRep(_lightSource2);
    } else if (_window) {
        const list<ZelViewpoint>& viewpoints = _window->GetViewpoints();
        for (int i = 0; i < viewpoints.Count(); ++i)
            if (viewpoints[i]->Is3D()) UpdateLights(static_cast<Zel3DViewpoint*>(viewpoints[i]));
    }
}
