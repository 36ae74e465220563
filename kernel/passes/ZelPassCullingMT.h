#pragma once

#include "kernel/passes/ZelPassCulling.h"

// Several threads walk the scene together. Each records its share into display lists of its own, which the viewpoints
// get in the end.
class ZelPassCullingMT : public ZelPassCulling {
    ZEL_CLASS(ZelPassCullingMT, ZelPassCulling)
    ZelPassCullingMT(ZelSupport* support, const char* name); // as many threads as the support's culling mode says

protected:
    void Execute(ZelFrameData* frame) override;

private:
    const int m_threadCount;
};
