#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

// One symbol in a drawing, of a size in the drawing or on the screen: CROSS, PLUS, or one from UNFILLED_CIRCLE to
// MANIPULATOR_TRIANGLE. Others draw nothing.
class Zel2DSymbolGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DSymbolGP, ZelDynamicGP)
    Zel2DSymbolGP() = default;
    // The size is the whole width. sizeMode 0: in millimetres of the screen, else in the drawing's units.
    Zel2DSymbolGP(const float* position, const float size, ZelSymbolType type, const int sizeMode)
        : m_sizeMode(sizeMode), m_position(position[0], position[1]), m_size(size), m_type(type)
    {
    }

    float GetSize() const { return m_size; }
    ZelSymbolType GetSymbolType() const { return m_type; }
    int GetSizeMode() const { return m_sizeMode; }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

protected:
    float GetDrawnSize(ZelRender& render, const ZelViewport* viewport) const;

    int m_sizeMode = 1;
    ZelMathPoint2Df m_position;
    float m_size = 0;
    ZelSymbolType m_type = UNFILLED_CIRCLE;
};

// An arrowhead, of the symbol types that are arrows. The position is its tip, the size its length.
class Zel2DArrowSymbolGP : public Zel2DSymbolGP {
    ZEL_CLASS(Zel2DArrowSymbolGP, Zel2DSymbolGP)
    Zel2DArrowSymbolGP() = default;
    // The angle lies between the direction and each side, in radians.
    Zel2DArrowSymbolGP(const float* position, const float* direction, const float size, const float angle,
                       ZelSymbolType type, const int sizeMode)
        : Zel2DSymbolGP(position, size, type, sizeMode), m_direction(direction[0], direction[1]), m_angle(angle)
    {
    }
    // Position and direction are the primitive's own.
    void Get(float** position, float** direction, float* size, float* angle, ZelSymbolType* type, int* sizeMode) const;

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    ZelMathPoint2Df m_direction{1, 0}; // of any length
    float m_angle = 0;
};
