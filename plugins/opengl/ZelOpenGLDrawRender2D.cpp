// What lies in a plane: lines, markers and polygons of two floats a point.
#include "kernel/gpu/ZelDriverGateway.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

using namespace zel;

namespace {
struct Free {
    void operator()(void* block) const { std::free(block); }
};
template<class Value> using Block = std::unique_ptr<Value[], Free>;

// Whether an outline turns one way only, and once round.
bool IsConvex(const float* xy, int count)
{
    const auto difference = [&](int from, int to, int axis) {
        return double(xy[2 * (to % count) + axis]) - xy[2 * (from % count) + axis];
    };
    bool left = false, right = false;
    int turns = 0; // changes of direction along x: two in one round
    double last = 0;
    for (int i = 0; i <= count; ++i) {
        const double dx = difference(i, i + 1, 0);
        const double turn = dx * difference(i + 1, i + 2, 1) - difference(i, i + 1, 1) * difference(i + 1, i + 2, 0);
        left |= turn > 0;
        right |= turn < 0;
        if (dx == 0) continue;
        turns += last * dx < 0;
        last = dx;
    }
    return !(left && right) && turns <= 2;
}

enum PrimitiveType { Triangles = 4, TriangleStrip = 5, TriangleFan = 6 }; // GL's numbers
}

const float* ZelOpenGLDrawRender::WithDepth(const float* xy, int count)
{
    std::vector<float>& points = m_drawing.GetPoints();
    points.resize(3 * size_t(count));
    for (size_t i = 0; i < size_t(count); ++i) {
        points[3 * i] = xy[2 * i];
        points[3 * i + 1] = xy[2 * i + 1];
        points[3 * i + 2] = 0;
    }
    return points.data();
}

void ZelOpenGLDrawRender::ImmediateDraw2DLine(const float* xy, int count, int type, TessFlag flag)
{
    if (xy && count > 1) ImmediateDraw3DLine(WithDepth(xy, count), count, type, flag);
}

void ZelOpenGLDrawRender::ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType symbol)
{
    if (xy && count > 0) ImmediateDraw3DMarker(WithDepth(xy, count), count, symbol);
}

void ZelOpenGLDrawRender::ImmediateDraw2DPolygon(const float* xy, int count, int fill, int primitives, const int* types,
                                                 const int* sizes, const int* indices, TessFlag flag)
{
    if (!xy) return;
    if (!fill) return ImmediateDraw2DLine(xy, count, 2, flag);
    if (primitives > 0) return DrawPrimitives(xy, primitives, types, sizes, indices);
    if (count < 3) return;
    if (IsConvex(xy, count)) return DrawFan(xy, count);

    std::vector<float> copy(xy, xy + 2 * size_t(count));
    float* points = static_cast<float*>(std::malloc(copy.size() * sizeof(float)));
    if (!points) return;
    std::copy(copy.begin(), copy.end(), points);
    int found = 0, vertexCount = 0, *foundSizes = nullptr, *foundTypes = nullptr, *foundIndices = nullptr;
    SoftTesselation(&points, 1, &count, &found, &foundSizes, &foundTypes, &foundIndices, 0, &vertexCount);
    const Block<float> ownPoints(points);
    const Block<int> ownSizes(foundSizes), ownTypes(foundTypes), ownIndices(foundIndices);
    if (found > 0) DrawPrimitives(points, found, foundTypes, foundSizes, foundIndices);
}

void ZelOpenGLDrawRender::DrawFan(const float* xy, int count)
{
    if (count < 3) return;
    const int level = GetLevel(false);
    const OpenGLDrawing::Room room = m_drawing.AddMesh(unsigned(count), 3 * unsigned(count - 2));
    for (int i = 0; i < count; ++i) {
        const float point[] = {xy[2 * i], xy[2 * i + 1], 0};
        room.vertices[i].Set(point, room.record);
        room.vertices[i].SetLevel(level);
    }
    uint32_t* index = room.indices;
    for (uint32_t i = 2; i < uint32_t(count); ++i)
        for (const uint32_t corner : {0u, i - 1, i}) *index++ = room.first + corner;
}

// Indices count from 1.
void ZelOpenGLDrawRender::DrawPrimitives(const float* xy, int primitives, const int* types, const int* sizes,
                                         const int* indices)
{
    const int level = GetLevel(m_transient); // letters are laid out anew for each frame
    for (int p = 0; p < primitives; indices += sizes[p++]) {
        const int size = sizes[p];
        if (size < 3) continue;
        const bool separate = types[p] == Triangles;
        const unsigned triangles = unsigned(separate ? size / 3 : size - 2);
        const OpenGLDrawing::Room room = m_drawing.AddMesh(unsigned(size), 3 * triangles);
        for (int i = 0; i < size; ++i) {
            const float* const point = xy + 2 * size_t(std::max(indices[i] - 1, 0));
            const float withDepth[] = {point[0], point[1], 0};
            room.vertices[i].Set(withDepth, room.record);
            room.vertices[i].SetLevel(level);
        }
        for (unsigned t = 0; t < triangles; ++t)
            for (unsigned corner = 0; corner < 3; ++corner) {
                unsigned vertex = separate ? 3 * t + corner : t + corner;
                if (types[p] == TriangleFan && corner == 0) vertex = 0;
                room.indices[3 * t + corner] = room.first + vertex;
            }
    }
}

void ZelOpenGLDrawRender::ImmediateDraw2DQuadStrip(const float* xy, int count, const float* rgb, const unsigned char&)
{
    if (!xy || !rgb || count < 4) return;
    const unsigned vertices = unsigned(count - count % 2);
    const int level = GetLevel(false);
    const OpenGLDrawing::Room room = m_drawing.AddGradient(vertices, 3 * (vertices - 2));
    for (unsigned i = 0; i < vertices; ++i) {
        const float point[] = {xy[2 * i], xy[2 * i + 1], 0};
        room.vertices[i].Set(point, room.record);
        room.vertices[i].SetLevel(level);
        for (unsigned channel = 0; channel < 3; ++channel)
            room.vertices[i].normal[channel] = int16_t(std::clamp(rgb[3 * i + channel], 0.f, 1.f) * 32767);
    }
    for (unsigned i = 0; i < 3 * (vertices - 2); ++i) room.indices[i] = room.first + i / 3 + i % 3;
}
