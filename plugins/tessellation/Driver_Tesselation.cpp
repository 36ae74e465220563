#include "kernel/gpu/ZelDriverEntries.h"
#include "platform/framework/ZelShortMemory.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include <GL/glu.h>

namespace {
constexpr int triangles = 4;

struct Result {
    std::vector<float> vertices; // x, y pairs
    std::vector<int> indices;    // from 1, three a triangle
    bool hasFailed = false;
};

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

void Tessellate(const int* contourSizes, int contourCount, int mode, Result& result)
{
    const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> tessellator(gluNewTess(), gluDeleteTess);
    GLUtesselator* t = tessellator.get();
    if (!t) return;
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
    size_t first = 0;
    for (int contour = 0; contour < contourCount; first += contourSizes[contour++]) {
        if (contourSizes[contour] < 3) continue;
        gluTessBeginContour(t);
        for (size_t i = first; i < first + contourSizes[contour]; ++i) {
            GLdouble position[3] = {result.vertices[2 * i], result.vertices[2 * i + 1], 0};
            if (std::isfinite(position[0]) && std::isfinite(position[1])) gluTessVertex(t, position, ToPointer(i + 1));
        }
        gluTessEndContour(t);
    }
    gluTessEndPolygon(t);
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
    Tessellate(contourSizes, contourCount, mode, result);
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
