#pragma once

#include "kernel/viewers/ZelVizViewer.h"

class ZelViewpointIndicator;

enum ViewpointManipulationType : int {
    ZelExamineViewpoint = 0,
    ZelTurnViewpointAboutAxis = 1,
    ZelDefineViewpoint = 2,
    ZelPanViewpoint = 3,
    ZelZoomViewpoint = 4,
    ZelTiltViewpoint = 5,
    ZelZoomIntoArea = 6,
    ZelFlyViewpoint = 7,
    ZelWalkViewpoint = 8
};

namespace zel {
// One motion of the main viewpoint that users choose from a menu: their next drag with button 1 does it, whatever lies
// under the pointer. Belongs to the viewer, which is told the end of the drag by a ZelEndManipulate.
class ViewpointManipulation {
public:
    explicit ViewpointManipulation(ZelVizViewer& viewer) : m_viewer(viewer) {}
    ViewpointManipulation(const ViewpointManipulation&) = delete;
    ViewpointManipulation& operator=(const ViewpointManipulation&) = delete;
    ~ViewpointManipulation() { Stop(); }

    ZelViewpointIndicator* Start(ZelViewpointEditor* editor); // takes it over, in place of the one before
    void Stop();
    void Forget(const ZelManipulator* manipulator);            // when it ends
    ZelViewpointEditor* GetEditor() const { return m_editor; } // null when nothing was chosen

private:
    ZelVizViewer& m_viewer;
    ZelViewpointEditor* m_editor = nullptr; // both owned
    ZelViewpointIndicator* m_indicator = nullptr;
    ZelIndicator* m_before = nullptr;
};
}
