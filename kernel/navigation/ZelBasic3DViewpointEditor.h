#pragma once

#include "kernel/navigation/IndicationRectangle.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"

class ZelSpaceExamine;

// The editor that viewers make: its mode says what the buttons of the mouse do. 3D mice move the view only in the
// modes from PanAndZoom on.
class ZelBasic3DViewpointEditor : public Zel3DViewpointEditor {
    ZEL_CLASS(ZelBasic3DViewpointEditor, Zel3DViewpointEditor)
    enum Mode : int {
        // Every drag does one thing.
        Examine = 0,
        AxisRotation = 1,
        Zoom = 2,
        ZoomArea = 3,
        ViewpointDefinition = 4,
        Pan = 5,
        Tilt = 6,
        Nothing = 7,
        // A drag pans, one with a second button turns, one after a click of that button zooms, and a click looks at
        // what lies under the pointer.
        FullExamine = 8,
        PanAndZoom = 9,  // with the second button: zooms
        TurnAround = 10, // as FullExamine
        Walk = 11,
        Fly = 12,
        DirectFly = 13, // the first drag flies, the next ones as in Fly
        DirectWalk = 14
    };
    ZelBasic3DViewpointEditor(const ZelString& name, Zel3DViewpoint& viewpoint, const Mode mode);
    ~ZelBasic3DViewpointEditor() override;

    virtual void SetMode(const Mode mode); // ends a drag
    virtual Mode GetMode() const { return _mode; }

    void Activate(ZelNotification* event) override;
    void BeginManipulate(ZelNotification* event) override;
    void EndManipulate(ZelNotification* event) override;
    void SpaceMove(ZelMathVectorf& translation, ZelMathVectorf& rotation) override;

    // --- More operations for gestures ---
    virtual void Seek(ZelMouseEvent& event); // looks at what lies under the pointer and goes half the way
    virtual void StepBack(ZelMouseEvent& event);
    virtual void ToggleSpeed(ZelMouseEvent& event);
    virtual void DoNothing(ZelMouseEvent&) {}
    virtual void StartThisTilt(ZelMouseEvent& event);
    virtual void StartAnimation(ZelMouseEvent& event); // a flight
    virtual void StartZoomArea(ZelMouseEvent& event);
    virtual void DriveZoomArea(ZelMouseEvent& event);
    virtual void StopZoomArea(ZelMouseEvent& event);
    void DrawIndicationRectangle(); // of that area, from where the drag has begun to the pointer
    void UndrawIndicationRectangle() { m_zoomArea.Hide(); }
    virtual void StartDirectFly(ZelMouseEvent& event);
    virtual void StopDirectFly(ZelMouseEvent& event);

protected:
    void LeaveViewer() override;

private:
    void Install(Mode mode);
    void InstallFlight(Mode mode);
    void SpaceFly(const ZelMathVectorf& translation, const ZelMathVectorf& rotation);
    void EndSpaceFlight();

    Mode _mode;
    zel::IndicationRectangle m_zoomArea;
    ZelRef<ZelSpaceExamine> m_spaceExamine; // while a 3D mouse is pushed
    ZelMathVectorf m_spaceDrift;            // of the glider, by that mouse
    bool m_spaceFlies = false;
};
using ZelBasic3DViewpointEditorMode = ZelBasic3DViewpointEditor::Mode;
