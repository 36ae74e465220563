#pragma once

#include "kernel/core/Screen.h"
#include "kernel/viewpoints/ZelViewpointTypes.h"
#include "kernel/viewpoints/ZelViewport.h"
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <memory>

class ZelDLPool;
class ZelIndicator;
class ZelManipulator;
class ZelPooledDisplayList;
class ZelRep;
class ZelViewer;
class ZelVizViewer;
namespace zel {
class VisuViewpointAnimation;
}

// The priority as the integer by which supports sort their viewpoints, ascending; 0 for anything else.
int ConvertPriority(ZelVPPriority priority);

// A view that a drawing support draws once a frame: lists of reps, seen through a camera. It links the application's
// reps and never owns them.
//
// Any number of changes between BeginModification and EndModification send one VIEWPOINT_MODIFIED, which viewers answer
// with a frame.
//
// The four window values that many operations end with are the width and height in pixels, the pixels per millimetre,
// and a pixel's width divided by its height: of the whole window, also for a viewpoint that has a part of it.
class ZelViewpoint : public ZelEventSubscriber {
    ZEL_CLASS(ZelViewpoint, ZelEventSubscriber)
    ~ZelViewpoint() override;

    // Events; the viewpoint is the callback's data.
    static const char* VIEWPOINT_MODIFIED() { return "ZelViewpointVIEWPOINT_MODIFIEDEvt"; }
    static const char* VIEWPOINT_DESTROYED() { return "ZelViewpointVIEWPOINT_DESTROYEDEvt"; }
    static const char* VIEWPOINT_ANIMATION_STARTED() { return "ZelViewpointVIEWPOINT_ANIMATION_STARTEDEvt"; }
    static const char* VIEWPOINT_ANIMATION_STOPED() { return "ZelViewpointVIEWPOINT_ANIMATION_STOPEDEvt"; }
    ZelCallbackManager* GetCallbackManager() override;

    virtual int Is3D() { return 0; }

    // --- Copies ---
    virtual ZelViewpoint* Clone() const = 0; // the same camera, nothing to show yet
    virtual ZelViewpoint* FullClone() = 0;   // the same camera and reps; null keeps it out of frames
    // A frozen copy for one frame: today's camera and region over the same reps. It sends nothing. Into *target when
    // that is one of the same class; else a new one takes its place, which the caller releases. A viewpoint that was
    // constructed gets the camera alone and keeps its reps, region and viewer.
    virtual ZelViewpoint* Clone(ZelViewpoint** target) const = 0;

    // --- Modification bracket ---
    virtual void BeginModification();
    virtual void EndModification(int notify);
    virtual void Modify();
    int IsInitDone() const { return m_initDone; }        // else the support frames the view when it opens
    bool HasBeenShown() const { return m_hasBeenShown; } // by a frame
    void SetShown() { m_hasBeenShown = true; }

    // --- Animation bracket: whoever moves the view step by step, which else fills the history. Frames inside have the
    //     viewer's dynamic quality. Without a viewer nothing happens ---
    virtual void StartAnimation(void*);
    virtual void StopAnimation(void*);
    int IsAnimated() const { return m_animations > 0; }

    // --- On the way to another view (ZelVizViewer::AnimateViewpoint). Whatever changes the view then counts from its
    //     goal: operations that set one, and brackets, let it arrive at once. Those who compute a change from the
    //     present view, or from what stands where in the picture, do it themselves ---
    bool IsOnItsWay() const { return m_journey != nullptr; }
    ZelRef<ZelViewpoint> Arrive();     // itself, to be kept: listeners may let go of it
    ZelViewpoint* CloneAtGoal() const; // Clone, where this one is going to

    // --- Zoom ---
    virtual float GetZoom() const { return m_zoom; }
    virtual void SetZoom(const float& zoom) = 0;
    virtual float GetMinimumZoomBound() const { return m_minimumZoom; }
    virtual float GetMaximumZoomBound() const { return m_maximumZoom; }
    // Of what SetZoom takes; ZoomIn, the wheel and drags of 3D views go past them.
    virtual void SetZoomBounds(float a, float b);

