#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/supports/XgDrawingArea.h"

#include <X11/StringDefs.h>
#include <X11/Xatom.h>
#include <Xm/Xm.h>

#include <cstring>
#include <string>
#include <vector>

namespace {

std::string s_warnings;

class DrawingArea : public testing::Test {
protected:
    DrawingArea()
    {
        s_warnings.clear();
        XtAppSetWarningMsgHandler(desktop.app,
                                  [](String name, String, String, String text, String* parameters, Cardinal* count) {
                                      s_warnings += std::string(name) + ": " + text;
                                      for (Cardinal i = 0; count && i < *count; ++i)
                                          s_warnings += std::string(" ") + parameters[i];
                                  });
        XVisualInfo* visual = nullptr;
        createColormap(desktop.display, &visual, colormap);
        visualID = visual->visualid;
        this->visual = visual->visual;
        XFree(visual);
    }

    Widget Create(int wmCmap, bool overlay = false)
    {
        Arg arguments[6];
        XtSetArg(arguments[0], XmNwidth, 64);
        XtSetArg(arguments[1], XmNheight, 48);
        XtSetArg(arguments[2], XmNcolormap, colormap);
        XtSetArg(arguments[3], const_cast<char*>(XgNvisual), visual);
        XtSetArg(arguments[4], const_cast<char*>(XgNwmCmap), wmCmap);
        XtSetArg(arguments[5], const_cast<char*>(XgNoverlay), overlay);
        Widget widget = XgCreateDrawingArea(desktop.area, const_cast<char*>("drawing"), arguments, 6);
        XtManageChild(widget);
        desktop.Settle();
        return widget;
    }

    std::vector<Window> ColormapWindows()
    {
        Window* windows = nullptr;
        int count = 0;
        if (!XGetWMColormapWindows(desktop.display, XtWindow(desktop.shell), &windows, &count)) return {};
        std::vector<Window> result(windows, windows + count);
        XFree(windows);
        return result;
    }
    void SetColormapWindows(std::vector<Window> windows)
    {
        XSetWMColormapWindows(desktop.display, XtWindow(desktop.shell), windows.data(), int(windows.size()));
    }

    void SetServerOverlays(std::vector<long> entries) // four words each
    {
        const Atom property = XInternAtom(desktop.display, "SERVER_OVERLAY_VISUALS", False);
        XChangeProperty(desktop.display, DefaultRootWindow(desktop.display), property, property, 32, PropModeReplace,
                        reinterpret_cast<unsigned char*>(entries.data()), int(entries.size()));
    }

    Desktop desktop;
    Colormap colormap = 0;
    VisualID visualID;
    Visual* visual;
};

TEST_F(DrawingArea, ListsItselfForTheWindowManagerByItsPriority)
{
    const Window shell = XtWindow(desktop.shell), a = 0x1001, b = 0x1002;
    Widget widget = Create(XgWM_CMAP_HIGH_PRIORITY);
    const Window own = XtWindow(widget);
    EXPECT_EQ(ColormapWindows(), (std::vector{own, shell}));

    const auto set = [&](int policy) { XtVaSetValues(widget, XgNwmCmap, policy, nullptr); };
    SetColormapWindows({a, own, b});
    set(XgWM_CMAP_LOW_PRIORITY);
    EXPECT_EQ(ColormapWindows(), (std::vector{a, b, own}));
    SetColormapWindows({a, own, b});
    set(XgWM_CMAP_HIGH_PRIORITY);
    EXPECT_EQ(ColormapWindows(), (std::vector{own, shell, a, b}));
    set(3);
    int policy = 0;
    XtVaGetValues(widget, XgNwmCmap, &policy, nullptr);
    EXPECT_EQ(policy, XgWM_CMAP_HIGH_PRIORITY);
}

TEST_F(DrawingArea, IsAnOverlayOnlyWhereTheServerHasOne)
{
    const auto state = [](Widget widget) {
        Boolean overlay = False;
        int transparent = 0;
        XtVaGetValues(widget, XgNoverlay, &overlay, XgNtransparent, &transparent, nullptr);
        return std::pair(int(overlay), transparent);
    };
    SetServerOverlays({1, 1, 9, 1});
    EXPECT_EQ(state(Create(0, true)), std::pair(0, -1));
    EXPECT_EQ(s_warnings, "realizeError: Specified visual does not support overlays");
    s_warnings.clear();
    SetServerOverlays({1, 1, 9, 1, long(visualID), 1, 5, 1});
    EXPECT_EQ(state(Create(0, true)), std::pair(1, 5));
    EXPECT_EQ(s_warnings, "");
    XDeleteProperty(desktop.display, DefaultRootWindow(desktop.display),
                    XInternAtom(desktop.display, "SERVER_OVERLAY_VISUALS", False));
}

TEST_F(DrawingArea, ReadsItsPoliciesFromTexts)
{
    Create(0);
    const auto convert = [&](const char* text) {
        int value = -1;
        XrmValue from{unsigned(std::strlen(text) + 1), const_cast<char*>(text)};
        XrmValue to{sizeof value, reinterpret_cast<char*>(&value)};
        return XtConvertAndStore(desktop.area, XtRString, &from, "WmCmap", &to) ? value : -1;
    };
    EXPECT_EQ(convert("wm_cmap_low_priority"), 1);
    EXPECT_EQ(convert("WM_CMAP"), -1);
    EXPECT_EQ(s_warnings, "conversionError: Cannot convert string \"%s\" to type %s WM_CMAP XgWmCmap");
}

TEST_F(DrawingArea, TellsItsSizeInOneNumber)
{
    Widget widget = Create(0);
    unsigned long told = 0;
    XtAddCallback(
        widget, XmNresizeCallback,
        [](Widget, XtPointer told, XtPointer data) {
            *static_cast<unsigned long*>(told) = static_cast<XmDrawingAreaCallbackStruct*>(data)->window;
        },
        &told);
    XtVaSetValues(widget, XmNwidth, 320, XmNheight, 240, nullptr);
    EXPECT_EQ(told, 320ul << 16 | 240);
}

TEST_F(DrawingArea, IsAnOrdinaryOneWithoutVisual)
{
    visual = nullptr;
    EXPECT_NE(XtWindow(Create(0)), 0u);
}

} // namespace
