#include "kernel/passes/ZelPassClear.h"

#include "kernel/supports/ZelSupport.h"

ZelPassClear::ZelPassClear(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    UnlockSupport();
    SetDisplayTimeFlag(0);
}

void ZelPassClear::Execute(ZelFrameData* frame)
{
    if (m_support && frame && !m_support->GetStereoMode()) m_support->Clear();
}
