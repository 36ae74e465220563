#pragma once

#include "kernel/frames/ZelPassLauncher.h"

// The frame manager's launcher. What is destroyed from the start of a frame on is kept until that frame has ended.
class ZelMTPassLauncher : public ZelPassLauncher {
public:
    ZelMTPassLauncher() : ZelPassLauncher("MTPLMono") {}

protected:
    void PromotePassIterator(ZelPassIterator* frame) override;
};
