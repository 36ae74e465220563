#include "kernel/navigation/Zel3DViewpointBuilder.h"

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/Zel3DFocusPointGP.h"
#include "kernel/navigation/Zel3DViewpointRep.h"
#include "kernel/navigation/ZelCameraMotions.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {

constexpr float tremor = 3, slowDragLength = 10, asideDistance = 8; // pixels
constexpr float radiansPerPixel = 3.14159265f / 200;
constexpr unsigned int speedSpan = 500; // milliseconds
constexpr size_t momentCount = 5;

ZelVizViewer* FindViewer(ZelNotification* event)
{
    const bool isFromViewer = event && event->IsAKindOf(ZelViewerEvent::MetaObject());
    return isFromViewer ? static_cast<ZelViewerEvent*>(event)->GetVizViewer() : nullptr;
}

const ZelMouseEvent* GetMouseEvent(ZelNotification* event)
{
    const ZelDeviceEvent* device = FindViewer(event) ? static_cast<ZelViewerEvent*>(event)->GetDeviceEvent() : nullptr;
    return device && device->IsAKindOf(ZelMouseEvent::MetaObject()) ? static_cast<const ZelMouseEvent*>(device)
                                                                    : nullptr;
}

const ZelViz3DViewer* As3D(const ZelVizViewer& viewer)
{
    return viewer.IsAKindOf(ZelViz3DViewer::MetaObject()) ? static_cast<const ZelViz3DViewer*>(&viewer) : nullptr;
}

}

Zel3DViewpointBuilder::Zel3DViewpointBuilder(ZelCommand* father, const ZelString& name, Zel3DViewpoint& viewpoint)
    : Zel3DIndicator(father, name, viewpoint), m_viewpoint(viewpoint), m_view(viewpoint.GetView())
{
}

Zel3DViewpointBuilder::~Zel3DViewpointBuilder() = default;

// --- The target: what lies under the pointer, marked by a cross ---

void Zel3DViewpointBuilder::ChooseTarget(ZelVizViewer& viewer, const ZelMathPoint2Df& pixel)
{
    m_view = m_viewpoint.GetView();
    m_hasTarget = viewer.PickPoint(m_viewpoint, pixel.x, pixel.y, m_target);
    if (!m_hasTarget) return m_symbol.Hide();
    if (m_view.IsPerspective()) {
        m_view.sight = ZelMathDirectionf(m_target - m_view.eye);
        m_view.Orthogonalize();
    }
    ZelSetFocus(m_view, (m_target - m_view.eye) * m_view.sight);
    ShowCamera(viewer);
}

int Zel3DViewpointBuilder::Preactivate(ZelNotification* event, ZelManipulator*)
{
    ZelVizViewer* viewer = FindViewer(event);
    if (!viewer) return 0;
    m_state = Ready;
    if (const ZelMouseEvent* mouse = GetMouseEvent(event)) ChooseTarget(*viewer, mouse->_position);
    return 1;
}

int Zel3DViewpointBuilder::Move(ZelNotification* event, ZelManipulator*)
{
    ZelVizViewer* viewer = FindViewer(event);
    if (!viewer) return 0;
    if (const ZelMouseEvent* mouse = GetMouseEvent(event)) ChooseTarget(*viewer, mouse->_position);
    return 1;
}

int Zel3DViewpointBuilder::EndPreactivate(ZelNotification* event, ZelManipulator* manipulator)
{
    m_symbol.Hide();
    return m_state == Idle ? Zel3DIndicator::EndPreactivate(event, manipulator) : event != nullptr;
}

// --- The drag ---

int Zel3DViewpointBuilder::BeginManipulate(ZelNotification* event, ZelManipulator*)
{
    if (!event) return 0;
    if (const ZelMouseEvent* mouse = GetMouseEvent(event)) {
        m_flags = mouse->_flags;
        m_press = mouse->_position;
        if (m_hasTarget) m_state = Pressed;
    }
    return 1;
}

int Zel3DViewpointBuilder::Manipulate(ZelNotification* event, ZelManipulator*)
{
    ZelVizViewer* viewer = FindViewer(event);
    if (!viewer) return 0;
    const ZelMouseEvent* mouse = GetMouseEvent(event);
    if (!mouse || m_state < Pressed) return 1;
    if (mouse->_flags != m_flags)
        ChangeChord(*mouse);
    else
        Drag(*viewer, *mouse);
    if (m_state > Pressed) ShowCamera(*viewer);
    return 1;
}

void Zel3DViewpointBuilder::Drag(ZelVizViewer& viewer, const ZelMouseEvent& event)
{
    const ZelMathPoint2Df& pixel = event._position;
    switch (m_state) {
    case Pressed:
        if ((pixel - m_press).Norm() <= tremor) return;
        m_state = Sizing;
        m_moments = {{pixel, event._time}};
        m_press = pixel;
        m_topSpeed = 0;
        return Resize(viewer, pixel);
    case Sizing:
        if (!HasSlowedDown(event)) return Resize(viewer, pixel);
        m_state = Slow;
        m_slow = pixel;
        return;
    case Slow:
        if (!IsAside(viewer, pixel)) return Resize(viewer, pixel);
        m_state = Turning;
        m_last = pixel;
        return;
    case Turning: return Turn(pixel);
    case SizingAgain: return Resize(viewer, pixel);
    case Idle:
    case Ready: return;
    }
}

