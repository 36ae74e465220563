#pragma once

#include "kernel/selection/ZelVizSelectionTrapManager.h"

// From where the button is pressed to where it is released; a click has one point only. The rectangle stays in the
// viewpoint where it began.
class ZelVizRectangularSelectionTrap : public ZelVizSelectionTrapManager {
public:
    unsigned int GetSelectionTrapStyle() const override { return Rectangular; }
    HRESULT BeginManipulate(ZelViewerEvent* event) override;
    HRESULT Manipulate(ZelViewerEvent* event) override;
    HRESULT EndManipulate(ZelViewerEvent* event) override;

private:
    Zel2DCustomRep* MakeFeedback() const override;
    void SetCorner(ZelViewerEvent* event);
};
