#pragma once

#include "kernel/interaction/ZelTimeStampedEvent.h"

class ZelDevice;
class ZelDeviceEvent;
class ZelMouseEvent;
class ZelPickPath;
class ZelViewer;
class ZelVizViewer;

// An input event as the viewer's manipulators and editors get it: with what lies under the pointer. It owns nothing.
class ZelViewerEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelViewerEvent, ZelTimeStampedEvent)
    ZelViewerEvent(ZelDeviceEvent* deviceEvent, ZelPickPath* pickPath)
        : _pickPath(pickPath), _pickPathUnder(pickPath), _deviceEvent(deviceEvent)
    {
    }

    void SetDevice(ZelDevice* device) { _device = device; }
    ZelDevice* GetDevice() const { return _device; }
    ZelDeviceEvent* GetDeviceEvent() const { return _deviceEvent; }
    static ZelMouseEvent* FindMouseEvent(ZelNotification* event); // behind a viewer's event; null when there is none
    void SetViewer(ZelViewer* viewer) { _viewer = viewer; }
    ZelViewer* GetViewer() const { return _viewer; }
    void SetVizViewer(ZelVizViewer* viewer); // also sets the application's viewer, unless null
    ZelVizViewer* GetVizViewer() const { return _vizViewer; }

    void SetPickPath(ZelPickPath* pickPath) { _pickPath = pickPath; }
    ZelPickPath* GetPickPath() const { return _isWalking ? _pickPathUnder : _pickPath; }
    void SetPickPathUnder(ZelPickPath* pickPath) { _pickPathUnder = pickPath; }
    ZelPickPath* GetPickPathUnder() const; // a mouse device picks anew first
    // All that lies under the pointer, one after the other: meanwhile both paths are the one that the walk has come to.
    // 0: that was the last one
    void InitPickPathList();
    int MoveToNextPickPath();
    void EndWalk() { _isWalking = false; }

private:
    ZelViewer* _viewer = nullptr;
    ZelVizViewer* _vizViewer = nullptr;
    ZelPickPath *_pickPath, *_pickPathUnder;
    ZelDevice* _device = nullptr;
    ZelDeviceEvent* _deviceEvent;
    bool _isWalking = false;
};
