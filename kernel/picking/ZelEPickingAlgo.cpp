#include "kernel/picking/ZelEPickingAlgo.h"

#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelGraphicWindow.h"

void ZelEPickingAlgo::Picking(float, float, ZelRender* render, ZelRepPath* path, list<ZelViewpoint>& viewpoints)
{
    if (!render) return;
    if (path) {
        if (path->GetViewpoint()) render->DrawPath(*path, *path->GetViewpoint(), 0);
    } else if (m_window) {
        m_window->DrawWithRender(*render, viewpoints);
    }
}
