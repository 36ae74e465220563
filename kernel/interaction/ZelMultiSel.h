#pragma once

#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/picking/ZelPickPathList.h"

// A selection by trap has ended; its event has what was in the trap.
class ZelMultiSel : public ZelVueNotification {
    ZEL_CLASS(ZelMultiSel, ZelVueNotification)
    using ZelVueNotification::ZelVueNotification;
};

class ZelMultiSelEvent : public ZelNotification {
    ZEL_CLASS(ZelMultiSelEvent, ZelNotification)
    ZelPickPathList* GetContainedObject() { return &m_list; }

private:
    ZelPickPathList m_list;
};
