#pragma once

#include "platform/framework/ZelBaseUnknown.h"

class ZelViz3DViewer;

// Keeps the distance between the user's pupils (IPD) for the immersive views of a viewer.
class ZelVRImmersionManager : public ZelBaseUnknown {
    ZEL_CLASS(ZelVRImmersionManager, ZelBaseUnknown)
    explicit ZelVRImmersionManager(ZelViz3DViewer*) {}

    void SetLastSetImmersionIPD(float distance) { m_distance = distance; } // -1: ask the display again
    float GetLastSetImmersionIPD(); // the display's where none was set; 0 when there is no such display

private:
    static constexpr float Unknown = -1;
    float m_distance = Unknown;
};
