#include "kernel/interaction/Zel3DManipulator.h"

#include "kernel/interaction/DragFeedback.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelTrace.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace zel;

struct Zel3DManipulator::Step {
    ZelMathTransformation move;
    ZelMathLine axis; // of a rotation
    double angle = 0;
};

struct Zel3DManipulator::Ray { // the line of sight through the pointer
    ZelMathPoint MeetSphere(const ZelMathPoint& center, double radius, int hemisphere) const;
    ZelMathPoint origin;
    ZelMathDirection direction;
};

namespace {
ZelTrace& GetTrace()
{
    static ZelTrace trace("Zel3DManip", "3D-Data Manipulation");
    return trace;
}
void TraceStep(const ZelManipulator& manipulator, const char* step)
{
    if (GetTrace().IsActive())
        GetTrace().Print("%s->%s  (Zel3DManip)\n", static_cast<const char*>(manipulator.GetName()), step);
}
template<class Place> void TracePlace(const char* name, const Place& place)
{
    if (GetTrace().IsActive()) GetTrace().Print("  %s=(%f,%f,%f)\n", name, place.x, place.y, place.z);
}
void TraceMove(const ZelMathTransformation& move, const ZelMathAxis& position)
{
    if (!GetTrace().IsActive()) return;
    ZelMathVector x, y, z;
    position.GetDirections(x, y, z);
    GetTrace().Print("  Position:");
    TracePlace("X", x);
    TracePlace("Y", y);
    TracePlace("Z", z);
    TracePlace("O", position.GetOrigin());
    GetTrace().Print("  Notification Delta:");
    TracePlace("X", move * ZelMathVector(1, 0, 0));
    TracePlace("Y", move * ZelMathVector(0, 1, 0));
    TracePlace("Z", move * ZelMathVector(0, 0, 1));
    TracePlace("T", move * ZelMathPoint());
}
bool IsTurn(Zel3DManipulator::ManipulationStyle style)
{
    return style == Zel3DManipulator::RotationAroundLine || style == Zel3DManipulator::RotationAroundPoint;
}
}

Zel3DManipulator::Zel3DManipulator(ZelCommand* father, const ZelString& name, Zel3DRep* rep,
                                   const ManipulationStyle style, const ManipulationStyle alternateStyle)
    : ZelManipulator(father, name, rep, CreateMediator("Zel3DManipulatorMediator")), m_styles{style, alternateStyle},
      m_notification(ZelRef<ZelTransformationNotification>::Take(new ZelTransformationNotification))
{
}

Zel3DManipulator::~Zel3DManipulator() = default;

void Zel3DManipulator::SetRotationPoint(const ZelMathPoint& point)
{
    TraceStep(*this, "SetRotationPoint");
    m_rotationPoint = point;
}

void Zel3DManipulator::SetTranslationDirection(const ZelMathDirection& direction)
{
    TraceStep(*this, "SetTranslationDirection");
    m_direction = direction;
}

void Zel3DManipulator::SetTranslationPlane(const ZelMathPlane& plane)
{
    TraceStep(*this, "SetTranslationPlane");
    m_plane = plane;
}

void Zel3DManipulator::SetRotationLine(const ZelMathLine& line)
{
    TraceStep(*this, "SetRotationLine");
    m_direction = ZelMathDirection(line.GetDirection());
    m_rotationPoint = line.GetOrigin();
}

void Zel3DManipulator::SetPosition(const ZelMathAxis& position)
{
    TraceStep(*this, "SetPosition");
    if (m_currentStyle == SlideAndTurnOnPlane)
        m_rotationPoint = ZelMathTransformation(m_position, position) * m_rotationPoint;
    m_position = position;
}

// --- The dialogue ---

