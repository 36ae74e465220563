/*
 * Draws an arrow as one polyline whose flat head is laid out anew for the sight of each 3D view,
 * and writes and reads its data. ImmediateDraw finds the side of the head, lets FitUnits adapt the
 * steps and builds all points from the integer lengths.
 */
#include "kernel/primitives/ArrowGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"

#include <cmath>
#include <cstring>

using namespace zel;

void ArrowGP::AssociateText(const char* text) { m_text = text ? text : ""; }

void ArrowGP::Get(ZelMathPointf& point, ZelMathDirectionf& direction, ZelMathDirectionf& second, int& totalLength,
                  int& headLength, int& startOffset, char*& text) const
{
    point = m_point;
    direction = m_direction;
    second = m_second;
    totalLength = m_totalLength;
    headLength = m_headLength;
    startOffset = m_startOffset;
    if (!m_text.empty()) text = strdup(m_text.c_str());
}

void ArrowGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*)
{
    if (!viewpoint || !viewpoint->IsAKindOf(Zel3DViewpoint::MetaObject())) return;
    const ZelMathDirectionf& sight = static_cast<const Zel3DViewpoint*>(viewpoint)->GetSightDirection();
    // Here the cross product below would be zero, and the head would have no side.
    if (std::abs(sight * m_direction) == 1) return;

    // Not normalized: the head narrows as the arrow turns towards the eye.
    const ZelMathVectorf side = (m_direction ^ sight);
    m_second = ZelMathDirectionf::Raw(side.x, side.y, side.z);
    ZelMathVectorf along = m_direction, aside = side;
    // Must come before the points, since all lengths are counted in these steps.
    FitUnits(render, along, aside);
    const auto head = float(m_headLength);
    const ZelMathPointf start = m_point + along * float(m_startOffset);
    // With offset 10, total length 100 and head 20, the neck lies at 90 and the tip at 110. The
    // half width is 4 with the arrow square to the sight, and 2 at 30 degrees to it.
    const ZelMathPointf neck = start + along * (float(m_totalLength) - head);
    const ZelMathVectorf halfWidth = aside * (head / 5);
    // The line returns to the neck, which closes the head.
    const ZelMathPointf outline[] = {start, neck, neck + halfWidth, neck + along * head, neck - halfWidth, neck};
    render.ImmediateDraw3DPolyline(outline[0].Data(), int(std::size(outline)), ZelTessPlain);
    if (m_text.empty()) return;
    const ZelMathPointf textPoint = neck + halfWidth * 3;
    render.ImmediateDraw3DAnnotationText(textPoint.Data(), ZelUnicodeString(m_text.c_str()), ZelAnchorBaseLeft, 0, 0);
}

// The order must match UnStream, which reads neither a tag nor an offset. That is why the offset
// is added to the point here, except for the fixed arrow, whose point is written as it is.
void ArrowGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(m_tag);
    ZelGraphicPrimitive::Stream(streamer, 0);
    const bool isOnScreen = m_tag == ZelTagFixedArrow; // where the offset is no length of the model
    const ZelMathPointf start = isOnScreen ? m_point : m_point + m_direction * float(m_startOffset);
    streamer.WriteFloat(start.Data(), 3);
    streamer.WriteFloat(m_direction.Data(), 3);
    streamer.WriteInt(m_totalLength, 0);
    streamer.WriteInt(m_headLength, 0);
    streamer.WriteInt(int(m_text.size()), 0);
    if (!m_text.empty()) streamer.WriteString(m_text.c_str());
}

void ArrowGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int textLength = 0;
    streamer.ReadFloat(m_point.Data(), 3);
    streamer.ReadFloat(m_direction.Data(), 3);
    streamer.ReadInt(m_totalLength);
    streamer.ReadInt(m_headLength);
    streamer.ReadInt(textLength);
    m_text.clear();
    // A text follows only when its length is not zero, just as Stream writes it.
    if (textLength) streamer.ReadString(m_text);
}
