#pragma once

#include "kernel/frames/ZelVizDuration.h"
#include "kernel/picking/ZelPickOptions.h"
#include "kernel/supports/ZelSupport.h"

#include <span>

class ZelDevice;
class ZelDoubleClick;
class ZelFrameData;
class ZelMotionEvent;
class ZelPass;
class ZelPickPathList;
class ZelPressEvent;
class ZelReleaseEvent;
class ZelVisuAnimationWeakRef;
class ZelVizTimerInteraction;
struct _WidgetRec; // behind the Widget, XtAppContext and XEvent of the X headers, which stay out of here
struct _XDisplay;
struct _XtAppStruct;
union _XEvent;
#pragma push_macro("Expose") // an event's number in the X headers
#undef Expose

// The support of a viewer: it has a drawing area in the application's window, and sends what the user does there as
// events of its own. A graphics driver derives the windows that draw from it; this one shows nothing, but works as a
// container of viewpoints without driver or display. Callbacks may end the window that called them.
class ZelGraphicWindow : public ZelSupport {
    ZEL_CLASS(ZelGraphicWindow, ZelCallbackManager)
    ZelGraphicWindow(const int width, const int height);
    explicit ZelGraphicWindow(const ZelSupport& source); // the same settings and viewpoints; sends no input
    ~ZelGraphicWindow() override;
    uint32_t Release() override;

    // --- Events: names to subscribe with. Device actions carry input events, the others what their names say ---
    static const char* DEVICE_ACTION();
    static const char* KEYBD_EVENT();
    static const char* GRAPHICWINDOW_RESIZE();
    static const char* GRAPHICWINDOW_UPDATE();
    static const char* GRAPHICWINDOW_SWAP();
    static const char* GRAPHICWINDOW_EXPOSE(); // sent by nobody here
    void GenerateUpdateEvent(int requested);   // see ZelUpdateEvent
    void GenerateSwapEvent();

    // --- Its drawing area. Without a suitable visual or display there is none ---
    virtual void Create(void* parentWidget);
    _WidgetRec* GetWidget() const { return m_widget; }                   // null again once it is destroyed
    _XtAppStruct* GetApplicationContext() const { return m_appContext; } // null without drawing area
    unsigned long GetWindow() const { return m_window; }                 // the X window, 0 before the first exposure
    void ResizeWindow(const float width, const float height);
    virtual void ResizeWindow() {} // the size has changed
    virtual void Expose() {}       // the last exposure of a series
    virtual void LeaveWindow() {}  // the X window is about to go
    static void* _visual;          // XVisualInfo of all windows, while there are any
    static unsigned long _colormap;

    // --- Frames ---
    void Swap() override;                                              // measures the frame rate
    const ZelVizDuration& GetFrameRate() const { return m_frameRate; } // milliseconds between the last two swaps
    void SetLastFrameData(ZelFrameData* data);                         // takes a reference
    ZelFrameData* GetLastFrameData() const { return m_lastFrameData.Get(); }
    short IsDeprecated() const { return m_deprecated; }             // no frame is wanted any more
    void SetStereoMode(const int mode, const float value) override; // off where the visual has no stereo buffers
    ZelCullingRender* CreateCullingRender() override;
    short SetContext() override;
    void UnsetContext() override;
    virtual void* ReadFrameBuffer(int /*code*/, int /*flag*/) { return nullptr; } // RGBA bytes from malloc
    virtual void SetPolygonDrawingMode(int) {}                                    // 1 wires, 0 filled

