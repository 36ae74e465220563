#include "kernel/uv/ZelUVSphere.h"

HRESULT ZelUVSphere::ComputeNormal(const ZelMathPointf& center, const float radius, const float* point, float* normal)
{
    if (!(radius > 0)) return S_OK;
    const ZelMathVectorf result = (ZelMathPointf(point[0], point[1], point[2]) - center) / radius;
    normal[0] = result.x, normal[1] = result.y, normal[2] = result.z;
    return S_OK;
}

HRESULT ZelUVSphere::ComputeNormals(const float* points, unsigned int count, float* normals) const
{
    for (size_t i = 0; i < count; ++i) ComputeNormal(m_center, m_radius, points + 3 * i, normals + 3 * i);
    return S_OK;
}

HRESULT ZelUVSphere::GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                                   ZelMathDirection& w) const
{
    origin = m_center;
    u = {1, 0, 0}, v = {0, 1, 0}, w = {0, 0, 1};
    return S_OK;
}
