#pragma once

#include "kernel/interaction/ZelVizHandlers.h"
#include "platform/commands/ZelCommand.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelSubscription.h"
#include "platform/mathematics/ZelMathVector.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

class Zel2DBagRep;
class Zel2DRep;
class Zel2DViewpoint;
class Zel3DBoundingSphere;
class Zel3DLightSourceRep;
class Zel3DRep;
class Zel3DViewpoint;
class ZelColorMap;
class ZelDevice;
class ZelDeviceEvent;
class ZelGraphicMaterial;
class ZelGraphicWindow;
class ZelIncrementEvent;
class ZelIndicator;
class ZelKeyboardDevice;
class ZelKeyboardEvent;
class ZelManipulator;
class ZelMouseDevice;
class ZelMouseEvent;
class ZelPickPath;
class ZelPickPathList;
class ZelRepPath;
class ZelPixelImage;
class ZelSpaceDevice;
class ZelViewer;
class ZelViewerEvent;
class ZelViewpoint;
class ZelViewpointEditor;
class ZelVisInfiniteEnvironment;
class ZelVisInfiniteEnvironmentOverload;
class ZelVisuAnimationWeakRef;
class ZelVizBasePathElementRep;
class ZelVizDisplayContext;
class ZelVizDuration;
class ZelVizPickOptions;
struct _WidgetRec;
namespace zel {
class ManipulatorElection;
class ViewerAnimations;
class ViewerBackground;
}

enum ZelViewerPlacement : int { ZelBackgroundPlacement = 0, ZelForegroundPlacement = 1 };

enum ViewerInteractiveState : int { // of the manipulator under the pointer
    ZelViewerAtRest = 0,
    ZelViewerPreactivated = 1,
    ZelViewerActivated = 2,
    ZelViewerManipulating = 3,
    ZelViewerEditing = 5
};

