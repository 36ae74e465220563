// The server may end the driver's connection at any time. An application that handles this lives on, and can save what
// it has.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/supports/ZelGraphicWindow.h"

namespace {
TEST(LostConnection, WindowsShowNothingMoreAndNoneIsMade)
{
    Desktop desktop;
    XSetIOErrorHandler([](Display*) { return 0; }); // the own one of Xlib ends the process
    const auto open = [&] {
        auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(200, 100));
        if (window) window->Create(desktop.area);
        desktop.Settle();
        return window;
    };
    const auto show = [](ZelGraphicWindow& window) {
        window.Clear();
        window.Swap();
    };
    const auto window = open();
    ASSERT_TRUE(window && window->GetVisuContext());
    show(*window);
    const std::unique_ptr<ZelVisuContext> ofDriver(
        ZelVisualizationScheduler::GetContextManager()->CreateOffScreenContext(nullptr, 0, 1, 10, 10, 0));
    ASSERT_TRUE(ofDriver);
    XKillClient(desktop.display, ofDriver->GetDrawable());
    XSync(desktop.display, False);

    for (int i = 0; i < 2; ++i) show(*window);
    EXPECT_FALSE(open());
}
}
