#include "kernel/gpu/ZelDriverEntries.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <numeric>
#include <utility>
#include <vector>

#include <GL/glu.h>

namespace {
constexpr int triangles = 4;

struct Result {
    std::vector<float> vertices; // x, y pairs
    std::vector<int> indices;    // from 1, three a triangle
    bool hasFailed = false;

    float At(size_t number, int axis) const { return vertices[2 * number - 2 + axis]; }
};
using Contours = std::vector<std::vector<size_t>>; // the numbers of their vertices

// The tessellator hands vertices around as pointers: ours are their numbers, from 1.
void* ToPointer(size_t number) { return reinterpret_cast<void*>(number); }

void AddIndex(void* vertex, void* data)
{
    Result& result = *static_cast<Result*>(data);
    try {
        result.indices.push_back(int(reinterpret_cast<size_t>(vertex)));
    } catch (...) { // nothing may be thrown through the tessellator
        result.hasFailed = true;
        ZelTellShortMemory();
    }
}

// Crossings and coincident points become new vertices.
void Combine(const GLdouble position[3], void* [4], const GLfloat[4], void** vertex, void* data)
{
    Result& result = *static_cast<Result*>(data);
    try {
        result.vertices.insert(result.vertices.end(), {float(position[0]), float(position[1])});
    } catch (...) {
        result.hasFailed = true;
        ZelTellShortMemory();
    }
    *vertex = ToPointer(result.vertices.size() / 2);
}

void Tessellate(const Contours& contours, int mode, Result& result)
{
    const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> tessellator(gluNewTess(), gluDeleteTess);
    GLUtesselator* t = tessellator.get();
    if (!t) throw std::bad_alloc();
    const auto set = [t](GLenum which, auto callback) {
        gluTessCallback(t, which, reinterpret_cast<_GLUfuncptr>(callback));
    };
    set(GLU_TESS_VERTEX_DATA, AddIndex);
    set(GLU_TESS_COMBINE_DATA, Combine);
    set(
        GLU_TESS_EDGE_FLAG_DATA, +[](GLboolean, void*) {}); // asked for edge flags, it gives separate triangles only
    set(
        GLU_TESS_ERROR_DATA, +[](GLenum, void* data) { static_cast<Result*>(data)->hasFailed = true; });
    gluTessProperty(t, GLU_TESS_WINDING_RULE, mode == 0 ? GLU_TESS_WINDING_ODD : GLU_TESS_WINDING_NONZERO);
    gluTessNormal(t, 0, 0, 1);

    gluTessBeginPolygon(t, &result);
    for (const auto& contour : contours) {
        gluTessBeginContour(t);
        for (const size_t number : contour) {
            GLdouble position[3] = {result.At(number, 0), result.At(number, 1), 0};
            gluTessVertex(t, position, ToPointer(number));
        }
        gluTessEndContour(t);
    }
    gluTessEndPolygon(t);
}

size_t CountVertices(const Contours& contours)
{
    size_t count = 0;
    for (const auto& contour : contours) count += contour.size();
    return count;
}

// The axis along which the contours turn back less often: few of their sides cross a line across it.
int ChooseAxis(const Contours& contours, const Result& result)
{
    double turns[2];
    for (const int axis : {0, 1}) {
        double low = HUGE_VAL, high = -HUGE_VAL, way = 0;
        for (const auto& contour : contours)
            for (double last = NAN; const size_t number : contour) {
                const double here = result.At(number, axis);
                low = std::min(low, here);
                high = std::max(high, here);
                way += std::isnan(last) ? 0 : std::abs(here - last);
                last = here;
            }
        turns[axis] = way / (high - low);
    }
    return turns[1] < turns[0];
}

// A line across the axis, between the contours' vertices: half of them lie on each side.
float FindMiddle(const Contours& contours, int axis, const Result& result)
{
    std::vector<float> places;
    for (const auto& contour : contours)
        for (const size_t number : contour) places.push_back(result.At(number, axis));
    const auto middle = places.begin() + places.size() / 2;
    std::nth_element(places.begin(), middle, places.end());
    float next = HUGE_VALF;
    for (auto place = middle; place != places.end(); ++place)
        if (*place > *middle) next = std::min(next, *place);
    return std::isfinite(next) ? std::midpoint(*middle, next) : *middle;
}

// What lies on each side of the line, with new vertices on it that both share.
void Cut(const Contours& contours, int axis, float line, Result& result, Contours (&sides)[2])
{
    for (const auto& contour : contours) {
        std::vector<size_t> parts[2];
        for (size_t last = contour.empty() ? 0 : contour.back(); const size_t number : contour) {
            const double from = result.At(last, axis), to = result.At(number, axis);
            if (std::min(from, to) < line && std::max(from, to) > line) {
                const double start = result.At(last, !axis), end = result.At(number, !axis);
                float vertex[2];
                vertex[axis] = line;
                vertex[!axis] = float(std::lerp(start, end, (line - from) / (to - from)));
                result.vertices.insert(result.vertices.end(), vertex, vertex + 2);
                for (auto& part : parts) part.push_back(result.vertices.size() / 2);
            }
            if (to <= line) parts[0].push_back(number);
            if (to >= line) parts[1].push_back(number);
            last = number;
        }
        for (const int side : {0, 1})
            if (parts[side].size() > 2) sides[side].push_back(std::move(parts[side]));
    }
}

// At each crossing the tessellator follows the rest of the contour, and the area under a measured curve may have as
// many crossings as points. So large areas are filled in parts.
constexpr size_t large = 2000;
void TessellateInParts(const Contours& contours, int axis, int mode, Result& result)
{
    if (const size_t count = CountVertices(contours); count > large) {
        Contours sides[2];
        const size_t before = result.vertices.size();
        Cut(contours, axis, FindMiddle(contours, axis, result), result, sides);
        if (std::max(CountVertices(sides[0]), CountVertices(sides[1])) < count / 4 * 3) {
            for (const Contours& side : sides) TessellateInParts(side, axis, mode, result);
            return;
        }
        result.vertices.resize(before); // nothing is won
    }
    Tessellate(contours, mode, result);
}

using Buffer = std::unique_ptr<void, decltype(&std::free)>;
template<class T> Buffer CopyOf(const std::vector<T>& values)
{
    Buffer copy(std::malloc(values.size() * sizeof(T)), std::free);
    if (copy) std::memcpy(copy.get(), values.data(), values.size() * sizeof(T));
    return copy;
}
}

