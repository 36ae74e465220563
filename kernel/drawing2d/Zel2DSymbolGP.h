#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

// One symbol in a drawing, of a size in the drawing or on the screen.
class Zel2DSymbolGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DSymbolGP, ZelDynamicGP)
    Zel2DSymbolGP() = default;
    // The size is the whole width. sizeMode 0: in millimetres of the screen, else in the drawing's units.
    Zel2DSymbolGP(const float* position, const float size, ZelSymbolType type, const int sizeMode)
        : m_sizeMode(sizeMode), m_position(position[0], position[1]), m_size(size), m_type(type)
    {
    }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    float GetDrawnSize(ZelRender& render, const ZelViewport* viewport) const;

    int m_sizeMode = 1;
    ZelMathPoint2Df m_position;
    float m_size = 0;
    ZelSymbolType m_type = UNFILLED_CIRCLE;
};