bool Zel3DManipulator::TakeEvent(ZelNotification* event)
{
    if (!ZelViewerEvent::FindMouseEvent(event)) return false;
    auto& viewerEvent = static_cast<ZelViewerEvent&>(*event);
    m_eventViewer = viewerEvent.GetVizViewer() ? viewerEvent.GetVizViewer()->GetLink() : nullptr;
    const ZelPickPath* const path = viewerEvent.GetPickPath();
    if (!path) return true;
    ZelViewpoint* const viewpoint = path->GetViewpoint();
    m_eventViewpoint = ZelRef<Zel3DViewpoint>::Share(
        viewpoint && viewpoint->Is3D() ? static_cast<Zel3DViewpoint*>(viewpoint) : nullptr);
    m_contactPoint = GetPickPoint(&viewerEvent);
    if (m_eventViewpoint) ChoosePlane();
    return true;
}

void Zel3DManipulator::ChoosePlane()
{
    m_facingNormal = GetFacingNormal();
    m_eye = m_eventViewpoint->GetOrigin();
    m_sight = m_eventViewpoint->GetSightDirection();
}

bool Zel3DManipulator::HasViewMoved() const
{
    return m_eventViewpoint &&
           !(m_eventViewpoint->GetOrigin() == m_eye && m_eventViewpoint->GetSightDirection() == m_sight);
}

void Zel3DManipulator::ChooseStyle(const ZelMouseEvent& event)
{
    m_lastFlags = event._flags;
    m_currentStyle = m_styles[event._flags & ZelMouseEvent::FirstChord ? 1 : 0];
    if (m_eventViewpoint) ChooseSide(m_currentStyle);
}

void Zel3DManipulator::ChooseSide(ManipulationStyle style)
{
    const ZelMathPoint middle = style == RotationAroundLine
                                    ? Projection(m_contactPoint, ZelMathLine(m_rotationPoint, m_direction))
                                    : m_rotationPoint;
    m_grabbedBehind = ZelMathVector(m_eventViewpoint->GetSightDirection()) * (m_contactPoint - middle) > 0;
}

void Zel3DManipulator::ConnectReferencesAxis(ManipulationStyle style)
{
    if (!m_eventViewpoint) return;
    ChoosePlane();
    ChooseSide(style);
}

// While a part is held, other windows may still tell that they have the pointer over it: they don't get it.
int Zel3DManipulator::Preactivate(ZelNotification* event, ZelManipulator* m)
{
    if (GetInteractiveState() <= Preactivated && TakeEvent(event)) {
        ChooseStyle(*ZelViewerEvent::FindMouseEvent(event));
        ShowFeedback();
    }
    return ZelManipulator::Preactivate(event, m);
}

void Zel3DManipulator::FollowPointer(ZelNotification* event)
{
    if (GetInteractiveState() > Preactivated || !TakeEvent(event)) return;
    if (ZelViewerEvent::FindMouseEvent(event)->_flags != m_lastFlags)
        ChooseStyle(*ZelViewerEvent::FindMouseEvent(event));
    ShowFeedback();
}

int Zel3DManipulator::MoveOver(ZelNotification* event, ZelManipulator* m)
{
    FollowPointer(event);
    return ZelManipulator::MoveOver(event, m);
}

int Zel3DManipulator::Move(ZelNotification* event, ZelManipulator* m)
{
    FollowPointer(event);
    return ZelManipulator::Move(event, m);
}

int Zel3DManipulator::EndPreactivate(ZelNotification* event, ZelManipulator* m)
{
    m_feedback.reset();
    return ZelManipulator::EndPreactivate(event, m);
}

int Zel3DManipulator::Context(ZelNotification* event, ZelManipulator* m)
{
    m_feedback.reset();
    return ZelManipulator::Context(event, m);
}

// Picks find what lies near the pointer, too: the part would jump there with the first step. On a face the place under
// the pointer counts; on other things, and where the face is seen edge-on, the one at that depth.
void Zel3DManipulator::GrabUnderPointer(ZelViewerEvent& event)
{
    const std::optional<Ray> ray = GetRay(event.GetDeviceEvent());
    if (!ray) return;
    constexpr float face = 2;
    constexpr double edgeOn = 0.1;
    ZelMathVector across(m_eventViewpoint->GetSightDirection());
    if (const ZelPickPath* const path = event.GetPickPath(); path && path->GetDimension() == face) {
        const ZelMathVector normal{ZelMathDirection(path->GetGlobalNormal())};
        if (std::abs(ray->direction * normal) > edgeOn) across = normal;
    }
    const double slope = ray->direction * across, depth = (m_contactPoint - ray->origin) * across;
    if (slope != 0) m_contactPoint = ray->origin + (depth / slope) * ray->direction;
}

