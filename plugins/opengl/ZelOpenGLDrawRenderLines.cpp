// Edges, lines and markers.
#include "kernel/core/TessFlag.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLStorage.h"

#include <algorithm>
#include <cstddef>
#include <vector>

using namespace zel;

// --- Indexed lines ---

static unsigned CountLineIndices(unsigned count, int type)
{
    if (count < 2) return 0;
    return type == ZelLineSegments ? count - count % 2 : 2 * (count - 1 + (type != ZelLineOpen));
}

template<class Use> static void ForEachPair(unsigned count, int type, Use use)
{
    const unsigned step = type == ZelLineSegments ? 2 : 1;
    for (unsigned i = 1; i < count; i += step) use(i - 1, i);
    if (type > ZelLineOpen) use(count - 1, 0);
}

template<class Vertex> static void WritePairs(unsigned count, int type, Vertex vertex, uint32_t* to)
{
    ForEachPair(count, type, [&](unsigned a, unsigned b) {
        *to++ = vertex(a);
        *to++ = vertex(b);
    });
}

static void SetVertex(OpenGLVertex& to, const float* point, uint32_t record, const Outward* outward)
{
    to.Set(point, record);
    if (!outward) return;
    std::copy_n(outward->data(), 3, to.normal);
    to.normal[3] = OpenGLVertex::OfEdge;
}

void ZelOpenGLDrawRender::DrawIndexed(const IndexList& indices, ZelVizVertexBuffer& buffer, int type)
{
    const unsigned vertexCount = buffer.GetNumberOfVertices();
    const unsigned count = CountLineIndices(indices.count, type);
    if (!count || !vertexCount || !buffer.GetVertices()) return;
    m_drawing.SetEdges(true);
    const bool isStreamed = m_drawing.IsDashed() || m_drawing.KnowsOutward(); // stored vertices share what they know
    const unsigned slice = isStreamed ? ZelOpenGLGeometry::Streamed : FindVertices(buffer);
    if (slice == ZelOpenGLGeometry::Streamed) return DrawIndexed(indices, buffer.GetVertices(), vertexCount, type);

    const OpenGLDrawing::Room room = m_drawing.AddStoredIndices(OpenGLShape::Line, slice, count);
    const auto vertex = [&](unsigned i) {
        const unsigned number = indices.Vertex(i);
        return room.first + (number < vertexCount ? number : 0);
    };
    WritePairs(indices.count, type, vertex, room.indices);
}

void ZelOpenGLDrawRender::DrawIndexed(const IndexList& indices, const float* points, unsigned pointCount, int type,
                                      const Outward* outwards)
{
    const unsigned count = CountLineIndices(indices.count, type);
    if (!count || !points || !pointCount) return;
    const auto place = [&](unsigned i) { return size_t(std::min(indices.Vertex(i), pointCount - 1)); };
    const auto point = [&](unsigned i) { return points + 3 * place(i); };
    if (m_drawing.IsDashed()) {
        std::vector<float>& pairs = m_drawing.GetPoints();
        std::vector<Outward> outwardsOfPairs;
        pairs.clear();
        ForEachPair(indices.count, type, [&](unsigned a, unsigned b) {
            for (const unsigned i : {a, b}) pairs.insert(pairs.end(), point(i), point(i) + 3);
            if (outwards) outwardsOfPairs.push_back(outwards[place(a)]);
        });
        m_drawing.AddSegments(pairs.data(), count, outwards ? outwardsOfPairs.data() : nullptr);
        if (outwards) m_drawing.SetOutward({});
        return;
    }
    const OpenGLDrawing::Room room = m_drawing.AddLines(indices.count, count);
    for (unsigned i = 0; i < indices.count; ++i)
        SetVertex(room.vertices[i], point(i), room.record, outwards ? &outwards[place(i)] : nullptr);
    const auto vertex = [&](unsigned i) { return room.first + i; };
    WritePairs(indices.count, type, vertex, room.indices);
}

void ZelOpenGLDrawRender::Draw3DEdge(Zel3DEdgeGP& edge)
{
    const ZelViz3DEdge* const vizEdge = edge.GetVizEdge();
    Zel3DBoundingGP* const face = edge.GetFirstFace();
    ZelVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
    if (!vizEdge || !buffer) return;
    m_drawing.SetOutward(vizEdge->GetOutward());
    DrawIndexed(vizEdge->GetIndices(), *buffer, ZelLineOpen);
    m_drawing.SetOutward({});
}

void ZelOpenGLDrawRender::Draw3DEdges(Zel3DEdgeGP** edges, int count, int)
{
    for (int i = 0; i < count; ++i)
        if (edges[i]) Draw3DEdge(*edges[i]);
}

void ZelOpenGLDrawRender::DrawZelViz3DEdge(ZelViz3DEdge* edge)
{
    if (!edge || !m_vertexBuffer) return;
    m_drawing.SetOutward(edge->GetOutward());
    DrawIndexed(edge->GetIndices(), *m_vertexBuffer, ZelLineOpen);
    m_drawing.SetOutward({});
}

void ZelOpenGLDrawRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned count = 0;
    line.GetVertices(vertices, count);
    m_drawing.SetEdges(m_currentAttribute.GetGeometryKind() < ZelKindSkin); // others are the content
    DrawIndexed(line.GetIndices(), vertices, count, line.GetLineType());
}

