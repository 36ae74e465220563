#pragma once

#include "kernel/frames/ZelPass.h"

// Draws the soft shadow that one light casts on the scene of a frame, for the drawing pass to blend over its picture.
class ZelPassBlendShadow : public ZelPass {
    ZEL_CLASS(ZelPassBlendShadow, ZelPass)
    ZelPassBlendShadow(ZelSupport* support, const char* name, int lightIndex); // of the support's shadowing lights
    static bool IsWanted(const ZelSupport& support);                           // by its shadow version

protected:
    void Execute(ZelFrameData* frame) override;

private:
    const int m_lightIndex;
};
