#pragma once

#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelSubscription.h"

class Zel3DScalePlaneRep;
class ZelViz3DViewer;

namespace zel {
// A ruler in the scene. In a parallel view it keeps the picture at its scale.
class ViewerScalePlane {
public:
    struct Size { // values that aren't above 0 become those of the rep
        float scale, width, height, widthStep, heightStep;
    };
    ViewerScalePlane(ZelViz3DViewer& viewer, const Size& size, bool inScene);
    ~ViewerScalePlane();
    void Update(); // the main 3D viewpoint has changed

private:
    void Make(const Size& size);
    void Remove();
    void Place();
    void KeepScale();

    ZelViz3DViewer& m_viewer;
    const bool m_inScene;
    ZelRef<Zel3DViewpoint> m_viewpoint;  // where it stands, and there is room for it
    Zel3DScalePlaneRep* m_rep = nullptr; // owned
    bool m_isPerspective = false;        // when it was made: it looks different there
    ZelSubscription m_resized;
};
}
