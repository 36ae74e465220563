#include "kernel/frames/ZelMTPassLauncher.h"

#include "kernel/frames/ZelVisualizationScheduler.h"

void ZelMTPassLauncher::PromotePassIterator(ZelPassIterator* frame)
{
    if (!frame) return;
    ZelPassLauncher::PromotePassIterator(frame);
    ZelVisualizationScheduler::GetInstance()->ManageCurrentDestroyedCache();
}
