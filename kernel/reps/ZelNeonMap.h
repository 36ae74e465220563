#pragma once

#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/mathematics/ZelMathVector.h"

// Surfaces that reflect a room with neon lights. Viewers put a light source into its direction.
class ZelNeonMap : public ZelGraphicMaterial {
    ZEL_CLASS(ZelNeonMap, ZelGraphicMaterial)
    ZelNeonMap();
    const ZelMathDirectionf& GetDirection() const { return m_direction; }

private:
    ZelMathDirectionf m_direction{0.0f, 0.9f, 0.43f};
};