    // --- Window ---
    virtual void Reframe(float width, float height, float density, float aspect) = 0;
    virtual void CreateViewport(float width, float height, float density, float aspect) = 0;
    virtual void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                                    float height, float density, float aspect) = 0;
    virtual float GetScaleFactor(float width, float height, float density, float aspect) = 0;
    // These two count pixels from the upper left corner. The line of sight leads from the near point to the far one:
    // the eye may be too close to the near one to tell.
    virtual void ComputeModelFromPixel(float x, float y, ZelMathPointf& nearPoint, ZelMathPointf& farPoint, float width,
                                       float height, float density, float aspect) = 0;
    virtual void ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width, float height,
                                       float density, float aspect) = 0;
    virtual void Stretch(int /*x1*/, int /*y1*/, int /*x2*/, int /*y2*/) {} // zooms into a pixel rectangle
    ZelViewport* GetViewport() const { return m_viewport.Get(); }
    void SetViewport(ZelViewport* viewport); // takes over the caller's reference

    // --- Reps: the children of the concrete viewpoint's bags ---
    list<ZelRep>* GetRepList() const { return m_reps; }
    list<ZelRep>* GetDialogRepList() const { return m_dialogReps; } // null in 2D
    list<ZelRep>* GetFurtiveRepList() const { return m_furtiveReps; }
    list<ZelRep>* GetHighlightRepList() const { return m_highlightReps; }
    int IsEmpty() const; // the highlight list doesn't count
    void RefreshBoundingElement();

    // --- Display lists: a culling walk fills one and adds it; drawing renders replay them; the support resets them
    //     after the frame ---
    virtual ZelDLPool* GetDisplayListPool();                           // made on first use
    void SetDisplayListPool(ZelDLPool* pool);                          // shared by all who have it
    ZelPooledDisplayList* GetPooledDisplayList(unsigned int slot = 0); // a free one, by the content of the walk
    ZelPooledDisplayList* GetPooledDisplayList3D(unsigned int slot) { return GetPooledDisplayList(slot); }
    ZelPooledDisplayList* GetPooledDisplayList2D(unsigned int slot) { return GetPooledDisplayList(slot); }
    ZelPooledDisplayList* GetDisplayListToFill() const { return m_displayListToFill; }
    void SetDisplayListToFill(ZelPooledDisplayList* displayList) { m_displayListToFill = displayList; }
    void AddFilledDisplayList(ZelPooledDisplayList* displayList); // once only
    const list<ZelPooledDisplayList>& GetFilledDisplayList() const { return m_filledDisplayLists; }
    void GiveFilledDisplayLists(ZelViewpoint& other);
    void ResetFilledDisplayLists(); // empties them and gives them back to their pools
    void ResetFilledDisplayListList() { ResetFilledDisplayLists(); }

    // --- State without events ---
    void SetViewer(ZelVizViewer* viewer);
    ZelVizViewer* GetVizViewer() const { return m_viewer ? *m_viewer : nullptr; } // copies have it too, while it lives
    ZelViewer* GetViewer() const;                   // the application's viewer object around it
    void SetShowSpace(int on) { m_showSpace = on; } // 0 shows what is hidden
    int IsShowSpace() const { return m_showSpace; }
    int GetPriority() const { return m_priority; }
    void SetPriority(ZelVPPriority priority) { m_priority = ConvertPriority(priority); } // before it is added
    void SetPrintingState(int state) { m_printingState = state; }                        // only kept
    int GetPrintingState() const { return m_printingState; }
    void SetStretched(int on) { m_stretched = on; }
    int IsStretched() const { return m_stretched; }
    float GetStretchFactor() const { return m_stretchFactor; } // extra width of the region
    void SetStretchFactor(float factor) { m_stretchFactor = factor; }
    void SetRenderingStyle(int set) { m_renderingStyle = set; } // a set of rendering styles, or -1
    int GetRenderingStyle() const { return m_renderingStyle; }

    // The part of the window that the view is stretched to. Set it after AddViewpoint of the viewer, which clears it.
    using Rectangle = zel::Screen::Rectangle;
    const Rectangle& GetStretchRectangle() const { return m_stretchRectangle; }
    void SetStretchRectangle(const Rectangle& rectangle);
    // What of the window this view is drawn on, and how; or of a picture, where the part has its place in proportion.
    zel::Screen GetScreen(const zel::Screen& window) const
    {
        zel::Screen own = m_stretchRectangle.IsSet() ? window.GetPart(GetRectangleOn(window)) : window;
        own.aspect *= m_stretchFactor;
        return own;
    }

    // --- Indicator, which viewers take over when the viewpoint becomes their main one ---
    virtual void AttachIndicator(ZelIndicator* indicator);
    void AttachDefaultIndicator();
    void ResetIndicator();
    static void ForgetIndicator(const ZelManipulator* indicator); // it ends: the default one serves again
    ZelIndicator* GetIndicator() const { return m_indicator; }
    int IsDefaultIndicatorAttached() const { return m_defaultIndicator; }

    void UnreferenceViewpointFromManager(); // tells the application's manager that this one ends

protected:
    ZelViewpoint() = default;
    explicit ZelViewpoint(float zoom) : m_zoom(zoom), m_initDone(1) {}
    ZelViewpoint(const ZelViewpoint& other); // a view of its own: no reps, events, indicator
    ZelViewpoint& operator=(const ZelViewpoint& other);
    void Freeze(const ZelViewpoint& source);    // what a frozen copy takes from its source
    void CopyState(const ZelViewpoint& source); // of that what doesn't lead to other objects
    void Dispatch(const char* event, ZelNotification* notification);
    zel::VisuViewpointAnimation* GetJourney() const { return m_journey; } // to another view, or null

    list<ZelRep>*m_reps = nullptr, *m_dialogReps = nullptr, *m_furtiveReps = nullptr, *m_highlightReps = nullptr;
    ZelRef<ZelViewport> m_viewport;
    float m_zoom = 1;
    float m_stretchFactor = 1;
    float m_minimumZoom = 1e-10f, m_maximumZoom = 1e10f;
    Rectangle m_stretchRectangle;

private:
    friend class zel::VisuViewpointAnimation;
    Rectangle GetRectangleOn(const zel::Screen& picture) const;
    void SetIndicator(ZelIndicator* indicator, int isDefault);
    void Announce();
    void LetWindowRest(); // when nobody else moves it

    std::shared_ptr<ZelVizViewer*> m_viewer; // what it holds is null once the viewer has ended
    ZelIndicator* m_indicator = nullptr;     // not owned
    ZelDLPool* m_displayListPool = nullptr;
    ZelPooledDisplayList* m_displayListToFill = nullptr;
    list<ZelPooledDisplayList> m_filledDisplayLists;
    ZelRef<ZelCallbackManager> m_callbackManager; // from the first subscription on
    int m_animations = 0;
    zel::VisuViewpointAnimation* m_journey = nullptr; // ends with itself, or with the viewpoint's next change
    bool m_movesWindow = false;                       // unlike copies that were made meanwhile
    int m_modificationDepth = 0;
    int m_pending = 0; // a change waits for the end of the bracket
    int m_initDone = 0;
    bool m_hasBeenShown = false; // copies begin unseen
    int m_showSpace = 1;
    int m_priority = 0;
    int m_printingState = 1;
    int m_stretched = 0;
    int m_defaultIndicator = 0;
    int m_renderingStyle = -1;
};
