// Angles and the tolerances that geometry is compared with.
#pragma once

inline constexpr double ZelPI = 3.14159265358979323846, Zel2PI = 2 * ZelPI, ZelPIBY2 = ZelPI / 2;
inline constexpr double ZelDegreeToRadian = ZelPI / 180, ZelRadianToDegree = 180 / ZelPI;
inline constexpr double ZelEpsilon = 1e-6;

struct ZelMathTolerance {
    double small = ZelEpsilon; // lengths, angles, sines, ratios, parameters
    double squared = 1e-12;    // squared lengths, areas, 2D determinants
    double sliver = 1e-10;     // 1 - cos² of a flat corner
    double boxClash = 1e-18;   // squared edge components of boxes, scaled by 10⁶
};

inline const ZelMathTolerance& ZelGetDefaultTolerance()
{
    static constexpr ZelMathTolerance tolerance;
    return tolerance;
}
