#include "tests/monkey/Views.h"

#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/monkey/Scene.h"

#include <X11/Shell.h>
#include <Xm/BulletinB.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

View* AnyView() { return views.empty() ? nullptr : views[size_t(OneOf(int(views.size())))].Get(); }

void OpenView(Desktop& desktop)
{
    if (views.size() >= 5) return;
    auto view = ZelRef<View>::Take(new View);
    const int width = 40 + OneOf(300), height = 40 + OneOf(250);
    view->shell = XtVaAppCreateShell("monkey", "Monkey", applicationShellWidgetClass, desktop.display, XtNwidth, width,
                                     XtNheight, height, XtNx, OneOf(600), XtNy, OneOf(400), nullptr);
    view->area = XtVaCreateManagedWidget("area", xmBulletinBoardWidgetClass, view->shell, XmNmarginWidth, 0,
                                         XmNmarginHeight, 0, nullptr);
    XtRealizeWidget(view->shell);
    view->viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Monkey", width, height, Maybe(20) ? 0x4 : 0));
    view->viewer->SetLocalTransformation((unsigned char)(OneOf(2)));
    view->viewer->Create(view->area);
    ZelGraphicWindow* const window = view->viewer->GetSupport();
    if (!window || !window->GetWidget()) {
        std::fprintf(stderr, "no window\n");
        std::exit(3);
    }
    window->SetMultiThreadCullingMode(OneOf(6)); // ignored without --threads
    view->user = std::make_unique<User>(desktop, *view->viewer);
    view->user->m_waits = false;
    view->subscriptions.push_back(view->AddCallback(view->viewer.Get(), ZelVizViewer::VIEWER_UPDATE(), &View::OnFrame));
    view->subscriptions.push_back(
        view->AddCallback(view->viewer->GetMain3DViewpoint(), ZelViewpoint::VIEWPOINT_MODIFIED(), &View::OnChange));
    for (const char* event : {ZelVizViewer::VIEWER_DESTROYED(), ZelVizViewer::VIEWER_MAINVIEWPOINT_CHANGED(),
                              ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_ANIMATION(),
                              ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION(), ZelVizViewer::VIEWER_VIEWMODE_CHANGED(),
                              ZelVizViewer::VIEWER_VIEWPOINTEDITOR_SET(), ZelVizViewer::VIEWER_UPDATE_MANIPULATOR()})
        view->subscriptions.push_back(view->AddCallback(view->viewer.Get(), event, &View::OnChange));
    for (const char* event :
         {ZelGraphicWindow::DEVICE_ACTION(), ZelGraphicWindow::KEYBD_EVENT(), ZelGraphicWindow::GRAPHICWINDOW_RESIZE(),
          ZelGraphicWindow::GRAPHICWINDOW_UPDATE(), ZelGraphicWindow::GRAPHICWINDOW_SWAP()})
        view->subscriptions.push_back(view->AddCallback(window, event, &View::OnChange));
    for (const char* event : {ZelViewpoint::VIEWPOINT_DESTROYED(), ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(),
                              ZelViewpoint::VIEWPOINT_ANIMATION_STOPED()})
        view->subscriptions.push_back(view->AddCallback(view->viewer->GetMain3DViewpoint(), event, &View::OnChange));
    for (int i = 0; i < 4; ++i)
        if (Zel3DRep* rep = bags.Any()) view->viewer->AddRep(rep);
    for (int i = 0; i < 3; ++i)
        if (Zel2DRep* rep = bags2D.Any()) view->viewer->AddRep(rep);
    view->viewer->Reframe();
    views.push_back(view);
    ++counts.windows;
}

View::~View() { EndIndicator(); }

void View::EndIndicator()
{
    if (indicator) std::exchange(indicator, nullptr)->Destroy();
}

void View::OnFrame(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    ++counts.frames;
    if (Maybe(4)) Meddle();
}
void View::OnChange(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    if (Maybe(3)) Meddle();
}
void View::OnDelay(void*)
{
    if (Maybe(50)) Meddle();
}

void CloseView(View* view, bool shellFirst)
{
    for (size_t i = 0; i < views.size(); ++i)
        if (views[i].Get() == view) {
            ZelRef<View> keep = views[i];
            views.erase(views.begin() + long(i));
            Widget shell = std::exchange(keep->shell, nullptr);
            if (shellFirst && shell) XtDestroyWidget(std::exchange(shell, nullptr));
            if (keep->extra && keep->viewer && Maybe(50)) {
                keep->viewer->RemoveViewpoint(keep->extra.Get());
                keep->extra->Release();
            }
            keep->subscriptions.clear();
            keep->viewer = {};
            keep->extra = {};
            if (shell) XtDestroyWidget(shell);
            return;
        }
}

