#include "kernel/interaction/ZelDevice.h"

#include "kernel/interaction/ZelViewerEvent.h"

ZelDevice::ZelDevice(ZelVizViewer* viewer, ZelViewerEvent* event) : _currentEvent(event), _vizViewer(viewer)
{
    if (!event) return;
    event->SetVizViewer(viewer);
    event->SetDevice(this);
}
