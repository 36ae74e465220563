// What a manipulator tells its father: one class for each step of its dialogue. They live until the end of the
// transaction. A refusal is an answer to an application's own senders: manipulators go on.
#pragma once

#include "platform/framework/ZelNotification.h"

class ZelDlgContextualMenu;
class ZelDlgWindow;
class ZelPickPath;

class ZelVueNotification : public ZelNotification {
    ZEL_CLASS(ZelVueNotification, ZelNotification)
    explicit ZelVueNotification(ZelNotification* data) : m_data(data) {} // the event behind it; not owned

    ZelNotification* GetDataNotification() const { return m_data; }
    void SetDataNotification(ZelNotification* data) { m_data = data; }
    // To the manipulator's part, when a viewer's event is behind it; indicators have none. GetPickPathUnder of that
    // event tells what lies under the pointer.
    ZelPickPath* GetPickPath() const;
    void InitElementList();
    int MoveToNextElement(); // 0: that was the last one

    void Accept() { m_state = 1; } // as at first
    void Refuse() { m_state = 0; }
    int GetState() const { return m_state; }

private:
    ZelNotification* m_data;
    int m_state = 1;
};

class ZelManipulatorNotification : public ZelVueNotification {
    ZEL_CLASS(ZelManipulatorNotification, ZelVueNotification)
    using ZelVueNotification::ZelVueNotification;
};

#define ZEL_MANIPULATOR_NOTIFICATION(Class, Base)                                                                      \
    class Class : public Base {                                                                                        \
        ZEL_CLASS(Class, Base)                                                                                         \
        using Base::Base;                                                                                              \
    };
ZEL_MANIPULATOR_NOTIFICATION(ZelPreactivate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelMove, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelMoveOver, ZelMove)
ZEL_MANIPULATOR_NOTIFICATION(ZelEndPreactivate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelActivate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelDrillActivate, ZelActivate)
ZEL_MANIPULATOR_NOTIFICATION(ZelEndActivate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelBeginManipulate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelManipulate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelEndManipulate, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelEndEdit, ZelManipulatorNotification)
ZEL_MANIPULATOR_NOTIFICATION(ZelEndContext, ZelManipulatorNotification)
#undef ZEL_MANIPULATOR_NOTIFICATION

class ZelEdit : public ZelManipulatorNotification {
    ZEL_CLASS(ZelEdit, ZelManipulatorNotification)
    ZelEdit(ZelNotification* data, ZelDlgWindow* window) : ZelManipulatorNotification(data), m_window(window) {}
    ZelDlgWindow* GetPopupFatherWindow() const { return m_window; }

private:
    ZelDlgWindow* m_window;
};

class ZelContext : public ZelManipulatorNotification {
    ZEL_CLASS(ZelContext, ZelManipulatorNotification)
    ZelContext(ZelNotification* data, ZelDlgContextualMenu* menu) : ZelManipulatorNotification(data), m_menu(menu) {}
    ZelDlgContextualMenu* GetContextualMenu() const { return m_menu; }

private:
    ZelDlgContextualMenu* m_menu;
};

namespace zel {
// Something is dragged over the manipulator's reps and dropped there.
class DropNotification : public ZelVueNotification {
public:
    DropNotification(ZelNotification* data, ZelNotification* drag) : ZelVueNotification(data), m_drag(drag) {}
    ZelNotification* GetBasicDragNotification() const { return m_drag; } // what the drag-and-drop service sent

private:
    ZelNotification* m_drag;
};
}

#define ZEL_DROP_NOTIFICATION(Class)                                                                                   \
    class Class : public zel::DropNotification {                                                                       \
        ZEL_CLASS(Class, ZelVueNotification)                                                                           \
        using zel::DropNotification::DropNotification;                                                                 \
    };
ZEL_DROP_NOTIFICATION(ZelBeginPreDrop)
ZEL_DROP_NOTIFICATION(ZelPreDrop)
ZEL_DROP_NOTIFICATION(ZelEndPreDrop)
ZEL_DROP_NOTIFICATION(ZelDrop)
#undef ZEL_DROP_NOTIFICATION
