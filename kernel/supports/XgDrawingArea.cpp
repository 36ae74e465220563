#include "kernel/supports/XgDrawingArea.h"
#include "platform/framework/ZelLetters.h"

#include <X11/IntrinsicP.h>
#include <X11/StringDefs.h>
#include <Xm/DrawingAP.h>
#include <Xm/GadgetP.h>
#include <Xm/XmP.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

namespace {

struct XgDrawingAreaClassRec {
    XmDrawingAreaClassRec base;
    XtPointer extension;
};

struct XgDrawingAreaPart {
    Boolean overlay;
    int transparentPixel;
    Visual* visual;
    int colormapWindows; // XgWmCmap
    int rescalePolicy;
};

struct XgDrawingAreaRec {
    XmDrawingAreaRec base;
    XgDrawingAreaPart own;
};

constexpr int rescaleMinor = 3; // the only rescale policy

struct FreeByX {
    void operator()(void* data) const { XFree(data); }
};
template<class T> using XData = std::unique_ptr<T, FreeByX>;

XgDrawingAreaPart& Own(Widget widget) { return reinterpret_cast<XgDrawingAreaRec*>(widget)->own; }

XmDrawingAreaPart& DrawingArea(Widget widget) { return reinterpret_cast<XgDrawingAreaRec*>(widget)->base.drawing_area; }

void Warn(Widget widget, const char* text)
{
    XtAppWarningMsg(XtWidgetToApplicationContext(widget), "realizeError", "XColormapError", "XtToolkitError", text,
                    nullptr, nullptr);
}

// --- Resources from texts ---

struct Word {
    const char* text;
    int value;
};

Boolean Convert(Display* display, XrmValue* from, XrmValue* to, std::span<const Word> words, int& kept,
                const char* typeName)
{
    const char* text = from->addr;
    const auto word = std::ranges::find_if(words, [&](const Word& w) { return ZelEqualsIgnoringCase(text, w.text); });
    if (word == words.end()) {
        String parameters[] = {const_cast<char*>(text), const_cast<char*>(typeName)};
        Cardinal count = 2;
        XtAppWarningMsg(XtDisplayToApplicationContext(display), "conversionError", "string", "XtToolkitError",
                        "Cannot convert string \"%s\" to type %s", parameters, &count);
        return False;
    }
    if (to->addr && to->size < sizeof(int)) return False;
    kept = word->value;
    if (to->addr)
        *reinterpret_cast<int*>(to->addr) = kept;
    else
        to->addr = reinterpret_cast<XPointer>(&kept);
    to->size = sizeof(int);
    return True;
}

Boolean ConvertRescalePolicy(Display* display, XrmValue*, Cardinal*, XrmValue* from, XrmValue* to, XtPointer*)
{
    static int kept;
    static constexpr Word words[] = {{"RESCALE_MINOR", rescaleMinor}};
    return Convert(display, from, to, words, kept, "XgRescalePolicy");
}

Boolean ConvertWmCmap(Display* display, XrmValue*, Cardinal*, XrmValue* from, XrmValue* to, XtPointer*)
{
    static int kept;
    static constexpr Word words[] = {{"WM_CMAP_NONE", XgWM_CMAP_NONE},
                                     {"WM_CMAP_LOW_PRIORITY", XgWM_CMAP_LOW_PRIORITY},
                                     {"WM_CMAP_HIGH_PRIORITY", XgWM_CMAP_HIGH_PRIORITY}};
    return Convert(display, from, to, words, kept, "XgWmCmap");
}

void InitializeClass()
{
    XtSetTypeConverter(XtRString, "RescalePolicy", ConvertRescalePolicy, nullptr, 0, XtCacheNone, nullptr);
    XtSetTypeConverter(XtRString, "WmCmap", ConvertWmCmap, nullptr, 0, XtCacheNone, nullptr);
}

// --- Overlays ---

struct OverlayVisual { // as in the server's property: X hands its 32-bit words out as longs
    long visual;
    long transparency; // 1: value is the transparent pixel
    long value;
    long layer;
};

// False: the server doesn't tell.
bool GetOverlayVisualsProperty(Display* display, Screen* screen, std::vector<OverlayVisual>& visuals)
{
    const Atom property = XInternAtom(display, "SERVER_OVERLAY_VISUALS", True);
    if (property == None) return false;

    constexpr long wholeProperty = 0x100000; // 4 MB
    Atom type;
    int format;
    unsigned long count, left;
    unsigned char* data = nullptr;
    if (XGetWindowProperty(display, RootWindowOfScreen(screen), property, 0, wholeProperty, False, property, &type,
                           &format, &count, &left, &data) != Success)
        return false;
    const XData<unsigned char> owner(data);
    if (type != property || format != 32) return false;
    const auto* entries = reinterpret_cast<const OverlayVisual*>(data);
    visuals.assign(entries, entries + count / 4);
    return true;
}

void CheckOverlay(Widget widget)
{
    XgDrawingAreaPart& own = Own(widget);
    std::vector<OverlayVisual> visuals;
    const bool known = GetOverlayVisualsProperty(XtDisplay(widget), XtScreen(widget), visuals);
    own.overlay = False;
    if (known) own.transparentPixel = -1;

    const auto id = long(XVisualIDFromVisual(own.visual));
    const auto entry = std::ranges::find(visuals, id, &OverlayVisual::visual);
    if (entry == visuals.end()) return Warn(widget, "Specified visual does not support overlays");
    own.overlay = True;
    if (entry->transparency == 1) own.transparentPixel = int(entry->value);
}

// --- The windows whose colormaps the window manager installs, as the shell lists them ---

void InstallColormapWindows(Widget widget)
{
    const int policy = Own(widget).colormapWindows;
    if (!XtIsRealized(widget) || policy == XgWM_CMAP_NONE) return;
    Widget shell = widget;
    while (shell && !XtIsShell(shell)) shell = XtParent(shell);
    if (!shell || !XtIsRealized(shell)) return;

    Display* display = XtDisplay(widget);
    const Window own = XtWindow(widget), top = XtWindow(shell);
    Window* listed = nullptr;
    int count = 0;
    const bool has = XGetWMColormapWindows(display, top, &listed, &count) != 0;
    const XData<Window> owner(listed);

    std::vector<Window> windows(listed, listed + (has ? count : 0));
    std::erase(windows, own);
    if (policy == XgWM_CMAP_LOW_PRIORITY) {
        windows.push_back(own);
    } else {
        if (std::ranges::find(windows, top) == windows.end()) windows.insert(windows.begin(), top);
        windows.insert(windows.begin(), own);
    }
    XSetWMColormapWindows(display, top, windows.data(), int(windows.size()));
}

// --- Widget procedures ---

XData<XVisualInfo> FindVisual(Widget widget)
{
    XVisualInfo wanted;
    wanted.visualid = XVisualIDFromVisual(Own(widget).visual);
    int count;
    return XData<XVisualInfo>(XGetVisualInfo(XtDisplay(widget), VisualIDMask, &wanted, &count));
}

void Realize(Widget widget, XtValueMask* mask, XSetWindowAttributes* attributes)
{
    XgDrawingAreaPart& own = Own(widget);
    XData<XVisualInfo> visual;
    if (own.visual) {
        visual = FindVisual(widget);
        if (!visual) {
            own.visual = nullptr;
            Warn(widget, "Cannot use specified visual");
        }
    }
    if (!visual) { // Xt takes it for granted that there is a window: it is an ordinary one, with its parent's colours
        *mask &= ~XtValueMask(CWColormap);
        return (*xmDrawingAreaClassRec.core_class.realize)(widget, mask, attributes);
    }
    if (own.overlay) CheckOverlay(widget);

    // A pixmap or the parent's border wouldn't fit the visual's depth.
    *mask &= ~XtValueMask(CWBackPixmap | CWBorderPixmap);
    *mask |= CWBackPixel | CWBorderPixel | CWColormap | CWBitGravity;
    attributes->bit_gravity = NorthWestGravity; // the old picture stays until the one of the new size is there
    attributes->background_pixel = BlackPixelOfScreen(XtScreen(widget));
    attributes->border_pixel = 0;
    attributes->colormap = widget->core.colormap;
    widget->core.depth = Cardinal(visual->depth);
    XtCreateWindow(widget, InputOutput, own.visual, *mask, attributes);
    InstallColormapWindows(widget);
}

void Redisplay(Widget widget, XEvent* event, Region region)
{
    XmDrawingAreaCallbackStruct data = {XmCR_EXPOSE, event, XtWindow(widget)};
    XtCallCallbackList(widget, DrawingArea(widget).expose_callback, &data);
    XmeRedisplayGadgets(widget, event, region);
}

void Resize(Widget widget)
{
    const Window size = Window(widget->core.width) << 16 | widget->core.height;
    XmDrawingAreaCallbackStruct data = {XmCR_RESIZE, nullptr, size};
    XtCallCallbackList(widget, DrawingArea(widget).resize_callback, &data);
}

Boolean SetValues(Widget old, Widget, Widget widget, ArgList, Cardinal*)
{
    const XgDrawingAreaPart& before = Own(old);
    XgDrawingAreaPart& own = Own(widget);
    if (own.colormapWindows < XgWM_CMAP_NONE || own.colormapWindows > XgWM_CMAP_HIGH_PRIORITY)
        own.colormapWindows = before.colormapWindows;
    if (own.rescalePolicy != rescaleMinor) own.rescalePolicy = before.rescalePolicy;
    if (XtIsRealized(widget)) {
        own.overlay = before.overlay;
        own.transparentPixel = before.transparentPixel;
        own.visual = before.visual;
    }
    if (own.colormapWindows != before.colormapWindows) InstallColormapWindows(widget);
    return False;
}

#define XG_RESOURCE(name, className, type, field, default)                                                             \
    {                                                                                                                  \
        const_cast<char*>(name), const_cast<char*>(className), const_cast<char*>(type),                                \
            sizeof(XgDrawingAreaPart::field), Cardinal(offsetof(XgDrawingAreaRec, own.field)),                         \
            const_cast<char*>(XtRImmediate), reinterpret_cast<XtPointer>(intptr_t(default))                            \
    }
XtResource resources[] = {XG_RESOURCE(XgNoverlay, "Overlay", XtRBoolean, overlay, False),
                          XG_RESOURCE(XgNtransparent, "Transparent", XtRInt, transparentPixel, -1),
                          XG_RESOURCE(XgNvisual, "Visual", XtRVisual, visual, 0),
                          XG_RESOURCE(XgNwmCmap, "WmCmap", "WmCmap", colormapWindows, XgWM_CMAP_HIGH_PRIORITY)};

XgDrawingAreaClassRec MakeClass()
{
    XgDrawingAreaClassRec record = {};
    CoreClassPart& core = record.base.core_class;
    core.superclass = reinterpret_cast<WidgetClass>(&xmDrawingAreaClassRec);
    core.class_name = const_cast<char*>("XgDrawingArea");
    core.widget_size = sizeof(XgDrawingAreaRec);
    core.class_initialize = InitializeClass;
    core.realize = Realize;
    core.resources = resources;
    core.num_resources = XtNumber(resources);
    core.xrm_class = NULLQUARK;
    core.compress_motion = True;
    core.compress_exposure = XtExposeCompressSeries;
    core.compress_enterleave = True;
    core.resize = Resize;
    core.expose = Redisplay;
    core.set_values = SetValues;
    core.set_values_almost = XtInheritSetValuesAlmost;
    core.version = XtVersionDontCheck;
    core.tm_table = XtInheritTranslations;
    core.query_geometry = XtInheritQueryGeometry;

    CompositeClassPart& composite = record.base.composite_class;
    composite.geometry_manager = XtInheritGeometryManager;
    composite.change_managed = XtInheritChangeManaged;
    composite.insert_child = XtInheritInsertChild;
    composite.delete_child = XtInheritDeleteChild;

    record.base.constraint_class.constraint_size = sizeof(XmManagerConstraintRec);
    XmManagerClassPart& manager = record.base.manager_class;
    manager.translations = XtInheritTranslations;
    manager.parent_process = XmInheritParentProcess;
    return record;
}

XgDrawingAreaClassRec xgDrawingAreaClassRec = MakeClass();

} // namespace

