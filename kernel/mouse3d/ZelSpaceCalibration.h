#pragma once

#include "platform/framework/ZelEventSubscriber.h"
#include "platform/framework/ZelNotification.h"
#include "platform/framework/ZelUnicodeString.h"

#include <vector>

class ZelSpaceListenerBase;
class ZelVizViewer;

// Sent with the events of the calibration: the button that an assignment is about, else 0.
class ZelSpaceSyncNotification : public ZelNotification {
    ZEL_CLASS(ZelSpaceSyncNotification, ZelNotification)
    int _button = 0;
};

struct ZelSpaceDriverFunction { // that a driver offers for its buttons
    int index = 0;              // the driver's number, from 1
    int code = 0;
    ZelUnicodeString title;
};

// What the user has set for the 3D mouse of this session. It makes a motion of what the device reports, and runs the
// functions of its buttons. The driver of the device may have settings of its own, which are kept here, too.
//
// One for the process, on the GUI thread: it lives as long as somebody has a reference.
class ZelSpaceCalibration : public ZelEventSubscriber {
    ZEL_CLASS(ZelSpaceCalibration, ZelEventSubscriber)
    static ZelSpaceCalibration* GetInstance(); // with a reference for the caller
    static int IsInstantiated() { return s_instance != nullptr; }
    ~ZelSpaceCalibration() override;

    // Events, each with a ZelSpaceSyncNotification: a switch, an assignment, or the functions of the driver.
    static const char* SYNC_VALUE_EVENT() { return "ZelSpaceCalibrationSYNC_VALUE_EVENTEvt"; }
    static const char* SYNC_BUTTON_EVENT() { return "ZelSpaceCalibrationSYNC_BUTTON_EVENTEvt"; }
    static const char* SYNC_FUNCTION_LIST_EVENT() { return "ZelSpaceCalibrationSYNC_FUNCTION_LIST_EVENTEvt"; }

    // --- Motion. Raw values are translations along x, y and z and turns about them; what is written are the rows of a
    //     4x4 matrix. 0: nothing was written ---
    virtual int Calibrate(const short* raw, double* matrix);
    void SetTranslationOff(unsigned char off);
    void SetRotationOff(unsigned char off);
    void SetDominant(unsigned char on); // only the strongest of the six counts
    unsigned char GetTranslationOff() const { return m_translationOff; }
    unsigned char GetRotationOff() const { return m_rotationOff; }
    unsigned char GetDominant() const { return m_dominant; }
    float GetSensitivity() const { return IsDriverSensitive() ? m_syncSensitivity : m_sensitivity; }
    void SetSensitivity(float sensitivity) { (IsDriverSensitive() ? m_syncSensitivity : m_sensitivity) = sensitivity; }
    float GetSyncSensitivity() const { return m_syncSensitivity; } // above 0: the driver has its own, and applies it
    void SetSyncSensitivity(float sensitivity) { m_syncSensitivity = sensitivity; }

    // --- Buttons (ZelSpaceButtons.cpp): the device says which function each one has ---
    void SetSpaceDeviceID(int first, int second) { m_device[0] = first, m_device[1] = second; }
    int GetSpaceDeviceID(int* second) const;
    int RemapButton(int button) const; // the code of its function; 0: none
    void OnButtonBase(int button, ZelVizViewer* viewer) { OnButton(RemapButton(button), viewer); }
    void OnButton(int code, ZelVizViewer* viewer);
    void GetTitle(int code, ZelUnicodeString& title) const;
    int ToggleViewMode(ZelVizViewer* viewer);        // -1 without a viewer
    int ToggleNavigationStyle(ZelVizViewer* viewer); // the same
    int InitBase();                                  // the driver learns the titles
    int GetInitBase() const { return m_initialised; }

    // --- The driver's functions and buttons, as it reports them ---
    void SetListenerBase(ZelSpaceListenerBase* listener) { m_listener = listener; } // not owned
    void SetFunctionCount(int count);                                               // asks the driver for them
    void AddFunction(int index, int code, const ZelUnicodeString& title);
    int GetFunctionCount() const { return int(m_functions.size()); }
    void GetFunctionData(int index, int* code, ZelUnicodeString& title) const;
    int GetFunctionTitle(int code, ZelUnicodeString& title) const; // its place, from 1; 0: none
    int GetButtonAssignment(int button) const;                     // buttons 1 to 32
    void SetButtonAssignment(int button, int function);

    // --- What the driver shall do, if it has buttons of its own. Its answers come as reports ---
    int GetDriverButtonAssignment(int button) const; // 0: it has none
    void SetDriverButtonAssignment(int button, int function);
    void SetDriverButtonRestoreDefault(int button);
    void SetDriverButtonText(int button, ZelUnicodeString text);
    void SetDriverInfoLineText(ZelUnicodeString text);

private:
    ZelSpaceCalibration() = default;
    bool IsDriverSensitive() const { return m_syncSensitivity > 0; }
    void Send(const char* event, int button);
    void Toggle(unsigned char& off, unsigned char& other);
    void ScaleSensitivity(float factor);
    void SendTitles();

    static inline ZelSpaceCalibration* s_instance = nullptr;
    static constexpr int ButtonCount = 32;

    ZelSpaceListenerBase* m_listener = nullptr;
    int m_device[2] = {};
    unsigned char m_translationOff = 0, m_rotationOff = 0, m_dominant = 0;
    float m_sensitivity = 1, m_syncSensitivity = 0;
    int m_expectedFunctions = 0;
    std::vector<ZelSpaceDriverFunction> m_functions;
    int m_assignments[ButtonCount] = {};
    bool m_initialised = false;
};
