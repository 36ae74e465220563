/*
 * Clones, draws and streams a face that has a single normal. Draw first makes sure that there is
 * something to show, then drops the face if it looks away, and only then touches the GPU storage
 * and the render. The record differs from that of other faces by its tag; StreamRecord writes the
 * rest.
 */
#include "kernel/primitives/Zel3DPlanarFaceGP.h"

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>

Zel3DFaceGP* Zel3DPlanarFaceGP::Clone() const
{
    // The reference holds the copy while CopyFace runs, so an exception there doesn't leak it;
    // Detach then hands it to the caller.
    auto copy = ZelRef<Zel3DPlanarFaceGP>::Take(new Zel3DPlanarFaceGP);
    copy->CopyFace(*this);
    return copy.Detach();
}

void Zel3DPlanarFaceGP::Draw(ZelRender& render)
{
    const ZelViz3DFace* face = GetVizFace();
    const float* vertices = GetVertexBuffer() ? GetVertexBuffer()->GetVertices() : nullptr;
    if (!face || !vertices) return;
    const ZelViz3DFace::Parts parts = face->GetParts();
    const auto hasAny = [](const unsigned int* sizes, unsigned int count) { // strips and fans may all be empty
        return std::any_of(sizes, sizes + count, [](unsigned int size) { return size > 0; });
    };
    // Looks for one index that is really there: triangles first, then strips, then fans. Strip
    // sizes of 0 and 0 count as no strips, and the search goes on to the fans.
    const void* indices = parts.triangles;
    if (!indices && hasAny(parts.stripSizes, parts.stripCount)) indices = parts.strips;
    if (!indices && hasAny(parts.fanSizes, parts.fanCount)) indices = parts.fans;
    if (!indices) return;

    // Any vertex stands for the plane. Without a normal the face counts as seen.
    if (parts.normal && !render.IsSeen(vertices + parts.Offset(indices, 0), parts.normal)) return;
    if (StorageIDisValid(GetStorageId())) render.UpdateFrameCounterOnGPUStorage(GetStorageId(), ZelPrimitiveSpace);
    render.Draw3DPlanarFace(*this);
}

void Zel3DPlanarFaceGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagPlanarFace);
    StreamRecord(streamer);
}