    // --- Input. Each of the Send operations copies the given event into the window's own and sends that one ---
    void AddDevice(ZelDevice* device);          // a mouse, keyboard or space device; not owned, null changes nothing
    void RemoveDevice(const ZelDevice* device); // before it ends: no event names it any more
    void SendButtonPressed(ZelPressEvent& event);
    void SendButtonReleased(ZelReleaseEvent& event);
    void SendMouseMoved(ZelMotionEvent& event);
    void SendDoubleClicked(ZelDoubleClick& event);
    void SendLongButtonPressed(); // as the last press, release or motion was
    void SendLongButtonReleased();
    void SendLongMouseMoved();
    void HandleSpaceEvent(Zel4x4Matrix& matrix, int button, int pressed, int type); // type 1: motion, 2: button
    void ComputeMousePositionInVp(ZelMotionEvent* event, int);                      // null: the window's own event
    void GetMousePosition(int* x, int* y);
    void SetReplayMousePosition(const int x, const int y); // of a recorded session that is played
    void SetKeyTranslatorMode(int on);                     // gestures in place of plain presses; off at first
    void SetWheelMode(int on);                             // buttons 4 and 5 are the steps of a wheel; on at first
    void SendEventWhenDrawing(const int on) { m_sendEventWhenDrawing = on; }
    static void InterpretInputEvent(_WidgetRec*, void* window, void* callData);
    static void InterpretMotionEvent(_WidgetRec*, void* window, _XEvent* event);
    static void InterpretKeyboardEvent(_WidgetRec*, void* window, _XEvent* event);
    void OnTimer(void*);          // a press or motion was long ago
    void OnTimerMouseMove(void*); // the pointer has come to rest
    static void InterpretExposeEvent(_WidgetRec*, void* window, void* callData);
    static void InterpretDestroyEvent(_WidgetRec*, void* window, void*);

    // --- Delayed calls, on the GUI thread. They don't keep their target alive: whoever schedules one cancels it ---
    using DelayedOperation = void (ZelBaseUnknown::*)(void* data);
    // What cancels it; 0: there is no drawing area, nothing was scheduled.
    unsigned long SetDelayedCall(unsigned int milliseconds, ZelBaseUnknown* target, DelayedOperation, void* data);
    void CancelDelayedCall(unsigned long id);
    void CancelAllDelayedCall();

    // --- Animations, stepped before each frame ---
    void AddAnimation(ZelVisuAnimationWeakRef* animation); // takes a reference
    void StepAnimations();
    void AbortAllAnimations(unsigned char);
    bool StopsTours() const { return m_stopsTours; } // now: no flight starts
    float AlarmClockForAnimations();                 // milliseconds until one wants a frame; -1: there is none

    // --- Paths drawn over the present picture and taken off again, without a frame where that is enough ---
    void DrawRepPath(ZelRepPath& path, const int mode); // mode: the furtive level that draws them
    void DrawRepPathes(list<ZelRepPath>& paths, const int mode);
    // What culling has just recorded; without the scene only what frames draw over it.
    void DrawingRepPath(ZelViewpoint* viewpoint, bool hasScene = true);
    void HoldPicture(bool on) { m_holdsPicture = on; } // such paths wait in it until SwapBackBuffer shows them together
    // Over the saved picture, which lacks them. Those that paths name come and go with these.
    void DrawFurtiveReps(std::span<ZelRepPath* const> but = {});
    void EraseFurtivePathes(std::span<ZelRepPath* const> paths);
    bool IsFrameComing(); // and with it another picture
    void UnDrawRepPath(ZelRepPath& path);
    void UnDrawRepPathes(list<ZelRepPath>& paths);
    static int _savedNbJitteringSamples; // the window's, while paths are drawn

    // --- Picks. They look at the scene itself and need neither driver nor display ---
    // Around a pixel, y downwards, dx and dy to each side, in a style of ZelPickingStyle: simple picks, and those of a
    // rectangle or of a polygon, whose points have y upwards. A view mode other than 0 takes the place of the window's.
    // The path, if any, says where to look.
    void Pick(const int style, const float x, const float y, const float dx, const float dy, ZelPickPathList& list,
              ZelRepPath* path, const float* polygon, const int pointCount, const int viewMode);
    // Along a ray through the scene of a viewpoint, between two distances. What is found comes in the order of the
    // walk, not the nearest first.
    ZelPickPathList& Pick(const Zel3DViewpoint& viewpoint, const int style, const ZelMathPointf& origin,
                          const ZelMathDirectionf& direction, const float nearValue, const float farValue,
                          const float dx, const float dy, ZelPickPathList& list, ZelRepPath* path, const int viewMode);
    void SetPickWindowSize(int) {} // a setting of the user
    int GetPickWindowSize() const;
    ZelVizPickOptions* GetPickingOptions() { return &m_pickOptions; }

