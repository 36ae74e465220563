#include "kernel/drawing2d/Zel2DMarkerGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

void Zel2DMarkerGP::Draw(ZelRender& render) { render.Draw2DMarker(*this); }

int Zel2DMarkerGP::DetailCulling(ZelRender* render)
{
    return ZelIsAny2DPointInBox(render, GetPoints(), GetNumberOfPoints());
}

void Zel2DMarkerGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DMarker);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(m_symbol, 0);
    streamer.WriteInt(GetNumberOfPoints(), 0);
    m_points.Write(streamer, GetNumberOfPoints());
}

void Zel2DMarkerGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int symbol = 0, count = 0;
    streamer.ReadInt(symbol);
    streamer.ReadInt(count);
    m_symbol = ZelSymbolType(symbol);
    m_points.Read(streamer, count);
}
