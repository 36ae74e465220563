#include "kernel/vertexbuffers/ZelVizPrimitive.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

void ZelVizPrimitive::Destroy()
{
    if (!ZelVisualizationScheduler::DestroyVizPrimitive(this)) delete this;
}

int ZelVisualizationScheduler::DestroyVizPrimitive(ZelVizPrimitive* primitive)
{
    return Defer(ZelCacheOfDestroyedElements::VizPrimitives, primitive,
                 [](void* object) { delete static_cast<ZelVizPrimitive*>(object); });
}

namespace {
unsigned int WidthForReading(ZelStreamer& streamer, unsigned int factor)
{
    const auto values = uint64_t(streamer.GetNumberOfVertices()) * factor;
    if (!streamer.GetNarrowIndices() || streamer.GetVersion() <= 1000500 || values == 0) return ZelIntIndices;
    return values <= 256 ? ZelByteIndices : values <= 65536 ? ZelShortIndices : ZelIntIndices;
}
}

unsigned int ZelVizPrimitive::ComputePackedUnStreamIndexType(ZelStreamer& streamer)
{
    return WidthForReading(streamer, 1);
}
unsigned int ZelVizPrimitive::ComputeUnStreamIndexType(ZelStreamer& streamer) { return WidthForReading(streamer, 3); }

void ZelVizPrimitive::ReadIndices(ZelStreamer& streamer, void* indices, int count, unsigned int width, int stride)
{
    if (count <= 0) return;
    if (width == ZelByteIndices)
        streamer.ReadBitPackedArray(static_cast<uint8_t*>(indices), count, stride);
    else if (width == ZelShortIndices)
        streamer.ReadBitPackedArray(static_cast<uint16_t*>(indices), count, stride);
    else
        streamer.ReadBitPackedArray(static_cast<uint32_t*>(indices), count, stride);
}

void ZelVizDynamicPrimitive::Draw(ZelRender& render) { render.DrawZelVizDynamicPrimitive(*this); }
