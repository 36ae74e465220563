/*
 * Draws, culls, converts and streams a marker whose symbol and points are held together in
 * m_points. Points pass to and from ZelViz3DMarker as copies. Stream and UnStream have to keep one
 * order, the common record first and then the points, under the same StreamsGeometry condition.
 */
#include "kernel/primitives/Zel3DMarkerGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"

using namespace zel;

void Zel3DMarkerGP::Draw(ZelRender& render) { render.Draw3DMarker(*this); }

int Zel3DMarkerGP::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    // Without a box there is nothing to cull against, so any render but null keeps the marker. A
    // marker without points passes a count of 0.
    return box ? box->IsAnyDrawable(GetPoints(), GetPoints() ? GetNumberOfPoints() : 0) : render != nullptr;
}

ZelVizPrimitive* Zel3DMarkerGP::GetVizPrimitive(int& allocated)
{
    allocated = 1;
    return new ZelViz3DMarker(GetPoints(), GetNumberOfPoints(), GetSymbolType(), 1);
}

void Zel3DMarkerGP::SetVizPrimitive(ZelVizPrimitive* marker, int keep)
{
    if (!marker) return;
    const auto* source = static_cast<ZelViz3DMarker*>(marker);
    // Copies the points, because the marker they come from may be destroyed on the next line.
    m_points = MarkerPoints(source->GetPoints(), source->GetNumberOfPoints(), source->GetSymbolType(), true);
    if (!keep) marker->Destroy();
}

void Zel3DMarkerGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagMarker);
    ZelGraphicPrimitive::Stream(streamer, 0);
    if (StreamsGeometry(streamer)) m_points.Stream(streamer);
}

void Zel3DMarkerGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    if (StreamsGeometry(streamer)) m_points.UnStream(streamer);
}
