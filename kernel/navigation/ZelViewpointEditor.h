#pragma once

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelVizHandlers.h"
#include "platform/commands/ZelCommand.h"
#include "platform/framework/ZelMsgCatalog.h"
#include "platform/framework/ZelSubscription.h"

#include <memory>
#include <vector>

class ZelViewer;
class ZelViewpoint;
class ZelVizViewer;

enum ZelTransformationLock : int { ZelZoomLocked = 1, ZelRotationLocked = 4, ZelTranslationLocked = 0x10 };

// Moves a viewpoint as the user wants it. Which button and key begins which gesture, and which gesture turns into which
// other one, is decided here; what a gesture does is up to the derived editors, who fill a slot for each.
//
// Editors may end at any time: then the drag is over, and the viewer and the viewpoint are at rest again.
class ZelViewpointEditor : public ZelCommand {
    ZEL_CLASS(ZelViewpointEditor, ZelCommand)
    ZelViewpointEditor(const ZelString& name, ZelViewpoint* viewpoint);
    ~ZelViewpointEditor() override;

    // --- From the viewer and its devices ---
    virtual void Activate(ZelNotification* event); // a ZelViewerEvent brings the viewer
    // One drag, with mouse events; keys struck meanwhile go to Manipulate. Whatever else comes to EndManipulate ends
    // the drag where it is.
    virtual void BeginManipulate(ZelNotification* event);
    virtual void Manipulate(ZelNotification* event);
    virtual void EndManipulate(ZelNotification* event);
    virtual void EndActivate(ZelNotification*) {}
    virtual void HandleKeyboardEvent(const ZelNotification* /*key*/, ZelVizViewer*) {} // struck in that viewer's window

    // --- What the user reads and sees meanwhile ---
    // The messages with these numbers, one after the other; 0: none.
    virtual void SetMessage(const int a, const int b, const int c, const int d);
    virtual void SetMessage(const float value);                                         // a speed
    virtual ZelVizCursor::ZelVizStyle SetCursor(const ZelVizCursor::ZelVizStyle style); // answers the one before

    virtual void InitActionPointers(); // no gesture begins any more

    ZelViewpoint* GetViewpoint() const { return _viewpoint.Get(); }
    ZelVizViewer* GetViewer() const { return _viewer; }
    void SetViewer(ZelViewer* viewer); // the application's
    void SetVizViewer(ZelVizViewer* viewer);
    void SetTransformationsEventsLocks(int locks); // ZelTransformationLock bits: what users can't do for now
    int GetTransformationsEventsLocks() const { return _transformationsEventsLocks; }
    // The same for one of several who may need that at once, and end in any order. 0: he needs it no more. With the
    // last one the locks are as they were before the first.
    void LockFor(const void* owner, int locks);
    const std::shared_ptr<ZelViewpointEditor*>& GetLink() const { return m_link; } // null inside once it has ended

protected:
    // An operation of a derived editor. Its overrides are the ones called.
    template<class Event> class Action {
    public:
        Action(std::nullptr_t = nullptr) {}
        template<class Editor> Action(void (Editor::*operation)(Event&))
            : m_operation(static_cast<void (ZelViewpointEditor::*)(Event&)>(operation))
        {
        }
        explicit operator bool() const { return m_operation != nullptr; }
        void operator()(ZelViewpointEditor& editor, Event& event) const
        {
            if (m_operation) (editor.*m_operation)(event);
        }

    private:
        void (ZelViewpointEditor::*m_operation)(Event&) = nullptr;
    };
    using MouseAction = Action<ZelMouseEvent>;
    using KeyAction = Action<ZelKeyboardEvent>;

    enum Slot : int {
        Click,       // a press and its release at the same place
        Drag,        // from the first motion on
        ChordHook,   // a second button comes or goes
        ChordDrag,   // with a second button, or with Control pressed on the way
        ControlDrag, // or what follows when the second button has gone
        Unused,
        ControlClick,
        ShiftDrag,
        EveryGesture, // around every gesture
        SlotCount
    };
    struct Actions {
        int message = 0; // the first of its messages
        ZelVizCursor::ZelVizStyle cursor = ZelVizCursor::Default;
        MouseAction start, drive; // without start nothing begins
        KeyAction key;
        MouseAction stop;
    };

    virtual void LeaveViewer() {} // it ends, or another one takes its place
    bool IsInGesture() const { return m_state != Idle; }
    bool IsHeld() const { return m_isHeld; }  // the button of a drag, which may go up while the drag begins
    virtual void Start(ZelMouseEvent& event); // the first and the last step of actions that move the viewpoint
    virtual void Stop(ZelMouseEvent& event);
    void BeginAnimation(); // of the viewpoint; what is still open at the end of the editor is closed
    void EndAnimation();
    void LetArrive(); // the viewpoint, whose present view a step counts from

    static constexpr float _TurnAngle = 3.14159265f / 16; // radians, for each key

    const ZelRef<ZelViewpoint> _viewpoint;
    ZelVizViewer* _viewer = nullptr; // not owned; null again once it has ended
    Actions _actions[SlotCount];
    ZelMathPoint2Df _startPosition, _lastPosition; // of the pointer, in this drag
    int _transformationsEventsLocks = 0;

private:
    enum State {
        Idle,
        ClickPending,
        Dragging,
        ChordDragging,
        ChordPending,
        ControlClickPending,
        ControlDragging,
        ShiftDragging
    };

    bool Has(Slot slot) const { return bool(_actions[slot].start); }
    int Message(Slot slot, int which) const { return Has(slot) ? _actions[slot].message + which : 0; }
    void TakeCursor(Slot slot);
    void BeginGesture(ZelMouseEvent& event);
    void LeaveClick();
    void Drive(ZelMouseEvent& event);
    void ChangeChord(ZelMouseEvent& event);
    void BeginChord(ZelMouseEvent& event);
    void EndChord(ZelMouseEvent& event);
    void Strike(ZelKeyboardEvent& key);
    void EndGesture(ZelMouseEvent& event);
    void OpenManipulation();
    void CloseManipulation();
    void ShowText(const ZelUnicodeString& text);
    void ViewerEnds(const char*, void*, ZelNotification*, void*, ZelCallback) { SetVizViewer(nullptr); }

    State m_state = Idle;
    int m_lastFlags = 0;
    ZelMouseEvent m_press, m_last; // of this drag
    ZelVizCursor::ZelVizStyle m_savedCursor = ZelVizCursor::Default;
    bool m_isHeld = false, m_isBeginning = false;
    bool m_manipulating = false; // the viewer has been told
    int m_animations = 0;        // of the viewpoint, begun here
    ZelMsgCatalog m_messages;
    ZelSubscription m_viewerEnds;
    struct Locks {
        const void* owner;
        int locks;
    };
    std::vector<Locks> m_locksOfOthers;
    int m_ownLocks = 0; // while there are others
    const std::shared_ptr<ZelViewpointEditor*> m_link = std::make_shared<ZelViewpointEditor*>(this);
};
