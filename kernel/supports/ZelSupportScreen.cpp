// How large the pixels of a support's screen are.
#include "kernel/supports/ZelSupport.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelTrace.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <cmath>

namespace {
Display* OpenSomeDisplay()
{
    Display* display = XOpenDisplay(nullptr);
    return display ? display : XOpenDisplay(":0.0");
}
}

void ZelSupport::ComputeVideoSize(void* display)
{
    static const bool forced = ZelGetEnv("ZelForceVideoSize");
    m_pixelDensity = 3.6f;
    m_pixelAspect = 1;
    if (m_display == reinterpret_cast<void*>(-1) || ZelSysGetBatchMode() == 2 || forced) {
        m_display = nullptr;
        return;
    }
    // A recorded session must find the same sizes on every screen.
    const ZelRecord* record = ZelRecord::GetMain();
    if (!record || record->IsCapture() || record->IsReplay()) return;

    if (!display) display = m_display;
    Display* const opened = display ? nullptr : OpenSomeDisplay();
    auto* const screen = opened ? opened : static_cast<Display*>(display);
    if (!screen) return;
    const int number = DefaultScreen(screen);
    const auto width = float(DisplayWidthMM(screen, number)), height = float(DisplayHeightMM(screen, number));
    const float pixelWidth = width / float(DisplayWidth(screen, number));
    const float pixelHeight = height / float(DisplayHeight(screen, number));
    if (opened) XCloseDisplay(opened);

    if (!(pixelWidth > 0 && pixelHeight > 0)) return; // some servers don't know their screen's size
    m_pixelDensity = 1 / std::min(pixelWidth, pixelHeight);
    const float aspect = pixelWidth / pixelHeight, rounding = 0.5f / width + 0.5f / height; // to whole millimetres
    if (std::abs(aspect - 1) > rounding) m_pixelAspect = aspect;                            // else they are square
}
