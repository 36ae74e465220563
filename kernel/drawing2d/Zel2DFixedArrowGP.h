#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <mutex>
#include <string>

// An arrow whose size is given in millimetres of the screen, with a text beside its head.
class Zel2DFixedArrowGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DFixedArrowGP, ZelDynamicGP)
    Zel2DFixedArrowGP() = default;
    // From the position on. The angle lies between the shaft and each side of the head, in radians.
    Zel2DFixedArrowGP(const ZelMathPoint2Df& position, const ZelMathDirection2Df& direction, const float length,
                      const float headLength, const float headHalfAngle, const int fill);
    void AssociateText(char* text); // an empty one changes nothing

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    struct Geometry {
        float points[10] = {}; // start, base of the head, its left corner, the tip, its right corner
        float text[2] = {};
    };
    Geometry ComputeGeometry(ZelRender& render, const ZelViewport* viewport) const;

    ZelMathPoint2Df m_position;
    ZelMathPoint2Df m_direction{1, 0};
    float m_length = 0, m_headLength = 0, m_headHalfAngle = 0;
    int m_fill = 0;
    std::string m_text;
    std::mutex m_lock;   // several renders may draw the arrow
    Geometry m_geometry; // as last drawn, for streams
};
