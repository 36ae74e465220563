#pragma once

#include "kernel/frames/ZelPass.h"

// Gives the display lists of the frame's viewpoints back.
class ZelPassResetDL : public ZelPass {
    ZEL_CLASS(ZelPassResetDL, ZelPass)
    using ZelPass::ZelPass;

protected:
    void Execute(ZelFrameData* frame) override;
};
