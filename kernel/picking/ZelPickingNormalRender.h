#pragma once

#include "kernel/picking/ZelPickingRender.h"

// A simple pick that gives the normals of surfaces: what curved ones say at their vertices, in between, or the one that
// a plane face has. A curved surface makes one path for each crossing.
class ZelPickingNormalRender : public ZelPickingRender {
    ZEL_CLASS(ZelPickingNormalRender, ZelPickingRender)
    ZelPickingNormalRender(const ZelSupport& support, float x, float y, float dx, float dy, ZelPickPathList& list);
};
