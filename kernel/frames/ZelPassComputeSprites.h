#pragma once

#include "kernel/frames/ZelPass.h"

// Draws the picture that following frames start from, whenever the support asks for a new one.
class ZelPassComputeSprites : public ZelPass {
    ZEL_CLASS(ZelPassComputeSprites, ZelPass)
    ZelPassComputeSprites(ZelSupport* support, const char* name) : ZelPass(support, name)
    {
        UseGraphicsPipe();
        LockSupport(); // until the culling has walked the sprites
    }

protected:
    void Execute(ZelFrameData* frame) override;
};
