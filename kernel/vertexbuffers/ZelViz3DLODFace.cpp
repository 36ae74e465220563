#include "kernel/vertexbuffers/ZelViz3DLODFace.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/streaming/ZelStreamer.h"

void ZelViz3DLODFace::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagLODFace);
    const int ofBuffer = streamer.GetNumberOfVertices(), used = int(GetMaxIndex() + 1);
    streamer.packc(used);
    streamer.SetNumberOfVertices(used);
    ZelViz3DFace::Stream(streamer, 0);
    streamer.SetNumberOfVertices(ofBuffer);
}

void ZelViz3DLODFace::UnStream(ZelStreamer& streamer)
{
    Empty();
    const int ofBuffer = streamer.GetNumberOfVertices();
    unsigned int used = 0;
    streamer.unpackc(used);
    // Inside the record the indices are only checked against this count.
    if (used > unsigned(ofBuffer) && (ofBuffer > 0 || int(used) < 0)) return streamer.SetCorrupted();
    streamer.SetNumberOfVertices(int(used));
    ZelViz3DFace::UnStream(streamer);
    streamer.SetNumberOfVertices(ofBuffer);
}
