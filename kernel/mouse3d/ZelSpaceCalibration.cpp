#include "kernel/mouse3d/ZelSpaceCalibration.h"

#include "kernel/mouse3d/ZelSpaceListenerBase.h"
#include "platform/framework/ZelCallbackManager.h"

#include <algorithm>
#include <cmath>

ZelSpaceCalibration* ZelSpaceCalibration::GetInstance()
{
    if (s_instance)
        s_instance->AddRef();
    else
        s_instance = new ZelSpaceCalibration;
    return s_instance;
}

ZelSpaceCalibration::~ZelSpaceCalibration() { s_instance = nullptr; }

void ZelSpaceCalibration::Send(const char* event, int button)
{
    const auto notification = ZelRef<ZelSpaceSyncNotification>::Take(new ZelSpaceSyncNotification);
    notification->_button = button;
    GetCallbackManager()->DispatchCallbacks(event, notification.Get());
}

// --- Motion ---

void ZelSpaceCalibration::SetTranslationOff(unsigned char off)
{
    m_translationOff = off;
    Send(SYNC_VALUE_EVENT(), 0);
}

void ZelSpaceCalibration::SetRotationOff(unsigned char off)
{
    m_rotationOff = off;
    Send(SYNC_VALUE_EVENT(), 0);
}

void ZelSpaceCalibration::SetDominant(unsigned char on)
{
    m_dominant = on;
    Send(SYNC_VALUE_EVENT(), 0);
}

int ZelSpaceCalibration::Calibrate(const short* raw, double* matrix)
{
    if (!raw || !matrix) return 0;
    double v[6];
    for (int i = 0; i < 6; ++i) v[i] = raw[i] * double(m_sensitivity);
    if (m_translationOff) std::fill_n(v, 3, 0);
    if (m_rotationOff) std::fill_n(v + 3, 3, 0);
    if (m_dominant) {
        const auto isWeaker = [](double a, double b) { return std::abs(a) < std::abs(b); };
        const auto strongest = std::max_element(std::begin(v), std::end(v), isWeaker);
        for (double& value : v)
            if (&value != strongest) value = 0;
    }

    constexpr double radians = 3.0 / 600 * 3.14 / 20, units = 8.0 / 300; // for each step of the device
    const double sa = std::sin(v[3] * radians), ca = std::cos(v[3] * radians);
    const double sb = std::sin(v[4] * radians), cb = std::cos(v[4] * radians);
    const double sc = std::sin(v[5] * radians), cc = std::cos(v[5] * radians);
    const double rows[4][4] = {{cb * cc, sa * sb * cc + ca * sc, sa * sc - ca * sb * cc, 0},
                               {-cb * sc, ca * cc - sa * sb * sc, ca * sb * sc + sa * cc, 0},
                               {sb, -sa * cb, ca * cb, 0},
                               {v[0] * units, v[1] * units, v[2] * units, 1}};
    std::copy_n(rows[0], 16, matrix);
    return 1;
}

// --- What the driver reports ---

int ZelSpaceCalibration::GetSpaceDeviceID(int* second) const
{
    if (second) *second = m_device[1];
    return m_device[0];
}

void ZelSpaceCalibration::SetFunctionCount(int count)
{
    m_expectedFunctions = count;
    if (count < 1) return;
    m_functions.clear();
    for (int i = 1; m_listener && i <= count; ++i) m_listener->GetDriverFunction(i); // it answers with AddFunction
}

void ZelSpaceCalibration::AddFunction(int index, int code, const ZelUnicodeString& title)
{
    const auto known =
        std::find_if(m_functions.begin(), m_functions.end(), [=](const auto& f) { return f.index == index; });
    if (known != m_functions.end())
        *known = {index, code, title};
    else
        m_functions.push_back({index, code, title});
    if (GetFunctionCount() != m_expectedFunctions) return;
    Send(SYNC_FUNCTION_LIST_EVENT(), 0);
    if (m_initialised) SendTitles();
}

void ZelSpaceCalibration::GetFunctionData(int index, int* code, ZelUnicodeString& title) const
{
    ZelSpaceDriverFunction found;
    for (const ZelSpaceDriverFunction& function : m_functions)
        if (index >= 1 && function.index == index) found = function;
    if (code) *code = found.code;
    title = found.title;
}

int ZelSpaceCalibration::GetFunctionTitle(int code, ZelUnicodeString& title) const
{
    for (size_t i = 0; i < m_functions.size(); ++i) {
        if (m_functions[i].code != code) continue;
        title = m_functions[i].title;
        return int(i) + 1;
    }
    return 0;
}

int ZelSpaceCalibration::GetButtonAssignment(int button) const
{
    return button >= 1 && button <= ButtonCount ? m_assignments[button - 1] : 0;
}

void ZelSpaceCalibration::SetButtonAssignment(int button, int function)
{
    if (button < 1 || button > ButtonCount) return;
    m_assignments[button - 1] = function;
    Send(SYNC_BUTTON_EVENT(), button);
}

// --- What the driver shall do ---

int ZelSpaceCalibration::GetDriverButtonAssignment(int button) const
{
    return m_listener ? m_listener->GetDriverButtonAssignment(button) : 0;
}

void ZelSpaceCalibration::SetDriverButtonAssignment(int button, int function)
{
    if (m_listener) m_listener->SetDriverButtonAssignment(button, std::max(function, 0));
}

void ZelSpaceCalibration::SetDriverButtonRestoreDefault(int button)
{
    if (m_listener) m_listener->SetDriverButtonRestoreDefault(button);
}

void ZelSpaceCalibration::SetDriverButtonText(int button, ZelUnicodeString text)
{
    if (m_listener) m_listener->SetDriverButtonText(button, text);
}

void ZelSpaceCalibration::SetDriverInfoLineText(ZelUnicodeString text)
{
    if (m_listener) m_listener->SetDriverInfoLineText(text);
}