// Declares an event of a viewer: the name to subscribe with.
#define ZEL_VIEWER_EVENT(Class, Name)                                                                                  \
    static const char* Name()                                                                                          \
    {                                                                                                                  \
        static ZelMetaClass* const record =                                                                            \
            fct_RetrieveMetaObject(#Class #Name "Evt", ZelOrdinaryClass, ZelNotification::MetaObject());               \
        return record->GetName();                                                                                      \
    }

// What an application answers for the look of its dialogues; null removes it. Answers 0.
int ZelSetDialogLookPtrFunc(int (*getLook)(int* look));

namespace zel {
struct View3D;
struct ViewpointEdition { // a viewpoint of a viewer, and what moves it
    ZelViewpoint* viewpoint;
    ZelViewpointEditor* editor = nullptr; // not owned
    ZelSubscription modified, destroyed;
};
}

// A view of the application on its scene: a window, the viewpoints drawn in it, and the devices of the user. Whatever
// changes in a viewpoint ends in a draw request; frames run later, from the event loop. What the user does in the
// window goes to the viewer's devices by itself. Viewers work without a window, too, where no driver makes one.
//
// Viewers live on the heap, on the GUI thread, and may end inside any callback, as their viewpoints may. Who hears of
// that end, as by EndPreactivate, finds the ZelRef null that has just let go of the viewer.
class ZelVizViewer : public ZelCommand {
    ZEL_CLASS(ZelVizViewer, ZelCommand)
    enum Style : unsigned long { // where the origin of the 2D viewpoint sits, and who serves the background
        KeepBackgroundIndicator = 0x4,
        AnchorTop = 0x20,
        AnchorBottom = 0x40,
        AnchorLeft = 0x80,
        AnchorRight = 0x100
    };
    ZelVizViewer(const ZelString& name, const int width, const int height, const unsigned long style);
    ZelVizViewer(const ZelVizViewer&) = delete;
    ZelVizViewer& operator=(const ZelVizViewer&) = delete;
    ~ZelVizViewer() override;
    // In a drawing area's parent widget. The area stays there when the viewer ends: whoever keeps the parent asks the
    // window for it before (GetWidget), and destroys it.
    virtual void Create(_WidgetRec* widget);

    // --- Events. Who waits for pictures takes GRAPHICWINDOW_SWAP of the window ---
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_UPDATE)   // after each step of a frame, with a ZelViewerEvent
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_SELECTED) // sent by nobody here
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_DESTROYED)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_MAINVIEWPOINT_CHANGED)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_BACKGROUND_CHANGED)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_BEGIN_VIEWPOINT_ANIMATION) // before each step
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_END_VIEWPOINT_ANIMATION)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_BEGIN_VIEWPOINT_MANIPULATION)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_END_VIEWPOINT_MANIPULATION)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_VIEWMODE_CHANGED)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_VIEWPOINTEDITOR_SET)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_UPDATE_MANIPULATOR)
    ZEL_VIEWER_EVENT(ZelVizViewer, VIEWER_TRANSFO_MODE_CHANGED)
    ZelCallbackManager* GetCallbackManager() override { return _callbackManager.Get(); }

    // --- All viewers, in the order of their construction ---
    static const list<ZelVizViewer>& GetViewerClassList() { return _viewerClass; }
    static void InitViewerClassList() { _viewerClass.First(); }
    static ZelVizViewer* GetNextClassElement() { return _viewerClass.Next(); } // one walk at a time; null at its end
    static ZelVizViewer* GetCurrentViewer() { return _currentViewer; }         // has the input focus, or null
    static void SetCurrentViewer(ZelVizViewer* viewer);
    static ZelVizViewer* GetSelectedViewer() { return _SelectedViewer; }
    static void SetSelectedViewer(ZelVizViewer* viewer) { _SelectedViewer = viewer; }

    // --- Window ---
    ZelGraphicWindow* GetSupport() const { return _window.Get(); } // null without driver
    void Resize(const float width, const float height);
    void ResizeWindow(ZelCommand*, ZelNotification*, void*) {}
    void GetGraphicSize(float* width, float* height) const; // pixels; without window they stay, as below
    float GetMMInSupportUnit() const;                       // pixels per millimetre
    // Two points on the line of sight; the scene may lie behind both. The line leads from one to the other: the first
    // may be too close to the eye to tell.
    void ComputeModelFromDeviceEvent(ZelMathPointf& point, ZelMathPointf& farPoint, ZelViewpoint& viewpoint,
                                     ZelDeviceEvent& event) const;
    void GetViewpointCoordinatesFromPixel(ZelMathPointf& point, ZelMathPointf& farPoint, const ZelViewpoint& viewpoint,
                                          const float x, const float y) const;
    unsigned long GetViewerStyle() const { return _style; }

    // --- Background and light (ZelVizViewerBackground.cpp). Colours run from 0 to 1. Getters leave what they are given
    //     when there is no window ---
    virtual void SetBackgroundColor(const float r, const float g, const float b, const int save);
    void GetBackgroundColor(float* r, float* g, float* b) const;
    virtual void SetSaveBackgroundColor(const float r, const float g, const float b);
    void GetSaveBackgroundColor(float* r, float* g, float* b) const;
    virtual void SetGraduatedBackground(const int on);
    int IsBackgroundGraduated() const;
    Zel2DBagRep* GetbackgroundBag() const;
    int GetDialogLook(int* look) const;  // of the application; below 2 it wants no gradient
    ZelColorMap* GetZelColormap() const; // one for all viewers without window
    void SetGlobalAmbientLight(const float r, const float g, const float b);
    void GetGlobalAmbientLight(float* r, float* g, float* b) const; // black while it is off
    void SetAmbientActivation(unsigned int on);
    // Of parts without material. The first one is that of the lamps of SetLightSourceTexture alone.
    void SetDefaultMaterialProperties(float diffuse, float specular, float shininess);
    void SetLightSourceTexture(); // faces shine as under neon lamps

    // --- What surrounds the scene; see ZelSupport. VIEWER_BACKGROUND_CHANGED tells of changes. Some, such as "Shiny",
    //     need passes for glow and ambient occlusion to look as they are meant: examples/viewer/main.cpp adds them ---
    void SetInfiniteEnvironment(const ZelString& name);
    void SetInfiniteEnvironment(ZelVisInfiniteEnvironment* environment);
    void PushInfiniteEnvironment(const ZelString& name);
    void PopInfiniteEnvironment();
    void PushOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload);
    void PopOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload);
    void UpdateEnvironment();
    ZelString GetInfiniteEnvironmentRootName() const;
    ZelVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment();
    void LockInfiniteEnvGroundUpdate(int lock);

    // --- How the window draws (ZelVizViewerDisplay.cpp). Without a window nothing happens, and getters answer 0 ---
    void SetViewMode(const int bits,
                     const int on);     // ZelViewMode.h; tells VIEWER_VIEWMODE_CHANGED, as the next ones don't
    int ViewMode(const int mask) const; // who copies modes sets only what differs: else each copy is news
    void SetMesh(const int on);
    void SetEdge(const int on);
    void SetOutLine(const int on);
    void SetMaterialRep(const int on);
    void SetHLR(const int on); // off: no solids until SetViewMode(ZelViewFaces | ZelViewEdges, 1)
    void SetStereoMode(const int mode, const float value);
    void GetStereoMode(int* mode, float* value) const;
    void SetTransparencyMode(const int mode); // 1: one sees the backs of solids through their glass, too
    int GetTransparencyMode() const;
    // 0: off, 1: smooth borders with as many samples a pixel as the settings say; else with so many, up to 16. Views
    // that move have one. GetSupport()->SetNbJitteringSamples takes their number, too.
    void SetAntiAliasingMode(const int mode);
    int GetAntiAliasingMode() const;
    virtual void SetOcclusionMode(const int mode);
    int GetOcclusionMode() const;
    void SetLogicalOperation(const int operation); // between what is drawn and what is there: GL's number, 0 for none
    void SetPolygonDrawingMode(const int mode);
    // The kept picture stays, also when the view turns. What moves over it: ZelRep::SetCollectPath.
    void ActivateSprites(int on);
    int AreSpritesActivated() const;
    void EmptySprites(); // frames draw everything, until GetSupport()->SetUpdateSpritesMapsFlag(1) asks for a picture
    void SetTexture(ZelGraphicMaterial* material); // of whatever has none of its own
    void ResetTexture();
    ZelGraphicMaterial* GetTexture() const;
    void GetLinetypeTable(int* counts, float (*lengths)[16]) const;
    void SetDisplayContext(ZelVizDisplayContext* context); // its own line types; null: the user's
    ZelVizDisplayContext* GetDisplayContext() const;
    virtual void SetFullScreen(const int on); // clusters and walls prepare for it; the window's size stays
    virtual int IsFullScreen() const { return _fullScreen; }
    void SetOutlineMode(const int mode) { _outlineMode = mode; } // stored for applications
    int GetOutlineMode() const { return _outlineMode; }

    // In pixels: the largest error of curved surfaces, and the radius below which parts are left out (in drawings, the
    // longer side), while nothing moves and while a view does. Models of tiny parts vanish as a whole from afar; 0
    // draws everything. New viewers take the session's.
    void SetStaticQuality(float sag, int cullingSize);
    void GetStaticQuality(float* sag, int* cullingSize) const;
    void SetDynamicQuality(float sag, int cullingSize);
    void GetDynamicQuality(float* sag, int* cullingSize) const;
    static void SetSessionDynamicQuality(float sag, int cullingSize);
    static void GetSessionDynamicQuality(float& sag, int& cullingSize);

    virtual void ActivateScalePlane(const int, const float, const float, const float, const int, const float,
                                    const float)
    {
    }
    virtual int IsScalePlaneActivated() const { return 0; }
    virtual void SetPreselectModeOn() {}

    // Pictures of the window, drawn before they are taken; y runs upwards. They end where it ends. The memory is the
    // caller's. Both draw a frame into the window, which wipes away what DrawElement has drawn there. createSupport
    // makes pictures, also larger ones, that leave the window alone. Either shows a selection that the user is drawing.
    ZelPixelImage* GrabPixelImage(); // without the two lowest rows
    ZelPixelImage* GrabPixelImage(int x, int y, int width, int height, ZelPixelImage* image); // null: a new one
    void* ReadZBuffer(int code);
    void* ReadFrameBuffer(int code);

    // --- Viewpoints ---
    ZelViewpoint* GetMainViewpoint() const; // what the user works on; an empty one before it is set, never null
    Zel3DViewpoint* GetMain3DViewpoint() const;
    Zel2DViewpoint* GetMain2DViewpoint() const { return _2DViewpoint.Get(); } // the viewer's own
    Zel2DViewpoint& GetMainDrawing() const; // the main viewpoint if it shows a drawing, else the viewer's own
    Zel2DViewpoint* GetOverlayViewpoint() const { return _overlayViewpoint.Get(); } // in pixels, over all others
    // Whoever lets the user choose one by a press calls this before the viewer hears of the press, in an event handler.
    virtual void SetMainViewpoint(ZelViewpoint* viewpoint);
    virtual void RestoreLastMainViewpoint();
    // With a window, takes over one reference, which RemoveViewpoint hands back. Placed before or, in the foreground,
    // after those of equal priority. It fills the window until SetStretchRectangle. In 3D viewers, each step of a
    // drawing costs a picture of the scene as well, but for the viewer's own drawing. To follow drags as the main one
    // it gets an editor by SetViewpointEditor(viewpoint, editor) before SetMainViewpoint.
    void AddViewpoint(ZelViewpoint* viewpoint, const ZelViewerPlacement placement);
    void RemoveViewpoint(ZelViewpoint* viewpoint);
    void AddForeGroundViewpoint(ZelViewpoint* viewpoint) { AddViewpoint(viewpoint, ZelForegroundPlacement); }
    void AddRepOverlay(Zel2DRep* rep); // in pixels, y upwards; over the scene
    void RemoveRepOverlay(Zel2DRep* rep);
    void AddRepFurtiveOverlay(Zel2DRep* rep);
    void RemoveRepFurtiveOverlay(Zel2DRep* rep);
    list<zel::ViewpointEdition>* GetViewpointEditionList() { return &_viewpointEditionList; }
    // In each viewer that shows the viewpoint, which itself knows only the last one that took it.
    static void DrawAll(const ZelViewpoint& viewpoint);
    static void DispatchAll(const ZelViewpoint& viewpoint, const char* event);
    static void ForgetViewpoint(const ZelViewpoint& viewpoint); // it has ended: no path under a pointer names it

    // --- Frames ---
    virtual void Draw();            // asks for one
    void LockDrawRequest(int lock); // frames asked for meanwhile are lost: call Draw after it
    void GenerateUpdateEvent();
    virtual float GetLastUpdateDuration() const { return _lastUpdateDurationMs / 1000; } // seconds
    virtual void GetLastUpdateDuration(float& a, float& b, float& c, float& d, float& e) const
    {
        a = b = c = d = e = 0;
    }
    void GetLastUpdateDuration(ZelVizDuration** duration) const { *duration = _lastUpdateDuration.get(); }
    void SetLastUpdateDuration(const ZelVizDuration* duration); // copied; null is ignored
    // Milliseconds of each thread that walks the scene, valid until the next frame. None until several do.
    void GetMultiThreadCullingPerformances(int* count, float** values);

    // --- Motion (ViewerAnimations) ---
    // To another view of the main viewpoint of that kind; 1: it has arrived already. Three points are looked at from
    // straight above, the third one upwards.
    int AnimateViewpoint(const Zel3DViewpoint& target);
    int AnimateViewpoint(const Zel2DViewpoint& target);
    void AnimateViewpoint(Zel3DViewpoint& viewpoint, const zel::View3D& view); // at once unless it is the main one
    int AnimateViewpoint(const ZelMathPointf& p1, const ZelMathPointf& p2, const ZelMathPointf& p3);
    void AddAnimation(ZelVisuAnimationWeakRef* animation); // any other one
    void AbortAllAnimations(unsigned char flag);           // all jump to their end, parts that fade in, too
    float AlarmClockForAnimations(); // milliseconds until the first one wakes; 0: one runs, -1: there is none
    static void WakeUpAnimations(void* viewer);
    void OnAnimationAlarm(void*) { WakeUpAnimations(this); }
    void CheckAnimationsCB(const char*, void*, ZelNotification*, void*, ZelCallback); // after each frame
    static void DrawWhatHasWaited(); // for the end of a motion in any window

    // --- Scene (ZelVizViewerScene.cpp). Furtive reps lie over the others, but for their faces. The batch forms of
    //     removal are closed by the End operations. Draw() shows the changes ---
    virtual void AddRep(Zel2DRep* rep);
    virtual void RemoveRep(Zel2DRep* rep);
    virtual void RemoveReps(Zel2DRep* rep);
    virtual void End2DRemoveReps();
    virtual void AddRep(Zel3DRep* rep);
    virtual void RemoveRep(Zel3DRep* rep);
    virtual void RemoveReps(Zel3DRep* rep);
    virtual void EndRemoveReps();
    virtual void AddRepFurtive(Zel2DRep* rep);
    virtual void RemoveRepFurtive(Zel2DRep* rep);
    virtual void RemoveRepsFurtive(Zel2DRep* rep);
    virtual void End2DRemoveRepsFurtive();
    virtual void AddRepFurtive(Zel3DRep* rep); // these two in the main 3D viewpoint, the next two in the viewer's own
    virtual void RemoveRepFurtive(Zel3DRep* rep); // also if another one was the main one when it came
    virtual void RemoveRepsFurtive(Zel3DRep* rep);
    virtual void EndRemoveRepsFurtive();

    // Single elements straight into the picture, between frames. The calls of a bracket are shown together at its end,
    // others at once. Paths without a viewpoint get the main one. Shadows fall on them from the next frame on. What
    // follows the pointer is a furtive path (SetFurtive): others go only with a frame.
    virtual void BeginDrawElement();
    virtual void DrawElement(ZelRepPath& path);
    virtual void DrawElements(list<ZelRepPath>& paths);
    virtual void EndDrawElement(unsigned int save); // 1: they are part of the scene's picture from now on
    virtual void UndrawElement(ZelRepPath& path);
    virtual void UndrawElements(list<ZelRepPath>& paths);

    // The lights of the own 3D viewpoint, beside those of the scene. Others get them once they are marked as main ones
    // (SetMainViewpoint(1)), with UpdateLights. Owned.
    void SetLightSourceReps(Zel3DLightSourceRep* first, Zel3DLightSourceRep* second);
    void GetLightSourceReps(const Zel3DLightSourceRep*& first, const Zel3DLightSourceRep*& second) const;
    void UpdateLights(Zel3DViewpoint* viewpoint); // null: all of the window
    void UpdateActiveLightSource();               // marks the lights that the driver can show

    // --- Viewpoint history and zoom, of the main viewpoint (ZelVizViewerHistory.cpp). Each has a history of its own,
    //     also in several viewers, which begins with the first picture that shows it ---
    virtual void SaveViewpoint(); // 3D and 2D viewers call it for each new view
    virtual int IsPreviousViewpoint() const;
    virtual void DisplayPreviousViewpoint();
    virtual int IsNextViewpoint() const;
    virtual void DisplayNextViewpoint();
    virtual void ZoomIn();
    virtual void ZoomOut();
    virtual void Reframe(); // in 3D on a sphere around those of all parts, which is larger than they are
    virtual void ReframeAllViewpoints() {}

    // --- Interaction ---
    // What the window sends goes to the device that each event names, and keys also to the editor in use. A press or a
    // key makes this viewer the current one.
    virtual void InterpretDeviceEvent(const char*, void*, ZelNotification* event, void*, ZelCallback);
    virtual void InterpretKeybdEvent(const char*, void*, ZelNotification* key, void*, ZelCallback);
    // Pixels, where the pointer is now; where it was at a click, its ZelPressEvent tells. Untouched without window.
    void GetMousePosition(int* x, int* y) const;
    void ReloadModifier(); // Shift and Control are as at the last motion in any window
    ZelMouseDevice* GetMouseDevice() const { return _mouseDevice.Get(); }
    ZelKeyboardDevice* GetKeyboardDevice() const { return _keyboardDevice.Get(); }
    ZelKeyboardEvent* GetKeyboardEvent() const { return _keyboardEvent.Get(); }
    ZelSpaceDevice* GetSpaceDevice() const { return _spaceDevice.Get(); }
    ViewerInteractiveState GetInteractiveState() const { return _interactiveState; }
    void SetInteractiveState(ViewerInteractiveState state) { _interactiveState = state; }
    // The indicator that gets what no manipulator takes, or, in the foreground, everything. Answers the one before. The
    // background takes a Zel2DIndicator or Zel3DIndicator; with null nobody hears of clicks there.
    virtual ZelIndicator* SetIndicator(ZelIndicator* indicator, const ZelViewerPlacement placement);
    ZelIndicator* SetBackgroundIndicator(ZelIndicator* i) { return SetIndicator(i, ZelBackgroundPlacement); }
    ZelIndicator* SetForegroundIndicator(ZelIndicator* i) { return SetIndicator(i, ZelForegroundPlacement); }
    ZelIndicator* GetBackgroundIndicator() const;
    ZelIndicator* GetForegroundIndicator() const;
    ZelIndicator* GetDefaultBackgroundIndicator() const; // the viewer's own, for the main viewpoint
    virtual void SetSaveIndicatorCursor(int on) { _saveIndicatorCursor = on; } // stored for indicators
    virtual int GetSaveIndicatorCursor() const { return _saveIndicatorCursor; }
    virtual ZelViewpointEditor* SetViewpointEditor(ZelViewpointEditor* editor); // answers the one before
    void SetViewpointEditor(ZelViewpoint* viewpoint, ZelViewpointEditor* editor);
    void ForgetEditor(const ZelViewpointEditor* editor); // it ends
    virtual ZelViewpointEditor* Get2DViewpointEditor() { return _2DViewpointEditor; }
    virtual ZelViewpointEditor* Get3DViewpointEditor() { return _3DViewpointEditor; }
    void SetPickEditor() { _pickEditor = 1; } // the default 2D editor minds only clicks on the drawing
    int GetPickEditor() const { return _pickEditor; }
    // Before Create, which then makes default editors: users can move the view.
    void SetLocalTransformation(unsigned char on) { _localTransformation = on; }
    ZelViewer* GetZelViewer() const { return _zelViewer; } // the application's viewer object around this one
    void SetZelViewer(ZelViewer* viewer);
    // Holds this viewer while it lives, then null: for those that may live longer.
    const std::shared_ptr<ZelVizViewer*>& GetLink() const { return _link; }
    virtual void EnableAltDrillSelector(int on) { _altDrillSelector = on & 1; } // for applications to act upon
    int GetAltDrillSelectorFlag() const { return _altDrillSelector; }

    // --- Picks, with what the user has set for them; the list is emptied first ---
    // Around a pixel, y downwards, dx and dy to each side; in a polygon, y upwards. What is found ends in an empty
    // path, for the background, unless the style is ZelPickSimplePlain. A path says where to look, null: everywhere;
    // view mode 0 is the window's. Points are found at their places, however large their symbols are: those of many
    // pixels want a wider zone.
    void Pick(const int style, const float x, const float y, const float dx, const float dy, ZelPickPathList& list,
              ZelRepPath* path, const float* polygon, const int pointCount, const int viewMode);
    // Along a ray in the main 3D viewpoint, between two distances; in no order.
    void Pick(const int style, const ZelMathPointf& origin, const ZelMathDirectionf& direction, const float nearValue,
              const float farValue, const float dx, const float dy, ZelPickPathList& list, ZelRepPath* path,
              const int viewMode);
    int GetPickWindowSize() const;          // pixels; 0 without window
    void SetPickWindowSize(int size);       // does nothing: it is a setting of the user
    ZelVizPickOptions* GetPickingOptions(); // one for all viewers without window
    // The first thing of one viewpoint under a pixel, and where it is hit (see ZelPickPath). 0: there is none.
    int PickPoint(const ZelViewpoint& viewpoint, const float x, const float y, ZelMathPointf& point);
    // Of what a narrow pick has found only that stays which a wide one finds, too; or all of the wide one.
    void ModifyAccuratePickingWithStandardPicking(ZelPickPathList& accurate, ZelPickPathList& standard);

    // --- Manipulators (ZelVizViewerManipulators.cpp). Devices tell the viewer what the user does, and it tells the
    //     manipulator. Listeners of VIEWER_UPDATE_MANIPULATOR get a ZelManipulatorUpdate as the callback's data ---
    virtual void Preactivate(ZelManipulator* manipulator, ZelDevice* device);
    virtual void MoveOver(ZelManipulator* manipulator, ZelDevice* device);
    virtual void Move(ZelManipulator* manipulator, ZelDevice* device);
    virtual void EndPreactivate(ZelManipulator* manipulator, ZelDevice* device);
    virtual void Activate(ZelManipulator* manipulator, ZelDevice* device); // in place of the one activated before
    void DrillActivate(ZelManipulator* manipulator, ZelDevice* device);
    virtual void BeginManipulate(ZelManipulator* manipulator, ZelDevice* device);
    virtual void Manipulate(ZelManipulator* manipulator, ZelDevice* device);
    virtual void EndManipulate(ZelManipulator* manipulator, ZelDevice* device);
    virtual void Edit(ZelManipulator* manipulator, ZelDevice* device);
    virtual void Context(ZelManipulator* manipulator, ZelDevice* device);
    virtual void EndContext(ZelManipulator* manipulator, ZelDevice* device);
    virtual void ReceiveKeyEvent(ZelKeyboardEvent& event);            // arrows and modifiers, for the mouse device
    virtual void UnreferenceManipulator(ZelManipulator* manipulator); // when it ends

    // What lies under the pointer. A pick takes place only after somebody has asked for it.
    void DoPickNextTime();
    void DontPickNextTime();
    int IsThereAPickingNextTime() const;
    void IncrementPick(float x, float y, ZelPickPathList& list, int);            // when one was asked for
    ZelManipulator* ChooseManipulator(ZelPickPathList& list, ZelPickPath& path); // null: nobody takes it
    ZelPickPath* GetCurrentPath();                                               // of the last choice
    // Manipulators that hang on single paths go before those of the reps. The elements stay the caller's.
    void AddManipOnRepPath(ZelVizBasePathElementRep* element);
    void RemoveManipOnRepPath(ZelVizBasePathElementRep* element);

    // A manipulator that was made or attached under the held button, before the drag has begun, takes it over.
    void SetManipulatorToActive(ZelManipulator* manipulator);
    ZelManipulator* GetManipulatorToActive() const { return _manipulatorToActive; }
    void RemoveManipulatorToActive();
    void CheckAutomaticBehavior();

    // What the application shows on its own; handlers stay the caller's, null removes them.
    void SetCursorHandler(ZelVizCursor* handler) { _cursorHandler = handler; }
    ZelVizCursor::ZelVizStyle SetCursor(ZelVizCursor::ZelVizStyle style); // answers the one before, if it is known
    void SetStatusBarHandler(ZelVizStatusBarHandler* handler) { _statusBarHandler = handler; }
    void SetStatusBarTemporaryText(const ZelUnicodeString& text); // empty: none
    void SetContextualMenuHandler(ZelVizContextualMenuHandler* handler) { _contextualMenuHandler = handler; }
    void SendZelContext(ZelManipulator* manipulator, ZelNotification* notification);

