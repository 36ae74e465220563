#pragma once

#include "platform/commands/ZelCommand.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelSubscription.h"

class Zel2DViewpoint;
class Zel3DViewpoint;
class ZelVisuAnimationWeakRef;
class ZelVizViewer;

namespace zel {
class VisuViewpointAnimation;

// What moves in a viewer. The window steps the animations, once before each frame; this class keeps frames coming while
// one of them runs, and sets an alarm while all sleep.
//
// While a session is captured or replayed nothing moves: each animation jumps to its end at once.
class ViewerAnimations {
public:
    explicit ViewerAnimations(ZelVizViewer& viewer) : m_viewer(viewer) {}
    ViewerAnimations(const ViewerAnimations&) = delete;
    ViewerAnimations& operator=(const ViewerAnimations&) = delete;
    static bool AreSkipped(); // by a capture or a replay

    void Add(ZelVisuAnimationWeakRef* animation);
    void AbortAll(unsigned char flag); // all jump to their end
    float SetAlarm();                  // milliseconds until the first one wakes; 0: one runs, -1: there is none
    void CheckAfterFrame();

    // Moves a viewpoint to another view, at once without a window. What moved it before ends where it is.
    void Animate(Zel3DViewpoint& viewpoint, const Zel3DViewpoint& target);
    void Animate(Zel2DViewpoint& viewpoint, const Zel2DViewpoint& target);

private:
    void Start(VisuViewpointAnimation* journey);
    void SetTimer(float milliseconds); // until the viewer looks again
    void CancelAlarm();

    ZelVizViewer& m_viewer;
    ZelSubscription m_afterFrames;   // while there are animations
    ZelRef<ZelCommand> m_alarm;      // the timer is its own, so that a new one replaces it
    unsigned long m_delayedCall = 0; // the alarm in programs without a ZelApplication
};
}
