// What the user does with the main viewpoint as a whole: back and forth through its history, zoom steps, the whole
// scene.
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/render/ShownBounds.h"
#include "kernel/render/Zel3DBoundingElementRender.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <type_traits>
#include <utility>

using namespace zel;

namespace {
constexpr float ZoomStep = 1.41421f;

using Surroundings = l_ZelVisInfiniteEnvironment; // may hold viewpoints to a kind of view

template<class Viewpoint> void Browse(Viewpoint& viewpoint, int back, int& recording)
{
    ViewpointHistory<Viewpoint>& history = viewpoint.GetHistory();
    if (!(back > 0 ? history.HasPrevious() : history.HasNext())) return; // listeners may have browsed, too
    const int before = std::exchange(recording, 0);
    const int space = viewpoint.IsShowSpace(), style = viewpoint.GetRenderingStyle();
    viewpoint.BeginModification();
    Viewpoint& page = history.Step(back);
    if constexpr (std::is_same_v<Viewpoint, Zel3DViewpoint>) {
        Surroundings::ShowOwnView(page, viewpoint);
    } else { // within the limits of today
        float xmin, xmax, ymin, ymax;
        viewpoint.GetTranslationBounds(xmin, xmax, ymin, ymax);
        page.SetTranslationBounds(xmin, xmax, ymin, ymax);
        page.SetZoomBounds(viewpoint.GetMinimumZoomBound(), viewpoint.GetMaximumZoomBound());
        viewpoint = page;
    }
    viewpoint.SetShowSpace(space); // a page has where one looks from, not what is shown
    viewpoint.SetRenderingStyle(style);
    viewpoint.EndModification(1);
    recording = before;
}

// Pages have the kind of view that the user has asked for.
ZelRef<Zel3DViewpoint> MakePage(const ZelViewpoint& shown)
{
    const auto& viewpoint = static_cast<const Zel3DViewpoint&>(shown);
    auto page = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(viewpoint));
    Surroundings::GiveOwnView(viewpoint, *page);
    return page;
}
}

bool ZelVizViewer::IsMain3D() const { return _mainViewpoint == GetMain3DViewpoint(); }

ZelViewpoint& ZelVizViewer::GetBrowsedViewpoint() const
{
    if (IsMain3D()) return *GetMain3DViewpoint();
    return GetMainDrawing();
}

void ZelVizViewer::SaveViewpoint() { SaveInHistory(GetBrowsedViewpoint()); }

void ZelVizViewer::SaveNewView(ZelViewpoint& viewpoint)
{
    if (viewpoint.IsAnimated() || viewpoint.IsOnItsWay() || !IsNewInHistory(viewpoint)) return;
    &viewpoint == &GetBrowsedViewpoint() ? SaveViewpoint() : SaveInHistory(viewpoint);
}

void ZelVizViewer::SaveInHistory(ZelViewpoint& viewpoint)
{
    // Without memory for it a view can't be gone back to, but it can still be changed.
    ZelFailWhenMemoryIsShort(false, [&] {
        const auto save = [&](auto& history, const auto& page) {
            if (!viewpoint.HasBeenShown()) history = {}; // nobody has seen what the application chose before
            history.Save(page);
        };
        if (viewpoint.IsAKindOf(Zel3DViewpoint::MetaObject()))
            save(static_cast<Zel3DViewpoint&>(viewpoint).GetHistory(), *MakePage(viewpoint));
        else if (viewpoint.IsAKindOf(Zel2DViewpoint::MetaObject()))
            save(static_cast<Zel2DViewpoint&>(viewpoint).GetHistory(), static_cast<Zel2DViewpoint&>(viewpoint));
        return true;
    });
}

bool ZelVizViewer::IsNewInHistory(ZelViewpoint& viewpoint) const
{
    if (viewpoint.IsAKindOf(Zel3DViewpoint::MetaObject()))
        return ZelFailWhenMemoryIsShort(
            false, [&] { return !static_cast<Zel3DViewpoint&>(viewpoint).GetHistory().Shows(*MakePage(viewpoint)); });
    if (!viewpoint.IsAKindOf(Zel2DViewpoint::MetaObject())) return false;
    auto& drawing = static_cast<Zel2DViewpoint&>(viewpoint);
    return !drawing.GetHistory().Shows(drawing, _window ? _window->GetScreen() : Screen());
}

