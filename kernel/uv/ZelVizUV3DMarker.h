#pragma once

#include "kernel/vertexbuffers/ZelViz3DMarker.h"

// The markers of reps that refine themselves; they look and travel as the plain ones.
class ZelVizUV3DMarker : public ZelViz3DMarker {
    ZEL_VIZ_KIND(ZelVizUV3DMarker, ZelVizMetaPoint)
    using ZelViz3DMarker::ZelViz3DMarker;
    ZelVizUV3DMarker() = default;
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DMarker(*this); }
};

class ZelVizUVIndexed3DMarker : public ZelVizIndexed3DMarker {
    ZEL_VIZ_KIND(ZelVizUVIndexed3DMarker, ZelVizMetaPoint)
    using ZelVizIndexed3DMarker::ZelVizIndexed3DMarker;
    ZelVizUVIndexed3DMarker() = default;
    ZelVizPrimitive* Duplicate() override { return new ZelVizUVIndexed3DMarker(*this); }
};
