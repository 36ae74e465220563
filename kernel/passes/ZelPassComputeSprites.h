#pragma once

#include "kernel/frames/ZelPassContainer.h"
#include "platform/framework/ZelRef.h"

// Draws the picture that following frames start from, whenever the support asks for a new one.
class ZelPassComputeSprites : public ZelPass {
    ZEL_CLASS(ZelPassComputeSprites, ZelPass)
    ZelPassComputeSprites(ZelSupport* support, const char* name);
    // For the passes that run between its walk and its drawing: what shades the scene or is reflected in it is part of
    // the picture.
    ZelPassContainer& GetPreparations() { return *m_preparations; }

protected:
    void Execute(ZelFrameData* frame) override;

private:
    const ZelRef<ZelPassContainer> m_preparations;
};
