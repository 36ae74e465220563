#pragma once

#include "kernel/frames/ZelPass.h"

// Clears the buffers before the drawing. In stereo the drawing does it, for each eye.
class ZelPassClear : public ZelPass {
    ZEL_CLASS(ZelPassClear, ZelPass)
    ZelPassClear(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};
