// Edges, lines and markers.
#include "kernel/core/TessFlag.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLStorage.h"

#include <algorithm>
#include <cstddef>

// --- Indexed lines ---

static unsigned CountLineIndices(bool strips, unsigned count, int type)
{
    if (count < 2) return 0;
    if (type == ZelLineSegments) return count / 2 * (strips ? 3 : 2);
    const unsigned closed = type != ZelLineOpen;
    return strips ? count + closed + 1 : 2 * (count - 1 + closed);
}

// Writes the vertices of a line behind one another, as strips or pairs.
template<class Vertex> static void WriteLine(bool strips, unsigned count, int type, Vertex vertex, uint32_t* to)
{
    constexpr uint32_t restart = ZelOpenGLDrawing::Restart;
    const bool closed = type != ZelLineOpen;
    if (type == ZelLineSegments && strips) {
        // Pairs that continue each other become one strip, else dashes would never come on finely cut curves.
        uint32_t* const end = to + CountLineIndices(true, count, type);
        uint32_t last = restart;
        for (unsigned i = 1; i < count; i += 2) {
            if (vertex(i - 1) != last) {
                if (i > 1) *to++ = restart;
                *to++ = vertex(i - 1);
            }
            *to++ = last = vertex(i);
        }
        std::fill(to, end, restart);
    } else if (type == ZelLineSegments) {
        for (unsigned i = 0; i < count - count % 2; ++i) *to++ = vertex(i);
    } else if (strips) {
        for (unsigned i = 0; i < count; ++i) *to++ = vertex(i);
        if (closed) *to++ = vertex(0);
        *to = restart;
    } else {
        for (unsigned i = 1; i < count; ++i) {
            *to++ = vertex(i - 1);
            *to++ = vertex(i);
        }
        if (!closed) return;
        *to++ = vertex(count - 1);
        *to = vertex(0);
    }
}

void ZelOpenGLDrawRender::DrawIndexed(const ZelIndexList& indices, ZelVizVertexBuffer& buffer, int type)
{
    const unsigned vertexCount = buffer.GetNumberOfVertices();
    const bool strips = m_drawing.DrawsStrips();
    const unsigned count = CountLineIndices(strips, indices.count, type);
    if (!count || !vertexCount || !buffer.GetVertices()) return;
    const unsigned slice = FindVertices(buffer);
    if (slice == ZelOpenGLGeometry::Streamed) return DrawIndexed(indices, buffer.GetVertices(), vertexCount, type);

    const ZelOpenGLDrawing::Room room = m_drawing.AddStoredIndices(ZelOpenGLShape::Line, slice, count);
    const auto vertex = [&](unsigned i) {
        const unsigned number = indices.Vertex(i);
        return room.first + (number < vertexCount ? number : 0);
    };
    WriteLine(strips, indices.count, type, vertex, room.indices);
}

void ZelOpenGLDrawRender::DrawIndexed(const ZelIndexList& indices, const float* points, unsigned pointCount, int type)
{
    const bool strips = m_drawing.DrawsStrips();
    const unsigned count = CountLineIndices(strips, indices.count, type);
    if (!count || !points || !pointCount) return;
    const ZelOpenGLDrawing::Room room = m_drawing.AddLines(indices.count, count);
    for (unsigned i = 0; i < indices.count; ++i)
        room.vertices[i].Set(points + 3 * size_t(std::min(indices.Vertex(i), pointCount - 1)), room.record);
    const auto vertex = [&](unsigned i) { // a pair that starts where the last one ends has the same vertex there
        return room.first + i - (i > 0 && indices.Vertex(i) == indices.Vertex(i - 1));
    };
    WriteLine(strips, indices.count, type, vertex, room.indices);
}

void ZelOpenGLDrawRender::Draw3DEdge(Zel3DEdgeGP& edge)
{
    const ZelViz3DEdge* const vizEdge = edge.GetVizEdge();
    Zel3DBoundingGP* const face = edge.GetFirstFace();
    ZelVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
    if (vizEdge && buffer) DrawIndexed(vizEdge->GetIndices(), *buffer, ZelLineOpen);
}

void ZelOpenGLDrawRender::Draw3DEdges(Zel3DEdgeGP** edges, int count, int)
{
    for (int i = 0; i < count; ++i)
        if (edges[i]) Draw3DEdge(*edges[i]);
}

void ZelOpenGLDrawRender::DrawZelViz3DEdge(ZelViz3DEdge* edge)
{
    if (edge && m_vertexBuffer) DrawIndexed(edge->GetIndices(), *m_vertexBuffer, ZelLineOpen);
}

void ZelOpenGLDrawRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned count = 0;
    line.GetVertices(vertices, count);
    DrawIndexed(line.GetIndices(), vertices, count, line.GetLineType());
}

// Stored as pairs of points. Patterns go on along a line, so dashed ones are drawn from the arrays.
void ZelOpenGLDrawRender::Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line)
{
    float* points = nullptr;
    unsigned pointCount = 0;
    line.GetVertices(points, pointCount);
    const ZelIndexList list = line.GetIndices();
    const unsigned count = CountLineIndices(false, list.count, line.GetLineType());
    if (!points || !pointCount || !count) return;

    unsigned id = line.GetVerticesStorageId();
    const unsigned vertices = FindSlice(id, ZelVertexBufferSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        if (pointCount * sizeof(ZelOpenGLVertex) > room) return 0;
        size = uint32_t(pointCount * sizeof(ZelOpenGLVertex));
        return ZelOpenGLGeometry::Get().Store(pointCount, [points, pointCount](ZelOpenGLVertex* to) {
            for (size_t i = 0; i < pointCount; ++i) to[i].Set(points + 3 * i, 0);
        });
    });
    line.SetVerticesStorageId(id);
    id = line.GetIndicesStorageId();
    const unsigned pairs = FindSlice(id, ZelPrimitiveSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        if (4 * size_t(count) > room) return 0;
        size = 4 * count;
        const auto write = [&line, pointCount](uint32_t* to) {
            const ZelIndexList indices = line.GetIndices();
            const auto vertex = [&](unsigned i) { return std::min(indices.Vertex(i), pointCount - 1); };
            WriteLine(false, indices.count, line.GetLineType(), vertex, to);
        };
        return ZelOpenGLGeometry::Get().Store(count, write, vertices);
    });
    line.SetIndicesStorageId(id);

    constexpr unsigned streamed = ZelOpenGLGeometry::Streamed;
    if (vertices == streamed || pairs == streamed || m_drawing.DrawsStrips()) return Draw3DIndexedLine(line);
    m_drawing.AddStored(ZelOpenGLShape::Line, vertices, pairs);
}

// --- Lines ---

void ZelOpenGLDrawRender::DrawZelViz3DLine(ZelViz3DLine* line)
{
    if (line) ImmediateDraw3DLine(line->GetPoints(), int(line->GetNumberOfPoints()), int(line->GetLineType()), {});
}

void ZelOpenGLDrawRender::ImmediateDraw3DLine(const float* xyz, int count, int type, TessFlag flag)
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