protected:
    void Dispatch(const char* event, ZelNotification* notification = nullptr);
    // Whoever is just hearing of this event isn't told again what is no news: viewers that follow each other come to
    // rest.
    void DispatchChange(const char* event, bool isNews, ZelNotification* notification = nullptr);
    void DismissEditor(ZelViewpointEditor* editor); // ends its drag and forgets it; the editor lives on
    void SaveNewView(ZelViewpoint& viewpoint);      // in its history, once it rests, unless that shows it already

    ZelRef<ZelCallbackManager> _callbackManager;
    ZelRef<ZelGraphicWindow> _window;
    ZelRef<Zel3DViewpoint> _3DViewpoint;
    ZelRef<Zel2DViewpoint> _2DViewpoint, _overlayViewpoint;
    ZelViewpoint *_mainViewpoint = nullptr, *_lastMainViewpoint = nullptr;
    list<zel::ViewpointEdition> _viewpointEditionList; // owned
    ZelViewpointEditor *_2DViewpointEditor = nullptr, *_3DViewpointEditor = nullptr;
    unsigned char _localTransformation = 0;

    // Quality while nothing moves, and while a viewpoint does.
    float _staticLOD, _dynamicLOD;
    int _staticPixelCulling, _dynamicPixelCulling;
    int _record3DHistory = 1, _record2DHistory = 1; // 0: changes of the main viewpoint aren't kept

