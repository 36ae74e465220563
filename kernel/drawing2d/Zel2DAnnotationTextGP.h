#pragma once

#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <memory>

// A short text in a drawing, in the screen's font that fits best. A Zel2DGeometricTextGP is true to scale.
class Zel2DAnnotationTextGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DAnnotationTextGP, ZelDynamicGP)
    Zel2DAnnotationTextGP() = default;
    // The attributes are kept when the flag isn't 0, for renders of applications: windows draw in the rep's colour.
    // Height 0: the same on the screen at every zoom. Else it is a length of the drawing, up to the largest font, and a
    // bar stands for what is too small to read.
    Zel2DAnnotationTextGP(const ZelMathPoint2Df& position, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                          const float height, const int flag, const ZelGraphicAttributeSet* first,
                          const ZelGraphicAttributeSet* second);
    // Pointers lead to what the text holds.
    void Get(float** position, char** text, ZelAnchorPoint* anchor, float* height, int* flag,
             ZelGraphicAttributeSet** first, ZelGraphicAttributeSet** second) const;
    const ZelMathPoint2Df& GetPosition() const { return m_position; }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    ZelMathPoint2Df m_position;
    ZelUnicodeString m_text;
    ZelAnchorPoint m_anchor = ZelAnchorTopLeft;
    float m_height = 0;
    int m_flag = 0;
    std::unique_ptr<ZelGraphicAttributeSet> m_attributes[2];
};
