#pragma once

#include "kernel/viewers/ViewerLayer.h"

class Zel3DAxisRepWithOutFilter;

namespace zel {
// Three labelled arrows in a corner of the window. They turn with the main 3D viewpoint. A click on them, when they can
// be picked, tells the viewer.
class ViewerAxis {
public:
    ViewerAxis(ZelVizViewer& viewer, bool pickable);
    ~ViewerAxis();
    void SetPickable(bool pickable);
    ZelManipulator* GetManipulator() const { return m_manipulator; }

private:
    void Update();

    ZelVizViewer& m_viewer;
    Zel3DAxisRepWithOutFilter* const m_rep; // both owned
    ZelManipulator* const m_manipulator;
    std::unique_ptr<ViewerLayer<Zel3DViewpoint>> m_layer;
    ZelSubscription m_resized, m_moved;
};
}
