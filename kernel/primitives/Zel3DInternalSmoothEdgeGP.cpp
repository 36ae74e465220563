#include "kernel/primitives/Zel3DInternalSmoothEdgeGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

void Zel3DInternalSmoothEdgeGP::Draw(ZelRender& render)
{
    if (render.IsColorForced() || render.IsFurtive() || render.IsAKindOf("ZelHardHLRCullingRender"))
        Zel3DLineGP::Draw(render);
}

void Zel3DInternalSmoothEdgeGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagInternalSmoothEdge);
    StreamRecord(streamer);
}
