#include "kernel/interaction/Zel2DManipulator.h"

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <cstring>

Zel2DManipulator::Zel2DManipulator(ZelCommand* father, const ZelString& name, Zel2DRep* rep,
                                   const ManipulationStyle style, const ManipulationStyle alternateStyle)
    : ZelManipulator(father, name, rep, CreateMediator("Zel2DManipulatorMediator")), m_styles{style, alternateStyle},
      m_notification(ZelRef<ZelTransformation2DNotification>::Take(new ZelTransformation2DNotification))
{
}

Zel2DManipulator::~Zel2DManipulator() = default;

void Zel2DManipulator::SetStyle(const ManipulationStyle style, const ManipulationStyle alternateStyle)
{
    m_styles[0] = style;
    m_styles[1] = alternateStyle;
}

void Zel2DManipulator::SetPosition(const ZelMathAxis2D& position)
{
    m_rotationPoint = ZelMathTransformation2D(m_position, position) * m_rotationPoint;
    m_position = position;
}

// --- The dialogue ---

int Zel2DManipulator::BeginManipulate(ZelNotification* event, ZelManipulator* m)
{
    ZelMouseEvent* const mouse = ZelViewerEvent::FindMouseEvent(event);
    if (!mouse && event && event->IsAKindOf(ZelViewerEvent::MetaObject())) return 0; // a key drags nothing
    if (mouse) {
        const auto& viewerEvent = static_cast<ZelViewerEvent&>(*event);
        ZelVizViewer* const viewer = viewerEvent.GetVizViewer();
        const ZelPickPath* const path = viewerEvent.GetPickPath();
        m_eventViewer = viewer ? viewer->GetLink() : nullptr;
        m_eventViewpoint = ZelRef<ZelViewpoint>::Share(path ? path->GetViewpoint() : nullptr);
        m_contactPoint = GetIntersection(mouse);
        m_lastFlags = mouse->_flags;
        m_currentStyle = m_styles[mouse->_flags & ZelMouseEvent::FirstChord ? 1 : 0];
        m_previousPosition = m_position;
    }
    return ZelManipulator::BeginManipulate(event, m);
}

int Zel2DManipulator::Manipulate(ZelNotification* event, ZelManipulator* m)
{
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return ZelManipulator::Manipulate(event, m);
    ZelMouseEvent* const mouse = ZelViewerEvent::FindMouseEvent(event);
    if (!mouse) return 0;
    m_notification->SetBasicNotification(event);
    if (std::exchange(m_lastFlags, mouse->_flags) != mouse->_flags)
        m_currentStyle = m_styles[mouse->_flags & ZelMouseEvent::FirstChord ? 1 : 0];
    return MouseManipulate(mouse, m_currentStyle);
}

int Zel2DManipulator::MouseManipulate(ZelDeviceEvent* event, ManipulationStyle style)
{
    if (!event || !CanPoint() || GetInteractiveState() != Manipulating) return 0;
    const ZelMathTransformation2D move = ComputeMove(GetIntersection(event), style);
    m_contactPoint = move * m_contactPoint;

    // What the father hears leads from where the manipulator was, also if he has put it elsewhere since the last step.
    const ZelMathAxis2D before = m_position;
    m_position = m_previousPosition = move * m_previousPosition;
    m_notification->SetTransformation(ZelMathTransformation2D(before, m_position));
    m_rotationPoint = m_notification->GetTransformation() * m_rotationPoint;
    return ZelManipulator::Manipulate(m_notification.Get(), this);
}

ZelMathTransformation2D Zel2DManipulator::ComputeMove(const ZelMathPoint2D& to, ManipulationStyle style) const
{
    const ZelMathVector2D move = to - m_contactPoint;
    switch (style) {
    case TranslationOnLine: return ZelMathTransformation2D(m_direction * (move * m_direction));
    case TranslationOnPlane: return ZelMathTransformation2D(move);
    case RotationAroundPoint:
        return {m_rotationPoint, (m_contactPoint - m_rotationPoint).AngleTo(to - m_rotationPoint)};
    default: return {};
    }
}

ZelMathPoint2D Zel2DManipulator::GetIntersection(ZelDeviceEvent* event) const
{
    ZelMathPointf nearPoint, farPoint;
    if (event && CanPoint())
        (*m_eventViewer)->ComputeModelFromDeviceEvent(nearPoint, farPoint, *m_eventViewpoint, *event);
    return {farPoint.x, farPoint.y};
}

ZelBaseUnknown* Zel2DManipulator::SendCommandSpecificObject(const char* className, ZelNotification* n)
{
    if (!className || std::strcmp(className, ZelTransformation2DNotification::ClassName()) != 0)
        return ZelManipulator::SendCommandSpecificObject(className, n);
    ZelNotification* const data = n && n->IsAKindOf(ZelVueNotification::MetaObject())
                                      ? static_cast<ZelVueNotification*>(n)->GetDataNotification()
                                      : nullptr;
    if (!data || !data->IsAKindOf(ZelTransformation2DNotification::MetaObject())) return nullptr;
    data->AddRef();
    return data;
}
