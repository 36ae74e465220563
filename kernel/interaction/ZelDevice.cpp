#include "kernel/interaction/ZelDevice.h"

#include "kernel/interaction/ZelViewerEvent.h"

ZelDevice::ZelDevice(ZelVizViewer* viewer, ZelViewerEvent* event)
    : _currentEvent(ZelRef<ZelViewerEvent>::Share(event)), _vizViewer(viewer)
{
    if (!event) return;
    event->SetVizViewer(viewer);
    event->SetDevice(this);
}

ZelDevice::~ZelDevice()
{
    if (_currentEvent) _currentEvent->SetDevice(nullptr);
}

void ZelDevice::ForgetEditor(const ZelViewpointEditor* editor)
{
    if (_viewpointEditor == editor) _viewpointEditor = nullptr;
}

void ZelDevice::ForgetManipulator(const ZelManipulator* manipulator)
{
    if (GetPlugedManip() == manipulator) {
        SetPlugedManip(nullptr);
        SetLockState(ZelDeviceUnlocked);
    }
    if (GetPointedManip() == manipulator) SetPointedManip(nullptr);
}
