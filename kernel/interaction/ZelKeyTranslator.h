#pragma once

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelStateMachine.h"

class ZelKeyTranslator;

// Who learns of the gestures. What happened stands in the translator's events.
class ZelLongMouseListener {
public:
    virtual ~ZelLongMouseListener() = default;
    virtual void ButtonPressed(ZelKeyTranslator*) = 0;
    virtual void OldButtonPressed(ZelKeyTranslator*) = 0; // the press before the latest one
    virtual void MouseMoved(ZelKeyTranslator*) = 0;
    virtual void ButtonReleased(ZelKeyTranslator*) = 0;
    virtual void DoubleClicked(ZelKeyTranslator*) = 0;
    virtual void LongButtonPressed(ZelKeyTranslator*) = 0;
    virtual void LongMouseMoved(ZelKeyTranslator*) = 0;
    virtual void LongButtonReleased(ZelKeyTranslator*) = 0;
};

namespace zel {
template<void (ZelLongMouseListener::*Operation)(ZelKeyTranslator*)> class GestureListener
    : public ZelStateActionListener {
public:
    explicit GestureListener(ZelKeyTranslator& translator) : m_translator(translator) {}
    void ActionPerformed(ZelStateAction*) override;

private:
    ZelKeyTranslator& m_translator;
};
}
using ZelClickListener = zel::GestureListener<&ZelLongMouseListener::ButtonPressed>;
using ZelOldClickListener = zel::GestureListener<&ZelLongMouseListener::OldButtonPressed>;
using ZelMoveListener = zel::GestureListener<&ZelLongMouseListener::MouseMoved>;
using ZelUnclickListener = zel::GestureListener<&ZelLongMouseListener::ButtonReleased>;
using ZelDoubleClickListener = zel::GestureListener<&ZelLongMouseListener::DoubleClicked>;
using ZelLongClickListener = zel::GestureListener<&ZelLongMouseListener::LongButtonPressed>;
using ZelLongMouseMoveListener = zel::GestureListener<&ZelLongMouseListener::LongMouseMoved>;
using ZelLongUnclickListener = zel::GestureListener<&ZelLongMouseListener::LongButtonReleased>;

// Makes gestures of presses, releases and motions: clicks and drags, double clicks, and presses held still for long.
class ZelKeyTranslator : public ZelStateMachine {
public:
    ZelKeyTranslator();
    ZelKeyTranslator(const ZelKeyTranslator&) = delete;
    ZelKeyTranslator& operator=(const ZelKeyTranslator&) = delete;

    void AddLongMouseListener(ZelLongMouseListener* listener) { _longMouseListener = listener; } // the only one
    ZelLongMouseListener* GetLongMouseListener() const { return _longMouseListener; }

    // Null: the same event as before.
    void Click(ZelPressEvent* press);
    void Unclick(ZelReleaseEvent* release);
    void Move(ZelMotionEvent* motion);
    void DoubleClick(ZelDoubleClick* event);
    void Time(); // 800 ms without press or motion

    ZelPressEvent _press, _previousPress;
    ZelReleaseEvent _release;
    ZelMotionEvent _motion;
    ZelDoubleClick _doubleClick;

private:
    ZelLongMouseListener* _longMouseListener = nullptr;

    ZelState m_neutral{"Neutre"}, m_preButtonDown{"PreButtonDown"}, m_longButtonDown{"LongButtonDown"},
        m_buttonDown{"ButtonDown"}, m_preDoubleClick{"PreDoubleClick"}, m_doubleClicked{"DoubleClick"},
        m_twoButtonsDown{"TwoButtonDown"};
    ZelStateEvent m_onClick{"Click"}, m_onMove{"Move"}, m_onUnclick{"Unclick"}, m_onTime{"Time"},
        m_onDoubleClick{"DoubleClick"};

    ZelStateAction m_sendPress{"Click"}, m_sendRelease{"unclick"}, m_sendMotion{"move"}, m_sendLongPress{"longclick"},
        m_sendLongRelease{"LongUnclick"}, m_sendDoubleClick{"DoubleClick"}, m_sendOldPress{"OldCLick"},
        m_sendLongMotion{"LongMove"};
    ZelClickListener m_pressListener{*this};
    ZelOldClickListener m_oldPressListener{*this};
    ZelMoveListener m_motionListener{*this};
    ZelUnclickListener m_releaseListener{*this};
    ZelDoubleClickListener m_doubleListener{*this};
    ZelLongClickListener m_longPressListener{*this};
    ZelLongMouseMoveListener m_longMotionListener{*this};
    ZelLongUnclickListener m_longReleaseListener{*this};

    // Left at once: they perform a second action.
    ZelStateTransition m_afterClick{nullptr, &m_sendRelease, &m_preDoubleClick};
    ZelStateTransition m_afterDragStart{nullptr, &m_sendMotion, &m_buttonDown};
    ZelStateTransition m_afterOldPress{nullptr, &m_sendPress, &m_twoButtonsDown};
    ZelRelaxationState m_unclicking{"UnCliking", &m_afterClick}, m_preDragging{"PreDragging", &m_afterDragStart},
        m_secondPress{"TwoButtonDown", &m_afterOldPress};

    ZelStateTransition m_transitions[19];
};

template<void (ZelLongMouseListener::*Operation)(ZelKeyTranslator*)>
void zel::GestureListener<Operation>::ActionPerformed(ZelStateAction*)
{
    if (ZelLongMouseListener* listener = m_translator.GetLongMouseListener()) (listener->*Operation)(&m_translator);
}
