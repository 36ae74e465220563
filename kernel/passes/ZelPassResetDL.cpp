#include "kernel/passes/ZelPassResetDL.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/supports/ZelSupport.h"

void ZelPassResetDL::Execute(ZelFrameData* frame)
{
    if (m_support && frame) m_support->ResetDL(frame->GetMainViewpointList());
}
