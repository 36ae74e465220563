#pragma once

#include "kernel/frames/ZelPass.h"

// The last pass of a frame: cleans up what was made for it and shows the picture.
class ZelPassSwap : public ZelPass {
    ZEL_CLASS(ZelPassSwap, ZelPass)
    ZelPassSwap(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};
