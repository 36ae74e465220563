#pragma once

#include "kernel/interaction/ZelManipulatorMediator.h"
#include "platform/commands/ZelCommand.h"

#include <set>

class ZelDevice;
class ZelNotification;
class ZelRep;

// The command that makes reps interactive: viewers tell it what the pointer does over them, and it tells its father
// every step that fits its state. Reps are links: they tell the manipulator when they die, and it lets go of them when
// it ends. Reps without one let the pointer through to what stands behind them, seen or not: walls that never move want
// one, too, such as on the bag of the room.
//
// It ends with Destroy. While a viewer is inside one of its operations, between Lock and Unlock, that waits.
class ZelManipulator : public ZelCommand {
    ZEL_CLASS(ZelManipulator, ZelCommand)
    ZelManipulator(ZelCommand* father, const ZelString& name, ZelRep* rep,
                   ZelVizBaseManipulatorMediator* mediator = nullptr); // the mediator's reference is taken over
    ~ZelManipulator() override;
    void Destroy();
    static void Lock();
    static void Unlock(ZelManipulator* current); // the one whose operation is ending
    static const char* MANIPULATOR_DESTROYED();  // sent when it ends inside its own operation

    // --- Reps. One that is attached while a button is held over it takes part at once, unless a drag has begun ---
    ZelRep* GetRep() const { return m_rep; }
    void AssociateToRep(ZelRep* rep); // in place of all others; null: none
    void AddRepToManipulate(ZelRep* rep);
    void RemoveRepToManipulate(ZelRep* rep);
    void ReplaceRep(ZelRep& rep, ZelRep& by); // another form of the same part has come
    virtual void DereferenceRep(ZelRep* rep); // the rep is dying or changes its manipulator
    void CheckAutomaticImplementationOn(ZelRep& rep);
    void InhibAutomaticActivation();

    // --- The dialogue. Each step takes the event behind it, usually a ZelViewerEvent, and answers 0 when it doesn't
    //     fit the state: then nothing has happened ---
    enum InteractiveState : int { Neutral, Preactivated, Activated, Manipulating, InContextualMenu };
    virtual int Preactivate(ZelNotification* event, ZelManipulator*); // the pointer has come over a rep
    virtual int MoveOver(ZelNotification* event, ZelManipulator*);    // to another part of it
    virtual int Move(ZelNotification* event, ZelManipulator*);
    virtual int EndPreactivate(ZelNotification* event, ZelManipulator*); // not after a drag that ends beside the rep
    virtual int Activate(ZelNotification* event, ZelManipulator*);       // a button was pressed
    int DrillActivate(ZelNotification* event, ZelManipulator*);
    virtual int EndActivate(ZelNotification* event, ZelManipulator*); // another one was activated
    virtual int BeginManipulate(ZelNotification* event, ZelManipulator*);
    virtual int Manipulate(ZelNotification* event, ZelManipulator*);
    virtual int EndManipulate(ZelNotification* event, ZelManipulator*);
    virtual int Edit(ZelNotification* event, ZelManipulator*); // the second press of a double click, not an Activate
    virtual int EndEdit(ZelNotification* event, ZelManipulator*);
    virtual int Context(ZelNotification* event, ZelManipulator*);
    virtual int EndContext(ZelNotification* event, ZelManipulator*);
    virtual int BeginPreDrop(ZelNotification* event, ZelNotification* drag, ZelManipulator*);
    virtual int PreDrop(ZelNotification* event, ZelNotification* drag, ZelManipulator*);
    virtual int EndPreDrop(ZelNotification* event, ZelNotification* drag, ZelManipulator*);
    virtual int Drop(ZelNotification* event, ZelNotification* drag, ZelManipulator*);
    void ResetState(); // ends whatever is open
    int GetInteractiveState() const { return m_state; }
    int GetDeviceState() const { return m_active; } // 1 from its activation until another one's

    virtual void Send(ZelNotification* notification); // to the father; takes the notification over
    virtual void DereferenceManipulator(ZelManipulator*) {}
    virtual void DereferenceViewer(ZelVizViewer* viewer); // it is dying
    static void ForgetViewer(ZelVizViewer& viewer);       // it is dying: tells all whose dialogue is with it
    ZelVizViewer* GetViewer() const { return m_viewer; }  // of the present dialogue

    // Names to filter by.
    static const char* GetZelPreactivate();
    static const char* GetZelMoveOver();
    static const char* GetZelMove();
    static const char* GetZelEndPreactivate();
    static const char* GetZelActivate();
    static const char* GetZelEndActivate();
    static const char* GetZelBeginManipulate();
    static const char* GetZelManipulate();
    static const char* GetZelEndManipulate();
    static const char* GetZelEdit();
    static const char* GetZelEndEdit();
    static const char* GetZelContext();
    static const char* GetZelEndContext();
    static const char* GetZelBeginPreDrop();
    static const char* GetZelPreDrop();
    static const char* GetZelEndPreDrop();
    static const char* GetZelDrop();

    // --- Mediator ---
    ZelVizBaseManipulatorMediator* GetMediator() const { return m_mediator.Get(); }
    static ZelVizBaseManipulatorMediator* CreateMediator(const char* name); // the caller's; null without a factory
    ZelBaseUnknown* SendCommandSpecificObject(const char* className, ZelNotification* n) override;
    void SetIndication2D(Zel2DIndication indication);
    Zel2DIndication* GetIndication2DPtr();

    // Arrows that show where a drag in space can lead. 0: none, 2: over everything, others: among the parts.
    void SetFeedbackMode(int mode) { m_feedbackMode = mode; }
    int GetFeedbackMode() const { return m_feedbackMode; }
    void SetRecursiveContextualMenu(int on) { m_recursiveContextualMenu = on; } // stored for others
    int IsRecursiveContextualMenu() const { return m_recursiveContextualMenu; }

protected:
    void SetCursor(int style);
    void CaptureViewer(ZelNotification* event); // of a dialogue that begins

    int m_cursorStyle = 3; // while the pointer is over one of its reps

private:
    void ForgetViewer();
    void Trace(const char* step) const;
    bool IsUnderPointer(ZelNotification* event);
    bool StartActivation(ZelNotification* event);
    template<class Step, class... Values>
    int SendStep(const char* name, ZelNotification* event, Values... values); // answers 1
    void EndDialogue();
    void DestroyNow();

    bool m_isWaiting = false; // for the last Unlock, to end
    ZelVizViewer* m_viewer = nullptr;
    ZelRep* m_rep;
    std::set<ZelRep*> m_moreReps;
    int m_state = Neutral;
    int m_active = 0;
    int m_editing = 0;
    int m_preDropping = 0;
    int m_feedbackMode = 0;
    int m_recursiveContextualMenu = 0;
    ZelRef<ZelVizBaseManipulatorMediator> m_mediator;
};

// What a viewer tells the listeners of VIEWER_UPDATE_MANIPULATOR, as the callback's data.
struct ZelManipulatorUpdate {
    enum ZelManipulatorUpdateType : int {
        Preactivate,
        MoveOver,
        Move,
        EndPreactivate,
        BeginManipulate,
        Activate,
        Context
    };
    ZelManipulator* manipulator;
    ZelDevice* device;
    ZelManipulatorUpdateType type;
};
