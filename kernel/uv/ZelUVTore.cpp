#include "kernel/uv/ZelUVTore.h"

#include <cmath>

HRESULT ZelUVTore::ComputeNormal(const ZelMathPoint& center, const ZelMathDirection& axis, const double tubeRadius,
                                 const double circleRadius, const ZelMathDirection& u, const ZelMathDirection& v,
                                 const float* point, float* normal)
{
    if (tubeRadius == 0) return E_FAIL;
    const ZelMathVector d = ZelMathPoint(point[0], point[1], point[2]) - center;
    const double du = d * u, dv = d * v;
    // The direction of the nearest point on the circle; points on the axis have none of their own.
    const ZelMathVector outwards =
        std::abs(du) > 1e-9 ? (du * u + dv * v) / std::hypot(du, dv) : ZelMathVector(dv > 0 ? v : -v);
    const ZelMathVector q = d - circleRadius * outwards;
    const ZelMathVectorf result(((q * outwards) * outwards + (q * axis) * axis) / tubeRadius);
    normal[0] = result.x, normal[1] = result.y, normal[2] = result.z;
    return S_OK;
}

HRESULT ZelUVTore::ComputeNormals(const float* points, unsigned int count, float* normals) const
{
    return ForEachPoint(points, count, normals, [this](auto& center, auto& u, auto& v, auto& w, auto... at) {
        return ComputeNormal(center, w, m_tubeRadius, m_circleRadius, u, v, at...);
    });
}
