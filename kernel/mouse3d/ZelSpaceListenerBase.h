#pragma once

#include "kernel/mouse3d/ZelSpaceCalibration.h"
#include "kernel/mouse3d/ZelSpaceNotification.h"
#include "platform/framework/ZelRef.h"

#include <array>
#include <utility>
#include <vector>

class ZelGraphicWindow;
struct _WidgetRec;
struct _XDisplay;
union _XEvent;

// Hears what the daemon of the 3D mouse sends to the application's shell, and tells everybody: each motion ready for
// use, as the calibration makes it. Of motions that have piled up only the last one counts.
//
// One for the process, on the GUI thread: it lives as long as somebody has a reference.
class ZelSpaceListenerBase : public ZelEventSubscriber {
    ZEL_CLASS(ZelSpaceListenerBase, ZelEventSubscriber)
    static ZelSpaceListenerBase* GetInstance(); // with a reference for the caller
    ~ZelSpaceListenerBase() override;

    static const char* DEVICE_EVENT() { return "ZelSpaceListenerBaseDEVICE_EVENTEvt"; } // with a ZelSpaceNotification

    // Listens at the window's shell until that ends; -1 without a window. The daemon sends to one of them: the first,
    // or the one that has got the focus since.
    int RegisterWindow(ZelGraphicWindow* window);
    int UnregisterWindow(ZelGraphicWindow*) { return 0; } // its shell may show others
    int ForceActiveWindow(int announce); // the daemon shall send to that shell; 0: to nobody. Below 0: it can't
    // From other sources, ready for use; -1: null. Windows that opened without the daemon don't hear of it: for them
    // there is HandleSpaceEvent of ZelGraphicWindow.
    int OnEvent(const ZelTypeSpaceEvent_s* event);
    int InitBase() { return m_calibration->InitBase(); }
    ZelSpaceCalibration& GetCalibration() const { return *m_calibration; }

    // For the toolkit, with the listener as data.
    static void OnWidgetDestroy(_WidgetRec* shell, void* listener, void*);
    static void SpaceCallback(_WidgetRec* shell, void* listener, _XEvent* event);

    // --- For listeners of drivers that have functions and settings of their own ---
    virtual void GetDriverFunction(int /*index*/) {} // answered with AddFunction of the calibration
    virtual int GetDriverButtonAssignment(int /*button*/) { return 0; }
    virtual void SetDriverButtonAssignment(int /*button*/, int /*function*/) {}
    virtual void SetDriverButtonRestoreDefault(int /*button*/) {}
    virtual void SetDriverTranslation(unsigned char /*on*/) {}
    virtual void SetDriverRotation(unsigned char /*on*/) {}
    virtual void SetDriverDominant(unsigned char /*on*/) {}
    virtual void SetDriverSensitivity(float /*sensitivity*/) {}
    // Texts come in two forms, of which a listener overrides one. GCC would warn that it hides the other.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Woverloaded-virtual"
    virtual void SetDriverButtonText(int /*button*/, const ZelUnicodeString& /*text*/) {}
    virtual void SetDriverButtonText(int button, ZelUnicodeString& text)
    {
        SetDriverButtonText(button, std::as_const(text));
    }
    virtual void SetDriverInfoLineText(const ZelUnicodeString& /*text*/) {}
    virtual void SetDriverInfoLineText(ZelUnicodeString& text) { SetDriverInfoLineText(std::as_const(text)); }
#pragma GCC diagnostic pop

protected:
    ZelSpaceListenerBase(); // one that is made before the first GetInstance is the listener of the process

private:
    void Listen(_WidgetRec* shell);
    void StopListening(_WidgetRec* shell);
    void FindDaemon(_XDisplay* display);
    void Interpret(_XEvent& event);
    void TellMotion(const std::array<short, 6>& raw); // as the daemon sends it

    static inline ZelSpaceListenerBase* s_instance = nullptr;

    const ZelRef<ZelSpaceCalibration> m_calibration;
    const ZelRef<ZelSpaceNotification> m_notification;
    std::vector<_WidgetRec*> m_shells;                      // the daemon sends to the first one
    unsigned long m_motion = 0, m_press = 0, m_release = 0; // atoms; 0: not found yet
};
