#pragma once

#include "kernel/navigation/HorizonLock.h"
#include "kernel/navigation/NavigationMarker.h"
#include "kernel/navigation/RotationCenter.h"
#include "kernel/navigation/VirtualBall.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "platform/mathematics/ZelMathLine.h"

#include <memory>
#include <vector>

class Zel3DViewpointBuilder;
class ZelFlyGlider;
class ZelGraphicWindow;
class ZelPickPath;
class ZelViewerEvent;
class ZelViz3DViewer;
namespace zel {
class Flight;
}

// Moves a camera: every motion that users know from design programs is an operation here, ready to be put into the
// slots of a gesture (ZelBasic3DViewpointEditor does that). Alone it only answers to the keyboard.
//
// Drags measure in pixels, from the last position of the pointer. Vectors of single steps are in eye coordinates:
// right, up and towards the user.
class Zel3DViewpointEditor : public ZelViewpointEditor {
    ZEL_CLASS(Zel3DViewpointEditor, ZelViewpointEditor)
    Zel3DViewpointEditor(const ZelString& name, Zel3DViewpoint& viewpoint);
    ~Zel3DViewpointEditor() override;
    virtual void SpaceMove(ZelMathVectorf& /*translation*/, ZelMathVectorf& /*rotation*/) {} // of a 3D mouse

    // --- Steps of the camera (Zel3DViewpointEditorJumps.cpp) ---
    virtual void Jump(const ZelMathVectorf& translation, const ZelMathVectorf& rotation);       // turns about the eye
    virtual void JumpAround(const ZelMathVectorf& translation, const ZelMathVectorf& rotation); // about the target
    void JumpBackwardOf(const float k); // that part of the way to the target, which stays
    // Turns any viewpoint about its target. A vertical that the view respects keeps it from turning over.
    static void RotateAround(Zel3DViewpoint& viewpoint, const ZelMathVectorf& angles,
                             const ZelMathDirectionf& vertical);

    // --- Drags: pan, zoom, tilt and roll ---
    virtual void StartAndDisplayTarget(ZelMouseEvent& event);
    virtual void StopAndHideTarget(ZelMouseEvent& event);
    virtual void MouseTranslate(ZelMouseEvent& event); // the target stays under the pointer
    virtual void DriveZoom(ZelMouseEvent& event);      // 100 pixels down double the distance
    virtual void DriveZoomAndTurn(ZelMouseEvent& event);
    virtual void DriveTilt(ZelMouseEvent& event);
    virtual void DriveRoll(ZelMouseEvent& event);
    virtual void StopRoll(ZelMouseEvent& event); // up is what it is now
    int GetMousePosition(ZelMouseEvent& event, ZelMathPoint2Df& position);

    // --- Drags: the view turns as a ball under the pointer (Zel3DViewpointEditorRotation.cpp) ---
    virtual void StartRotate(ZelMouseEvent& event);
    virtual void DriveRotate(ZelMouseEvent& event); // beside the ball: rolls, until the pointer comes onto it
    virtual void DriveAxisRotate(ZelMouseEvent& event);
    virtual void StopRotate(ZelMouseEvent& event);
    void SetRotateAxis(ZelMathLine axis);
    void TakeRotateAxis(const Zel3DViewpointEditor* other); // without one, the vertical through the target
    void SetRotationCenterDirection(float x, float y) { _rotationCenter = {x, y}; } // parts of the width and height
    ZelMathPointf GetRotationCenter() const;
    void GetRotationCenterPixelCoordinates(int& x, int& y) const;
    // How a ray meets a ball: 1, or 0 beside it. The side is the one to look at: -1 the front, 1 the back.
    int GetSphereIntersection(ZelDeviceEvent* event, const ZelMathPointf& center, const float radius, int& side,
                              ZelMathPointf& point) const;
    Zel3DRep* UpdateBall(); // what is seen of the ball; the caller's

    // --- Keys (Zel3DViewpointEditorKeys.cpp): with Control and Shift at any time, and those struck during drags ---
    void HandleKeyboardEvent(const ZelNotification* key, ZelVizViewer* viewer) override;
    virtual void KeyZoomAndTurn(ZelKeyboardEvent& key);
    virtual void KeyboardTranslate(ZelKeyboardEvent& key);
    virtual void KeyZoom(ZelKeyboardEvent& key);
    virtual void KeyRoll(ZelKeyboardEvent& key);
    virtual void KeyTilt(ZelKeyboardEvent& key);
    virtual void KeyRotate(ZelKeyboardEvent& key);

    // --- Targets (Zel3DViewpointEditorTargets.cpp): what lies in the middle, or under the pointer ---
    virtual void StopAndPickTarget(ZelMouseEvent& event);
    virtual void StopAndHideAndPickTarget(ZelMouseEvent& event);
    virtual void Focus(ZelMouseEvent& event); // looks at it
    void SetTargetOnFrontObject();
    void SetTargetOnPickedObject(ZelMouseEvent& event, const float k); // and goes that part of the way to it

