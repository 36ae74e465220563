#pragma once

#include "kernel/core/ZelVisColor.h"
#include "kernel/environment/ZelVisInfiniteBackground.h"
#include "kernel/environment/ZelVisInfiniteLight.h"
#include "kernel/environment/ZelVisInfinitePlane.h"

class Zel3DLightSourceGP;

// What the passes of one frame compute for the environment.
class ZelVisInfiniteEnvUpdateData {
public:
    ZelVisInfinitePlaneUpdateData _plane;
};

// The environment of a support as frames draw it. While it is attached, the support has its colours and lights, and
// what the support is given meanwhile waits here.
class l_ZelVisInfiniteEnvironment : public ZelVizBaseIUnknown {
    ZEL_CLASS(l_ZelVisInfiniteEnvironment, ZelVizBaseIUnknown)

    // --- For the passes ---
    void InitFrameData(const ZelFrameData& frame, ZelVisInfiniteEnvUpdateData& data);
    void UpdateFrameData(ZelFrameData& frame, ZelVisInfiniteEnvUpdateData& data);   // before culling
    void UpdateFromFrameData(const ZelVisInfiniteEnvUpdateData& data, int dynamic); // after it
    void CleanAfterDraw();

    // --- For the drawing ---
    const list<ZelVisInfiniteBackground>& GetBackgrounds() const { return m_backgrounds; } // in drawing order
    ZelVisInfinitePlane* GetPlane() const { return m_plane; }
    ZelVisInfinitePlane* GetGridPlane() const { return m_gridPlane; }
    Zel3DMirrorData* GetMirrorData() const { return m_plane ? m_plane->GetMirrorData() : nullptr; }
    void SetBeingDrawn(bool on) { m_beingDrawn = on; }
    // Whether the viewer's light leaves the drawing to the lights of the environment.
    int IsOverloadedLight(const Zel3DLightSourceGP& light) const;

private:
    list<ZelVisInfiniteBackground> m_backgrounds;
    list<ZelVisInfiniteLight> m_lights;
    ZelVisInfinitePlane *m_plane = nullptr, *m_gridPlane = nullptr;
    bool m_beingDrawn = false;
};
