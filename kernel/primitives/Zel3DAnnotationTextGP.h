#pragma once

#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/mathematics/ZelMathVector.h"

// A short text at a point of the model; the render lays it out, upright on the screen. With a geometry kind, a slanting
// face there hides letters: a Zel2DGeometricTextGP in a Zel2DTo3DRep can lie on it.
class Zel3DAnnotationTextGP : public ZelDynamicGP {
    ZEL_CLASS(Zel3DAnnotationTextGP, ZelDynamicGP)
    Zel3DAnnotationTextGP() = default;
    // Size 0: the same on the screen at every distance, as notes want it. Else it is the height in the model, up
    // to the largest font on the screen, and nothing is drawn while that is less than the smallest one.
    Zel3DAnnotationTextGP(const ZelMathPointf& anchorPoint, const ZelUnicodeString& text, ZelAnchorPoint anchorPosition,
                          float size, int option)
        : m_anchorPoint(anchorPoint), m_size(size), m_option(option), m_text(text), m_anchorPosition(anchorPosition)
    {
    }

    // Point and text stay the primitive's. Without a text, that pointer is left alone.
    void Get(float** anchorPoint, char** text, ZelAnchorPoint* anchorPosition, float* size, int* option) const;
    int DetailCulling(ZelRender* render) override;
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    ZelMathPointf m_anchorPoint;
    float m_size = 0;
    int m_option = 0;
    ZelUnicodeString m_text;
    ZelAnchorPoint m_anchorPosition = ZelAnchorBottomLeft;
};
