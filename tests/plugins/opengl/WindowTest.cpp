// Windows of the driver on a real server: what they show is read from there.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <X11/StringDefs.h>
#include <X11/Xutil.h>

#include <cstdlib>
#include <vector>

#include <epoxy/glx.h>

namespace {
using Window_ = ZelRef<ZelGraphicWindow>; // the X headers have the other name

class ShownWindow : public testing::Test {
protected:
    Window_ Open(int width, int height)
    {
        auto window = Window_::Take(createGraphicWindow(width, height));
        if (!window) return window;
        window->Create(desktop.area);
        desktop.Settle();
        return window;
    }
    static void Show(ZelGraphicWindow& window, int red, int green, int blue)
    {
        window.SetBackgroundColor(float(red) / 255, float(green) / 255, float(blue) / 255);
        window.Clear();
        window.Swap();
    }
    // What the server has, as 0xRRGGBB; row 0 is the top one.
    unsigned long OnScreen(ZelGraphicWindow& window, int x, int y)
    {
        desktop.Settle();
        if (!window.GetWindow()) return 0;
        XImage* const image = XGetImage(desktop.display, window.GetWindow(), x, y, 1, 1, AllPlanes, ZPixmap);
        const unsigned long pixel = XGetPixel(image, 0, 0) & 0xFFFFFF;
        XDestroyImage(image);
        return pixel;
    }
    // Where GL draws later, the server has a picture later, too.
    void ExpectOnScreen(ZelGraphicWindow& window, int x, int y, unsigned long color)
    {
        desktop.RunUntil([&] { return OnScreen(window, x, y) == color; });
        EXPECT_EQ(OnScreen(window, x, y), color);
    }
    static unsigned InPicture(ZelGraphicWindow& window, int x, int y)
    {
        const auto image = ZelRef<ZelPixelImage>::Take(window.GrabPixelImage(x, y, 1, 1, nullptr, 0));
        const unsigned char* const pixel = image->GetPixelsToRead();
        return unsigned(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }

    Desktop desktop;
};

TEST_F(ShownWindow, ShowsItsPictureAndKeepsIt)
{
    Window_ window = Open(200, 100);
    ASSERT_TRUE(window);
    ASSERT_TRUE(window->GetVisuContext());
    Show(*window, 0x12, 0x34, 0x56);
    ExpectOnScreen(*window, 0, 0, 0x123456);
    ExpectOnScreen(*window, 199, 99, 0x123456);
    EXPECT_EQ(InPicture(*window, 199, 99), 0x123456u);

    // An exposure brings the picture back.
    XClearWindow(desktop.display, window->GetWindow());
    ExpectOnScreen(*window, 0, 0, 0);
    XClearArea(desktop.display, window->GetWindow(), 0, 0, 0, 0, True);
    ExpectOnScreen(*window, 0, 0, 0x123456);

    // What is drawn in front is shown at once when that ends.
    window->SwitchFront();
    window->SetBackgroundColor(1, 0, 0);
    window->Clear();
    ExpectOnScreen(*window, 0, 0, 0x123456);
    window->SwitchBack();
    ExpectOnScreen(*window, 0, 0, 0xFF0000);

    auto* const pixels = static_cast<unsigned char*>(window->ReadFrameBuffer(0, 0));
    ASSERT_TRUE(pixels);
    EXPECT_EQ(pixels[4 * 200 * 100 - 4], 255);
    std::free(pixels);
}

TEST_F(ShownWindow, TheFirstExposureAsksForAFrame)
{
    auto window = Window_::Take(createGraphicWindow(200, 100));
    ASSERT_TRUE(window);
    window->SetBackgroundColor(0, 0.2f, 1);
    window->Create(desktop.area);
    ExpectOnScreen(*window, 5, 5, 0x0033FF);
}

// Without waiting for the event loop, which draws the same
TEST_F(ShownWindow, DrawsAtOnceWhatWasSwitchedOn)
{
    const Window_ window = Open(200, 100);
    ASSERT_TRUE(window);
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    Zel3DCuboidRep box({-2, -2, -2}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}, ZelColorWhite);
    viewpoint->AddRep(&box);
    viewpoint->Set({30, 40, 50}, {-3, -4, -5}, {0, 0, 1});
    viewpoint->SetMainViewpoint(1);
    window->AddViewpoint(viewpoint.Get(), 1);
    window->SetBackgroundColor(0, 0, 0);
    const auto countLit = [&] {
        const auto image = ZelRef<ZelPixelImage>::Take(window->GrabPixelImage(0, 0, 200, 100, nullptr, 0));
        int count = 0;
        for (int i = 0; i < 200 * 100; ++i) count += image->GetPixelsToRead()[4 * i] > 0;
        return count;
    };
    window->Draw();
    const int whole = countLit();
    window->SetPolygonDrawingMode(1);
    window->Draw();
    EXPECT_LT(countLit(), whole * 3 / 4); // the sides of triangles
    window->SetPolygonDrawingMode(0);
    window->SetViewMode(ZelViewDefault, 0);
    window->SetViewMode(ZelViewHiddenLineRemoval, 1);
    window->Draw();
    const int lines = countLit();
    EXPECT_LT(lines, whole);
    ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
    desktop.Settle();
    EXPECT_EQ(countLit(), lines);
    viewpoint->RemoveRep(&box);
    window->RemoveViewpoint(viewpoint.Get());
}

TEST_F(ShownWindow, FollowsItsSize)
{
    Window_ window = Open(200, 100);
    ASSERT_TRUE(window);
    Show(*window, 1, 2, 3);
    window->ResizeWindow(300, 150);
    window->SwapBackBuffer(); // nothing to show yet
    Show(*window, 4, 5, 6);
    ExpectOnScreen(*window, 299, 149, 0x040506);
    EXPECT_EQ(InPicture(*window, 299, 149), 0x040506u);
    window->ResizeWindow(150, 80); // which exposes nothing
    Show(*window, 7, 8, 9);
    ExpectOnScreen(*window, 0, 0, 0x070809);
}

TEST_F(ShownWindow, WithoutDrawingAreaThereIsNothingToDrawInto)
{
    const auto window = Window_::Take(createGraphicWindow(200, 100));
    ASSERT_TRUE(window);
    EXPECT_EQ(window->GetVisuContext(), nullptr);
    EXPECT_EQ(window->SetContext(), 0);
    EXPECT_EQ(window->GrabPixelImage(0, 0, 1, 1, nullptr, 0), nullptr);
    Show(*window, 1, 2, 3);
}

// The first window has a second context, which all share. Some drivers refuse buffers to that or to any.
TEST_F(ShownWindow, AsksForBuffersOnceAndDoesWithout)
{
    ASSERT_TRUE(Open(20, 20)->GetVisuContext()); // finds the functions of GLX
    static int s_asked;
    s_asked = 0;
    static const auto create = epoxy_glXCreateWindow;
    epoxy_glXCreateWindow = [](Display* display, GLXFBConfig configuration, Window window, const int* attributes) {
        return ++s_asked > 1 ? None : create(display, configuration, window, attributes);
    };
    {
        ZelVisuContextManager manager;
        ZelVisuContext* const first = manager.CreateContext(desktop.display, XtWindow(desktop.area), 1);
        EXPECT_TRUE(first);
        EXPECT_EQ(s_asked, 1);
        manager.DestroyContext(first);
    }
    const Window_ window = Open(200, 100);
    Show(*window, 1, 2, 3);
    ExpectOnScreen(*window, 199, 99, 0x010203);
    EXPECT_EQ(s_asked, 2);
    epoxy_glXCreateWindow = create;
}

// As on remote desktops with GLX 1.2, where Mesa draws all the same.
TEST_F(ShownWindow, NeedsNoNewServer)
{
    ASSERT_TRUE(Open(20, 20)->GetVisuContext()); // finds the functions of GLX
    const auto queryVersion = epoxy_glXQueryVersion;
    const auto createContext = epoxy_glXCreateContextAttribsARB;
    const auto createWindow = epoxy_glXCreateWindow;
    epoxy_glXQueryVersion = [](Display*, int* major, int* minor) -> Bool { return *major = 1, *minor = 2, True; };
    epoxy_glXCreateContextAttribsARB = [](Display*, GLXFBConfig, GLXContext, Bool, const int*) -> GLXContext {
        return nullptr;
    };
    epoxy_glXCreateWindow = [](Display*, GLXFBConfig, Window, const int*) -> GLXWindow { return None; };
    if (const Window_ window = Open(200, 100); window->GetVisuContext()) {
        Show(*window, 1, 2, 3);
        ExpectOnScreen(*window, 199, 99, 0x010203);
    } else {
        ADD_FAILURE() << "no context";
    }
    epoxy_glXQueryVersion = queryVersion;
    epoxy_glXCreateContextAttribsARB = createContext;
    epoxy_glXCreateWindow = createWindow;
}

TEST_F(ShownWindow, AnotherProgramMayEndTheXWindowOfOne)
{
    static const Display* s_own;
    s_own = desktop.display; // the application hears of its own requests only
    const XErrorHandler former = XSetErrorHandler([](Display* display, XErrorEvent*) {
        EXPECT_EQ(display, s_own);
        return 0;
    });
    {
        const Window_ ended = Open(200, 100), other = Open(100, 100);
        ASSERT_TRUE(ended && other);
        Show(*ended, 1, 2, 3);
        XDestroyWindow(desktop.display, ended->GetWindow());
        XSync(desktop.display, False);
        Show(*ended, 4, 5, 6);
        Show(*other, 7, 8, 9);
        ExpectOnScreen(*other, 50, 50, 0x070809);
    }
    desktop.Settle();
    XSetErrorHandler(former);
}

TEST_F(ShownWindow, OpenAndCloseInAnyOrder)
{
    const int orders[][3] = {{0, 1, 2}, {2, 1, 0}, {1, 2, 0}};
    for (const auto& order : orders)
        for (const bool widgetFirst : {false, true}) {
            std::vector<Window_> windows;
            for (int i = 0; i < 3; ++i) {
                windows.push_back(Open(20 + i, 20));
                ASSERT_TRUE(windows.back());
                XtVaSetValues(windows.back()->GetWidget(), XtNx, 50 * i, nullptr); // else they cover each other
                Show(*windows.back(), i, i, i);
            }
            for (const int i : order) {
                if (widgetFirst) {
                    ASSERT_EQ(windows[i]->SetContext(), 1);
                    XtDestroyWidget(windows[i]->GetWidget());
                    desktop.Settle();
                    EXPECT_EQ(windows[i]->SetContext(), 0);
                    Show(*windows[i], 9, 9, 9);
                }
                windows[i] = {};
                for (const Window_& other : windows) {
                    if (!other || !other->GetWidget()) continue;
                    Show(*other, 7, 8, i);
                    ExpectOnScreen(*other, 5, 5, 0x070800u + unsigned(i));
                }
            }
        }
}
}
