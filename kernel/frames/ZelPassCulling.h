#pragma once

#include "kernel/frames/ZelPass.h"

class ZelCullingRender;

// Records what the frame's viewpoints show into their display lists, which the drawing pass replays. It needs no
// context.
class ZelPassCulling : public ZelPass {
    ZEL_CLASS(ZelPassCulling, ZelPass)
    ZelPassCulling(ZelSupport* support, const char* name);

protected:
    void PreExecute(ZelFrameData* frame) override;
    void Execute(ZelFrameData* frame) override;

private:
    void DrawOverSprites(ZelCullingRender& render, ZelFrameData& frame);
};
