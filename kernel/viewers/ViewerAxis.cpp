#include "kernel/viewers/ViewerAxis.h"

#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"

using namespace zel;

namespace {

Zel3DAxisRepWithOutFilter* MakeArrows()
{
    constexpr int size = 6;
    Zel4x4Matrix frame;
    auto* arrows = new Zel3DAxisRepWithOutFilter(frame, size, 0);
    arrows->SetThickness(0);
    return arrows;
}

// From the lower right corner, in pixels. Recorded pictures are compared, whatever the screen.
ZelMathPoint2Df GetPlace(ZelVizViewer& viewer, float density)
{
    constexpr int wideLook = 3; // dialogues that need room there
    if (viewer.GetDialogLook(nullptr) >= wideLook) return {80, 55};
    if (ZelRecord::IsRecording()) return {31, 26};
    return {std::trunc(density * 9.08f), std::trunc(density * 7.62f)};
}

}

ViewerAxis::ViewerAxis(ZelVizViewer& viewer, bool pickable)
    : m_viewer(viewer), m_rep(MakeArrows()),
      m_manipulator(
          new Zel3DManipulator(&viewer, "ManipAxis", m_rep, Zel3DManipulator::NoMotion, Zel3DManipulator::NoMotion))
{
    SetPickable(pickable);
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    viewpoint->AddRep(m_rep);
    m_layer = std::make_unique<ViewerLayer<Zel3DViewpoint>>(viewer, viewpoint, ZelForegroundPlacement);
    const auto update = [this](const char*, void*, ZelNotification*, void*, ZelCallback) { Update(); };
    m_resized = ZelSubscribe(&viewer, viewer.GetSupport(), ZelGraphicWindow::GRAPHICWINDOW_RESIZE(), update, nullptr);
    m_moved = ZelSubscribe(&viewer, viewer.GetMain3DViewpoint(), ZelViewpoint::VIEWPOINT_MODIFIED(), update, nullptr);
    Update();
}

ViewerAxis::~ViewerAxis()
{
    m_layer = nullptr;
    m_manipulator->SetFather(ZelCommandSelector::GetCommandSelectorInstance());
    m_manipulator->Destroy();
    m_rep->Destroy();
}

void ViewerAxis::SetPickable(bool pickable) { m_rep->SetPickMode(!pickable); }

void ViewerAxis::Update()
{
    const ZelGraphicWindow& window = *m_viewer.GetSupport();
    const zel::Screen screen = window.GetScreen();
    Zel3DViewpoint& main = *m_viewer.GetMain3DViewpoint();
    View3D view = (*m_layer)->GetView();
    view.oblique = false;
    view.obliqueShift = {};
    view.sight = view.projectionDirection = main.GetSightDirection();
    view.up = main.GetUpDirection();
    view.Orthogonalize();
    view.Reframe(screen, (*m_layer)->GetBoundingSphere());

    // Whatever lies in the middle of an oblique picture is seen along its projection direction. So the arrows, which
    // do, go to the corner opposite to the pixel that it runs through.
    ZelMathPoint2Df place = GetPlace(m_viewer, screen.density);
    const zel::Screen own = main.GetScreen(screen);
    place = {place.x + screen.width - own.corner.x - own.width, place.y + screen.height - own.corner.y - own.height};
    view.obliqueRatio = screen.GetRatio();
    view.obliqueSide = 2 * (own.corner.x + own.width) / screen.width - 1;
    ZelMathPointf nearPoint, farPoint;
    view.ToModel(place, screen, nearPoint, farPoint);
    view.oblique = true;
    view.projectionDirection = ZelMathDirectionf(farPoint - nearPoint);
    (*m_layer)->SetView(view);
}
