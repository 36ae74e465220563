#pragma once

#include "kernel/hiddenlines/VisibilityComputation.h"

// The computation in a picture of its own, as large as the reference support.
class ZelComputeHRV : public zel::VisibilityComputation {
public:
    ZelComputeHRV(Zel3DViewpoint* viewpoint, ZelSupport* referenceSupport, void* data,
                  ZelGraphicAttributeSet* attributes);
    ~ZelComputeHRV() override;

    // Without `record` the callbacks see what is in the view, and the results stay. Outlines: also the silhouettes of
    // solids, as lines.
    void Compute(int record, int outlines, Callback callback, unsigned int options = 0);
    void Compute(int record, int outlines, Callback callback, VizCallback vizCallback, unsigned int options = 0);
    void ClearGraphicWindow();

    // Of the last computation made: pixels per millimetre and a pixel's width by its height; the size in pixels.
    static void GetMMInSupportUnitAndRatioWH(float& density, float& ratio);
    static void GetWidthAndHeight(float& width, float& height);

protected:
    void BeforeDrawing(ZelSupport& support, Zel3DViewpoint& viewpoint) override;

private:
    ZelRef<ZelPixelImage> m_target;
    ZelRef<ZelSupport> m_support; // empty without a driver: nothing is computed
};
