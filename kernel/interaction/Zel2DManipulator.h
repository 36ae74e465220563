#pragma once

#include "kernel/interaction/ZelManipulator.h"
#include "platform/mathematics/ZelMathAxis2D.h"

#include <memory>

class Zel2DRep;
class ZelDeviceEvent;
class ZelMathTransformation2D;
class ZelTransformation2DNotification;

// Makes moves in a drawing out of drags, as Zel3DManipulator does in space, but only in 2D views. The father gets each
// step in a ZelManipulate with a ZelTransformation2DNotification.
class Zel2DManipulator : public ZelManipulator {
    ZEL_CLASS(Zel2DManipulator, ZelManipulator)
    enum ManipulationStyle : int {
        NoMotion = 0,
        TranslationOnLine = 1,
        TranslationOnPlane = 2,
        RotationAroundPoint = 3
    };
    // The second style serves while the middle button is held, too.
    Zel2DManipulator(ZelCommand* father, const ZelString& name, Zel2DRep* rep, const ManipulationStyle style,
                     const ManipulationStyle alternateStyle);
    ~Zel2DManipulator() override;

    void SetStyle(const ManipulationStyle style, const ManipulationStyle alternateStyle);
    virtual void SetTranslationDirection(const ZelMathDirection2D& direction) { m_direction = direction; }
    virtual void SetRotationPoint(const ZelMathPoint2D& point) { m_rotationPoint = point; } // it moves with the part
    virtual ZelMathAxis2D GetPosition() const { return m_position; }                        // moved by each step
    virtual void SetPosition(const ZelMathAxis2D& position);

    int BeginManipulate(ZelNotification* event, ZelManipulator*) override;
    int Manipulate(ZelNotification* event, ZelManipulator*) override;
    int MouseManipulate(ZelDeviceEvent* event, ManipulationStyle style);
    ZelMathPoint2D GetIntersection(ZelDeviceEvent* event) const; // the place in the drawing
    // The ZelTransformation2DNotification of a step, with a reference.
    ZelBaseUnknown* SendCommandSpecificObject(const char* className, ZelNotification* n) override;

private:
    ZelMathTransformation2D ComputeMove(const ZelMathPoint2D& to, ManipulationStyle style) const;
    bool CanPoint() const { return m_eventViewer && *m_eventViewer && m_eventViewpoint; }

    ManipulationStyle m_styles[2];
    ManipulationStyle m_currentStyle = NoMotion;
    int m_lastFlags = 0;                          // of the mouse event that chose the style
    std::shared_ptr<ZelVizViewer*> m_eventViewer; // null inside once it has ended
    ZelRef<ZelViewpoint> m_eventViewpoint;
    ZelMathPoint2D m_contactPoint, m_rotationPoint;
    ZelMathDirection2D m_direction;
    ZelMathAxis2D m_position, m_previousPosition;
    const ZelRef<ZelTransformation2DNotification> m_notification;
};
