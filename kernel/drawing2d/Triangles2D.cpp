#include "kernel/drawing2d/Triangles2D.h"

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

using namespace zel;

namespace {

enum Kind { Triangles = 4, Strip = 5, Fan = 6 };

// Calls visit with the three vertices of each triangle until it answers true.
template<class Visit> bool AnyTriangle(const Triangles2D& set, Visit visit)
{
    const int* index = set.indices.data();
    for (size_t p = 0; p < set.kinds.size(); index += set.sizes[p++]) {
        const int kind = set.kinds[p];
        for (int i = 2; i < set.sizes[p]; i += kind == Triangles ? 3 : 1)
            if (visit(index[kind == Fan ? 0 : i - 2], index[i - 1], index[i])) return true;
    }
    return false;
}

} // namespace

template<class Tessellate> void Triangles2D::Make(const float* xy, int vertexCount, Tessellate tessellate)
{
    *this = {};
    if (!xy || vertexCount <= 0) return;
    const ShortMemoryWatch watch;
    const size_t size = 2 * size_t(vertexCount);
    auto* points = static_cast<float*>(std::malloc(size * sizeof(float))); // the library may replace it
    if (!points) throw std::bad_alloc();
    std::copy_n(xy, size, points);

    int count = 0, *counts = nullptr, *types = nullptr, *list = nullptr;
    tessellate(&points, &count, &counts, &types, &list);
    ZelFailWhenMemoryIsShort(false, [&] {
        if (count > 0 && counts && types && list) {
            sizes.assign(counts, counts + count);
            kinds.assign(types, types + count);
            indices.assign(list, list + std::accumulate(counts, counts + count, size_t(0)));
        }
        vertices.assign(points, points + 2 * size_t(std::max(vertexCount, GetLargestIndex())));
        return true;
    });
    for (void* array :
         {static_cast<void*>(points), static_cast<void*>(counts), static_cast<void*>(types), static_cast<void*>(list)})
        std::free(array);
    if (watch.HasSeenAny()) throw std::bad_alloc();
}

void Triangles2D::Build(const float* xy, int contourCount, const int* contourSizes)
{
    std::vector<int> contourKinds(size_t(contourCount), 0);
    contourKinds[0] = 1; // the outline, then its holes
    Make(xy, std::accumulate(contourSizes, contourSizes + contourCount, 0),
         [&](float** points, int* count, int** counts, int** types, int** list) {
             Tesselation(points, contourCount, contourKinds.data(), contourSizes, count, counts, types, list);
         });
}

void Triangles2D::Build(const float* xy, int contourCount, const int* contourSizes, int mode)
{
    Make(xy, std::accumulate(contourSizes, contourSizes + contourCount, 0),
         [&](float** points, int* count, int** counts, int** types, int** list) {
             TesselationOpt(points, contourCount, contourSizes, count, counts, types, list, mode);
         });
}

int Triangles2D::GetLargestIndex() const
{
    return indices.empty() ? 0 : *std::max_element(indices.begin(), indices.end());
}

void Triangles2D::DropPrimitives()
{
    kinds.clear();
    sizes.clear();
    indices.clear();
}

int Triangles2D::IsInBox(ZelRender* render) const
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return 0;
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    return AnyTriangle(*this, [&](int a, int b, int c) {
        float triangle[9] = {};
        for (int i = 0; const int index : {a, b, c})
            std::copy_n(&vertices[2 * size_t(index - 1)], 2, triangle + 3 * i++);
        return box->CheckTriangleVersusBox(triangle, way, 0) != 0;
    });
}

// --- Streaming ---

void Triangles2D::ReadVertices(ZelStreamer& streamer, int storedCount)
{
    vertices.resize(2 * size_t(streamer.CheckCount(storedCount, 2 * sizeof(float))));
    streamer.ReadFloat(vertices.data(), int(vertices.size()));
}

void Triangles2D::WritePrimitives(ZelStreamer& streamer, bool sizesFirst) const
{
    streamer.WriteInt(GetPrimitiveCount(), 0);
    const std::vector<int>& first = sizesFirst ? sizes : kinds;
    const std::vector<int>& second = sizesFirst ? kinds : sizes;
    for (const std::vector<int>* list : {&first, &second, &indices}) streamer.WriteInt(list->data(), int(list->size()));
}

void Triangles2D::ReadPrimitives(ZelStreamer& streamer, bool sizesFirst)
{
    int stored = 0;
    streamer.ReadInt(stored);
    const int count = streamer.CheckCount(stored, 2 * sizeof(int));
    kinds.resize(size_t(count));
    sizes.resize(size_t(count));
    indices.clear();
    streamer.ReadInt((sizesFirst ? sizes : kinds).data(), count);
    streamer.ReadInt((sizesFirst ? kinds : sizes).data(), count);

    const auto isKind = [](int kind) { return kind >= Triangles && kind <= Fan; };
    const auto isSize = [](int size) { return size >= 0; };
    bool sound = std::ranges::all_of(kinds, isKind) && std::ranges::all_of(sizes, isSize);
    if (sound) {
        const int total = streamer.CheckCount(std::accumulate(sizes.begin(), sizes.end(), int64_t(0)), sizeof(int));
        indices.resize(size_t(total));
        streamer.ReadInt(indices.data(), total);
        sound = !streamer.IsCorrupted() &&
                std::ranges::all_of(indices, [&](int index) { return index >= 1 && index <= GetVertexCount(); });
    }
    if (sound) return;
    streamer.SetCorrupted();
    DropPrimitives();
}