void Driver_Tesselation(float** vertices, int contourCount, const int* contourSizes, int* primitiveCount,
                        int** indexCounts, int** primitiveKinds, int** indices, int* vertexCountPlusOne, int mode)
try {
    if (!vertices || !*vertices || !contourSizes || contourCount <= 0) return;
    size_t vertexCount = 0;
    for (int i = 0; i < contourCount; ++i) {
        if (contourSizes[i] < 0) return;
        vertexCount += contourSizes[i];
    }

    Result result;
    result.vertices.assign(*vertices, *vertices + 2 * vertexCount);
    Contours contours;
    for (size_t contour = 0, next = 1; contour < size_t(contourCount); ++contour) {
        std::vector<size_t> numbers;
        for (const size_t end = next + contourSizes[contour]; next < end; ++next)
            if (std::isfinite(result.At(next, 0)) && std::isfinite(result.At(next, 1))) numbers.push_back(next);
        if (contourSizes[contour] > 2) contours.push_back(std::move(numbers));
    }
    // Plates with thousands of small holes take no time, and no new vertices, for which older files have no room.
    if (std::any_of(contours.begin(), contours.end(), [](const auto& contour) { return contour.size() > large; }))
        TessellateInParts(contours, ChooseAxis(contours, result), mode, result);
    else
        Tessellate(contours, mode, result);
    if (result.hasFailed || result.indices.empty()) return;

    Buffer counts = CopyOf(std::vector{int(result.indices.size())}), kinds = CopyOf(std::vector{triangles});
    Buffer allIndices = CopyOf(result.indices), allVertices(nullptr, std::free);
    const bool hasNewVertices = result.vertices.size() > 2 * vertexCount;
    if (hasNewVertices) allVertices = CopyOf(result.vertices);
    if (!counts || !kinds || !allIndices || (hasNewVertices && !allVertices)) return ZelTellShortMemory();

    if (hasNewVertices) {
        std::free(*vertices);
        *vertices = static_cast<float*>(allVertices.release());
    }
    *primitiveCount = 1;
    *indexCounts = static_cast<int*>(counts.release());
    *primitiveKinds = static_cast<int*>(kinds.release());
    *indices = static_cast<int*>(allIndices.release());
    *vertexCountPlusOne = int(result.vertices.size() / 2) + 1;
} catch (...) {
    ZelTellShortMemory(); // the outputs are still as they were
}
