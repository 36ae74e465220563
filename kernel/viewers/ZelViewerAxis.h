#pragma once

#include "kernel/viewers/ZelViewerLayer.h"

class Zel3DAxisRepWithOutFilter;

// Three labelled arrows in a corner of the window. They turn with the main 3D viewpoint. A click on them, when they can
// be picked, tells the viewer.
class ZelViewerAxis {
public:
    ZelViewerAxis(ZelVizViewer& viewer, bool pickable);
    ~ZelViewerAxis();
    void SetPickable(bool pickable);
    ZelManipulator* GetManipulator() const { return m_manipulator; }

private:
    void Update();

    ZelVizViewer& m_viewer;
    Zel3DAxisRepWithOutFilter* const m_rep; // both owned
    ZelManipulator* const m_manipulator;
    std::unique_ptr<ZelViewerLayer<Zel3DViewpoint>> m_layer;
    ZelSubscription m_resized, m_moved;
};
