#pragma once

#include "kernel/navigation/RotationCenter.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"

#include <optional>

class Zel3DViewpoint;
class ZelViz3DViewer;

// The cross at the rotation centre: its arms point up, down and to the four quarters of the world, the northern one
// reaches furthest in. It has the same size on the screen at any distance.
class Zel3DFocusPointGP : public ZelDynamicGP {
public:
    explicit Zel3DFocusPointGP(const ZelViz3DViewer* viewer); // knows up and north; null: z and y
    void SetRotationCenterDirection(float x, float y) { m_place = {x, y}; }
    void SetPoint(const ZelMathPointf& point) { m_point = point; } // marks this one instead
    ZelMathPointf GetRotationCenter(ZelRender& render, const Zel3DViewpoint* viewpoint) const;

    int DetailCulling(ZelRender*) override { return 1; }
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*) override;

private:
    ZelMathDirectionf m_up{0, 0, 1}, m_north{0, 1, 0}; // frames may draw it after the viewer has ended
    zel::RotationCenter m_place;
    std::optional<ZelMathPointf> m_point;
};