// While it or another one moves, the view is the newest one, though it isn't saved before they rest.
bool ZelVizViewer::HasUnsavedView() const
{
    ZelViewpoint& viewpoint = GetBrowsedViewpoint();
    const bool isSaved = !viewpoint.IsAnimated() && (IsMain3D() ? _record3DHistory : _record2DHistory);
    return viewpoint.IsOnItsWay() || (!isSaved && IsNewInHistory(viewpoint));
}

int ZelVizViewer::IsPreviousViewpoint() const
{
    const bool isNewer = HasUnsavedView();
    return IsMain3D() ? GetMain3DViewpoint()->GetHistory().HasPrevious(isNewer)
                      : GetMainDrawing().GetHistory().HasPrevious(isNewer);
}

int ZelVizViewer::IsNextViewpoint() const
{
    if (HasUnsavedView()) return 0;
    return IsMain3D() ? GetMain3DViewpoint()->GetHistory().HasNext() : GetMainDrawing().GetHistory().HasNext();
}

void ZelVizViewer::DisplayPreviousViewpoint()
{
    if (IsPreviousViewpoint()) BrowseHistory(1);
}

void ZelVizViewer::DisplayNextViewpoint()
{
    if (IsNextViewpoint()) BrowseHistory(-1);
}

void ZelVizViewer::BrowseHistory(int back)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    GetBrowsedViewpoint().Arrive();
    if (HasUnsavedView()) SaveViewpoint(); // a drag, which goes on from the view that comes now
    if (IsMain3D())
        Browse(*GetMain3DViewpoint(), back, _record3DHistory);
    else
        Browse(GetMainDrawing(), back, _record2DHistory);
}

void ZelVizViewer::ZoomIn() { Zoom(ZoomStep); }
void ZelVizViewer::ZoomOut() { Zoom(1 / ZoomStep); }

void ZelVizViewer::Zoom(float factor)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    GetBrowsedViewpoint().Arrive();
    if (!IsMain3D()) return GetMainDrawing().Step({}, factor, _window ? _window->GetScreen() : Screen());
    // The point looked at stays where it is.
    Zel3DViewpoint& viewpoint = *GetMain3DViewpoint();
    const float focus = viewpoint.GetFocus(), distance = focus / factor - focus;
    viewpoint.BeginModification();
    viewpoint.SetFocus(focus + distance);
    viewpoint.SetOrigin(viewpoint.GetOrigin() - viewpoint.GetSightDirection() * distance);
    viewpoint.EndModification(1);
}

// All that is shown of the scene, or what lies in the window's box.
Zel3DBoundingSphere ZelVizViewer::GetSphereToFrame(Zel3DViewpoint& viewpoint) const
{
    if (_window->GetBoxPlaneCount() == 0) return ComputeShownSphere(viewpoint, *_window);
    list<ZelViewpoint> walked;
    walked.Append(&viewpoint);
    Zel3DBoundingElementRender render(*_window);
    render.Draw(walked, 0, 0);
    _window->ResetDL(walked);
    return render.GetBoundingElement();
}

void ZelVizViewer::Reframe()
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    GetMainViewpoint()->Arrive();
    if (!_window || !_mainViewpoint) return;
    const float density = _window->GetPixelDensity(), aspect = _window->GetPixelAspect();
    if (!IsMain3D()) {
        _mainViewpoint->Reframe(_window->GetWidth(), _window->GetHeight(), density, aspect);
        return;
    }
    Zel3DViewpoint& viewpoint = *GetMain3DViewpoint();
    const Zel3DBoundingSphere sphere = ClipSphere(GetSphereToFrame(viewpoint), *_window);
    const bool isCut = _window->GetBoxPlaneCount() || _window->GetClippingPlaneCount();
    if (isCut && sphere.GetState() == ZelBoundingElement::Empty) return; // nothing is left to see: the view stays
    viewpoint.Reframe(_window->GetWidth(), _window->GetHeight(), density, aspect, sphere);
}
