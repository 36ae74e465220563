#pragma once

#include "kernel/viewers/ZelVizViewer.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <map>
#include <memory>
#include <set>

class Zel2DBoundingBox;
class Zel2DViewpointEditor;
class ZelBasic3DViewpointEditor;
class ZelMathPlane;

// The viewer for drawings. While its view moves it draws faster and coarser; each view that stays gets into the
// history.
class ZelViz2DViewer : public ZelVizViewer {
    ZEL_CLASS(ZelViz2DViewer, ZelVizViewer)
    ZelViz2DViewer(const ZelString& name, const int width, const int height, const unsigned long style);
    ~ZelViz2DViewer() override;
    void Create(_WidgetRec* widget) override; // with default editors, when SetLocalTransformation asks for them

    void SetMainViewpoint(ZelViewpoint* viewpoint) override;
    void RestoreLastMainViewpoint() override;
    virtual void ViewpointChanged(const char* event, void* viewpoint, ZelNotification*, void* motion, ZelCallback);

    // --- What is shown. Without a window nothing is, and points stay as they are ---
    virtual void ReframeOn(const float xmin, const float xmax, const float ymin, const float ymax);
    void ReframeAllViewpoints() override; // the main drawing, and all others that reach into its window
    virtual void GetViewport(float& xmin, float& xmax, float& ymin, float& ymax) const;
    virtual Zel2DBoundingBox GetGlobal2DBoundingBox();
    virtual ZelMathPoint2Df GetPixelCoordinates(const ZelMathPoint2Df& point) const;
    virtual ZelMathPoint2Df GetModelCoordinates(const ZelMathPoint2Df& pixel) const;

    // From now on the main 3D viewpoint looks at this plane from straight above, at what the drawing shows.
    void SetPlane(const ZelMathPlane& plane);
    void Update3DMainViewpoint(const char*, void*, ZelNotification*, void*, ZelCallback) { LookAtPlane(); }

private:
    void FollowMotion(ZelViewpoint& viewpoint);
    void LookAtPlane();

    // Start, modification and end of the motion of each drawing that has been in use, and its own end.
    std::map<const ZelViewpoint*, std::array<ZelSubscription, 4>> _viewpointCallbacks;
    std::set<const ZelViewpoint*> _moving;          // those that were the main drawing when they started
    std::array<ZelSubscription, 2> _planeCallbacks; // the drawing moves, or its window gets another size
    std::unique_ptr<ZelMathPlane> _plane;
    Zel2DViewpointEditor* _defaultViewpointEditor = nullptr;        // both owned
    ZelBasic3DViewpointEditor* _default3DViewpointEditor = nullptr; // for scenes in place of the drawing
};
