#pragma once

#include "kernel/frames/ZelPass.h"
#include "platform/framework/ZelList.h"

class Zel3DViewpoint;

// Draws what the mirrors of a frame show into one texture of the window's size, each within its own surface.
class ZelPassMirroring : public ZelPass {
    ZEL_CLASS(ZelPassMirroring, ZelPass)
    ZelPassMirroring(ZelSupport* support, const char* name);
    float Next2Power(float x); // the smallest power of two that isn't less; at least 1

protected:
    void Execute(ZelFrameData* frame) override;

private:
    enum class Content { Surfaces, PartsBefore, Reflection };
    void DrawBackground(ZelFrameData& frame);
    void DrawReflection(ZelFrameData& frame, Zel3DViewpoint& viewpoint); // in the current mirror
    void DrawPartsBefore(ZelFrameData& frame, const list<Zel3DViewpoint>& viewpoint);
    unsigned int GetReflectedMode() const;
    void Draw(ZelFrameData& frame, Content content, const list<Zel3DViewpoint>& viewpoints);
    unsigned int TakeStencilBits(int mirrorCount);
    static void ShowBlurred(ZelFrameData& frame);
};
