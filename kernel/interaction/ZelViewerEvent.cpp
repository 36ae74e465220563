#include "kernel/interaction/ZelViewerEvent.h"

#include "kernel/interaction/ZelDevice.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/viewers/ZelVizViewer.h"

void ZelViewerEvent::SetVizViewer(ZelVizViewer* viewer)
{
    _vizViewer = viewer;
    if (viewer) _viewer = viewer->GetZelViewer();
}

ZelPickPath* ZelViewerEvent::GetPickPathUnder() const
{
    if (_device && !_isWalking) _device->DoPick(0);
    return _pickPathUnder;
}

void ZelViewerEvent::InitPickPathList()
{
    EndWalk();
    if (_device) _device->InitPickPathList();
}

int ZelViewerEvent::MoveToNextPickPath()
{
    _isWalking = _device && _device->MoveToNextPickPath();
    return _isWalking;
}

ZelMouseEvent* ZelViewerEvent::FindMouseEvent(ZelNotification* event)
{
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return nullptr;
    ZelDeviceEvent* const device = static_cast<ZelViewerEvent*>(event)->GetDeviceEvent();
    return device && device->IsAKindOf(ZelMouseEvent::MetaObject()) ? static_cast<ZelMouseEvent*>(device) : nullptr;
}
