#pragma once

#include "platform/framework/ZelNotification.h"

union _XEvent;
enum ZelKeybdType : int { ZelKeybdNone = 0, ZelKeybdPress = 1, ZelKeybdRelease = 2 };

// Modifiers of key events; those of device events have other values (ZelDeviceModifiers).
enum ZelKeybdModifiers : unsigned int {
    ZelKeybdControl = 0x1,
    ZelKeybdShift = 0x2,
    ZelKeybdAlt = 0x4,
    ZelKeybdCapsLock = 0x8,
    ZelKeybdMod3 = 0x10,
    ZelKeybdMod4 = 0x80,
    ZelKeybdButton1 = 0x100, // and so on to button 5, 0x1000
};

enum ZelKeybdCode : unsigned int {
    ZelKeybdF1 = 0x10000, // times its number for the other function keys, up to 12
    ZelKeybdEscape = 0x100000,
    ZelKeybdInsert = 0x200000,
    ZelKeybdHome = 0x300000,
    ZelKeybdPageUp = 0x400000,
    ZelKeybdDelete = 0x500000,
    ZelKeybdEnd = 0x600000,
    ZelKeybdPageDown = 0x700000,
    ZelKeybdUp = 0x800000,
    ZelKeybdLeft = 0x900000,
    ZelKeybdDown = 0xA00000,
    ZelKeybdRight = 0xB00000,
    ZelKeybdBackSpace = 0xC00000,
    ZelKeybdTab = 0xD00000,
    ZelKeybdReturn = 0xE00000,
    ZelKeybdSpace = 0xF00000,
    ZelKeybdOther = 0x80000000
};

// One key stroke, or the description of a shortcut that key strokes are compared with.
class ZelKeybdEvent : public ZelNotification {
    ZEL_CLASS(ZelKeybdEvent, ZelNotification)
    ZelKeybdEvent() = default;
    explicit ZelKeybdEvent(_XEvent* event); // a key press or release; null: an empty description
    // Shortcuts: a key or what it writes, with at least the modifiers and none of the excluded ones. With Control, "s"
    // writes "\x13", with Shift "S". The string stays the caller's.
    ZelKeybdEvent(unsigned int keyCode, unsigned int modifiers, ZelKeybdType type, unsigned int excludedModifiers)
        : _keyCode(keyCode), _modifiers(modifiers), _excludedModifiers(excludedModifiers), _type(type)
    {
    }
    ZelKeybdEvent(const char* string, unsigned int modifiers, ZelKeybdType type, unsigned int excludedModifiers)
        : _string(string), _modifiers(modifiers), _excludedModifiers(excludedModifiers), _type(type)
    {
    }
    ZelKeybdEvent(const ZelKeybdEvent&) = delete; // _string may point into _buffer
    ZelKeybdEvent& operator=(const ZelKeybdEvent&) = delete;

    int operator&(const ZelKeybdEvent& other) const; // whether one is a shortcut and the other fits it
    void Print() {}

    unsigned int _time = 0; // of the X server; 0: a shortcut
    // What the key writes; null: nothing. In the user's locale, mostly UTF-8, if the application has called
    // XtSetLanguageProc before it opened the display: else Latin-1, and the euro sign and others write nothing.
    const char* _string = nullptr;
    unsigned int _keyCode = 0; // ZelKeybdCode
    unsigned int _modifiers = 0;
    unsigned int _excludedModifiers = 0;
    char _buffer[32] = "";
    ZelKeybdType _type = ZelKeybdNone;
};
