#pragma once

#include "kernel/frames/ZelPass.h"

class ZelDrawRender;

// Replays the display lists of the frame's viewpoints in the support's context, with the effects of the frame.
class ZelPassDrawing : public ZelPass {
    ZEL_CLASS(ZelPassDrawing, ZelPass)
    ZelPassDrawing(ZelSupport* support, const char* name);
    static void GiveEffects(ZelDrawRender& render, const ZelSupport& support, ZelFrameData& frame);

protected:
    void Execute(ZelFrameData* frame) override;
};