void View::Pick()
{
    ZelPickPathList list;
    ZelGraphicWindow& window = *viewer->GetSupport();
    const float width = window.GetWidth(), height = window.GetHeight();
    const int styles[] = {0, 1, 2, 3, 4, 5, 6, 7, 8};
    const int style = styles[OneOf(9)];
    const float x = Between(0, width), y = Between(0, height), dx = Between(0, 100), dy = Between(0, 100);
    const int points = 3 + OneOf(5);
    std::vector<float> polygon;
    for (int i = 0; i < points; ++i) {
        const float angle = 6.28f * float(i) / float(points);
        polygon.push_back(x + dx * std::cos(angle));
        polygon.push_back(y + dy * std::sin(angle));
    }
    const int viewMode = Maybe(70) ? 0 : OneOf(0x10000);
    switch (OneOf(3)) {
    case 0: viewer->Pick(style, x, y, dx, dy, list, nullptr, polygon.data(), points, viewMode); break;
    case 1: window.Pick(style == 3 ? 0 : style, x, y, dx, dy, list, nullptr, polygon.data(), points, viewMode); break;
    case 2: {
        const ZelMathPointf origin = Point(100);
        const ZelMathDirectionf direction = Direction();
        const int rayStyles[] = {0, 1, 2, 5, 6, 7};
        viewer->Pick(rayStyles[OneOf(6)], origin, direction, 0, 1000, Between(0, 10), Between(0, 10), list, nullptr,
                     viewMode);
        break;
    }
    }
    const int count = list.GetPathCount();
    ++counts.picks;
    counts.hits += count > 1;
    if (!count) return;
    ZelPickPath* const path = list.GetPickPathList()[OneOf(count)];
    if (!path || path->Size() == 0) return;
    switch (OneOf(6)) {
    case 0: { // a highlight of its own
        auto copy = ZelRef<ZelRepPath>::Take(new ZelRepPath(*path));
        auto* highlight = new ZelVizBasePathElementRep(copy.Get(), 1);
        reps.Add(highlight);
        viewer->GetMain3DViewpoint()->AddRepForHighlight(highlight);
        break;
    }
    case 1: {
        auto copy = ZelRef<ZelRepPath>::Take(new ZelRepPath(*path));
        viewer->DrawElement(*copy);
        drawn.push_back(copy);
        break;
    }
    case 2: {
        ZelPickPathList again;
        viewer->Pick(0, x, y, 4, 4, again, path, nullptr, 0, 0);
        break;
    }
    case 3: {
        path->InitToLeafRep();
        if (ZelRep* leaf = path->GetCurrentRep()) ChangeAttributes(*leaf);
        break;
    }
    default: break;
    }
}

void View::Act()
{
    const ZelGraphicWindow& window = *viewer->GetSupport();
    if (!window.GetWidget() || !XtIsRealized(window.GetWidget())) return;
    const ZelRef<View> stays = ZelRef<View>::Share(this); // the view may end inside any event
    const int width = int(window.GetWidth()), height = int(window.GetHeight());
    const bool middle = Maybe(70); // something mostly lies there
    user->MoveTo(middle ? width / 2 + OneOf(20) - 10 : OneOf(width + 1),
                 middle ? height / 2 + OneOf(20) - 10 : OneOf(height + 1));
    const unsigned button = unsigned(1 + OneOf(3));
    switch (OneOf(8)) {
    case 0:
    case 1:
        user->Press(button);
        user->MoveTo(OneOf(width + 1), OneOf(height + 1));
        user->Release(button);
        break;
    case 2: user->Press(button); break;
    case 3: user->Release(button); break;
    case 4: user->DoubleClick(button); break;
    case 5: user->TurnWheel(OneOf(5) - 2); break;
    case 6: user->Hold(Maybe(50) ? 0 : Maybe(50) ? ShiftMask : ControlMask); break;
    case 7: {
        constexpr KeySym keys[] = {XK_Up,      XK_Down,      XK_Left, XK_Right, XK_Escape,
                                   XK_Shift_L, XK_Control_L, XK_a,    XK_Prior, XK_Delete};
        user->Strike(keys[OneOf(10)]);
        break;
    }
    }
}