// A second button goes from the size to the direction and back.
void Zel3DViewpointBuilder::ChangeChord(const ZelMouseEvent& event)
{
    const bool pressed = event._flags & ZelMouseEvent::FirstChord;
    m_flags = event._flags;
    m_last = event._position;
    if (m_state == Turning)
        m_state = SizingAgain;
    else if (m_state == SizingAgain || (pressed && (m_state == Sizing || m_state == Slow)))
        m_state = Turning;
}

// The picture reaches from the target, in its middle, to the pointer.
void Zel3DViewpointBuilder::Resize(const ZelVizViewer& viewer, const ZelMathPoint2Df& pixel)
{
    const ZelGraphicWindow* window = viewer.GetSupport();
    if (!window || !(window->GetWidth() > 0) || !(window->GetHeight() > 0)) return;
    const Screen screen = m_viewpoint.GetScreen(window->GetScreen()); // the part of the window that the view has
    const PointerRay ray = ZelGetPointerRay(pixel, m_viewpoint.GetView(), screen);
    const ZelMathVectorf along = ray.farPoint - ray.nearPoint;
    const float depth = along * m_view.sight;
    if (std::abs(depth) <= ZelGetDefaultTolerance().small * along.Norm()) return; // it never reaches the target's plane

    const ZelMathPointf there = ray.nearPoint + along * (((m_target - ray.nearPoint) * m_view.sight) / depth);
    const ZelMathVectorf offset = there - m_target;
    const float across = std::abs(offset * (m_view.sight ^ m_view.up)), upwards = std::abs(offset * m_view.up);
    const float half = std::max(upwards, across / screen.GetRatio());
    if (m_view.tangent > 0) ZelSetFocus(m_view, half / m_view.tangent);
    m_view.eye = m_target - m_view.sight * m_view.focus;
    m_view.Orthogonalize();
}

void Zel3DViewpointBuilder::Turn(const ZelMathPoint2Df& pixel)
{
    const ZelMathVector2Df motion = pixel - m_last;
    m_last = pixel;
    ZelTurnAroundTarget(m_view, {-motion.y * radiansPerPixel, -motion.x * radiansPerPixel, 0}, m_view.gravity);
}

// Under a fifth of the highest speed, after a drag worth the name.
bool Zel3DViewpointBuilder::HasSlowedDown(const ZelMouseEvent& event)
{
    m_moments.push_back({event._position, event._time});
    if (m_moments.size() > momentCount) m_moments.pop_front();
    const auto since =
        std::ranges::find_if(m_moments, [&](const Moment& m) { return event._time - m.time <= speedSpan; });
    float speed = 0;
    if (const unsigned int span = event._time - since->time) {
        speed = (event._position - since->position).Norm() / float(span) * 1000;
        m_topSpeed = std::max(m_topSpeed, speed);
    }
    return (event._position - m_press).Norm() > slowDragLength && speed < m_topSpeed / 5;
}

// Of the line from the target to where the drag has slowed down.
bool Zel3DViewpointBuilder::IsAside(const ZelVizViewer& viewer, const ZelMathPoint2Df& pixel) const
{
    const ZelGraphicWindow* window = viewer.GetSupport();
    if (!window) return false;
    const ZelMathPoint2Df start = m_viewpoint.GetView().ToPixel(m_target, m_viewpoint.GetScreen(window->GetScreen()));
    const ZelMathVector2Df line = m_slow - start, way = pixel - start;
    const float length = line.Norm();
    const float distance = length > 0 ? std::abs(line.x * way.y - line.y * way.x) / length : way.Norm();
    return distance > asideDistance;
}

int Zel3DViewpointBuilder::EndManipulate(ZelNotification* event, ZelManipulator*)
{
    m_symbol.Hide();
    const bool isDefined = m_state >= Pressed;
    m_state = Idle;
    ZelVizViewer* viewer = FindViewer(event);
    if (!viewer) return 0;
    if (isDefined && GetMouseEvent(event)) viewer->AnimateViewpoint(m_viewpoint, m_view);
    return 1;
}

void Zel3DViewpointBuilder::ShowCamera(const ZelVizViewer& viewer)
{
    if (m_state > Pressed) {
        const ZelGraphicWindow* window = viewer.GetSupport();
        const Screen screen = window ? m_viewpoint.GetScreen(window->GetScreen()) : Screen();
        return m_symbol.Show(new Zel3DViewpointRep(m_view, screen.height > 0 ? screen.GetRatio() : 1), m_viewpoint,
                             true);
    }
    auto* cross = new Zel3DFocusPointGP(As3D(viewer));
    cross->SetPoint(m_target);
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorHighlight);
    attributes.SetPickMode(1);
    m_symbol.Show(new Zel3DCustomRep(cross, attributes), m_viewpoint, true);
}
