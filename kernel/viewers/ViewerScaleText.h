#pragma once

#include "kernel/viewers/ViewerLayer.h"

class Zel2DAnnotationTextRep;

namespace zel {
// How much larger than in the model things are on the screen, as a number in the window. Only parallel views have one.
class ViewerScaleText {
public:
    explicit ViewerScaleText(ZelVizViewer& viewer);
    ~ViewerScaleText();
    void Update();

private:
    void RemoveText();

    ZelVizViewer& m_viewer;
    ViewerLayer<Zel2DViewpoint> m_layer;
    Zel2DAnnotationTextRep* m_text = nullptr; // owned
    ZelSubscription m_resized, m_moved;
};
}
