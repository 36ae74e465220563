#pragma once

#include "kernel/frames/ZelPass.h"

#include <memory>

class ZelCullingRender;

// Records what the frame's viewpoints show into their display lists, which the drawing pass replays. It needs no
// context.
class ZelPassCulling : public ZelPass {
    ZEL_CLASS(ZelPassCulling, ZelPass)
    ZelPassCulling(ZelSupport* support, const char* name);

protected:
    void PreExecute(ZelFrameData* frame) override;
    void Execute(ZelFrameData* frame) override;
    std::unique_ptr<ZelCullingRender> CreateRender(const ZelFrameData& frame) const;
    bool HasSprites() const; // a picture of nearly all that there is to record

private:
    void DrawOverSprites(ZelCullingRender& render, ZelFrameData& frame);
};
