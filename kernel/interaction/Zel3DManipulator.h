#pragma once

#include "kernel/interaction/ZelManipulator.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <memory>
#include <optional>

class Zel3DRep;
class Zel3DViewpoint;
class ZelDeviceEvent;
class ZelMouseEvent;
class ZelTransformationNotification;
class ZelViewerEvent;
namespace zel {
class DragFeedback;
}

// Makes moves in space out of drags. It moves nothing itself: each step tells the father, in a ZelManipulate with a
// ZelTransformationNotification, what to do to the part, so that the grabbed point stays under the pointer. All places
// are those of the scene.
class Zel3DManipulator : public ZelManipulator {
    ZEL_CLASS(Zel3DManipulator, ZelManipulator)
    enum ManipulationStyle : int {
        NoMotion = 0,
        TranslationOnLine = 1,
        TranslationOnPlane = 2,
        SlideAndTurnOnPlane = 3, // the part turns about an axis as if it were dragged at one corner
        RotationAroundLine = 4,
        RotationAroundPoint = 5,
        TranslationOnFacingPlane = 6 // of the three planes of the frame the one that the viewer sees best
    };
    // The second style serves while the middle button is held, too.
    Zel3DManipulator(ZelCommand* father, const ZelString& name, Zel3DRep* rep, const ManipulationStyle style,
                     const ManipulationStyle alternateStyle);
    ~Zel3DManipulator() override;

    // --- Where it may go. Translations on a line and rotations share one direction: the last one set ---
    virtual void SetRotationPoint(const ZelMathPoint& point);
    virtual void SetTranslationDirection(const ZelMathDirection& direction);
    virtual void SetRotationLine(const ZelMathLine& line);
    virtual void SetTranslationPlane(const ZelMathPlane& plane);   // its origin doesn't count
    virtual ZelMathAxis GetPosition() const { return m_position; } // moved by each step
    virtual void SetPosition(const ZelMathAxis& position);
    // When these change while the pointer is on the part: 1 shows its arrows anew, 0 none until the next motion.
    void Feedback(const int on);
    // In the midst of a drag: looks again which plane is seen best, and on which side of the middle the part is held.
    void ConnectReferencesAxis(ManipulationStyle style);

    // --- The dialogue ---
    int Preactivate(ZelNotification* event, ZelManipulator*) override;
    int MoveOver(ZelNotification* event, ZelManipulator*) override;
    int Move(ZelNotification* event, ZelManipulator*) override;
    int EndPreactivate(ZelNotification* event, ZelManipulator*) override;
    int BeginManipulate(ZelNotification* event, ZelManipulator*) override;
    int Manipulate(ZelNotification* event, ZelManipulator*) override;
    int EndManipulate(ZelNotification* event, ZelManipulator*) override;
    int Context(ZelNotification* event, ZelManipulator*) override;
    // One step; 0: there is none. Overrides tell the father themselves, by ZelManipulator::Manipulate.
    virtual int MouseManipulate(ZelDeviceEvent* event, ManipulationStyle style);

    // --- Under the pointer, for motions of derived classes, in the view of the last step of the dialogue ---
    static ZelMathPoint GetPickPoint(const ZelViewerEvent* event); // where it has met the part
    // On a plane. Where that is seen edge-on, the pointer counts at the depth of the given point. 0: there is no view.
    int GetPlaneIntersection(ZelDeviceEvent* event, const ZelMathDirection& normal, const ZelMathPoint& planePoint,
                             ZelMathPoint& point) const;
    // On a line, where it passes the pointer; the given point when the line runs along the sight there, or nearly so.
    void GetLineIntersection(ZelDeviceEvent* event, const ZelMathDirection& direction, const ZelMathPoint& linePoint,
                             ZelMathPoint& point) const;
    // On a sphere, on its far side (1) or the near one (-1). Beside the sphere the pointer turns it on, round its rim,
    // as far as it is away.
    void GetSphereIntersection(ZelDeviceEvent* event, const ZelMathPoint& center, const double radius,
                               const int hemisphere, ZelMathPoint& point) const;

    // The ZelTransformationNotification of a step, with a reference.
    ZelBaseUnknown* SendCommandSpecificObject(const char* className, ZelNotification* n) override;

private:
    struct Step;
    struct Ray;
    bool TakeEvent(ZelNotification* event); // false: it has no place
    void FollowPointer(ZelNotification* event);
    void ChooseStyle(const ZelMouseEvent& event);
    void GrabUnderPointer(ZelViewerEvent& event);
    void ChoosePlane();
    void ChooseSide(ManipulationStyle style);
    ZelMathVector2Df FindLead() const;
    bool HasViewMoved() const; // since the plane was chosen
    ZelVizViewer* GetEventViewer() const { return m_eventViewer ? *m_eventViewer : nullptr; }
    void ShowFeedback();

    bool ComputeStep(ZelMouseEvent& event, ManipulationStyle style, Step& step) const;
    bool Turn(const ZelMathPoint& point, const ZelMathVector& axis, double angle, Step& step) const;
    bool SlideAndTurn(const ZelMathPoint& to, Step& step) const;
    std::optional<Ray> GetRay(ZelDeviceEvent* event) const;
    ZelMathDirection GetSight(const ZelMathPoint& point) const; // from the eye
    ZelMathDirection GetFacingNormal() const;
    bool IsSeenEndOn(const ZelMathDirection& direction, const ZelMathPoint& point) const;
    bool FollowOnRim(ZelMouseEvent& event, const ZelMathPoint& center, ZelMathPoint& to) const;
    bool IsBehindEye(const ZelMathPoint& point) const;

    const ManipulationStyle m_styles[2];
    ManipulationStyle m_currentStyle = NoMotion;
    int m_lastFlags = 0; // of the mouse event that chose the style

    ZelMathPlane m_plane;
    ZelMathDirection m_direction;
    ZelMathPoint m_rotationPoint;

    std::shared_ptr<ZelVizViewer*> m_eventViewer; // null inside once it has ended
    ZelRef<Zel3DViewpoint> m_eventViewpoint;
    ZelMathPoint m_contactPoint;     // the grabbed point; it moves with the part
    ZelMathPoint2Df m_pointer;       // in the last step
    ZelMathVector2Df m_lead;         // from the pointer to where the part is held, after a turn
    ZelMathDirection m_facingNormal; // of the plane that is seen best: in a drag, since the view has last moved
    ZelMathPointf m_eye;             // when that was chosen
    ZelMathDirectionf m_sight;
    bool m_grabbedBehind = false; // it lies behind the middle of its turn, as the viewer sees it
    ZelMathAxis m_position, m_previousPosition;
    const ZelRef<ZelTransformationNotification> m_notification;
    std::unique_ptr<zel::DragFeedback> m_feedback;
};
