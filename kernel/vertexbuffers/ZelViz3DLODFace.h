#pragma once

#include "kernel/vertexbuffers/ZelViz3DFace.h"

// A coarse face that uses a small part of its buffer. Its record starts with how many vertices that is, and its indices
// are as narrow as that allows.
class ZelViz3DLODFace : public ZelViz3DFace {
public:
    using ZelViz3DFace::ZelViz3DFace;
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DLODFace(*this); }
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
};
