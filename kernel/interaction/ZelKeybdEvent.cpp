#include "kernel/interaction/ZelKeybdEvent.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

#include <cstring>

namespace {

unsigned int TranslateModifiers(unsigned int state)
{
    static constexpr unsigned int table[][2] = {{ControlMask, ZelKeybdControl},
                                                {ShiftMask, ZelKeybdShift},
                                                {Mod1Mask, ZelKeybdAlt},
                                                {LockMask, ZelKeybdCapsLock},
                                                {Mod3Mask, ZelKeybdMod3},
                                                {Mod4Mask, ZelKeybdMod4},
                                                {Button1Mask, ZelKeybdButton1},
                                                {Button2Mask, ZelKeybdButton1 << 1},
                                                {Button3Mask, ZelKeybdButton1 << 2},
                                                {Button4Mask, ZelKeybdButton1 << 3},
                                                {Button5Mask, ZelKeybdButton1 << 4}};
    unsigned int modifiers = 0;
    for (const auto& [mask, modifier] : table)
        if (state & mask) modifiers |= modifier;
    return modifiers;
}

unsigned int TranslateKey(KeySym symbol)
{
    if (symbol >= XK_F1 && symbol <= XK_F12) return ZelKeybdF1 * unsigned(symbol - XK_F1 + 1);
    switch (symbol) {
    case XK_Escape: return ZelKeybdEscape;
    case XK_Insert: return ZelKeybdInsert;
    case XK_Home: return ZelKeybdHome;
    case XK_Prior: return ZelKeybdPageUp;
    case XK_Delete: return ZelKeybdDelete;
    case XK_End: return ZelKeybdEnd;
    case XK_Next: return ZelKeybdPageDown;
    case XK_Up: return ZelKeybdUp;
    case XK_Left: return ZelKeybdLeft;
    case XK_Down: return ZelKeybdDown;
    case XK_Right: return ZelKeybdRight;
    case XK_BackSpace: return ZelKeybdBackSpace;
    case XK_Tab: return ZelKeybdTab;
    case XK_Return: return ZelKeybdReturn;
    case XK_space: return ZelKeybdSpace;
    default: return ZelKeybdOther;
    }
}

} // namespace

ZelKeybdEvent::ZelKeybdEvent(_XEvent* event)
{
    if (!event) return;
    if (event->type == KeyPress) _type = ZelKeybdPress;
    if (event->type == KeyRelease) _type = ZelKeybdRelease;
    if (_type == ZelKeybdNone) return;

    KeySym symbol = NoSymbol;
    const int length = XLookupString(&event->xkey, _buffer, sizeof _buffer - 1, &symbol, nullptr);
    _buffer[length] = 0;
    if (length > 0) _string = _buffer;
    _time = unsigned(event->xkey.time);
    _keyCode = TranslateKey(symbol);
    _modifiers = TranslateModifiers(event->xkey.state);
}

int ZelKeybdEvent::operator&(const ZelKeybdEvent& other) const
{
    if ((_time && other._time) || _type != other._type) return 0;
    const ZelKeybdEvent& pattern = _time ? other : *this;
    const ZelKeybdEvent& stroke = _time ? *this : other;

    if (pattern._keyCode) {
        if (pattern._keyCode != stroke._keyCode) return 0;
    } else if (pattern._string) {
        if (!stroke._string || std::strcmp(pattern._string, stroke._string) != 0) return 0;
    }
    return (stroke._modifiers & pattern._modifiers) == pattern._modifiers &&
           (stroke._modifiers & pattern._excludedModifiers) == 0;
}