// Stored as pairs of points. Patterns go on along a line, so dashed ones are drawn from the arrays.
void ZelOpenGLDrawRender::Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line)
{
    float* points = nullptr;
    unsigned pointCount = 0;
    line.GetVertices(points, pointCount);
    const IndexList list = line.GetIndices();
    const unsigned count = CountLineIndices(list.count, line.GetLineType());
    if (!points || !pointCount || !count) return;

    unsigned id = line.GetVerticesStorageId();
    const unsigned vertices = FindSlice(id, ZelVertexBufferSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        if (pointCount * sizeof(OpenGLVertex) > room) return 0;
        size = uint32_t(pointCount * sizeof(OpenGLVertex));
        return ZelOpenGLGeometry::Get().Store(pointCount, [&line, points, pointCount](OpenGLVertex* to) {
            const std::vector<Outward>& outwards = line.GetOutwards();
            for (size_t i = 0; i < pointCount; ++i)
                SetVertex(to[i], points + 3 * i, 0, outwards.empty() ? nullptr : &outwards[i]);
        });
    });
    line.SetVerticesStorageId(id);
    id = line.GetIndicesStorageId();
    const unsigned pairs = FindSlice(id, ZelPrimitiveSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        if (4 * size_t(count) > room) return 0;
        size = 4 * count;
        const auto write = [&line, pointCount](uint32_t* to) {
            const IndexList indices = line.GetIndices();
            const auto vertex = [&](unsigned i) { return std::min(indices.Vertex(i), pointCount - 1); };
            WritePairs(indices.count, line.GetLineType(), vertex, to);
        };
        return ZelOpenGLGeometry::Get().Store(count, write, vertices);
    });
    line.SetIndicesStorageId(id);

    m_drawing.SetEdges(m_currentAttribute.GetGeometryKind() < ZelKindSkin);
    constexpr unsigned streamed = ZelOpenGLGeometry::Streamed;
    if (vertices == streamed || pairs == streamed || m_drawing.IsDashed())
        return DrawIndexed(list, points, pointCount, line.GetLineType(),
                           line.GetOutwards().empty() ? nullptr : line.GetOutwards().data());
    m_drawing.AddStored(OpenGLShape::Line, vertices, pairs);
}

// --- Lines ---

void ZelOpenGLDrawRender::DrawZelViz3DLine(ZelViz3DLine* line)
{
    if (line) ImmediateDraw3DLine(line->GetPoints(), int(line->GetNumberOfPoints()), int(line->GetLineType()), {});
}

void ZelOpenGLDrawRender::Draw3DLine(Zel3DLineGP& line)
{
    const TessFlag status = line.GetTessStatus(m_toleranceScale);
    const std::vector<Outward>* const outwards = line.GetOutwards();
    const bool isEdge = line.IsEdge() || line.IsOutline();
    m_drawing.SetEdges(isEdge, line.IsEdge(), !isEdge && line.GetOutward() != Outward());
    m_drawing.SetOutward(outwards ? outwards->front() : line.GetOutward());
    const bool isCut = outwards && m_drawing.KnowsOutward();
    if (isCut && m_drawing.IsDashed()) { // the pattern goes on from one segment to the next
        m_drawing.AddSegments(line.GetPoints(), unsigned(line.GetNumberOfPoints()), outwards->data());
    } else if (isCut) {
        for (size_t i = 0; i < outwards->size(); ++i) {
            m_drawing.SetOutward((*outwards)[i]);
            DrawLine(line.GetPoints() + 6 * i, 2, ZelLineSegments, status);
        }
    } else {
        DrawLine(line.GetPoints(), line.GetNumberOfPoints(), line.GetLineType(), status);
    }
    m_drawing.SetOutward({});
}

void ZelOpenGLDrawRender::ImmediateDraw3DLine(const float* xyz, int count, int type, TessFlag flag)
{
    m_drawing.SetEdges(false);
    DrawLine(xyz, count, type, flag);
}

void ZelOpenGLDrawRender::DrawLine(const float* xyz, int count, int type, TessFlag flag)
{
    if (!xyz || count < 2) return;
    if (flag & ZelTessEndless) {
        const int step = type == ZelLineSegments ? 2 : 1;
        for (int i = 1; i < count; i += step) m_drawing.AddEndless(xyz + 3 * (i - 1), xyz + 3 * i);
        if (type > ZelLineOpen) m_drawing.AddEndless(xyz + 3 * (count - 1), xyz);
        return;
    }
    if (type == ZelLineSegments)
        m_drawing.AddSegments(xyz, unsigned(count));
    else
        m_drawing.AddLine(xyz, unsigned(count), type != ZelLineOpen);
}

// --- Markers ---

void ZelOpenGLDrawRender::DrawZelViz3DMarker(ZelViz3DMarker* marker)
{
    if (marker) ImmediateDraw3DMarker(marker->GetPoints(), marker->GetNumberOfPoints(), marker->GetSymbolType());
}

void ZelOpenGLDrawRender::DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker)
{
    if (marker && m_vertexBuffer && marker->GetVertex() < m_vertexBuffer->GetNumberOfVertices())
        ImmediateDraw3DMarker(m_vertexBuffer->GetVertices() + 3 * size_t(marker->GetVertex()), 1,
                              marker->GetSymbolType());
}

void ZelOpenGLDrawRender::ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType symbol)
{
    if (xyz && count > 0)
        m_drawing.AddSymbols(xyz, unsigned(count), unsigned(symbol), GetIndexedColor(ZelColorBackground));
}
