#pragma once

#include "kernel/selection/ZelVizSelectionTrapManager.h"

// The way of the pointer while the button is held, with a point as soon as it has left the pick window around the last
// one.
class ZelVizFreeHandSelectionTrap : public ZelVizSelectionTrapManager {
public:
    unsigned int GetSelectionTrapStyle() const override { return FreeHand; }
    HRESULT BeginManipulate(ZelViewerEvent* event) override;
    HRESULT Manipulate(ZelViewerEvent* event) override;
    HRESULT EndManipulate(ZelViewerEvent* event) override;

private:
    Zel2DCustomRep* MakeFeedback() const override;
    bool AddPoint(ZelViewerEvent* event);
};
