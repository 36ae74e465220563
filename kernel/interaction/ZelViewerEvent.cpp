#include "kernel/interaction/ZelViewerEvent.h"

#include "kernel/interaction/ZelDevice.h"
#include "kernel/viewers/ZelVizViewer.h"

void ZelViewerEvent::SetVizViewer(ZelVizViewer* viewer)
{
    _vizViewer = viewer;
    if (viewer) _viewer = viewer->GetZelViewer();
}

ZelPickPath* ZelViewerEvent::GetPickPathUnder() const
{
    if (_device) _device->DoPick(0);
    return _pickPathUnder;
}

void ZelViewerEvent::InitPickPathList()
{
    if (_device) _device->InitPickPathList();
}

int ZelViewerEvent::MoveToNextPickPath() { return _device ? _device->MoveToNextPickPath() : 0; }
