// Remote desktops may have a screen of 16 bits, to be quicker. The driver serves one screen in a process.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/supports/ZelGraphicWindow.h"

#include <X11/Xutil.h>

#include <cstdio>
#include <cstdlib>
#include <string>

namespace {
TEST(ShallowScreen, ShowsPictures)
{
    // It ends with its last client.
    FILE* const server = popen("exec Xvfb -displayfd 1 -terminate -screen 0 640x480x16 2>/dev/null", "r");
    int number = 0;
    ASSERT_EQ(std::fscanf(server, "%d", &number), 1) << "Xvfb doesn't start";
    setenv("DISPLAY", (':' + std::to_string(number)).c_str(), 1);

    Desktop desktop;
    const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(200, 100));
    ASSERT_TRUE(window);
    window->SetBackgroundColor(1, 0, 0);
    window->Create(desktop.area);
    desktop.Settle();
    ASSERT_TRUE(window->GetWindow());
    EXPECT_TRUE(desktop.RunUntil([&] {
        XImage* const image = XGetImage(desktop.display, window->GetWindow(), 5, 5, 1, 1, AllPlanes, ZPixmap);
        const unsigned long pixel = XGetPixel(image, 0, 0);
        XDestroyImage(image);
        return pixel == 0xF800;
    }));
}
}
