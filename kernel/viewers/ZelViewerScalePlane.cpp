#include "kernel/viewers/ZelViewerScalePlane.h"

#include "kernel/reps/Zel3DScalePlaneRep.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

ZelViewerScalePlane::ZelViewerScalePlane(ZelVizViewer& viewer, const Size& size, bool inScene)
    : m_viewer(viewer), m_inScene(inScene)
{
    Make(size);
}

ZelViewerScalePlane::~ZelViewerScalePlane() { Remove(); }

void ZelViewerScalePlane::Make(const Size& size)
{
    m_rep = new Zel3DScalePlaneRep(size.scale, size.width, size.height, size.widthStep, size.heightStep);
    m_isPerspective = m_viewer.GetMain3DViewpoint()->IsPerspective();
    if (!m_isPerspective) m_rep->ComputeScaleInCylindric(&m_viewer);
    if (m_inScene) m_viewer.AddRep(m_rep);
}

void ZelViewerScalePlane::Remove()
{
    if (m_inScene) m_viewer.RemoveRep(m_rep);
    m_rep->Destroy();
}

void ZelViewerScalePlane::Update()
{
    if (bool(m_viewer.GetMain3DViewpoint()->IsPerspective()) == m_isPerspective) {
        if (!m_isPerspective) m_rep->ComputeScaleInCylindric(&m_viewer);
        return;
    }
    const float inverse = m_rep->GetInverseScale();
    const Size size{inverse != 0 ? 1 / inverse : 0, m_rep->GetWidth(), m_rep->GetHeight(), m_rep->GetWidthStep(),
                    m_rep->GetHeightStep()};
    Remove();
    Make(size);
}
