#include "kernel/interaction/Zel2DIndicator.h"

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>

namespace {
bool IsFlat(const ZelMathTransformation2D& transformation)
{
    return !(std::abs(transformation.GetMatrix().Determinant()) >= ZelGetDefaultTolerance().small);
}
}

Zel2DIndicator::Zel2DIndicator(ZelCommand* father, const ZelString& name, Zel2DViewpoint& viewpoint,
                               const IndicationStyle style, const IndicationStyle shiftStyle)
    : ZelIndicator(father, name, viewpoint, "Zel2DIndicatorMediator"), m_style(style), m_shiftStyle(shiftStyle),
      m_step(new ZelTransformationIndicate)
{
    SetIndicateEvent(m_step);
}

ZelMathPoint2D Zel2DIndicator::GetIntersection(ZelDeviceEvent* event) const
{
    ZelMathPointf nearPoint, farPoint;
    if (const ZelVizViewer* const viewer = m_dragViewer ? *m_dragViewer : nullptr; viewer && event)
        viewer->ComputeModelFromDeviceEvent(nearPoint, farPoint, *GetViewpoint(), *event);
    return {farPoint.x, farPoint.y};
}

Zel2DIndicator::IndicationStyle Zel2DIndicator::ChooseStyle(const ZelDeviceEvent& event) const
{
    return event._modifiers & ZelShiftHeld ? m_shiftStyle : m_style;
}

int Zel2DIndicator::BeginManipulate(ZelNotification* event, ZelManipulator* m)
{
    if (!event) return 0;
    if (event->IsAKindOf(ZelViewerEvent::MetaObject())) {
        ZelMouseEvent* const mouse = ZelViewerEvent::FindMouseEvent(event);
        if (!mouse) return 0;
        ZelVizViewer* const viewer = static_cast<ZelViewerEvent*>(event)->GetVizViewer();
        m_dragViewer = viewer ? viewer->GetLink() : nullptr;
        m_startPoint = GetIntersection(mouse);
        m_indication = {m_indication.GetMatrix(), m_startPoint - ZelMathPoint2D()};
        m_step->SetTransformation(m_indication);
    }
    return ZelIndicator::BeginManipulate(event, m);
}

int Zel2DIndicator::Manipulate(ZelNotification* event, ZelManipulator* m)
{
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return ZelIndicator::Manipulate(event, m);
    ZelMouseEvent* const mouse = ZelViewerEvent::FindMouseEvent(event);
    if (!mouse || !Advance(*mouse, ChooseStyle(*mouse))) return 0;
    return ZelIndicator::Manipulate(event, m);
}

int Zel2DIndicator::MouseManipulate(ZelDeviceEvent* event, IndicationStyle style)
{
    if (!event || !Advance(*event, style)) return 0;
    ZelViewerEvent step(event, m_step->GetPickPath());
    step.SetVizViewer(m_dragViewer ? *m_dragViewer : nullptr);
    return ZelIndicator::Manipulate(&step, this);
}

bool Zel2DIndicator::Advance(ZelDeviceEvent& event, IndicationStyle style)
{
    if (GetInteractiveState() != Manipulating) return false;
    const ZelMathPoint2D point = GetIntersection(&event);
    Step step;
    if (!ComputeStep(point - m_startPoint, style, step)) return false;
    m_startPoint = point;
    m_indication = step.total;
    m_step->SetTransformation(step.added);
    return true;
}

// False for a move that would leave the drawing flat.
bool Zel2DIndicator::ComputeStep(const ZelMathVector2D& move, IndicationStyle style, Step& step) const
{
    const ZelMathVector2D& place = m_indication.GetTranslation();
    switch (style) {
    case Translation:
        step.added = ZelMathTransformation2D(move);
        step.total = step.added * m_indication;
        return true;
    case RotationWithScaling: {
        const ZelMathVector2D x = m_indication * ZelMathVector2D(1, 0) + move;
        step.total = {ZelMath2x2Matrix(x, {-x.y, x.x}), place};
        break;
    }
    case ScalingAlongAxis: {
        const ZelMathVector2D corner = m_indication * ZelMathVector2D(1, 1) + move;
        step.total = {ZelMath2x2Matrix({corner.x, 0}, {0, corner.y}), place};
        break;
    }
    default: return true; // back to where nothing is moved
    }
    ZelMathTransformation2D back;
    if (IsFlat(step.total) || m_indication.GetInverse(back) != S_OK) return false;
    step.added = step.total * back;
    return true;
}
