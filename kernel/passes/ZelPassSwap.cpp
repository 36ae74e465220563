#include "kernel/passes/ZelPassSwap.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/supports/ZelSupport.h"

ZelPassSwap::ZelPassSwap(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    UnlockSupport();
    SetDisplayTimeFlag(0);
}

void ZelPassSwap::Execute(ZelFrameData* frame)
{
    if (!frame) return;
    frame->Clean();
    if (m_support && !frame->GetDoNotSwapFlag()) m_support->Swap();
}
