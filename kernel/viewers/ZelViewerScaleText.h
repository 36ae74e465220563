#pragma once

#include "kernel/viewers/ZelViewerLayer.h"

class Zel2DAnnotationTextRep;

// How much larger than in the model things are on the screen, as a number in the window. Only parallel views have one.
class ZelViewerScaleText {
public:
    explicit ZelViewerScaleText(ZelVizViewer& viewer);
    ~ZelViewerScaleText();
    void Update();

private:
    void RemoveText();

    ZelVizViewer& m_viewer;
    ZelViewerLayer<Zel2DViewpoint> m_layer;
    Zel2DAnnotationTextRep* m_text = nullptr; // owned
    ZelSubscription m_resized, m_moved;
};
