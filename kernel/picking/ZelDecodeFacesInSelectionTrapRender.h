#pragma once

#include "kernel/picking/ZelPickingZoneRender.h"

// Finds the faces that have a corner in the zone: a path for each, with the number of the face and the corner nearest
// to the pointer. Reps without faces make one path, as in a pick of what isn't outside.
class ZelDecodeFacesInSelectionTrapRender : public ZelPickingNoOutsideRender {
    ZEL_CLASS(ZelDecodeFacesInSelectionTrapRender, ZelPickingNoOutsideRender)
    ZelDecodeFacesInSelectionTrapRender(const ZelSupport& support, float x, float y, float dx, float dy,
                                        ZelPickPathList& list)
        : ZelPickingNoOutsideRender(support, x, y, dx, dy, list)
    {
        AskEveryElement();
    }

    using ZelPickingNoOutsideRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element, int mode) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, int element) override;
    int IsDrawable(int element) override;
    void DrawZelViz3DFace(ZelViz3DFace* face) override;
    using ZelPickingNoOutsideRender::DrawZelVizUV3DFace;
    void DrawZelVizUV3DFace(ZelVizUV3DFace* face) override; // its own corners, however finely it is drawn
};
