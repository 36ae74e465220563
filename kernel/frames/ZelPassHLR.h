#pragma once

#include "kernel/frames/ZelPass.h"

class ZelViewpoint;

// Draws a support in hidden-line view mode: faces only hide what lies behind them.
class ZelPassHLR : public ZelPass {
    ZEL_CLASS(ZelPassHLR, ZelPass)
    ZelPassHLR(ZelSupport* support, const char* name); // null: "HLR"

protected:
    void Execute(ZelFrameData* frame) override;

private:
    void DrawByDepth(list<ZelViewpoint>& viewpoints);
};
