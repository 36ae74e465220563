#pragma once

#include "kernel/interaction/ZelViewerEvent.h"
#include "platform/mathematics/ZelMathTransformation2D.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelViewpoint;

// A viewer's event with the place that the user points at: two points of the scene on the line of sight.
class ZelIndicateEvent : public ZelViewerEvent {
    ZEL_CLASS(ZelIndicateEvent, ZelViewerEvent)
    ZelIndicateEvent() : ZelViewerEvent(nullptr, nullptr) {}
    ZelIndicateEvent(const ZelMathPointf& nearPoint, const ZelMathPointf& farPoint, const ZelViewpoint* viewpoint,
                     const ZelViewerEvent* source)
        : ZelViewerEvent(source ? *source : ZelViewerEvent(nullptr, nullptr)), m_near(nearPoint), m_far(farPoint),
          m_viewpoint(viewpoint)
    {
    }
    ZelMathPointf GetNearPoint() const { return m_near; }
    ZelMathPointf GetFarPoint() const { return m_far; }
    const ZelViewpoint* GetViewpoint() const { return m_viewpoint; }

private:
    ZelMathPointf m_near, m_far;
    const ZelViewpoint* m_viewpoint = nullptr; // not owned
};

// With the move that a drag in a drawing has made since the last step.
class ZelTransformationIndicate : public ZelIndicateEvent {
    ZEL_CLASS(ZelTransformationIndicate, ZelIndicateEvent)
    ZelTransformationIndicate() = default;
    ZelTransformationIndicate(const ZelMathTransformation2D& transformation, const unsigned long)
        : m_transformation(transformation)
    {
    }
    virtual void SetTransformation(const ZelMathTransformation2D& transformation) { m_transformation = transformation; }
    const ZelMathTransformation2D& GetTransformation() const { return m_transformation; }

private:
    ZelMathTransformation2D m_transformation;
};
