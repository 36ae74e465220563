#pragma once

#include "kernel/frames/ZelPass.h"

// Shows the textures of a frame, as the depths that its lights see, in place of the scene: square tiles side by side.
class ZelPassDrawMap : public ZelPass {
    ZEL_CLASS(ZelPassDrawMap, ZelPass)
    ZelPassDrawMap(ZelSupport* support, const char* name);

protected:
    void Execute(ZelFrameData* frame) override;
};
