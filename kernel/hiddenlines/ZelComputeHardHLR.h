#pragma once

#include "kernel/hiddenlines/ZelVisibilityComputation.h"

// The computation in the back buffer of the current viewer's window; nothing without one. The next frame draws over it.
class ZelComputeHardHLR : public ZelVisibilityComputation {
public:
    ZelComputeHardHLR(Zel3DViewpoint* viewpoint, void* data, ZelGraphicAttributeSet* attributes)
        : ZelVisibilityComputation(viewpoint, data, attributes)
    {
    }
    void Compute(int record, int outlines, Callback::Plain callback);

    // Of the current viewer's window. Without one the first two stay as they are, and the others are 0.
    static void GetMMInSupportUnitAndRatioWH(float& density, float& ratio);
    static void GetWidthAndHeight(float& width, float& height);
    static void ClearGraphicWindow();
};