int Zel3DManipulator::BeginManipulate(ZelNotification* event, ZelManipulator* m)
{
    TraceStep(*this, "BeginManipulate");
    if (TakeEvent(event)) {
        GrabUnderPointer(static_cast<ZelViewerEvent&>(*event));
        TracePlace("_ContactPoint", m_contactPoint);
        const ZelMouseEvent& mouse = *ZelViewerEvent::FindMouseEvent(event);
        ChooseStyle(mouse);
        m_previousPosition = m_position;
        m_pointer = mouse._position;
        m_lead = {};
    }
    return ZelManipulator::BeginManipulate(event, m);
}

int Zel3DManipulator::Manipulate(ZelNotification* event, ZelManipulator* m)
{
    TraceStep(*this, "Manipulate");
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return ZelManipulator::Manipulate(event, m);
    ZelMouseEvent* const mouse = ZelViewerEvent::FindMouseEvent(event);
    if (!mouse) return 0;
    m_notification->SetBasicNotification(event);
    // While the view rests the plane stays, so that the part comes back the way it went.
    const bool hasViewMoved = HasViewMoved();
    if (hasViewMoved) ChoosePlane();
    const ManipulationStyle before = m_currentStyle;
    if (hasViewMoved || mouse->_flags != m_lastFlags) ChooseStyle(*mouse);
    // Turns lead the grabbed point away from the pointer: the part would jump as one begins or ends.
    if (m_currentStyle != before && before != NoMotion && (IsTurn(before) || IsTurn(m_currentStyle)))
        m_lead = FindLead();
    m_pointer = mouse->_position;
    return MouseManipulate(mouse, m_currentStyle);
}

// From the pointer to where the grabbed point is seen.
ZelMathVector2Df Zel3DManipulator::FindLead() const
{
    const ZelGraphicWindow* const window = GetEventViewer() ? GetEventViewer()->GetSupport() : nullptr;
    if (!window || !m_eventViewpoint || IsBehindEye(m_contactPoint)) return {};
    ZelMathPoint2Df seen;
    m_eventViewpoint->ComputePixelFromModel(ZelMathPointf(m_contactPoint), seen, window->GetWidth(),
                                            window->GetHeight(), window->GetPixelDensity(), window->GetPixelAspect());
    return seen - m_pointer;
}

int Zel3DManipulator::EndManipulate(ZelNotification* event, ZelManipulator* m)
{
    TraceStep(*this, "EndManipulate");
    m_feedback.reset();
    return ZelManipulator::EndManipulate(event, m);
}

int Zel3DManipulator::MouseManipulate(ZelDeviceEvent* event, ManipulationStyle style)
{
    if (!event || !event->IsAKindOf(ZelMouseEvent::MetaObject()) || GetInteractiveState() != Manipulating) return 0;
    const ZelMathPoint2Df& pointer = static_cast<ZelMouseEvent&>(*event)._position;
    ZelMouseEvent hand;
    hand._position = {pointer.x + m_lead.x, pointer.y + m_lead.y};
    Step step;
    if (!ComputeStep(hand, style, step)) return 0;
    m_contactPoint = step.move * m_contactPoint;
    if (style == SlideAndTurnOnPlane) m_rotationPoint = step.move * m_rotationPoint;
    try {
        m_position = step.move * m_previousPosition;
    } catch (const ZelMathInputError&) { // too far away for numbers: it stays where it was
    }
    m_previousPosition = m_position;
    TraceMove(step.move, m_position);
    ShowFeedback();
    m_notification->SetTransformation(step.move);
    m_notification->SetRotation(step.axis, step.angle);
    return ZelManipulator::Manipulate(m_notification.Get(), this);
}

