#include "kernel/drawing2d/Zel2DFixedArrowGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "platform/framework/ZelUnicodeString.h"

#include <cmath>

Zel2DFixedArrowGP::Zel2DFixedArrowGP(const ZelMathPoint2Df& position, const ZelMathDirection2Df& direction,
                                     const float length, const float headLength, const float headHalfAngle,
                                     const int fill)
    : m_position(position), m_direction(direction.x, direction.y), m_length(length), m_headLength(headLength),
      m_headHalfAngle(headHalfAngle), m_fill(fill)
{
}

void Zel2DFixedArrowGP::AssociateText(char* text)
{
    if (text && *text) m_text = text;
}

Zel2DFixedArrowGP::Geometry Zel2DFixedArrowGP::ComputeGeometry(ZelRender& render, const ZelViewport* viewport) const
{
    float unit = 1; // of the drawing, in a millimetre
    if (viewport)
        unit = viewport->IsAKindOf(Zel2DViewport::MetaObject())
                   ? render.GetMMFromModelRatio()
                   : render.GetMMFromModelRatio(ZelMathPointf(m_position.x, m_position.y, 0));
    const float base = m_length - m_headLength, side = m_headLength * std::tan(m_headHalfAngle);
    constexpr float textSide = 0.6f; // of the head's length
    const float places[][2] = {{0, 0},        {base, 0},     {base, side},
                               {m_length, 0}, {base, -side}, {base, textSide * m_headLength}};
    Geometry geometry;
    for (int i = 0; i < 6; ++i) {
        float* const point = i < 5 ? geometry.points + 2 * i : geometry.text;
        point[0] = m_position.x + unit * (places[i][0] * m_direction.x - places[i][1] * m_direction.y);
        point[1] = m_position.y + unit * (places[i][0] * m_direction.y + places[i][1] * m_direction.x);
    }
    return geometry;
}

void Zel2DFixedArrowGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport* viewport)
{
    const Geometry geometry = ComputeGeometry(render, viewport);
    render.ImmediateDraw2DPolyline(geometry.points, 2, ZelTessPlain);
    render.ImmediateDraw2DPolygon(geometry.points + 4, 3, m_fill, 0, nullptr, nullptr, nullptr, ZelTessPlain);
    if (!m_text.empty())
        render.ImmediateDraw2DAnnotationText(geometry.text, m_text.c_str(), ZelAnchorBaseLeft, 0, 0, nullptr, nullptr);
    const std::lock_guard lock(m_lock);
    m_geometry = geometry;
}

void Zel2DFixedArrowGP::Stream(ZelStreamer& streamer, int tag)
{
    constexpr int since = 1101810;
    const bool isKnown = streamer.GetVersion() >= since;
    if (tag) streamer.WriteUChar(isKnown ? ZelTag2DFixedArrow : ZelTagNoForm);
    if (tag && !isKnown) return;
    ZelGraphicPrimitive::Stream(streamer, 0);
    for (const float value :
         {m_position.x, m_position.y, m_direction.x, m_direction.y, m_length, m_headLength, m_headHalfAngle})
        streamer.WriteFloat(value);
    streamer.WriteInt(m_fill, 0);
    const std::lock_guard lock(m_lock);
    streamer.WriteFloat(m_geometry.points, 10);
    streamer.WriteFloat(m_geometry.text, 2);
    streamer.WriteString(m_text.c_str());
}

void Zel2DFixedArrowGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    for (float* value :
         {&m_position.x, &m_position.y, &m_direction.x, &m_direction.y, &m_length, &m_headLength, &m_headHalfAngle})
        streamer.ReadFloat(*value);
    streamer.ReadInt(m_fill);
    streamer.ReadFloat(m_geometry.points, 10);
    streamer.ReadFloat(m_geometry.text, 2);
    streamer.ReadString(m_text);
}
