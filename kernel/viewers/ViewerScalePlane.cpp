#include "kernel/viewers/ViewerScalePlane.h"

#include "kernel/reps/Zel3DScalePlaneRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"

#include <utility>

using namespace zel;

ViewerScalePlane::ViewerScalePlane(ZelViz3DViewer& viewer, const Size& size, bool inScene)
    : m_viewer(viewer), m_inScene(inScene)
{
    Make(size);
    if (ZelGraphicWindow* window = viewer.GetSupport())
        m_resized = ZelSubscribe(
            &viewer, window, ZelGraphicWindow::GRAPHICWINDOW_RESIZE(),
            [this](const char*, void*, ZelNotification*, void*, ZelCallback) {
                const auto alive = ZelRef<ZelViz3DViewer>::Share(&m_viewer);
                Update();                            // may end this ruler
                alive->RefreshCurrentScaleTextRep(); // it may have been told before
            },
            nullptr);
}

ViewerScalePlane::~ViewerScalePlane() { Remove(); }

void ViewerScalePlane::Make(const Size& size)
{
    auto* const rep = new Zel3DScalePlaneRep(size.scale, size.width, size.height, size.widthStep, size.heightStep);
    if (m_rep) Remove(); // not before there is another one
    m_rep = rep;
    m_isPerspective = m_viewer.GetMain3DViewpoint()->IsPerspective();
    Place();
    KeepScale();
}

// In the main view, which leaves room for it: the scene alone would decide where the view begins.
void ViewerScalePlane::Place()
{
    if (m_viewpoint) m_viewpoint->SetRulerScale(0);
    const auto before = std::exchange(m_viewpoint, ZelRef<Zel3DViewpoint>::Share(m_viewer.GetMain3DViewpoint()));
    if (m_inScene && before.Get() != m_viewpoint.Get()) {
        m_viewpoint->AddRep(m_rep);
        if (before) before->RemoveRep(m_rep);
    }
    m_viewpoint->SetRulerScale(m_rep->GetInverseScale());
}

// Always last: a flight arrives early for it, and who hears of that may end this ruler.
void ViewerScalePlane::KeepScale()
{
    if (!m_isPerspective) m_rep->ComputeScaleInCylindric(&m_viewer);
}

void ViewerScalePlane::Remove()
{
    if (m_inScene) m_viewpoint->RemoveRep(m_rep);
    m_rep->Destroy();
    m_viewpoint->SetRulerScale(0);
    m_viewpoint = {};
}

void ViewerScalePlane::Update()
{
    if (bool(m_viewer.GetMain3DViewpoint()->IsPerspective()) == m_isPerspective) {
        Place(); // other views may have been copied there
        return KeepScale();
    }
    const float inverse = m_rep->GetInverseScale();
    const Size size{inverse != 0 ? 1 / inverse : 0, m_rep->GetWidth(), m_rep->GetHeight(), m_rep->GetWidthStep(),
                    m_rep->GetHeightStep()};
    Make(size);
}
