#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/navigation/FlightGuard.h"
#include "kernel/navigation/ZelFlyGlider.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <memory>

class Zel3DFlyRep;

namespace zel {
// A flight or a walk through the scene of a viewer, with its display. The settings of the user say how strongly it
// steers, whether it stops at walls, and whether it walks. The viewer and the viewpoint must live longer.
class Flight {
public:
    Flight(ZelVizViewer& viewer, Zel3DViewpoint& viewpoint, bool withDisplay);
    ~Flight();
    void Prepare();                  // to start from where the viewpoint is, with the settings of today
    void Pause() { m_lastStep = 0; } // the time until the next step doesn't count
    void ShowDisplay();              // unless it is there

    ZelFlyGlider& GetGlider() { return m_glider; }
    // By how far the pointer is from the middle of the view: 1 is the edge of the window, y runs down.
    void Turn(const ZelMathVector2Df& offset);
    void Bank(const ZelMathVector2Df& offset);
    void Level() { m_glider.Pull(0); }
    void Step();                                                        // once for each frame
    void UpdateDisplay(const ZelMathPoint2Df& center, bool marksScene); // also on which side the scene lies

private:
    void Walk();
    void KeepHorizon();
    void KeepPlace();
    bool IsInPlace() const;

    ZelVizViewer& m_viewer;
    Zel3DViewpoint& m_viewpoint;
    ZelFlyGlider m_glider;
    std::unique_ptr<FlightGuard> m_guard;
    ZelOwned<Zel3DFlyRep> m_display;
    float m_sensitivity = 0;
    struct {
        ZelMathPointf eye;
        ZelMathDirectionf sight, up;
    } m_place;          // that the last step has given to the view
    int m_lastStep = 0; // milliseconds; 0: before the first one
};
}
