#pragma once

#include "kernel/viewers/ZelVizViewer.h"

namespace zel {
// A viewpoint that a part of a viewer shows beside the scene, for as long as it lives.
template<class Viewpoint> class ViewerLayer {
public:
    ViewerLayer(ZelVizViewer& viewer, ZelRef<Viewpoint> viewpoint, ZelViewerPlacement placement)
        : m_viewer(viewer), m_viewpoint(std::move(viewpoint)), m_inWindow(viewer.GetSupport() != nullptr)
    {
        viewer.AddViewpoint(m_viewpoint.Get(), placement);
        if (m_inWindow) m_viewpoint->AddRef(); // the window's
    }
    ~ViewerLayer()
    {
        m_viewer.RemoveViewpoint(m_viewpoint.Get());
        if (m_inWindow) m_viewpoint->Release();
    }
    ViewerLayer(const ViewerLayer&) = delete;
    ViewerLayer& operator=(const ViewerLayer&) = delete;

    Viewpoint* operator->() const { return m_viewpoint.Get(); }
    Viewpoint& operator*() const { return *m_viewpoint; }

private:
    ZelVizViewer& m_viewer;
    const ZelRef<Viewpoint> m_viewpoint;
    const bool m_inWindow;
};
}