ZelBaseUnknown* Zel3DManipulator::SendCommandSpecificObject(const char* className, ZelNotification* n)
{
    if (!className || std::strcmp(className, ZelTransformationNotification::ClassName()) != 0)
        return ZelManipulator::SendCommandSpecificObject(className, n);
    ZelNotification* const data = n && n->IsAKindOf(ZelVueNotification::MetaObject())
                                      ? static_cast<ZelVueNotification*>(n)->GetDataNotification()
                                      : nullptr;
    if (!data || !data->IsAKindOf(ZelTransformationNotification::MetaObject())) return nullptr;
    data->AddRef();
    return data;
}

// --- One step: from the grabbed point to the place under the pointer ---

bool Zel3DManipulator::ComputeStep(ZelMouseEvent& event, ManipulationStyle style, Step& step) const
{
    if (style < TranslationOnLine || style > TranslationOnFacingPlane) return true; // the part stays
    if (!GetEventViewer() || !m_eventViewpoint) return false;
    ZelMathPoint to;
    switch (style) {
    case TranslationOnLine: GetLineIntersection(&event, m_direction, m_contactPoint, to); break;
    case TranslationOnFacingPlane:
        if (!GetPlaneIntersection(&event, m_facingNormal, m_contactPoint, to)) return false;
        break;
    case TranslationOnPlane:
    case SlideAndTurnOnPlane:
        if (!GetPlaneIntersection(&event, m_plane.GetNormal(), m_contactPoint, to)) return false;
        break;
    case RotationAroundLine: {
        const ZelMathPoint foot = Projection(m_contactPoint, ZelMathLine(m_rotationPoint, m_direction));
        constexpr double edgeOn = 0.17; // ten degrees: each pixel would turn the part far
        const bool isEdgeOn = std::abs(GetSight(foot) * m_direction) < edgeOn;
        if (!(isEdgeOn ? FollowOnRim(event, foot, to) : GetPlaneIntersection(&event, m_direction, m_contactPoint, to)))
            return false;
        return Turn(m_rotationPoint, m_direction, (m_contactPoint - foot).AngleTo(to - foot, m_direction), step);
    }
    default: {
        const ZelMathVector from = m_contactPoint - m_rotationPoint;
        const double radius = from.Norm();
        if (radius == 0) return true;
        GetSphereIntersection(&event, m_rotationPoint, radius, m_grabbedBehind ? 1 : -1, to);
        const ZelMathVector toward = to - m_rotationPoint, axis = (from ^ toward);
        return axis.Norm() > 0 && Turn(m_rotationPoint, axis, from.AngleTo(toward), step);
    }
    }
    if (IsBehindEye(to)) return false; // beyond the horizon; the part waits for the pointer to come back
    if (style == SlideAndTurnOnPlane) return SlideAndTurn(to, step);
    step.move = ZelMathTransformation(to - m_contactPoint);
    return true;
}

bool Zel3DManipulator::Turn(const ZelMathPoint& point, const ZelMathVector& axis, double angle, Step& step) const
{
    step.axis = ZelMathLine(point, ZelMathDirection(axis));
    step.angle = angle;
    step.move = ZelMathTransformation(step.axis, angle);
    return true;
}

// The part turns with the pointer while this moves slowly; a fast one pulls it along.
bool Zel3DManipulator::SlideAndTurn(const ZelMathPoint& to, Step& step) const
{
    constexpr double slow = 6; // steps of less than this part of the distance to the axis
    const ZelMathDirection& normal = m_plane.GetNormal();
    const ZelMathPoint foot = Projection(to, ZelMathLine(m_rotationPoint, normal));
    const ZelMathVector from = m_contactPoint - foot, toward = to - foot;
    const double moved = (to - m_contactPoint).Norm();
    const double ratio = moved > 0 ? std::min(from.Norm() / moved / slow, 1.0) : 1;
    const ZelMathTransformation turn(ZelMathLine(foot, normal), ratio * ratio * from.AngleTo(toward, normal));
    step.move = ZelMathTransformation(to - turn * m_contactPoint) * turn;
    return true;
}

