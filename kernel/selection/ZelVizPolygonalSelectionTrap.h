#pragma once

#include "kernel/selection/ZelVizSelectionTrapManager.h"
#include "platform/mathematics/ZelMathVector.h"

// Each press adds a corner, a double click ends the polygon. No side may cross another one: a corner that would make it
// isn't taken, and the cursor tells. The corners stay on the model while the user pans, zooms and resizes the window.
// The completed points are measured upwards from the bottom of the window.
class ZelVizPolygonalSelectionTrap : public ZelVizSelectionTrapManager {
public:
    ~ZelVizPolygonalSelectionTrap() override;
    unsigned int GetSelectionTrapStyle() const override { return Polygonal; }

    // The trap takes all of them, Move only while there is a polygon.
    HRESULT Preactivate(ZelViewerEvent*) override { return E_FAIL; }
    HRESULT EndPreactivate(ZelViewerEvent*) override { return E_FAIL; }
    HRESULT Activate(ZelVizViewer* viewer, ZelViewerEvent* event) override;
    HRESULT BeginManipulate(ZelViewerEvent* event) override;
    HRESULT Manipulate(ZelViewerEvent*) override { return E_FAIL; }
    HRESULT EndManipulate(ZelViewerEvent*) override { return E_FAIL; }
    HRESULT Move(ZelViewerEvent* event) override;
    HRESULT MoveOver(ZelViewerEvent* event) override { return Move(event); }
    HRESULT Edit(ZelViewerEvent* event) override;
    HRESULT EndEdit(ZelViewerEvent*) override { return E_FAIL; }

private:
    void Reset() override;
    Zel2DCustomRep* MakeFeedback() const override;
    bool IsPolygonValid(bool closes) const; // the last side, and the one back to the start
    void DragTo(ZelMathPoint2Df pixel);     // the last corner, which follows the pointer
    void SetMainViewpoint(ZelViewpoint* viewpoint);
    void ShowValidity(bool isValid);
    void ViewpointModifiedCB(const char*, void*, ZelNotification*, void*, ZelCallback);
    void ViewpointDestroyCB(const char*, void*, ZelNotification*, void*, ZelCallback);

    ZelViewpoint* m_viewpoint = nullptr; // where the polygon is drawn
    std::vector<ZelMathPointf> m_places; // of the corners in it
    ZelSubscription m_modified, m_destroyed, m_resized;
    bool m_isRefused = false; // the cursor says so
    int m_cursor = 0;         // before
};
