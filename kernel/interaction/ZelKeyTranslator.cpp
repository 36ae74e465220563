#include "kernel/interaction/ZelKeyTranslator.h"

ZelKeyTranslator::ZelKeyTranslator()
    : ZelStateMachine(&m_neutral), m_transitions{{&m_neutral, &m_onClick, nullptr, &m_preButtonDown},
                                                 {&m_neutral, &m_onMove, &m_sendMotion, &m_neutral},
                                                 {&m_neutral, &m_onDoubleClick, &m_sendDoubleClick, &m_doubleClicked},

                                                 // A press waits here until it is clear what it becomes.
                                                 {&m_preButtonDown, &m_onTime, &m_sendLongPress, &m_longButtonDown},
                                                 {&m_preButtonDown, &m_onMove, &m_sendPress, &m_preDragging},
                                                 {&m_preButtonDown, &m_onUnclick, &m_sendPress, &m_unclicking},
                                                 {&m_preButtonDown, &m_onClick, &m_sendOldPress, &m_secondPress},

                                                 {&m_longButtonDown, &m_onMove, &m_sendLongMotion, &m_longButtonDown},
                                                 {&m_longButtonDown, &m_onUnclick, &m_sendLongRelease, &m_neutral},

                                                 {&m_buttonDown, &m_onMove, &m_sendMotion, &m_buttonDown},
                                                 {&m_buttonDown, &m_onUnclick, &m_sendRelease, &m_neutral},
                                                 {&m_buttonDown, &m_onClick, &m_sendPress, &m_twoButtonsDown},

                                                 {&m_preDoubleClick, &m_onClick, &m_sendDoubleClick, &m_doubleClicked},
                                                 {&m_preDoubleClick, &m_onMove, &m_sendMotion, &m_neutral},
                                                 {&m_preDoubleClick, &m_onTime, nullptr, &m_neutral},

                                                 {&m_doubleClicked, &m_onUnclick, &m_sendRelease, &m_neutral},
                                                 {&m_doubleClicked, &m_onMove, &m_sendMotion, &m_buttonDown},

                                                 {&m_twoButtonsDown, &m_onUnclick, &m_sendRelease, &m_buttonDown},
                                                 {&m_twoButtonsDown, &m_onMove, &m_sendMotion, &m_twoButtonsDown}}
{
    m_sendPress.AddActionListener(&m_pressListener);
    m_sendOldPress.AddActionListener(&m_oldPressListener);
    m_sendMotion.AddActionListener(&m_motionListener);
    m_sendRelease.AddActionListener(&m_releaseListener);
    m_sendDoubleClick.AddActionListener(&m_doubleListener);
    m_sendLongPress.AddActionListener(&m_longPressListener);
    m_sendLongMotion.AddActionListener(&m_longMotionListener);
    m_sendLongRelease.AddActionListener(&m_longReleaseListener);
}

void ZelKeyTranslator::Click(ZelPressEvent* press)
{
    if (press) {
        if (_current == &m_preDoubleClick && press->_button != _press._button) Time(); // as if it came too late
        _previousPress = _press;
        _press = *press;
        _doubleClick.Fill(press->_device, press->_time, press->_button, press->_x, press->_y); // it may become one
    }
    *this << &m_onClick;
}

void ZelKeyTranslator::Unclick(ZelReleaseEvent* release)
{
    if (release) _release = *release;
    *this << &m_onUnclick;
}

void ZelKeyTranslator::Move(ZelMotionEvent* motion)
{
    if (motion) _motion = *motion;
    *this << &m_onMove;
}

void ZelKeyTranslator::DoubleClick(ZelDoubleClick* event)
{
    if (event) _doubleClick = *event;
    *this << &m_onDoubleClick;
}

void ZelKeyTranslator::Time() { *this << &m_onTime; }