// --- What lies under the pointer ---

ZelMathPoint Zel3DManipulator::GetPickPoint(const ZelViewerEvent* event)
{
    const ZelPickPath* const path = event ? event->GetPickPath() : nullptr;
    return path ? ZelMathPoint(path->GetMatrix() * path->GetIntersection()) : ZelMathPoint();
}

std::optional<Zel3DManipulator::Ray> Zel3DManipulator::GetRay(ZelDeviceEvent* event) const
{
    if (!GetEventViewer() || !m_eventViewpoint || !event || !event->IsAKindOf(ZelMouseEvent::MetaObject())) return {};
    ZelMathPointf nearPoint, farPoint;
    GetEventViewer()->ComputeModelFromDeviceEvent(nearPoint, farPoint, *m_eventViewpoint, *event);
    return Ray{ZelMathPoint(nearPoint), ZelMathDirection(ZelMathVector(ZelMathVectorf(nearPoint, farPoint)))};
}

int Zel3DManipulator::GetPlaneIntersection(ZelDeviceEvent* event, const ZelMathDirection& normal,
                                           const ZelMathPoint& planePoint, ZelMathPoint& point) const
{
    const std::optional<Ray> ray = GetRay(event);
    if (!ray) return 0;
    const ZelMathVector sight(m_eventViewpoint->GetSightDirection());
    const double small = ZelGetDefaultTolerance().small;
    const bool isEdgeOn = !(std::abs(ray->direction * normal) > small && std::abs(sight * normal) > small);
    const ZelMathVector across = isEdgeOn ? sight : ZelMathVector(normal); // of the plane where the pointer counts
    const double slope = ray->direction * across;
    if (isEdgeOn && (!GetEventViewer()->GetSupport() || !(slope > 0))) return 0;
    point = ZelMathPlane(planePoint, normal)
                .Project(ray->origin + ((planePoint - ray->origin) * across / slope) * ray->direction);
    return 1;
}

void Zel3DManipulator::GetLineIntersection(ZelDeviceEvent* event, const ZelMathDirection& direction,
                                           const ZelMathPoint& linePoint, ZelMathPoint& point) const
{
    point = linePoint;
    const std::optional<Ray> ray = GetRay(event);
    if (!ray || IsSeenEndOn(direction, linePoint)) return;
    const ZelMathLine line(linePoint, direction);
    double t = 0, tRay = 0;
    int parallel = 0;
    line.DistanceTo(ZelMathLine(ray->origin, ray->direction), tRay, t, parallel);
    if (parallel) return;
    const ZelMathPoint found = line.EvalPoint(t);
    if (!IsSeenEndOn(direction, found)) point = found; // else there would be no way back
}

void Zel3DManipulator::GetSphereIntersection(ZelDeviceEvent* event, const ZelMathPoint& center, const double radius,
                                             const int hemisphere, ZelMathPoint& point) const
{
    TraceStep(*this, "GetSphereIntersection");
    TracePlace("iCenter", center);
    const std::optional<Ray> ray = GetRay(event);
    if (ray && radius > 0) point = ray->MeetSphere(center, radius, hemisphere);
    TracePlace("oIntersection", point);
}

ZelMathPoint Zel3DManipulator::Ray::MeetSphere(const ZelMathPoint& center, double radius, int hemisphere) const
{
    const ZelMathVector toOrigin = origin - center;
    const double middle = -(direction * toOrigin), side = hemisphere < 0 ? -1 : 1;
    const double half = middle * middle - toOrigin.SquareNorm() + radius * radius;
    if (half >= 0) return origin + (middle + side * std::sqrt(half)) * direction;
    const ZelMathVector beside = origin + middle * direction - center;
    const double distance = beside.Norm(), angle = side * (distance - radius) / radius;
    return center + radius * (std::cos(angle) * (beside / distance) - std::sin(angle) * direction);
}

