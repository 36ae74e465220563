// What the user does, as a graphic window sends it to the devices of its viewer and they hand it on. Senders fill the
// same objects again and again: whoever needs one after the call copies it. Positions are pixels of the window, from
// its top left corner.
#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/interaction/ZelTimeStampedEvent.h"
#include "platform/mathematics/ZelMathVector2D.h"

class ZelDevice;

// --- From the window. _device is the one that shall interpret the event ---

enum ZelKeyKind : int { // the buttons of a keyboard
    ZelKeyLeft = 1,
    ZelKeyRight = 2,
    ZelKeyUp = 3,
    ZelKeyDown = 4,
    ZelKeyPageUp = 5,
    ZelKeyPageDown = 6,
    ZelKeyInsert = 7,
    ZelKeyDelete = 8,
    ZelKeyEscape = 11,
    ZelKeyShift = 12,
    ZelKeyControl = 13,
    ZelKeyReturn = 14
};

namespace zel {
class ButtonEvent : public ZelTimeStampedEvent { // what the next five have in common
public:
    ZelDevice* _device = nullptr;
    int _button = 0; // of the mouse, 1 to 5, or of the space device, or a ZelKeyKind
    int _x = -1, _y = -1;

    void Fill(ZelDevice* device, unsigned int time, int button, int x, int y)
    {
        _device = device;
        _time = time;
        _button = button;
        _x = x;
        _y = y;
    }
};
}

class ZelPressEvent : public zel::ButtonEvent {
    ZEL_CLASS(ZelPressEvent, ZelTimeStampedEvent)
};
class ZelReleaseEvent : public zel::ButtonEvent {
    ZEL_CLASS(ZelReleaseEvent, ZelTimeStampedEvent)
    int _keepPick = 0; // the mouse device doesn't pick anew after this release
};
class ZelDoubleClick : public zel::ButtonEvent {
    ZEL_CLASS(ZelDoubleClick, ZelTimeStampedEvent)
};
class ZelLongPressEvent : public zel::ButtonEvent {
    ZEL_CLASS(ZelLongPressEvent, ZelTimeStampedEvent)
};
class ZelLongReleaseEvent : public zel::ButtonEvent {
    ZEL_CLASS(ZelLongReleaseEvent, ZelTimeStampedEvent)
};

class ZelMotionEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelMotionEvent, ZelTimeStampedEvent)
    int _buttons = -1; // held: 0 none, 1, 3, 7, 15 for buttons 1 to 4; the highest wins
    ZelDevice* _device = nullptr;
    float _x = 0, _y = 0;
    ZelMathPoint2Df _viewportPosition; // in the viewport under the pointer, scaled to the window's height
    int _frameWord = 0;                // not 0: a frame of the window was waiting to be drawn
    int _fresh = 1;                    // 0: others follow so fast that only the last one counts
    int _replayed = 0;                 // 1: that last one, sent again when the pointer has come to rest
};

class ZelLongMotionEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelLongMotionEvent, ZelTimeStampedEvent)
    int _buttons = -1;
    ZelDevice* _device = nullptr;
    float _x = 0, _y = 0;
    int _frameWord = 0;
};

class ZelWheelEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelWheelEvent, ZelTimeStampedEvent)
    ZelDevice* _device = nullptr;
    float _delta = 0; // steps, positive forwards
};

class ZelResizeEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelResizeEvent, ZelTimeStampedEvent)
};

// The device that shall interpret what a window has sent; null for long presses and the like, which have no listener.
ZelDevice* ZelGetDevice(ZelNotification& event);

// --- From the devices ---

enum ZelDeviceModifiers : unsigned int { ZelShiftHeld = 1, ZelControlHeld = 4 };

class ZelDeviceEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelDeviceEvent, ZelTimeStampedEvent)
    unsigned int _modifiers = 0; // ZelDeviceModifiers
};

class ZelMouseEvent : public ZelDeviceEvent {
    ZEL_CLASS(ZelMouseEvent, ZelDeviceEvent)
    ZelMathPoint2Df _position{1, 1};
    ZelMathPoint2Df _viewportPosition;
    enum Flags : int {   // of the mouse device
        FirstChord = 1,  // a second button was pressed while another was held
        SecondChord = 2, // the same, with button 3 in it
        StepLeft = 4,
        StepRight = 8
    };
    int _flags = 0;
};

class ZelKeyboardEvent : public ZelDeviceEvent {
    ZEL_CLASS(ZelKeyboardEvent, ZelDeviceEvent)
    int _key = 0;                                 // ZelKeyKind
    int IsArrow(ZelMathVectorf& direction) const; // a unit vector for the arrows, +z and -z for the page keys
};

class ZelIncrementEvent : public ZelDeviceEvent { // one step of the space device
    ZEL_CLASS(ZelIncrementEvent, ZelDeviceEvent)
    ZelDevice* _device = nullptr;
    Zel4x4Matrix _increment;
};
