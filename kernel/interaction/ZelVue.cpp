#include "kernel/interaction/ZelVue.h"

namespace {
class ZelNotificationDispatcherDISPATCHER_CONNEXIONEvt : public ZelNotification {
    ZEL_CLASS(ZelNotificationDispatcherDISPATCHER_CONNEXIONEvt, ZelNotification)
};
}

const char* ZelNotificationDispatcher::DISPATCHER_CONNEXION()
{
    return ZelNotificationDispatcherDISPATCHER_CONNEXIONEvt::ClassName();
}

ZelVueInteractiveState ZelVue::_interactiveState = ZelVueMoving;
ZelNotificationDispatcher* ZelVue::_dispatcher = nullptr;

ZelNotificationDispatcher* ZelVue::GetDispatcher()
{
    if (!_dispatcher) _dispatcher = new ZelNotificationDispatcher;
    return _dispatcher;
}

void ZelVue::SetInteractiveState(ZelVueInteractiveState state)
{
    _interactiveState = state;
    if (!_dispatcher) return;
    ZelInteractivityNotification notification(state);
    _dispatcher->Dispatch(notification);
}
