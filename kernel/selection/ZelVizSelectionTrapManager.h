// Selection traps: zones that the user draws in a viewer to choose what lies in them.
#pragma once

#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelSubscription.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <memory>
#include <vector>

class Zel2DCustomRep;
class Zel2DRep;
class ZelGraphicAttributeSet;
class ZelViewerEvent;
class ZelViewpoint;
class ZelViewpointEditor;
class ZelVizViewer;

// Comes with TRAP_COMPLETED. The points are pixels of the window, x and y each: y upwards for a polygon, else
// downwards, as ZelVizViewer::Pick takes them.
class ZelVizSelectionTrapDefinitionEvent : public ZelNotification {
public:
    ZelVizSelectionTrapDefinitionEvent(int count, const float* points);
    int GetNbControlPoints() const { return int(m_points.size() / 2); }
    const float* GetControlPoints() const { return m_points.empty() ? nullptr : m_points.data(); }

private:
    std::vector<float> m_points;
};

// The owner hands on what the pointer does in a viewer, from Activate on. The trap draws itself over the scene, and
// when the user has finished it, TRAP_COMPLETED tells the points. Then the same trap can be drawn again. It forgets a
// viewer that dies.
class ZelVizSelectionTrapManager : public ZelCallbackManager {
public:
    enum Style : unsigned int { Rectangular = 1, Polygonal = 2, FreeHand = 3 };
    static ZelVizSelectionTrapManager* CreateSelectionTrapManager(unsigned int style); // null for any other style
    ~ZelVizSelectionTrapManager() override;
    static const char* TRAP_COMPLETED();
    virtual unsigned int GetSelectionTrapStyle() const = 0;

    // S_OK: the event is free for others. Anything else: the trap has taken it.
    virtual HRESULT Preactivate(ZelViewerEvent*) { return S_OK; }
    virtual HRESULT EndPreactivate(ZelViewerEvent*) { return S_OK; }
    virtual HRESULT Activate(ZelVizViewer* viewer, ZelViewerEvent* event);
    virtual HRESULT EndActivate(ZelViewerEvent*) { return S_OK; }
    virtual HRESULT BeginManipulate(ZelViewerEvent* event) = 0;
    virtual HRESULT Manipulate(ZelViewerEvent* event) = 0;
    virtual HRESULT EndManipulate(ZelViewerEvent* event) = 0;
    virtual HRESULT Move(ZelViewerEvent*) { return S_OK; }
    virtual HRESULT MoveOver(ZelViewerEvent*) { return S_OK; }
    virtual HRESULT Edit(ZelViewerEvent*) { return S_OK; }
    virtual HRESULT EndEdit(ZelViewerEvent*) { return S_OK; }

    HRESULT EraseTrap(); // from the screen; E_FAIL: it isn't there
    // False gives up what was drawn so far. Traps complete themselves; whoever is told may release them.
    void TerminateTrap(bool isCompleted);

protected:
    using Points = std::vector<ZelMathPoint2Df>;

    virtual void InitializeTrap(ZelVizViewer& viewer);
    virtual void Reset(); // as new; also when the viewer dies

    virtual Zel2DCustomRep* MakeFeedback() const = 0; // what shows the points
    void DrawSelectionTrap();                         // in place of what was there
    void RefreshSelectionTrap();                      // in the next frame, unless it was erased
    static void AddLine(Zel2DCustomRep& rep, const Points& points, const ZelGraphicAttributeSet& look);
    static ZelGraphicAttributeSet GetLook();

    static bool GetPosition(ZelViewerEvent* event, ZelMathPoint2Df& position);
    ZelMathPoint2Df ToOverlay(const ZelMathPoint2Df& pixel) const;
    Points ToOverlay(const Points& pixels) const;
    static void Clamp(ZelMathPoint2Df& pixel, const ZelViewpoint& viewpoint, float windowHeight); // into its area
    ZelViewpoint*
    FindViewpoint(const ZelMathPoint2Df& pixel) const; // that has the pixel in an area of its own, or null
    float GetWindowHeight() const;

    // What would turn the view away under the trap is locked while it is drawn.
    void LockEditors(int locks2D, int locks3D); // those that serve now, too
    void UnlockEditors();

    ZelVizViewer* m_viewer = nullptr;
    Points m_points; // in pixels, y downwards

private:
    void SwapCB(const char*, void*, ZelNotification*, void*, ZelCallback);
    void ViewerDestroyedCB(const char*, void*, ZelNotification*, void*, ZelCallback);
    void MakeTrap();
    void DestroyTrap();
    void Show(bool isShown);

    Zel2DRep* m_feedback = nullptr;                             // ends with Destroy
    std::vector<std::shared_ptr<ZelViewpointEditor*>> m_locked; // null inside once one has ended
    ZelSubscription m_swap, m_viewerDestroyed;
};