WidgetClass xgDrawingAreaWidgetClass = reinterpret_cast<WidgetClass>(&xgDrawingAreaClassRec);

Widget XgCreateDrawingArea(Widget parent, char* name, ArgList arguments, Cardinal count)
{
    return XtCreateWidget(name, xgDrawingAreaWidgetClass, parent, arguments, count);
}

void createColormap(Display* display, XVisualInfo** visual, unsigned long& colormap)
{
    if (!*visual) {
        XVisualInfo wanted;
        wanted.screen = DefaultScreen(display);
        int count = 0;
        const XData<XVisualInfo> all(XGetVisualInfo(display, VisualScreenMask, &wanted, &count));
        const XVisualInfo* best = nullptr;
        unsigned long bestSize = 0;
        for (const XVisualInfo& info : std::span(all.get(), size_t(count))) {
            const bool masks = info.c_class == TrueColor || info.c_class == DirectColor;
            const unsigned long size =
                masks ? (info.red_mask | info.green_mask | info.blue_mask) + 1 : unsigned(info.colormap_size);
            if (size < bestSize || (!masks && best && info.c_class < best->c_class)) continue;
            best = &info;
            bestSize = size;
        }
        if (!best) return;
        *visual = static_cast<XVisualInfo*>(std::malloc(sizeof(XVisualInfo))); // XFree ends it
        if (!*visual) return;
        **visual = *best;
    }
    if (!colormap)
        colormap = XCreateColormap(display, RootWindow(display, (*visual)->screen), (*visual)->visual, AllocNone);
}

int getVideoSize(Display*, int* width, int* height)
{
    *width = *height = -1;
    return 0;
}
