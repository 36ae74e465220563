#pragma once

#include "kernel/viewers/ViewpointManipulation.h"
#include "kernel/viewers/ZelViz2DViewer.h"

// A 2D viewer that navigates by itself, for windows inside other programs. Its father gets the keys, too.
class ZelViz2DWebViewer : public ZelViz2DViewer {
    ZEL_CLASS(ZelViz2DWebViewer, ZelViz2DViewer)
    ZelViz2DWebViewer(const ZelString& name, const int width, const int height, const unsigned long style);
    ~ZelViz2DWebViewer() override { m_manipulation.Stop(); }
    void InterpretKeybdEvent(const char* event, void* data, ZelNotification* key, void* clientData,
                             ZelCallback id) override;
    void SetMainViewpoint(ZelViewpoint* viewpoint) override;

    // What the next drag does, until it ends. NoManipulation takes it back. So does another main viewpoint, or whoever
    // sets an indicator in the foreground.
    enum ViewpointManipulationType : int { NoManipulation = 0, Pan = 1, Zoom = 2, ZoomIntoArea = 3 };
    virtual void SetViewpointManipulation(const ViewpointManipulationType type);
    ZelIndicator* SetIndicator(ZelIndicator* indicator, const ZelViewerPlacement placement) override;
    void UnreferenceManipulator(ZelManipulator* manipulator) override;
    ZEL_VIEWER_EVENT(ZelViz2DWebViewer, NAVIGATION_VIEWPOINT_ACTION_ENDED)
    using ZelVizViewer::EndManipulate;
    virtual void EndManipulate(ZelCommand* indicator, ZelNotification*, void*); // the drag is over

private:
    zel::ViewpointManipulation m_manipulation{*this};
};