// A wheel that is seen edge-on turns as the pointer goes along its rim.
bool Zel3DManipulator::FollowOnRim(ZelMouseEvent& event, const ZelMathPoint& center, ZelMathPoint& to) const
{
    const std::optional<Ray> ray = GetRay(&event);
    const double radius = (m_contactPoint - center).Norm();
    if (!ray || !(radius > 0)) return false;
    const ZelMathVector normal(m_direction), inPlane = ray->direction - (ray->direction * normal) * normal;
    const Ray flat{ZelMathPlane(center, m_direction).Project(ray->origin), ZelMathDirection(inPlane)};
    to = flat.MeetSphere(center, radius, m_grabbedBehind ? 1 : -1);
    return true;
}

ZelMathDirection Zel3DManipulator::GetSight(const ZelMathPoint& point) const
{
    return m_eventViewpoint->IsPerspective() ? ZelMathDirection(point - ZelMathPoint(m_eventViewpoint->GetOrigin()))
                                             : ZelMathDirection(m_eventViewpoint->GetSightDirection());
}

// Each pixel means a long way there, and leads into the eye.
bool Zel3DManipulator::IsSeenEndOn(const ZelMathDirection& direction, const ZelMathPoint& point) const
{
    constexpr double endOn = 0.035; // two degrees
    return (ZelMathVector(direction) ^ ZelMathVector(GetSight(point))).Norm() < endOn;
}

// Of the frame's directions the one nearest to the line of sight.
ZelMathDirection Zel3DManipulator::GetFacingNormal() const
{
    const ZelMathVector sight(GetSight(m_contactPoint));
    ZelMathDirection first, second, best = m_plane.GetNormal();
    m_plane.GetDirections(first, second);
    for (const ZelMathDirection& direction : {first, second})
        if (std::abs(direction * sight) > std::abs(best * sight) + ZelGetDefaultTolerance().small) best = direction;
    return best;
}

bool Zel3DManipulator::IsBehindEye(const ZelMathPoint& point) const
{
    return m_eventViewpoint->IsPerspective() && !((point - ZelMathPoint(m_eventViewpoint->GetOrigin())) *
                                                      ZelMathVector(m_eventViewpoint->GetSightDirection()) >
                                                  0);
}

// --- Feedback ---

void Zel3DManipulator::Feedback(const int on)
{
    if (on)
        ShowFeedback();
    else
        m_feedback.reset();
}

void Zel3DManipulator::ShowFeedback()
{
    m_feedback.reset();
    constexpr int onTop = 2;
    ZelVizViewer* const viewer = GetEventViewer();
    if (GetFeedbackMode() == 0 || !viewer || !m_eventViewpoint) return;
    const auto depth = GetFeedbackMode() == onTop ? DragFeedback::Depth::OnTop : DragFeedback::Depth::Hidden;
    m_feedback = std::make_unique<DragFeedback>(*viewer, *m_eventViewpoint, depth);
    const ZelMathDirection normal = m_currentStyle == TranslationOnFacingPlane ? m_facingNormal : m_plane.GetNormal();
    ZelMathDirection first, second;
    m_plane.GetDirections(first, second);
    switch (m_currentStyle) {
    case TranslationOnLine: m_feedback->AddArrows(m_contactPoint, m_direction); break;
    case TranslationOnPlane:
    case SlideAndTurnOnPlane:
    case TranslationOnFacingPlane:
        for (const ZelMathDirection& direction : {first, second, m_plane.GetNormal()})
            if (!(direction == normal)) m_feedback->AddArrows(m_contactPoint, direction);
        break;
    case RotationAroundLine: {
        const ZelMathPoint foot = Projection(m_contactPoint, ZelMathLine(m_rotationPoint, m_direction));
        m_feedback->AddArrows(m_rotationPoint, m_direction);
        m_feedback->AddArc(foot, m_direction, m_contactPoint - foot);
        break;
    }
    default: break;
    }
    m_feedback->Show();
}
