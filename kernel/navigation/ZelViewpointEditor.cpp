#include "kernel/navigation/ZelViewpointEditor.h"

#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/ZelViewpoint.h"

ZelViewpointEditor::ZelViewpointEditor(const ZelString& name, ZelViewpoint* viewpoint)
    : ZelCommand(nullptr, name), _viewpoint(ZelRef<ZelViewpoint>::Share(viewpoint))
{
}

ZelViewpointEditor::~ZelViewpointEditor()
{
    if (_viewer) _viewer->ForgetEditor(this);
}

void ZelViewpointEditor::Activate(ZelNotification* event)
{
    if (event && event->IsAKindOf(ZelViewerEvent::MetaObject()))
        SetVizViewer(static_cast<ZelViewerEvent*>(event)->GetVizViewer());
}

void ZelViewpointEditor::SetVizViewer(ZelVizViewer* viewer)
{
    if (viewer == _viewer) return;
    _viewer = viewer;
    m_viewerEnds = viewer ? AddCallback(viewer, ZelVizViewer::VIEWER_DESTROYED(), &ZelViewpointEditor::ViewerEnds) : 0;
}
