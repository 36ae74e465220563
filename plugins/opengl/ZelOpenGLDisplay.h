#pragma once

// The driver's own connection to the X server: the only place that knows GLX. All contexts live on it and share their
// objects; windows of other connections are drawn into by their ids. So no context depends on a display that the
// application closes, and GL work on one thread never waits for the dialogs on another.
namespace ZelOpenGLDisplay {
// Whether contexts can be made for that display, null: the default one. Asks again until they can.
bool IsUsable(void* display);
// Whether windows on that screen can be drawn into. The first one chooses it for the process.
bool ServeScreen(void* display, int screen);

void* CreateContext(); // a GLX context, or null
void DestroyContext(void* context);
// What a context draws into: the buffers of a window, or without one a pixel buffer. 0: refused
unsigned long CreateSurface(unsigned long window);
void DestroySurface(unsigned long surface, bool isOfWindow);
bool MakeCurrent(void* context, unsigned long surface);
void MakeNoneCurrent();
void WatchWindow(unsigned long window); // before it is drawn into
bool HasWindow(unsigned long window);   // false: another program may have ended it, and drawing would damage memory
void Swap();                            // the buffers of the current context's window

// --- Who draws in the current context ---
bool IsDrawnInSoftware();      // by the processor
unsigned int GetVideoMemory(); // megabytes of the card; 0: there is none, or nobody tells

void* FindVisual(void* display); // an XVisualInfo for the caller to XFree, or null
bool IsStereo(void* display, void* visualInfo);
}
