#pragma once

#include "kernel/frames/ZelPass.h"

// Records what hides others in the viewer's main viewpoint.
class ZelPassOcclusionCulling : public ZelPass {
    ZEL_CLASS(ZelPassOcclusionCulling, ZelPass)
    using ZelPass::ZelPass;

protected:
    void Execute(ZelFrameData* frame) override;
};

// Draws it; the driver keeps the depths for the culling that follows. The picture is cleared again after that.
class ZelPassOcclusionDrawing : public ZelPass {
    ZEL_CLASS(ZelPassOcclusionDrawing, ZelPass)
    ZelPassOcclusionDrawing(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};

// Both in one, for passes that an application puts together itself.
class ZelPassOcclusion : public ZelPass {
    ZEL_CLASS(ZelPassOcclusion, ZelPass)
    ZelPassOcclusion(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};
