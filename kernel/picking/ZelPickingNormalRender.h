#pragma once

#include "kernel/picking/ZelPickingRender.h"

// A simple pick that gives the normal of curved faces: what their vertices say, in between. A face makes one path for
// each crossing.
class ZelPickingNormalRender : public ZelPickingRender {
    ZEL_CLASS(ZelPickingNormalRender, ZelPickingRender)
    ZelPickingNormalRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list);
    ZelPickingNormalRender(const ZelPickingNormalRender&) = default;

protected:
    ZelPickingRender* MakeChild() const override { return new ZelPickingNormalRender(*this); }
    bool FindNormal(const float* a, const float* b, const float* c, const ZelMathPointf& point,
                    ZelMathVectorf& normal) override;
};
