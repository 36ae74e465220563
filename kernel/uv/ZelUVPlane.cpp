#include "kernel/uv/ZelUVPlane.h"

#include <algorithm>

HRESULT ZelUVPlane::ComputeNormal(const float* plane, const float*, float* normal)
{
    if (plane[0] == 0 && plane[1] == 0 && plane[2] == 0) return E_FAIL;
    std::copy_n(plane, 3, normal);
    return S_OK;
}

HRESULT ZelUVPlane::ComputeNormals(const float* points, unsigned int count, float* normals) const
{
    return ForEachPoint(points, count, normals,
                        [this](auto&, auto&, auto&, auto&, auto... at) { return ComputeNormal(m_plane, at...); });
}

HRESULT ZelUVPlane::GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                                  ZelMathDirection& w) const
{
    const ZelMathVector normal(m_plane[0], m_plane[1], m_plane[2]);
    const double square = normal.SquareNorm();
    if (square == 0) return E_FAIL;
    origin = ZelMathPoint() + normal * (-double(m_plane[3]) / square);
    w = ZelMathDirection(normal);
    ComputeAxisSystem(w, u, v);
    return S_OK;
}
