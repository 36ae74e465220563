// The Motif widget that graphics are drawn into: a drawing area with a visual of its own choice. For sources that work
// with X: this header brings Xt's along.
#pragma once

#include <X11/Intrinsic.h>
#include <X11/Xutil.h>

extern "C" WidgetClass xgDrawingAreaWidgetClass;

// Resources besides those of XmDrawingArea. Visual and overlay are settled once the widget has a window.
#define XgNvisual "visual"           // Visual*; null: the parent's, like any other widget
#define XgNoverlay "overlay"         // Boolean: the visual lies above the others; reads False where the server has none
#define XgNtransparent "transparent" // int: the pixel of an overlay through which one sees what is below, or -1
#define XgNwmCmap "wmCmap"           // int: whether the window manager installs the widget's colormap

enum XgWmCmap : int { XgWM_CMAP_NONE = 0, XgWM_CMAP_LOW_PRIORITY = 1, XgWM_CMAP_HIGH_PRIORITY = 2 };

// Callbacks: expose and input as XmDrawingArea; resize has the widget's width in the high half of the window field and
// its height in the low half.
Widget XgCreateDrawingArea(Widget parent, char* name, ArgList arguments, Cardinal count);

// Chooses the visual with the most colours when there is none yet, and makes the colormap when it is 0.
void createColormap(Display* display, XVisualInfo** visual, unsigned long& colormap);
int getVideoSize(Display* display, int* width, int* height); // not known: -1 and -1
