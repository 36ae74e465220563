#pragma once

#include "kernel/viewers/ViewpointManipulation.h"

#include <array>
#include <map>
#include <set>

class Zel2DViewpointEditor;
class Zel3DBoundingSphere;
class ZelBasic3DViewpointEditor;
class ZelVRImmersionManager;
namespace zel {
class ViewerAxis;
class ViewerScalePlane;
class ViewerScaleText;
}

// The viewer for work in 3D. While its viewpoints move it draws faster and coarser.
class ZelViz3DViewer : public ZelVizViewer {
    ZEL_CLASS(ZelViz3DViewer, ZelVizViewer)
    ZelViz3DViewer(const ZelString& name, const int width, const int height, const unsigned long style);
    ~ZelViz3DViewer() override;
    void Create(_WidgetRec* widget) override; // with default editors, when SetLocalTransformation asks for them

    // --- Events ---
    ZEL_VIEWER_EVENT(ZelViz3DViewer, NAVIGATION_GROUND_CHANGE)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, VIEWPORT_EVENT) // sent by nobody here, as the next two
    ZEL_VIEWER_EVENT(ZelViz3DViewer, ROTATE_EVENT)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, POSITION_EVENT)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, NAVIGATION_WALK_ACTIVATED)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, NAVIGATION_FLY_ACTIVATED)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, NAVIGATION_TURN_AROUND_ACTIVATED)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, NAVIGATION_VIEWPOINT_ACTION_ENDED)
    ZEL_VIEWER_EVENT(ZelViz3DViewer, NAVIGATION_3D_PICKING) // nor this one

    // --- Main viewpoint. While an editor of another kind than 3D drives it, the light is dim and fog is on ---
    void SetMainViewpoint(ZelViewpoint* viewpoint) override;
    void RestoreLastMainViewpoint() override;
    void MainViewpointChanged(ZelCommand*, ZelNotification*, void*); // from 3D to 2D and back
    virtual void ViewpointChanged(const char* event, void* viewpoint, ZelNotification*, void* motion, ZelCallback);
    void PreviousViewpoint(ZelCommand*, ZelNotification*, void*) { DisplayPreviousViewpoint(); }
    void NextViewpoint(ZelCommand*, ZelNotification*, void*) { DisplayNextViewpoint(); }
    virtual void ReframeOn(const Zel3DBoundingSphere& sphere);
    Zel3DBoundingSphere GetGlobalBoundingSphere() const;

    // --- Navigation ---
    enum NavigationStyle : int { TurnAround = 0, Walk = 1, Fly = 2 };
    virtual void SetNavigationStyle(const int style);
    virtual int GetNavigationStyle() { return _navigationStyle; }
    void ChangeFlySpeed(int step); // above 0 faster, else slower
    void SetGround(const ZelMathDirectionf& vertical, const ZelMathDirectionf& north);
    ZelMathDirectionf GetVertical() const;
    const ZelMathDirectionf& GetNorth() const { return _north; }
    virtual void SetDefault2DViewpointEditor(Zel2DViewpointEditor* editor); // takes it over, and ends the one before

    // --- Motions that users choose from a menu: the next drag with button 1 does it, and ends it. So does another main
    //     viewpoint, or whoever sets an indicator in the foreground ---
    virtual void StartViewpointManipulation(const ViewpointManipulationType type);
    virtual void StopViewpointManipulation();
    ZelIndicator* SetIndicator(ZelIndicator* indicator, const ZelViewerPlacement placement) override;
    void UnreferenceManipulator(ZelManipulator* manipulator) override;
    ZelViewpointEditor* GetManipulatedViewpointEditor() const { return _manipulation.GetEditor(); } // or null
    using ZelVizViewer::EndManipulate;
    virtual void EndManipulate(ZelCommand* indicator, ZelNotification*, void*); // the drag is over

    // --- Overlays. They follow the main 3D viewpoint ---
    virtual void SetReferenceAxis(int on); // arrows in a corner
    virtual int IsReferenceAxis() { return _isAxisWanted; }
    void SetAxisPickable(int on); // then a click on them switches between 3D and 2D
    int IsAxisPickable() const { return _isAxisPickable; }
    void SetCurrentScaleDisplay(int on); // the scale of parallel views, as a number
    void RefreshCurrentScaleTextRep();
    // A ruler: its scale, size and steps. In a parallel view the picture keeps the scale.
    void ActivateScalePlane(const int on, const float scale, const float width, const float height, const int inScene,
                            const float widthStep, const float heightStep) override;
    int IsScalePlaneActivated() const override { return _scalePlane != nullptr; }

    ZelVRImmersionManager* GetVRImmersionManager() const { return _immersionManager.Get(); }

    // --- Handed on to the window ---
    // Up to 6 planes, in place of those before. What lies on a normal's side is kept.
    void AddClippingPlane(const int count, const float* points, const float* normals, const int mode);
    void RemoveClippingPlane();
    void AddCullingBox(const int count, const float* points, const float* normals); // 6, normals outwards
    void RemoveCullingBox() { AddCullingBox(0, nullptr, nullptr); }
    int IsFogOn() const; // noted for the application: no picture shows it
    void SetFogMode(const int mode);

private:
    void FollowMotion(ZelViewpoint& viewpoint);
    void StartMotion(const ZelViewpoint& viewpoint, bool is3D);
    void StopMotion(const ZelViewpoint& viewpoint);
    void UpdateLighting();
    void WaitForClicksOnAxis();

    // Start, modification and end of the motion of each viewpoint that the viewer follows, and its own end.
    std::map<const ZelViewpoint*, std::array<ZelSubscription, 4>> _viewpointCallbacks;
    ZelRef<ZelNotification> _navigationNotification;
    ZelRef<ZelVRImmersionManager> _immersionManager;
    int _navigationStyle = TurnAround;
    ZelMathDirectionf _north{0, 1, 0};
    ZelBasic3DViewpointEditor* _default3DViewpointEditor = nullptr; // both owned
    Zel2DViewpointEditor* _default2DViewpointEditor = nullptr;
    zel::ViewpointManipulation _manipulation{*this};

    std::unique_ptr<zel::ViewerAxis> _axis; // these three while they are shown
    std::unique_ptr<zel::ViewerScaleText> _scaleText;
    std::unique_ptr<zel::ViewerScalePlane> _scalePlane;
    int _isAxisWanted = 1, _isAxisPickable = 0, _isScaleWanted;

    // The first viewpoint that starts to move makes the picture coarse, and the last one that stops makes it fine
    // again.
    std::set<const ZelViewpoint*> _moving;

    int _ambientOverridden = 0;
};
