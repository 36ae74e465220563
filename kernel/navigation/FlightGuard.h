#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

#include <optional>

class Zel3DFlyRep;
class Zel3DViewpoint;
class ZelFlyGlider;
class ZelPickPath;
class ZelVizViewer;

namespace zel {
// Keeps a flight out of what is solid, and a walk at its height above the ground. Before each step it looks where the
// glider would go, and bends that step: the glider drifts for its length only.
class FlightGuard {
public:
    struct Settings {
        bool stopsAtWalls = true;
        bool walks = false;
        float altitude = 0;   // of a walking eye above the ground
        bool hasBody = false; // stops at the width of a sphere, else where the eye itself would go through
        float bodyRadius = 0;
    };
    FlightGuard(ZelVizViewer& viewer, Zel3DViewpoint& viewpoint, const Settings& settings);

    void BendNextStep(ZelFlyGlider& glider, unsigned int milliseconds, Zel3DFlyRep* display);
    void Release(ZelFlyGlider& glider); // as if no step had been bent

    // The nearest surface that faces whoever looks from the origin that way, between two distances; null: there is
    // none.
    static ZelRef<ZelPickPath> FindSurface(ZelVizViewer& viewer, const ZelMathPointf& origin,
                                           const ZelMathDirectionf& way, float from, float to);

private:
    struct Surface { // that looks at who probes it
        float distance = 0;
        ZelMathDirectionf normal;
    };
    struct Step;

    std::optional<Surface> Probe(const ZelMathPointf& origin, const ZelMathVectorf& way, float length) const;
    void KeepAltitude(Step& step, const std::optional<Surface>& ground) const;
    void SlideAlongWalls(Step& step, Zel3DFlyRep* display) const;
    void StayOutside(Step& step) const;
    void PushBodyOut(Step& step, const std::optional<Surface>& ground);
    int Touch(const ZelMathPointf& center, ZelMathVectorf& push);

    ZelVizViewer& m_viewer;
    Zel3DViewpoint& m_viewpoint;
    const Settings m_settings;
    ZelMathVectorf m_drift; // of the last step, still in the glider
};
}
