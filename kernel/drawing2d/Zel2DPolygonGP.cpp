#include "kernel/drawing2d/Zel2DPolygonGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <climits>
#include <numeric>

namespace {

// Whether streams keep the triangles of every polygon, not only of those with fill 1.
bool KeepsAllTriangles(const ZelStreamer& streamer)
{
    return streamer.GetVersion() >= 1101900 && streamer.GetVersion() < 2100000;
}
constexpr int ContoursSince = 1101860;
constexpr int PolyPolygonsSince = 1101810, PolyPolygonVerticesSince = 1101840;

// The sum, or -1 when it isn't one of contours.
int SumOf(const std::vector<int>& sizes)
{
    if (std::ranges::any_of(sizes, [](int size) { return size < 0; })) return -1;
    const int64_t sum = std::accumulate(sizes.begin(), sizes.end(), int64_t(0));
    return sum <= INT_MAX ? int(sum) : -1;
}

std::vector<int> ReadSizes(ZelStreamer& streamer)
{
    int stored = 0;
    streamer.ReadInt(stored);
    std::vector<int> sizes(size_t(streamer.CheckCount(stored, sizeof(int))));
    streamer.ReadInt(sizes.data(), int(sizes.size()));
    return sizes;
}

} // namespace

// --- Polygon ---

Zel2DPolygonGP::Zel2DPolygonGP(const float* points, const int count, const int fill)
    : m_count(points ? std::max(count, 0) : 0), m_fill(fill)
{
    if (m_count == 0) return;
    if (m_fill)
        m_triangles.Build(points, 1, &m_count);
    else
        m_triangles.vertices.assign(points, points + 2 * size_t(m_count));
}

Zel2DPolygonGP::Zel2DPolygonGP(const int contourCount, const int* contourSizes, const float* points)
{
    if (!points || !contourSizes || contourCount <= 0) return;
    m_count = std::max(SumOf({contourSizes, contourSizes + contourCount}), 0);
    if (m_count) m_triangles.Build(points, contourCount, contourSizes);
}

void Zel2DPolygonGP::GetContour(int* contourCount, int** contourSizes)
{
    if (contourCount) *contourCount = 1;
    if (contourSizes) *contourSizes = &m_count;
}

void Zel2DPolygonGP::Draw(ZelRender& render) { render.Draw2DPolygon(*this); }

int Zel2DPolygonGP::DetailCulling(ZelRender* render)
{
    constexpr int closed = 2;
    return ZelIs2DLineInBox(render, m_triangles.vertices.data(), m_count, closed) || m_triangles.IsInBox(render);
}

void Zel2DPolygonGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DPolygon);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteUChar(static_cast<unsigned char>(m_fill));
    const bool keepsAll = KeepsAllTriangles(streamer), triangles = keepsAll || m_fill == 1;
    const int vertexCount = triangles ? m_triangles.GetVertexCount() : m_count;
    if (keepsAll) streamer.WriteInt(m_count, 0);
    streamer.WriteInt(vertexCount, 0);
    streamer.WriteFloat(m_triangles.vertices.data(), 2 * vertexCount);
    if (triangles) m_triangles.WritePrimitives(streamer, false);
}

void Zel2DPolygonGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    m_triangles = {};
    unsigned char fill = 0;
    streamer.ReadUChar(fill);
    m_fill = fill;

    const bool keepsAll = KeepsAllTriangles(streamer);
    int vertexCount = 0;
    if (keepsAll) streamer.ReadInt(m_count);
    streamer.ReadInt(vertexCount);
    m_triangles.ReadVertices(streamer, vertexCount);
    if (!keepsAll) m_count = m_triangles.GetVertexCount();
    if (keepsAll || m_fill == 1) m_triangles.ReadPrimitives(streamer, false);
    if (m_count < 0 || m_count > m_triangles.GetVertexCount()) {
        streamer.SetCorrupted();
        m_count = 0;
    }
    if (keepsAll || m_fill <= 1 || m_count == 0) return;
    const std::vector<float> outline = std::move(m_triangles.vertices);
    m_triangles.Build(outline.data(), 1, &m_count);
}

// --- Polygon with holes ---

Zel2DPerforatedPolygonGP::Zel2DPerforatedPolygonGP(const int contourCount, const int* contourSizes, const float* points)
    : Zel2DPolygonGP(contourCount, contourSizes, points)
{
    if (m_count > 0) m_contourSizes.assign(contourSizes, contourSizes + contourCount);
}

