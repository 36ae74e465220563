#pragma once

#include "kernel/frames/ZelPass.h"

// Replays the display lists of the frame's viewpoints in the support's context, with the effects of the frame.
class ZelPassDrawing : public ZelPass {
    ZEL_CLASS(ZelPassDrawing, ZelPass)
    ZelPassDrawing(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};
