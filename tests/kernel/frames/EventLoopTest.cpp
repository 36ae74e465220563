// Frames from the event loop of an application.
#include "TestWindows.h"

#include "platform/commands/ZelRecord.h"
#include "tests/support/Desktop.h"

namespace {
ZelFrameManager& Manager() { return *ZelVisualizationScheduler::GetInstance()->GetFrameManager(); }

TEST_F(Frames, TheEventLoopRunsThemToTheirEnd)
{
    Desktop desktop;
    Desktop::UseDefaultVisual(desktop.display);
    auto window = Open("w");
    window->Create(desktop.area);
    desktop.Settle();

    for (int i = 0; i < 10; ++i) Scheduler().DrawRequest(window.Get());
    EXPECT_TRUE(Manager().IsEventPending());
    EXPECT_EQ(TakeLog(), "");
    desktop.Settle();
    EXPECT_EQ(TakeLog(), "w1 w2 ");
    EXPECT_FALSE(Manager().IsEventPending());

    // The next ones cost no way to the server and back, which may be far.
    const unsigned long requests = NextRequest(desktop.display);
    Scheduler().DrawRequest(window.Get());
    EXPECT_EQ(NextRequest(desktop.display), requests);
    EXPECT_EQ(TakeLog(), "");
    desktop.Settle();
    EXPECT_EQ(TakeLog(), "w1 w2 ");

    // A replay calls the turns itself.
    ZelRecord replay(2), *before = ZelRecord::GetMain();
    ZelRecord::SetMain(&replay);
    Scheduler().DrawRequest(window.Get());
    desktop.Settle();
    EXPECT_EQ(TakeLog(), "");
    Manager().EventLoopCB();
    EXPECT_EQ(TakeLog(), "w1 w2 ");
    ZelRecord::SetMain(before);

    // Turns that the application calls itself leave no crowd of messages, for which input would have to wait.
    for (int i = 0; i < 20; ++i) {
        Scheduler().DrawRequest(window.Get());
        Manager().EventLoopCB();
    }
    XSync(desktop.display, False);
    EXPECT_LE(XPending(desktop.display), 1);
    desktop.Settle();
    TakeLog();

    // The last window closes in the turn that the event loop has called.
    factory->work = [&](TestWindow&, ZelFrameData&) { window = {}; };
    window->SetUpdatePassAlgoFlag(1);
    Scheduler().DrawRequest(window.Get());
    desktop.Settle();
    EXPECT_EQ(TakeLog(), "w1 ");
    EXPECT_EQ(TestWindow::alive, 0);
}

TEST_F(Frames, LetOtherWidgetsDrawInBetween)
{
    Desktop desktop;
    Desktop::UseDefaultVisual(desktop.display);
    auto window = Open("w");
    window->Create(desktop.area);
    Scheduler().DrawRequest(window.Get()); // the first message goes over the server
    desktop.Settle();

    bool isDrawn = false;
    XtAddEventHandler(
        desktop.area, ExposureMask, False,
        [](Widget, XtPointer drawn, XEvent*, Boolean*) { *static_cast<bool*>(drawn) = true; }, &isDrawn);
    factory->work = [&](TestWindow& drawn, ZelFrameData&) { Scheduler().DrawRequest(&drawn); }; // the next frame
    window->SetUpdatePassAlgoFlag(1);
    Scheduler().DrawRequest(window.Get());
    XClearArea(desktop.display, XtWindow(desktop.area), 0, 0, 0, 0, True);
    for (int i = 0; i < 1000 && !isDrawn; ++i) XtAppProcessEvent(desktop.app, XtIMXEvent);
    EXPECT_TRUE(isDrawn);
    window = {};
}

TEST_F(Frames, OutliveTheDisplay)
{
    auto first = Open("a"), second = Open("b");
    {
        Desktop desktop;
        Desktop::UseDefaultVisual(desktop.display);
        first->Create(desktop.area);
        Scheduler().DrawRequest(first.Get());
    }
    EXPECT_EQ(Turn(2), "a1 a2 ");

    Desktop desktop;
    Desktop::UseDefaultVisual(desktop.display);
    second->Create(desktop.area);
    Scheduler().DrawRequest(second.Get());
    desktop.Settle();
    EXPECT_EQ(TakeLog(), "b1 b2 ");
    first = second = {};
}

TEST_F(Frames, OutliveTheApplicationContextOfAnOlderWindow)
{
    auto older = Open("a"), window = Open("b");
    auto olderDesktop = std::make_unique<Desktop>();
    Desktop::UseDefaultVisual(olderDesktop->display);
    older->Create(olderDesktop->area);
    Desktop desktop;
    window->Create(desktop.area);
    Scheduler().DrawRequest(older.Get());
    olderDesktop->Settle();
    EXPECT_EQ(TakeLog(), "a1 a2 ");
    older = {};
    olderDesktop = {};
    Scheduler().DrawRequest(window.Get());
    desktop.Settle();
    EXPECT_EQ(TakeLog(), "b1 b2 ");
    window = {};
}
}
