#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/viewers/ViewerLayer.h"

#include <vector>

class Zel2DBagRep;
class Zel2DCustomRep;

namespace zel {
// The gradient behind the scene, made of the window's background colour. It follows the size of the window.
class ViewerBackground {
public:
    explicit ViewerBackground(ZelVizViewer& viewer);
    ~ViewerBackground();

    void Show(bool on);
    bool IsShown() const { return m_layer != nullptr; }
    void Update(); // the size or the colour has changed
    Zel2DBagRep* GetBag() const { return m_bag.get(); }

    enum Style : int { TwoBands = 0, LightBand = 2 };
    void SetStyle(Style style) { m_style = style; }

private:
    ZelVizViewer& m_viewer;
    const ZelOwned<Zel2DBagRep> m_bag;
    Zel2DCustomRep* m_rep;                                // in it
    std::unique_ptr<ViewerLayer<Zel2DViewpoint>> m_layer; // while it is shown
    ZelSubscription m_resized;
    Style m_style = TwoBands;
};
}