private:
    template<class Run> void PickAsSet(int style, bool atPixel, float dx, float dy, ZelPickPathList& list, Run run);
    template<class Step> void Tell(ZelManipulator* manipulator, ZelDevice* device, int update, Step step);
    template<class Step> void TellActivation(ZelManipulator* manipulator, ZelDevice* device, Step step);
    void ComeToRest(); // from a drag
    void Build(int width, int height);
    void End(); // also of one that wasn't built to the end
    void MakeDevices();
    void MakeBackground();
    std::array<ZelDevice*, 3> GetDevices() const;
    void InterpretUpdate(const char*, void*, ZelNotification* notification, void*, ZelCallback);
    void ViewpointModified(const char*, void*, ZelNotification*, void*, ZelCallback) { Draw(); }
    void ViewpointDestroyed(const char*, void* viewpoint, ZelNotification*, void*, ZelCallback);
    bool IsMain3D() const;
    bool Shows(const ZelViewpoint& viewpoint) const;
    ZelVizViewer* FindOtherViewer(const ZelViewpoint& viewpoint) const;
    void LeaveLightToOthers();
    ZelViewpoint& GetBrowsedViewpoint() const; // the main one of its kind
    ZelViewpoint* GetViewpointOfPaths() const;
    bool PrepareElement(ZelRepPath& path) const;
    template<class Step> void DrawNow(std::span<ZelRepPath* const> paths, Step draw);
    template<class Step> void UndrawNow(std::span<ZelRepPath* const> paths, Step undraw);
    void SaveInHistory(ZelViewpoint& viewpoint);
    bool IsNewInHistory(ZelViewpoint& viewpoint) const; // unlike the displayed page
    bool HasUnsavedView() const;
    void BrowseHistory(int back);
    void Zoom(float factor);
    Zel3DBoundingSphere GetSphereToFrame(Zel3DViewpoint& viewpoint) const;

    static list<ZelVizViewer> _viewerClass;
    static ZelVizViewer *_currentViewer, *_SelectedViewer;

    const unsigned long _style;
    std::unique_ptr<zel::ViewerAnimations> _animations;
    const std::shared_ptr<ZelVizViewer*> _link = std::make_shared<ZelVizViewer*>(this);
    ViewerInteractiveState _interactiveState = ZelViewerAtRest;
    ZelRef<ZelMouseEvent> _mouseEvent;
    ZelRef<ZelKeyboardEvent> _keyboardEvent;
    ZelRef<ZelIncrementEvent> _spaceEvent;
    ZelRef<ZelViewerEvent> _mouseViewerEvent, _keyboardViewerEvent, _spaceViewerEvent;
    ZelRef<ZelKeyboardDevice> _keyboardDevice;
    ZelRef<ZelMouseDevice> _mouseDevice;
    ZelRef<ZelSpaceDevice> _spaceDevice;
    ZelViewer* _zelViewer = nullptr;
    int _altDrillSelector = 0;

    std::unique_ptr<zel::ManipulatorElection> _election;
    int _saveIndicatorCursor = 0, _pickEditor = 0;
    std::unique_ptr<zel::ViewerBackground> _background;
    float _savedBackgroundColor[3];
    int _fullScreen = 0, _outlineMode = 0;
    ZelManipulator *_manipulatorToActive = nullptr, *_savedPointedManipulator = nullptr;
    ZelVizCursor* _cursorHandler = nullptr;
    ZelVizStatusBarHandler* _statusBarHandler = nullptr;
    ZelVizContextualMenuHandler* _contextualMenuHandler = nullptr;

    ZelSubscription _updateCallback, _deviceActionCallback, _keyboardCallback;
    ZelSubscription _mainDestroyed, _lastMainDestroyed; // they may be no viewpoints of this viewer
    int _drawRequestLocked = 0;
    float _lastUpdateDurationMs = 1000;
    std::unique_ptr<ZelVizDuration> _lastUpdateDuration;
    std::vector<float> _cullingPerformances;

    int _inDrawElementBracket = 0;
    bool _hasFurtiveReps = false; // the picture of the bracket, below its furtive paths
    Zel3DLightSourceRep *_lightSource1 = nullptr, *_lightSource2 = nullptr; // owned
};
