#include "kernel/uv/ZelUVCircle.h"

#include "kernel/vertexbuffers/IndexList.h"

using namespace zel;

HRESULT ZelUVCircle::ComputeTangent(const ZelMathPoint& center, const ZelMathDirection&, const double radius,
                                    const ZelMathDirection& u, const ZelMathDirection& v, const float* point,
                                    float* tangent)
{
    if (radius == 0) return E_FAIL;
    const ZelMathVector d = ZelMathPoint(point[0], point[1], point[2]) - center;
    const ZelMathVectorf result(((d * u) * v - (d * v) * u) / radius);
    tangent[0] = result.x, tangent[1] = result.y, tangent[2] = result.z;
    return S_OK;
}

HRESULT ZelUVCircle::ComputeTangents(const float* points, unsigned int count, float* tangents) const
{
    return ForEachPoint(points, count, tangents, [this](auto& center, auto& u, auto& v, auto& w, auto... at) {
        return ComputeTangent(center, w, m_radius, u, v, at...);
    });
}

HRESULT ZelUVCircle::ComputeTangents(unsigned int indexWidth, unsigned char indicesAreVertexNumbers, void* indices,
                                     const float* points, unsigned int count, float* tangents) const
{
    if (indexWidth > ZelIntIndices) return S_OK;
    const IndexList list{indices, count, indexWidth, indicesAreVertexNumbers ? 3u : 1u};
    ZelMathPoint center;
    ZelMathDirection u, v, w;
    HRESULT result = GetAxisSystem(center, u, v, w);
    for (unsigned int i = 0; i < count && result == S_OK; ++i)
        result = ComputeTangent(center, w, m_radius, u, v, points + list.Offset(i), tangents + 3 * size_t(i));
    return result;
}
