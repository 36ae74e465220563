#pragma once

#include "kernel/interaction/ZelIndicateEvent.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/viewpoints/ZelViewpoint.h"

// The manipulator of a viewpoint: it gets what the user does where no rep has one, and tells its father where in the
// scene that is. Each step carries the same ZelIndicateEvent, filled anew.
class ZelIndicator : public ZelManipulator {
    ZEL_CLASS(ZelIndicator, ZelManipulator)
    ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint,
                 const char* mediator = "ZelIndicatorMediator");

    ZelViewpoint* GetViewpoint() const { return _viewpoint.Get(); }
    ZelIndicateEvent* GetIndicateEvent(const ZelViewerEvent& event);
    void UpdateIndicateEvent(const ZelViewerEvent& event);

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
    ZelNotification* Indicate(ZelNotification* event); // the event to tell, in place of a viewer's

    ZelRef<ZelIndicateEvent> m_event;
};
