#pragma once

#include "platform/framework/ZelCallbackManager.h"

class ZelManipulator;
class ZelViewerEvent;
class ZelViewpointEditor;
class ZelVizViewer;
enum DeviceUseState : int { ZelDeviceFree = 0, ZelDeviceUsed = 1 }; // used: while a button drives something
enum DeviceLockState : int { ZelDeviceUnlocked = 0 };               // the application's own values, 0 to 3

// An input device of a viewer: it interprets what the window sends it, and drives the manipulator under the pointer or
// the viewer's viewpoint editor with it.
class ZelDevice : public ZelCallbackManager {
    ZEL_CLASS(ZelDevice, ZelCallbackManager)
    ZelDevice(ZelVizViewer* viewer, ZelViewerEvent* event); // the event becomes this device's
    ~ZelDevice() override;

    virtual int InterpretDeviceEvent(ZelNotification* /*event*/, void* /*data*/) { return 0; }
    virtual void SetViewpointEditor(ZelViewpointEditor* editor) { _viewpointEditor = editor; }
    ZelViewpointEditor* GetViewpointEditor() const { return _viewpointEditor; }
    virtual void ForgetEditor(const ZelViewpointEditor* editor);                             // it has ended
    virtual void SetPlugedManip(ZelManipulator* manipulator) { _plugedManip = manipulator; } // chosen last
    virtual ZelManipulator* GetPlugedManip() const { return _plugedManip; }
    virtual void SetPointedManip(ZelManipulator* manipulator) { _pointedManip = manipulator; } // under the pointer
    virtual ZelManipulator* GetPointedManip() const { return _pointedManip; }
    virtual void SetLockState(const DeviceLockState state) { m_lockState = state & 3; }
    virtual int IsLocked() { return m_lockState; }
    virtual void SetUseState(const DeviceUseState state) { m_useState = state & 3; }
    virtual int IsUsed() { return m_useState; }
    virtual ZelViewerEvent* GetCurrentEvent() { return _currentEvent.Get(); }
    virtual int MoveToNextPickPath() { return 0; }
    virtual void InitPickPathList() {}
    virtual void DoPick(int) {} // looks anew for what lies under the pointer
    virtual void OnCurrentViewerChange() {}
    void DereferenceViewer() { _vizViewer = nullptr; }                 // it ends; others may still hold the device
    virtual void ForgetManipulator(const ZelManipulator* manipulator); // it ends
    int IsControlPanelEditable() const { return 0; }

protected:
    ZelViewpointEditor* _viewpointEditor = nullptr;
    ZelManipulator *_plugedManip = nullptr, *_pointedManip = nullptr;
    const ZelRef<ZelViewerEvent> _currentEvent;
    ZelVizViewer* _vizViewer; // not owned

private:
    int m_useState = 0, m_lockState = 0;
};