    // --- Display walls: slaves show parts of their master's picture and hand it their input. For each new view
    //     SetListOfViewpointToDraw of a ZelEMPKRunGraphics gives them a copy, whose SetFrustum chooses the part ---
    void AddSlaveWindow(ZelGraphicWindow* slave); // takes a reference
    void RemoveSlaveWindow(ZelGraphicWindow* slave);
    int GetNbSlaveWindow() const { return m_slaves.Count(); }
    ZelGraphicWindow* GetSlaveWindow(int i) const { return m_slaves[i]; }
    int GetSlaveMode() const { return m_virtualWindow || m_slaves.Count(); }      // part of a wall
    void SetVirtualWindow(ZelGraphicWindow* master) { m_virtualWindow = master; } // cleared when the master ends
    ZelGraphicWindow* GetVirtualWindow() const { return m_virtualWindow; }
    void SetWallMode(int on) { m_wallMode = on; } // 0: a slave drops its input
    int GetWallMode() const { return m_wallMode; }
    // 0: drop the input. Else window is the one that handles it.
    static int XSlaveManagement(ZelGraphicWindow*& window, int& x, int& y);

    // --- A wall over several graphics pipes, which the file named by "ZelMPConfig" describes: see FileConfig ---
    void EnableAuxiliaryWindow(const int on);                  // reads it. Nothing when off, or without that variable
    int GetAuxiliaryWidth() const { return m_auxiliaryWidth; } // of the wall's reference window; 0: not enabled
    int GetAuxiliaryHeight() const { return m_auxiliaryHeight; }
    float GetMultiPipeOffsetX() const { return m_multiPipeOffsetX; } // where views turn in full screen,
    float GetMultiPipeOffsetY() const { return m_multiPipeOffsetY; } // in parts of the width and height

    // While _nb_lock isn't 0, windows that lose their last reference are kept.
    static int _nb_lock;
    static int DestroyLockedGraphicWindow(); // ends those, and answers how many there were

    static int _depth; // bits of the depth buffer; from 32 on they are floats

private:
    struct Input;

    void Send(const char* event, ZelNotification* notification);
    template<class Event> void SendTimes(const char* name, Event& event, ZelPass* pass, ZelFrameData* frame);
    static ZelGraphicWindow* FindLive(_WidgetRec* widget, void* window); // null: that window has ended
    void CreateDrawingArea(_WidgetRec* parent);
    void ForgetWidget(bool isDisplayClosing = false);
    void ForgetDisplay(const void* display);
    static void LeaveClosingDisplay(_XDisplay* display);
    static void WatchDisplay(_XDisplay* display); // to leave it when it closes
    static void ReplaceCharacterFont(ZelCharacterFont* font);
    template<class Walk> void DrawOverPicture(ZelViewpoint& viewpoint, bool hasScene, Walk walk);
    void Enter();
    void EndAnimation(ZelVisuAnimationWeakRef* animation);

    _WidgetRec* m_widget = nullptr;
    _XtAppStruct* m_appContext = nullptr;
    unsigned long m_window = 0;
    short m_deprecated = 0;
    bool m_holdsPicture = false;
    int m_sendEventWhenDrawing = 0;
    std::unique_ptr<Input> m_input; // null in a copy of a support
    ZelVizDuration m_frameRate;
    std::unique_ptr<ZelVizTimerInteraction> m_frameRateTimer;
    ZelRef<ZelFrameData> m_lastFrameData;
    list<ZelVisuAnimationWeakRef> m_animations; // each with a reference
    bool m_stopsTours = false;
    ZelGraphicWindow* m_virtualWindow = nullptr; // not counted: a wall would never end
    list<ZelGraphicWindow> m_slaves;             // each with a reference
    ZelGraphicWindow* m_nextKept = nullptr;      // while windows are locked
    int m_wallMode = 0;
    int m_auxiliaryWidth = 0, m_auxiliaryHeight = 0;
    float m_multiPipeOffsetX = 0.5f, m_multiPipeOffsetY = 0.5f;
    ZelVizPickOptions m_pickOptions;
};

int GetSlaveOGLBehaviour(ZelGraphicWindow* window); // 0 for the master of a wall, which draws through its slaves
#pragma pop_macro("Expose")
