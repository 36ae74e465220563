#include "kernel/uv/ZelUVCone.h"

#include <cmath>
#include <numbers>

ZelUVCone::ZelUVCone() : ZelUVCone({}, {0, 0, 1}, std::numbers::pi_v<float> / 4) {}

HRESULT ZelUVCone::ComputeNormal(const ZelMathPoint& apex, const ZelMathDirection& axis, const double halfAngle,
                                 const ZelMathDirection& u, const ZelMathDirection& v, const float* point,
                                 float* normal)
{
    const ZelMathVector d = ZelMathPoint(point[0], point[1], point[2]) - apex;
    const ZelMathVector radial = (d * u) * u + (d * v) * v;
    const double distance = radial.Norm();
    if (distance == 0) return E_FAIL; // the apex has no normal
    const double along = std::copysign(std::sin(halfAngle), d * axis);
    const ZelMathVectorf result((std::cos(halfAngle) / distance) * radial - along * axis);
    normal[0] = result.x, normal[1] = result.y, normal[2] = result.z;
    return S_OK;
}

HRESULT ZelUVCone::ComputeNormals(const float* points, unsigned int count, float* normals) const
{
    return ForEachPoint(points, count, normals, [this](auto& apex, auto& u, auto& v, auto& w, auto... at) {
        return ComputeNormal(apex, w, m_halfAngle, u, v, at...);
    });
}
