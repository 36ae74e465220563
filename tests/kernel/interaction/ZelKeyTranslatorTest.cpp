/*
 * Plays strings of mouse steps through a key translator and compares the gestures that it reports
 * with an expected line of words. Translate makes a new translator and listener for each string,
 * so no pending press or time passes from one case to the next, and the listener's log keeps the
 * order of the calls. A second test has action listeners that remove themselves while they are
 * being called.
 */
#include "kernel/interaction/ZelKeyTranslator.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Writes down the gestures, with the buttons that they are about.
class Gestures : public ZelLongMouseListener {
public:
    std::string log;
    void ButtonPressed(ZelKeyTranslator* t) override { Note("press", t->_press._button); }
    // Writes the same word as ButtonPressed, so the expected lines do not tell which of the two
    // callbacks reported a press, only its button.
    void OldButtonPressed(ZelKeyTranslator* t) override { Note("press", t->_previousPress._button); }
    void MouseMoved(ZelKeyTranslator*) override { log += "move "; }
    void ButtonReleased(ZelKeyTranslator* t) override { Note("release", t->_release._button); }
    void DoubleClicked(ZelKeyTranslator* t) override { Note("double", t->_doubleClick._button); }
    void LongButtonPressed(ZelKeyTranslator*) override { log += "long-press "; }
    void LongMouseMoved(ZelKeyTranslator*) override { log += "long-move "; }
    void LongButtonReleased(ZelKeyTranslator*) override { log += "long-release "; }

private:
    // The space also follows the last word, so an expected line must end with one.
    void Note(const char* what, int button) { log += what + std::to_string(button) + " "; }
};

// Buttons as digits: 1 presses button 1, -1 releases it. m moves, t lets the time pass.
std::string Translate(const char* input)
{
    ZelKeyTranslator translator;
    Gestures gestures;
    translator.AddLongMouseListener(&gestures);
    for (const char* step = input; *step; ++step) {
        ZelPressEvent press;
        ZelReleaseEvent release;
        ZelMotionEvent motion;
        if (*step == 'm') {
            translator.Move(&motion);
        } else if (*step == 't') {
            translator.Time();
        } else if (*step == '-') {
            // Takes the digit along with the sign: -2 gives '2' - '0' = 2. A digit must follow,
            // otherwise the loop would step over the end of the string.
            release._button = *++step - '0';
            translator.Unclick(&release);
        } else {
            press._button = *step - '0';
            translator.Click(&press);
        }
    }
    return gestures.log;
}

TEST(ZelKeyTranslator, MakesGesturesOfPressesReleasesMotionsAndTime)
{
    // A press is told only when a later step settles it: 1 alone gives nothing, 1-1 gives both
    // words. In 1tm-1 time passes before any motion and the gesture becomes a long one; in 1mmt-1
    // the motion came first and time changes nothing.
    const struct {
        const char *input, *gestures;
    } cases[] = {
        {"m-1t", "move "}, // nothing was pressed
        {"1", ""},         // not yet clear what it becomes
        {"1-1", "press1 release1 "},
        {"1-11-1", "press1 release1 double1 release1 "},
        {"1-1t1-1", "press1 release1 press1 release1 "}, // too late for a double click
        {"1-1m1-1", "press1 release1 move press1 release1 "},
        {"1-12m-2", "press1 release1 press2 move release2 "}, // no double click: another button
        {"1mmt-1", "press1 move move release1 "},
        {"1tm-1", "long-press long-move long-release "},
        {"12m-2-1", "press1 press2 move release2 release1 "},
        {"1m2m-2m-1", "press1 move press2 move release2 move release1 "},
        {"1-11m-1", "press1 release1 double1 move release1 "},
    };
    for (const auto& [input, gestures] : cases) EXPECT_EQ(Translate(input), gestures) << input;
}

TEST(ZelStateAction, GoesOnWithTheNextListenerWhenOneRemovesItself)
{
    struct Once : ZelStateActionListener {
        int calls = 0;
        void ActionPerformed(ZelStateAction* action) override
        {
            ++calls;
            action->RemoveActionListener(this);
        }
    } first, second;
    ZelStateAction action("test");
    action.AddActionListener(&first);
    // Entered twice, yet the removal inside the first call must be enough: the count stays at 1
    // over both rounds.
    action.AddActionListener(&first);
    action.AddActionListener(&second);
    action.Performe();
    action.Performe();
    EXPECT_EQ(first.calls, 1);
    EXPECT_EQ(second.calls, 1);
}

} // namespace
