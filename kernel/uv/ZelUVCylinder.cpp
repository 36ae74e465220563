#include "kernel/uv/ZelUVCylinder.h"

HRESULT ZelUVCylinder::ComputeNormal(const ZelMathDirection& u, const ZelMathDirection& v, const float* point,
                                     float* normal) const
{
    if (GetRadius() == 0) return E_FAIL;
    const ZelMathVector d = ZelMathPoint(point[0], point[1], point[2]) - ZelMathPoint(GetCenter());
    const ZelMathVectorf result(((d * u) * u + (d * v) * v) / double(GetRadius()));
    normal[0] = result.x, normal[1] = result.y, normal[2] = result.z;
    return S_OK;
}

HRESULT ZelUVCylinder::ComputeNormals(const float* points, unsigned int count, float* normals) const
{
    return ForEachPoint(points, count, normals,
                        [this](auto&, auto& u, auto& v, auto&, auto... at) { return ComputeNormal(u, v, at...); });
}
