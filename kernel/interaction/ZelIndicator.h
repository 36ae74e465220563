#pragma once

#include "kernel/interaction/ZelIndicateEvent.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelMultiSel.h"
#include "kernel/selection/ZelVizSelectionTrapManager.h"
#include "kernel/viewpoints/ZelViewpoint.h"

// The manipulator of a viewpoint: it gets what the user does where no rep has one, and tells its father where in the
// scene that is. Each step carries the same ZelIndicateEvent, filled anew. Viewers use it after
// SetBackgroundIndicator if it is a Zel2DIndicator or Zel3DIndicator.
//
// With multi-selection the user draws a trap, and the father gets a ZelMultiSel with what lies in it, or under a
// free-hand line. A lasso takes a ZelVizSelectionTrapManager of one's own, and a pick with ZelPickInsidePolygon, whose
// y runs upwards.
class ZelIndicator : public ZelManipulator {
    ZEL_CLASS(ZelIndicator, ZelManipulator)
    ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint,
                 const char* mediator = "ZelIndicatorMediator");
    ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint,
                 ZelVizBaseManipulatorMediator* mediator); // whose reference is taken over; null: the usual one
    ~ZelIndicator() override;

    ZelViewpoint* GetViewpoint() const { return _viewpoint.Get(); }
    ZelIndicateEvent* GetIndicateEvent(const ZelViewerEvent& event);
    void UpdateIndicateEvent(const ZelViewerEvent& event);

    // --- Multi-selection ---
    // 0: off. What a rectangle chooses: 1 what lies inside, 2 or across, 3 outside, 4 or across.
    void SetMultiSelBehavior(int value);
    int GetMultiSelBehavior() const { return _multiSelBehavior; }
    void SetTrapStyle(unsigned int style); // while it is on: a ZelVizSelectionTrapManager::Style
    unsigned int GetTrapStyle() const;     // 0: there is no trap
    void EndOfTrapDefinitionCB(const char*, void*, ZelNotification* trap, void*, ZelCallback);

    // --- The dialogue: what the trap doesn't take ---
    int Preactivate(ZelNotification* event, ZelManipulator*) override;
    int MoveOver(ZelNotification* event, ZelManipulator*) override;
    int Move(ZelNotification* event, ZelManipulator*) override; // a move over, with the variable ZEL_MOVE_OVER set
    int EndPreactivate(ZelNotification* event, ZelManipulator*) override;
    int Activate(ZelNotification* event, ZelManipulator*) override;
    int EndActivate(ZelNotification* event, ZelManipulator*) override;
    int BeginManipulate(ZelNotification* event, ZelManipulator*) override;
    int Manipulate(ZelNotification* event, ZelManipulator*) override;
    int EndManipulate(ZelNotification* event, ZelManipulator*) override;
    int Edit(ZelNotification* event, ZelManipulator*) override;
    int EndEdit(ZelNotification* event, ZelManipulator*) override;
    int Context(ZelNotification* event, ZelManipulator*) override;
    int EndContext(ZelNotification* event, ZelManipulator*) override;

protected:
    // Indicators whose steps tell more have an event class of their own; the reference is taken over.
    void SetIndicateEvent(ZelIndicateEvent* event) { m_event = ZelRef<ZelIndicateEvent>::Take(event); }

    const ZelRef<ZelViewpoint> _viewpoint;

private:
    ZelVizViewer* GetCursorSaver(ZelNotification* event) const;
    ZelNotification* Indicate(ZelNotification* event); // the event to tell, in place of a viewer's

    ZelRef<ZelIndicateEvent> m_event;
    int m_savedCursor; // of the application, for viewers that want it back over their background

    using Trap = ZelVizSelectionTrapManager;
    template<class Offer> bool IsTakenByTrap(ZelNotification* event, Offer offer); // offer(trap, viewerEvent)
    bool IsTakenByTrap(ZelNotification* event, HRESULT (Trap::*step)(ZelViewerEvent*));
    void UseTrap(unsigned int style);
    void DropTrap();
    void PickAlong(ZelVizViewer& viewer, const float* points, int count, ZelPickPathList& list);

    int _multiSelBehavior = 0;
    ZelRef<Trap> _trapManager;
    ZelSubscription _trapCompleted;
    ZelRef<ZelMultiSelEvent> _multiSelEvent; // that of the last selection
};
