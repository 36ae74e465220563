#pragma once

#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEventSubscriber.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelSubscription.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVizViewer;

// Moves and turns a view about its target for as long as a 3D mouse is pushed: a step after each frame of the viewer,
// with what the mouse has said last. Steps count for 15 to 40 milliseconds: with shorter frames the view moves faster,
// with longer ones slower.
class ZelSpaceExamine : public ZelEventSubscriber {
    ZEL_CLASS(ZelSpaceExamine, ZelEventSubscriber)
    ZelSpaceExamine(Zel3DViewpoint* viewpoint, ZelVizViewer* viewer); // which must live longer than it runs
    ~ZelSpaceExamine() override { EndSpaceExamine(); }

    // In eye coordinates; the rotation by its length.
    void SetData(const ZelMathVectorf& translation, const ZelMathVectorf& rotation);
    void StartSpaceExamine();
    void EndSpaceExamine();
    void ComputeNextStep(const char*, void*, ZelNotification*, void*, ZelCallback);

    static inline int _fastzoom = 0; // 1: 3D mice only zoom, fast, and about the pointer

private:
    void ZoomAboutPointer(zel::View3D& view, float back) const;

    const ZelRef<Zel3DViewpoint> m_viewpoint;
    ZelVizViewer* const m_viewer;
    ZelMathVectorf m_translation, m_rotation;
    ZelSubscription m_steps;
    bool m_isRunning = false;
    int m_lastStep = 0; // milliseconds; 0: before the first one
};
