#include "kernel/vertexbuffers/ZelViz3DMarker.h"

#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

void ZelViz3DMarker::Draw(ZelRender& render) { render.DrawZelViz3DMarker(this); }

void ZelViz3DMarker::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagMarker);
    m_points.Stream(streamer);
}

void ZelViz3DMarker::Stream(ZelStreamer& streamer, Zel3DMarkerGP* marker)
{
    if (marker) marker->m_points.Stream(streamer);
}

void ZelViz3DMarker::UnStream(ZelStreamer& streamer) { m_points.UnStream(streamer); }

void ZelVizIndexed3DMarker::Draw(ZelRender& render) { render.DrawZelVizIndexed3DMarker(this); }
