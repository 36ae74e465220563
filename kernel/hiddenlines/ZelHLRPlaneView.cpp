#include "kernel/hiddenlines/ZelHLRPlaneView.h"

#include "kernel/viewpoints/Zel3DViewpoint.h"

void ZelHLRPlaneView::SetViewPoint(Zel3DViewpoint* viewpoint)
{
    m_viewMatrix.reset();
    if (!viewpoint) return;
    m_viewMatrix = viewpoint->GetModelToEyeMatrix();
    m_eye = viewpoint->GetOrigin();
    m_target = viewpoint->GetTarget();
    m_perspective = viewpoint->IsPerspective();
}

void ZelHLRPlaneView::ComputeHLR()
{
    if (m_viewMatrix && m_displayList) ComputeView();
}
