#include "kernel/navigation/VirtualBall.h"

#include <algorithm>

using namespace zel;

int VirtualBall::GetPoint(const PointerRay& ray, ZelMathPointf& point) const
{
    const ZelMathDirectionf along(ray.farPoint - ray.nearPoint);
    const ZelMathPointf nearest = ray.nearPoint + along * ((center - ray.nearPoint) * along);
    const ZelMathVectorf aside = nearest - center;
    const double distance = aside.Norm();
    if (distance <= radius) {
        const auto depth = float(std::sqrt(double(radius) * radius - distance * distance));
        point = nearest + along * (float(side) * depth);
        return 1;
    }
    const double angle = (distance - radius) / radius;
    point = center + ZelMathDirectionf(aside) * float(radius * std::cos(angle)) -
            along * float(side * radius * std::sin(angle));
    return 0;
}

static ZelMathVectorf GetTurnBetween(const ZelMathVectorf& a, const ZelMathVectorf& b)
{
    const double tolerance = ZelGetDefaultTolerance().small;
    const float lengths = a.Norm() * b.Norm();
    if (!(lengths > tolerance * tolerance)) return {};
    const ZelMathVectorf axis = (a ^ b) / lengths; // as long as the sine
    const double sine = axis.Norm();
    if (!(sine > tolerance)) return {};
    return axis * float(std::asin(std::min(sine, 1.0)) / sine);
}

ZelMathVectorf VirtualBall::GetTurn(const PointerRay& from, const PointerRay& to) const
{
    ZelMathPointf a, b;
    GetPoint(from, a);
    GetPoint(to, b);
    return GetTurnBetween(a - center, b - center);
}

ZelMathVectorf VirtualBall::GetTurnAbout(const ZelMathDirectionf& axis, const PointerRay& from,
                                         const PointerRay& to) const
{
    ZelMathPointf a, b;
    GetPoint(from, a);
    GetPoint(to, b);
    const auto flatten = [&](const ZelMathVectorf& v) { return v - axis * (v * axis); };
    return GetTurnBetween(flatten(a - center), flatten(b - center));
}
