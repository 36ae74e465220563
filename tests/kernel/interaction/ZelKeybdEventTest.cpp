/*
 * Fills X key events by hand and checks the key code, text, modifiers, type and time that
 * ZelKeybdEvent reads from them. The events made in this way are then held against shortcuts with
 * the & operator, which has to give the same answer from either side. The fixture needs an X
 * server that can be reached, since the keycodes come from its keyboard map. The last test needs
 * no server and asks a ZelKeyboardEvent for the direction of its key.
 */
#include <gtest/gtest.h> // before the macros of the X headers

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeybdEvent.h"

#include <X11/Xlib.h>
#include <X11/keysym.h>

namespace {

class KeybdEvent : public testing::Test {
protected:
    // X events carry a keycode and the state bits, not the symbol, so XK_a with ShiftMask has to
    // come out as "A" by way of the keyboard map. The other members stay zero.
    XEvent Key(KeySym symbol, unsigned int state, int type = KeyPress)
    {
        XEvent event = {};
        event.xkey.type = type;
        event.xkey.display = m_display;
        event.xkey.time = 1234;
        event.xkey.state = state;
        event.xkey.keycode = XKeysymToKeycode(m_display, symbol);
        return event;
    }

    // Stays open: a server starts anew when its last client leaves, and refuses others meanwhile.
    static inline Display* const m_display = XOpenDisplay(nullptr);
};

TEST_F(KeybdEvent, TellsKeyTextAndModifiers)
{
    // Function keys have their number 16 bits up: F5 is 5 << 16 = 0x50000, F12 is 0xC0000.
    // Modifiers are translated, not copied: Mod1Mask, LockMask and Button5Mask make 0x100A in X,
    // but 0x100C is expected. A key that writes nothing has a null text, which EXPECT_STREQ tells
    // from an empty one.
    const struct {
        KeySym symbol;
        unsigned int state, code;
        const char* text;
        unsigned int modifiers;
    } cases[] = {{XK_F5, 0, 0x50000, nullptr, 0},
                 {XK_F12, ShiftMask, 0xC0000, nullptr, ZelKeybdShift},
                 {XK_Prior, ControlMask, ZelKeybdPageUp, nullptr, ZelKeybdControl},
                 {XK_a, 0, ZelKeybdOther, "a", 0},
                 {XK_a, ShiftMask, ZelKeybdOther, "A", ZelKeybdShift},
                 {XK_a, Mod1Mask | LockMask | Button5Mask, ZelKeybdOther, "A", 0x100C},
                 {XK_KP_Enter, 0, ZelKeybdOther, "\r", 0},
                 {XK_Return, 0, ZelKeybdReturn, "\r", 0}};
    for (const auto& [symbol, state, code, text, modifiers] : cases) {
        XEvent x = Key(symbol, state);
        const ZelKeybdEvent event(&x);
        EXPECT_EQ(event._keyCode, code) << XKeysymToString(symbol);
        EXPECT_STREQ(event._string, text) << XKeysymToString(symbol);
        EXPECT_EQ(event._modifiers, modifiers) << XKeysymToString(symbol);
        EXPECT_EQ(event._type, ZelKeybdPress);
        EXPECT_EQ(event._time, 1234u);
    }
}

TEST_F(KeybdEvent, FitsShortcutsWithAtLeastTheirModifiers)
{
    XEvent controlPageUp = Key(XK_Prior, ControlMask), a = Key(XK_a, 0), released = Key(XK_Prior, 0, KeyRelease);
    const ZelKeybdEvent pageUp(&controlPageUp), letter(&a), release(&released);
    const ZelKeybdEvent any(ZelKeybdPageUp, 0, ZelKeybdPress, 0);
    // The second argument names modifiers that must be held, the fourth those that must not be:
    // this shortcut refuses Control with Page Up, which the one above accepts.
    const ZelKeybdEvent withoutControl(ZelKeybdPageUp, 0, ZelKeybdPress, ZelKeybdControl);
    const ZelKeybdEvent withShift(ZelKeybdPageUp, ZelKeybdControl | ZelKeybdShift, ZelKeybdPress, 0);
    // Code 0 leaves the key open, so only Control is asked for.
    const ZelKeybdEvent anyWithControl(0u, ZelKeybdControl, ZelKeybdPress, 0);
    const ZelKeybdEvent writesA("a", 0, ZelKeybdPress, 0);

    EXPECT_TRUE(any & pageUp);
    EXPECT_TRUE(pageUp & any);
    EXPECT_TRUE(anyWithControl & pageUp);
    EXPECT_TRUE(writesA & letter);
    EXPECT_FALSE(withoutControl & pageUp);
    EXPECT_FALSE(withShift & pageUp);
    EXPECT_FALSE(any & letter);
    EXPECT_FALSE(any & release);
    EXPECT_FALSE(writesA & pageUp); // writes nothing
    EXPECT_FALSE(pageUp & pageUp);  // two key strokes
}

TEST(ZelKeyboardEvent, KnowsTheDirectionsOfArrows)
{
    ZelKeyboardEvent event;
    // The sevens show whether IsArrow writes: Insert must leave them as they are, Page Down must
    // put -1 into z.
    ZelMathVectorf direction{7, 7, 7};
    event._key = ZelKeyInsert;
    EXPECT_FALSE(event.IsArrow(direction));
    EXPECT_EQ(direction.x, 7);
    event._key = ZelKeyPageDown;
    EXPECT_TRUE(event.IsArrow(direction));
    EXPECT_EQ(direction.z, -1);
}

} // namespace
