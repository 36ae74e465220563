#pragma once

#include "kernel/frames/ZelPass.h"

// Finds where the scene of a frame keeps the light from itself, for the drawing pass to darken these places.
class ZelPassSSAO : public ZelPass {
    ZEL_CLASS(ZelPassSSAO, ZelPass)
    ZelPassSSAO(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};
