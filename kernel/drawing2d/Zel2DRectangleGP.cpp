#include "kernel/drawing2d/Zel2DRectangleGP.h"

#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

Zel2DRectangleGP::Zel2DRectangleGP(const float* corner1, const float* corner2, const int fill)
    : m_fill(fill), m_maximum(std::max(corner1[0], corner2[0]), std::max(corner1[1], corner2[1])),
      m_minimum(std::min(corner1[0], corner2[0]), std::min(corner1[1], corner2[1]))
{
}

void Zel2DRectangleGP::GetCorners(float* xy) const
{
    const float corners[] = {m_maximum.x, m_maximum.y, m_maximum.x, m_minimum.y,
                             m_minimum.x, m_minimum.y, m_minimum.x, m_maximum.y};
    std::ranges::copy(corners, xy);
}

void Zel2DRectangleGP::Draw(ZelRender& render) { render.Draw2DRectangle(*this); }

int Zel2DRectangleGP::DetailCulling(ZelRender* render)
{
    float xy[8];
    GetCorners(xy);
    constexpr int closed = 2;
    return m_fill ? ZelIs2DAreaInBox(render, xy, 4) : ZelIs2DLineInBox(render, xy, 4, closed);
}

void Zel2DRectangleGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DRectangle);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteUChar(static_cast<unsigned char>(m_fill));
    streamer.WriteFloat(&m_maximum.x, 2);
    streamer.WriteFloat(&m_minimum.x, 2);
}

void Zel2DRectangleGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    unsigned char fill = 0;
    streamer.ReadUChar(fill);
    m_fill = fill;
    streamer.ReadFloat(&m_maximum.x, 2);
    streamer.ReadFloat(&m_minimum.x, 2);
}