void Zel2DPerforatedPolygonGP::GetContour(int* contourCount, int** contourSizes)
{
    if (contourCount) *contourCount = int(m_contourSizes.size());
    if (contourSizes) *contourSizes = m_contourSizes.empty() ? nullptr : m_contourSizes.data();
}

void Zel2DPerforatedPolygonGP::Stream(ZelStreamer& streamer, int tag)
{
    if (streamer.GetVersion() < ContoursSince) return Zel2DPolygonGP::Stream(streamer, tag);
    if (tag) streamer.WriteUChar(ZelTag2DPerforatedPolygon);
    Zel2DPolygonGP::Stream(streamer, 0);
    streamer.WriteInt(int(m_contourSizes.size()), 0);
    streamer.WriteInt(m_contourSizes.data(), int(m_contourSizes.size()));
}

void Zel2DPerforatedPolygonGP::UnStream(ZelStreamer& streamer)
{
    Zel2DPolygonGP::UnStream(streamer);
    m_contourSizes = ReadSizes(streamer);
    const int sum = SumOf(m_contourSizes);
    if (sum >= 0 && sum <= m_count) return;
    streamer.SetCorrupted();
    m_contourSizes.clear();
}

// --- Polygons filled together ---

Zel2DPolyPolygonGP::Zel2DPolyPolygonGP(const float* points, const int polygonCount, const int* polygonSizes,
                                       const int fill, const int option)
    : m_fill(fill)
{
    if (!points || !polygonSizes || polygonCount <= 0) return;
    m_polygonSizes.assign(polygonSizes, polygonSizes + polygonCount);
    m_total = std::max(SumOf(m_polygonSizes), 0);
    if (m_total == 0) m_polygonSizes.clear();
    if (m_total && fill)
        m_triangles.Build(points, polygonCount, polygonSizes, option);
    else
        m_triangles.vertices.assign(points, points + 2 * size_t(m_total));
}

void Zel2DPolyPolygonGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    if (!m_fill) {
        const float* first = m_triangles.vertices.data();
        for (const int size : m_polygonSizes) {
            render.ImmediateDraw2DPolygon(first, size, 0, 0, nullptr, nullptr, nullptr, ZelTessPlain);
            first += 2 * size_t(size);
        }
        return;
    }
    render.ImmediateDraw2DPolygon(m_triangles.vertices.data(), m_total, m_fill, m_triangles.GetPrimitiveCount(),
                                  m_triangles.kinds.data(), m_triangles.sizes.data(), m_triangles.indices.data(),
                                  ZelTessPlain);
}

void Zel2DPolyPolygonGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag && streamer.GetVersion() < PolyPolygonsSince) return streamer.WriteUChar(ZelTagNoForm);
    if (tag) streamer.WriteUChar(ZelTag2DPolyPolygon);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(int(m_polygonSizes.size()), 0);
    streamer.WriteInt(m_polygonSizes.data(), int(m_polygonSizes.size()));

    // Older readers expect the polygons' own vertices, so triangles that need more are left out.
    const bool tellsVertices = streamer.GetVersion() >= PolyPolygonVerticesSince;
    const int vertexCount = tellsVertices ? m_triangles.GetVertexCount() : m_total;
    if (tellsVertices) streamer.WriteInt(vertexCount, 0);
    streamer.WriteFloat(m_triangles.vertices.data(), 2 * vertexCount);
    streamer.WriteInt(m_fill, 0);
    if (!m_fill) return;
    if (m_triangles.GetLargestIndex() <= vertexCount)
        m_triangles.WritePrimitives(streamer, true);
    else
        streamer.WriteInt(0, 0);
}

void Zel2DPolyPolygonGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    m_polygonSizes = ReadSizes(streamer);
    m_total = SumOf(m_polygonSizes);
    int vertexCount = m_total;
    if (streamer.GetVersion() >= PolyPolygonVerticesSince) streamer.ReadInt(vertexCount);
    m_triangles = {};
    m_triangles.ReadVertices(streamer, vertexCount);
    streamer.ReadInt(m_fill);
    if (m_fill) m_triangles.ReadPrimitives(streamer, true);
    if (m_total >= 0 && m_total <= m_triangles.GetVertexCount()) return;
    streamer.SetCorrupted();
    m_polygonSizes.clear();
    m_total = 0;
    m_triangles = {};
}
