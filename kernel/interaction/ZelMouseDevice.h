#pragma once

#include "kernel/interaction/ZelDevice.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "platform/framework/ZelSubscription.h"
#include "platform/mathematics/ZelMathVector2D.h"

class ZelCommand;
class ZelDoubleClick;
class ZelKeyboardDevice;
class ZelKeyboardEvent;
class ZelMotionEvent;
class ZelMouseEvent;
class ZelPressEvent;
class ZelReleaseEvent;
class ZelWheelEvent;
namespace zel {
struct Screen;
}

// The pointer of a viewer. Motions look for what lies under it, let the viewer choose the manipulator that is meant,
// and tell that one that it is pointed at. So does the end of a frame, when the scene has come to rest under a resting
// pointer. A press activates what lies there now; one that comes from elsewhere than the last motion is ignored. Then
// button 1 drags the manipulator. Button 2 drags the viewpoint, through the viewer's editor; a further button pressed
// meanwhile is a chord, which the dragged one gets as a flag of the event. Each release looks anew.
//
// While a frame of the window waits, motions only tell where the pointer is: one look, or one step of a drag, makes up
// for all of them after the frame, or before the next press, release or key.
//
// The wheel scrolls the drawing; it moves the camera only when the user wants that (Zel_Phase2_Local_Transfo).
//
// The viewer picks only after it was asked to (DoPickNextTime). So to look anew is always two steps: ask, then elect.
class ZelMouseDevice : public ZelDevice {
    ZEL_CLASS(ZelMouseDevice, ZelDevice)
    ZelMouseDevice(ZelVizViewer* viewer, ZelViewerEvent* event, ZelKeyboardDevice* keyboard); // null: none
    ~ZelMouseDevice() override;

    int InterpretDeviceEvent(ZelNotification* event, void* data) override;
    void ReceiveKeyEvent(ZelKeyboardEvent& event);                // arrows step through what lies under the pointer
    void SetViewpointEditor(ZelViewpointEditor* editor) override; // ends the drag of the one before
    void ForgetEditor(const ZelViewpointEditor* editor) override;

    // Lets the viewer choose anew. increment: 0 afresh, 1 and -1 the next and the previous thing under the pointer.
    void ElectionManipulator(int increment);
    void ElectionManipulator(ZelPickPathList* list, int increment); // null: the list stays
    void LookAgain();                    // the view has changed under the pointer; while a button is held that waits
    void FollowFrame();                  // one has been drawn
    void LeaveWindow();                  // the pointer has gone: nothing is pointed at, unless a menu is open
    void LetGo();                        // of all that is dragged or pointed at; the viewer is about to end
    void DoPick(int increment) override; // 0: goes on with the thing that the last steps have led to
    int StickToNextObject();             // 0: there is no other
    void InitPickPathList() override { m_listPosition = 0; }
    int MoveToNextPickPath() override;
    void ForgetManipulator(const ZelManipulator* manipulator) override;
    void ForgetViewpoint(const ZelViewpoint& viewpoint); // it has ended

    enum ContextMode : int { ContextOpens = 1 }; // anything else closes the menu
    void InterpretContextEvent(ZelCommand*, ZelNotification* notification, void*, int mode);
    // Answers of an application's drag-and-drop service; x and y are the pointer's.
    enum DragKind : intptr_t { DragEnter = 1, DragOver = 2, DragLeave = 3, DragDrop = 4 };
    void DragAndDropInformation(ZelCommand*, ZelNotification* information, void* kind);
    ZelManipulator* FindDraggedOverAgent(ZelNotification* information, int kind); // tells who is dragged over, or left
    ZelManipulator* GetDraggedOverManipulator() const { return m_draggedOver; }
    void StartDrill();

    enum MouseDeviceState : int { DragsViewpoint = 0, DragsManipulator = 1, Idle = 2 };
    MouseDeviceState GetState() const { return m_state; }
    void SetState(MouseDeviceState state) { m_state = state; }
    void SetCurrentEventMousePoint(float x, float y);
    void SetBusy(int busy) { m_busy = busy != 0; } // events are ignored
    void SetPressedButton(int button) { m_pressed = button; }
    bool IsButtonHeld() const { return m_pressed != 0; }

    static inline unsigned int _sModifier = 0; // ZelDeviceModifiers at the last motion, in whatever window

private:
    void PressButton(const ZelPressEvent& event);
    void PressSelection();
    void PressAgain(const ZelDoubleClick& event);
    void ReleaseButton(const ZelReleaseEvent& event);
    void Move(const ZelMotionEvent& event);
    void TurnWheel(const ZelWheelEvent& event);
    void MoveCamera(const zel::Screen& window, float delta, int mode);
    bool IsNoticed(const ZelMotionEvent& event);
    void CheckModifiers();
    void ModifiersChanged(const char*, void*, ZelNotification* notification, void*, ZelCallback);

    void BeginEditing();
    void EndEditing();
    void EndDrag(int button, bool elect);
    void EndManipulation();
    void LeavePointedManipulator();
    void ManipulateAgain();                   // what is being dragged
    void CatchUp();                           // with the motions that have only told where the pointer is
    void LookAtRest();                        // the pointer hasn't moved, but perhaps the scene has
    void Elect(int increment, bool hasMoved); // else whoever is still there hears nothing
    void PickAnew();                          // at the next election
    void PickInTurn(int increment);
    void TakeFirstPath();

    ZelRef<ZelMouseEvent> m_event; // that of the viewer event
    ZelSubscription m_modifiers;

    ZelPickPathList m_list; // all under the pointer
    int m_listPosition = 0;
    ZelPickPath m_path, m_pathUnder; // of the chosen manipulator; the first of the list
    ZelPickPath m_clicked;           // to what the last press has activated
    int m_increment = 0, m_listIndex = 1;
    int m_steps = 0; // from the nearest thing under the pointer to the one that comes first, since the last motion

    struct { // where the wheel leads to: known until the pointer moves, or something else the camera
        bool isKnown = false, isSomethingThere = false;
        ZelMathPointf point, eye;
        ZelMathDirectionf sight;
        ZelMathPoint2Df pixel;
    } m_aim;

    MouseDeviceState m_state = Idle;
    int m_pressed = 0; // the button, or 0
    bool m_busy = false;
    bool m_activating = false, m_drillWanted = false;
    bool m_firstMotion = true;
    bool m_isOutside = true;    // of the window, or was never seen there: wherever the pointer comes in counts
    bool m_isBehind = false;    // the last motion hasn't led to anything yet
    bool m_isListGiven = false; // by the application, for the last choice, which then holds until the next motion
    int m_changesAtRest = 0;    // of what is pointed at, since the last motion or the last frame that has left it alone
    const bool m_recording;
    ZelManipulator* m_draggedOver = nullptr;
};
