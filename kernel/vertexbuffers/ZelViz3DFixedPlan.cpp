/*
 * Writes the fixed plan's tag if the caller wants one, then its symbol.
 */
#include "kernel/vertexbuffers/ZelViz3DFixedPlan.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/streaming/ZelStreamer.h"

void ZelViz3DFixedPlan::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagFixedPlan);
    m_symbol.Stream(streamer, true);
}
