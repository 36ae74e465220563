#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "platform/mathematics/ZelMathVector.h"

#include <string>

namespace zel {
// What all arrows have in common: a shaft along a direction, a flat head that turns to the eye, and a text beside it.
// Nothing is drawn of an arrow that points along the sight of the view, and nearly along it the head is seen edge-on,
// also beside the eye in perspective: in a walk along a pipe, lines and cones tell the way that things flow.
class ArrowGP : public ZelDynamicGP {
public:
    void AssociateText(const char* text); // copied; null: none
    // The second direction is the side of the head as it was drawn last. The text is a copy for free(); without a text
    // that pointer is left alone.
    void Get(ZelMathPointf& point, ZelMathDirectionf& direction, ZelMathDirectionf& second, int& totalLength,
             int& headLength, int& startOffset, char*& text) const;

    int GetStartOffset() const { return m_startOffset; }

    int DetailCulling(ZelRender*) override { return 1; }
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override; // without second direction; the offset moves the point
    void UnStream(ZelStreamer& streamer) override;

protected:
    explicit ArrowGP(ZelPrimitiveTag tag) : m_tag(tag) {}
    ArrowGP(ZelPrimitiveTag tag, const ZelMathPointf& point, const ZelMathDirectionf& direction, int totalLength,
            int headLength, int startOffset)
        : m_point(point), m_direction(direction), m_totalLength(totalLength), m_headLength(headLength),
          m_startOffset(startOffset), m_tag(tag)
    {
    }
    // Steps of one unit of the lengths along the arrow and to the side of its head: here as they are, in the model.
    virtual void FitUnits(ZelRender&, ZelMathVectorf& /*along*/, ZelMathVectorf& /*aside*/) const {}

    ZelMathPointf m_point;
    ZelMathDirectionf m_direction, m_second;
    int m_totalLength = 0, m_headLength = 0, m_startOffset = 0; // from the point on: offset, then the arrow

private:
    std::string m_text;
    const ZelPrimitiveTag m_tag;
};
}
