#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/supports/ZelGraphicWindow.h"

void ZelVisInfiniteEnvironmentStack::SetModify()
{
    m_modified = true;
    Draw();
}

void ZelVisInfiniteEnvironmentStack::Draw()
{
    if (m_support.IsAKindOf(ZelGraphicWindow::MetaObject()))
        ZelVisualizationScheduler::GetInstance()->DrawRequest(static_cast<ZelGraphicWindow*>(&m_support));
}