    // Crosses in the scene; a given rep takes their place, and is taken over.
    virtual void ShowFocusPoint(Zel3DRep* rep, int furtive);
    virtual void HideFocusPoint();
    virtual void ShowTarget(ZelMouseEvent& event);
    virtual void HideTarget(ZelMouseEvent& event);

    // --- Viewpoints defined by a drag ---
    virtual void StartViewpointDefinition(ZelMouseEvent& event);
    virtual void DriveViewpointDefinition(ZelMouseEvent& event);
    virtual void StopViewpointDefinition(ZelMouseEvent& event);

    // --- Flight and walk (Zel3DViewpointEditorFlight.cpp). The view moves on by itself, a step for each frame; the
    //     pointer steers by its distance from the rotation centre, with Shift it banks ---
    virtual void StartFly(ZelMouseEvent& event);
    virtual void DriveFly(ZelMouseEvent& event);
    virtual void StopFly(ZelMouseEvent& event);
    virtual void KeyFly(ZelKeyboardEvent& key); // the page keys: faster and slower
    virtual void ComputeNextStep(const char*, void*, ZelNotification* update, void*, ZelCallback);
    virtual void UpdateFlyRep();
    virtual void InitializeThrust();
    virtual void ChangeThrust(int direction, unsigned long time); // above 0 faster, else slower
    virtual void ComputeDirection(ZelMouseEvent& event, const int lockVertical);
    // The same for devices that steer the glider themselves: it lives until CleanFly. Null without a viewer.
    ZelFlyGlider* InitFly(int withDisplay);
    void StartFly();
    void EndFly();
    void CleanFly();
    bool IsFlying() const { return m_isFlying; }
    static inline int lostinspace = 0; // 1: the displays of all flights mark on which side the scene lies
    // The nearest surface that faces whoever looks from a point that way, up to a thousand lengths away. The caller
    // releases it; null, at the distance 0: there is none.
    ZelPickPath* CollisionPick(ZelMathVectorf direction, float length, ZelMathPointf origin, float& distance);
    void ChangeSpeed(float speed) { _speed = speed; }
    float GetSpeed(); // 0 was set: one that suits the size of the scene

    // While the horizon is locked, the eye stays at its height. In views without a gravity mode the vertical is what
    // was up at that moment. An editor that leaves its viewer, or ends, gives the former one back.
    void LockHorizontal() { _horizon.Set(*_viewpoint3D); }
    void UnlockHorizontal() { _horizon.Release(*_viewpoint3D); }
    int IsHorizontalLocked() const { return _horizon.IsOn(); }
    ZelMathDirectionf GetLastGravity() const { return _horizon.GetGravity(*_viewpoint3D); } // without the lock

protected:
    void LeaveViewer() override;         // with its flight
    ZelGraphicWindow* GetWindow() const; // of the viewer; null without one
    ZelViz3DViewer* Get3DViewer() const; // null when it is of another kind
    zel::Screen GetScreen() const;       // as the view is drawn on it; empty without a window
    zel::PointerRay GetRay(const ZelMathPoint2Df& pixel) const;
    Zel3DRep* MakeCross() const;

    Zel3DViewpoint* const _viewpoint3D; // the base's viewpoint
    ZelMathPointf _target;              // chosen last
    zel::HorizonLock _horizon;
    zel::RotationCenter _rotationCenter;
    float _speed = 1;

private:
    struct Rotation {
        zel::VirtualBall ball;
        bool isOutside = false;          // begun beside the ball
        float gravitySide = 1;           // -1: the view was upside down
        std::vector<ZelMathPointf> mark; // two short arcs where the ball was grabbed
        ZelVizCursor::ZelVizStyle cursor = ZelVizCursor::Default;
        bool hasAxis = false;
        ZelMathLine axis;
    };

    zel::VirtualBall MakeBall() const;
    void GrabBall(const ZelMathPoint2Df& pixel);
    bool TurnBall(const ZelMathPoint2Df& pixel); // false: not far enough yet
    void TurnLevel(const ZelMathPoint2Df& pixel);
    void Roll(const ZelMathPoint2Df& pixel);
    void Transform(const Zel4x4Matrix& matrix);
    void ShowBall(bool atPress);
    void LookAt(zel::View3D& view, const ZelMathPointf& target) const;
    ZelRef<ZelViewerEvent> MakeViewerEvent(ZelMouseEvent& event) const;
    void AimAt(zel::View3D& view, const ZelMathPointf& point) const;
    float ChooseVelocity(const ZelMouseEvent& event);

    Rotation m_rotation;
    zel::NavigationMarker m_focusPoint, m_targetMarker;
    ZelRef<Zel3DViewpointBuilder> m_builder; // while a viewpoint is defined
    float m_radiansPerPixel;
    std::unique_ptr<zel::Flight> m_flight;
    ZelSubscription m_flightSteps;
    bool m_isFlying = false;
    float m_flightDistance = 0; // to what the last flight headed for
};
