#include "kernel/picking/ZelPickingNormalRender.h"

#include "kernel/picking/ZelPickPathList.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <functional>

ZelPickingNormalRender::ZelPickingNormalRender(const ZelSupport& support, float x, float y, float dx, float dy,
                                               ZelPickPathList& list)
    : ZelPickingRender(support, x, y, dx, dy, list)
{
    constexpr int everything = 100000000;
    list.SetMaxPickLimit(everything);
}

bool ZelPickingNormalRender::FindNormal(const float* a, const float* b, const float* c, const ZelMathPointf& point,
                                        ZelMathVectorf& normal)
{
    const float* const vertices = m_vertexBuffer ? m_vertexBuffer->GetVertices() : nullptr;
    const float* const normals = vertices ? m_vertexBuffer->GetNormals() : nullptr;
    if (!normals) return false;
    const float* const end = vertices + 3 * size_t(m_vertexBuffer->GetNumberOfVertices());
    const std::less<const float*> isBefore; // other triangles lie elsewhere
    for (const float* corner : {a, b, c})
        if (isBefore(corner, vertices) || !isBefore(corner, end)) return false;

    const auto at = [](const float* p) { return ZelMathVector(p[0], p[1], p[2]); };
    const ZelMathVector p(point.x, point.y, point.z), whole = ((at(b) - at(a)) ^ (at(c) - at(a)));
    const auto weigh = [&](const float* from, const float* to) { // by the part of the triangle that lies opposite
        return ((at(to) - at(from)) ^ (p - at(from))) * whole;
    };
    const auto normalAt = [&](const float* corner) { return at(normals + (corner - vertices)); };
    const ZelMathVector sum = normalAt(a) * weigh(b, c) + normalAt(b) * weigh(c, a) + normalAt(c) * weigh(a, b);
    normal = ZelMathVectorf(ZelMathDirection(sum));
    return sum.SquareNorm() > 0;
}
