#pragma once

#include "kernel/hiddenlines/VisibilityComputation.h"

// The computation of what the current viewer's window would show, whose own picture stays; nothing without one.
class ZelComputeHardHLR : public zel::VisibilityComputation {
public:
    ZelComputeHardHLR(Zel3DViewpoint* viewpoint, void* data, ZelGraphicAttributeSet* attributes)
        : zel::VisibilityComputation(viewpoint, data, attributes)
    {
    }
    void Compute(int record, int outlines, Callback::Plain callback);

    // Of the current viewer's window. Without one the first two stay as they are, and the others are 0.
    static void GetMMInSupportUnitAndRatioWH(float& density, float& ratio);
    static void GetWidthAndHeight(float& width, float& height);
    static void ClearGraphicWindow();
};
