/*
 * Answers geometric questions by comparing squared lengths and products with tolerances scaled to
 * match. Overloads without an output argument pass a local one to the fuller overload, and the
 * same-direction tests refine the colinear ones by the sign of the dot product. The tests named
 * for vectors go through isDegenerate first and give -1 when it finds a vector unusable; those for
 * directions skip this and count on unit length.
 */
#include "kernel/core/ZelVectorTests.h"

namespace {
const ZelMathTolerance& defaults() { return ZelGetDefaultTolerance(); }

bool isDegenerate(const ZelMathVectorf& a, const ZelMathVectorf& b)
{
    const double squareA = a.SquareNorm(), squareB = b.SquareNorm(), tolerance = defaults().squared;
    // Besides null vectors this catches very unequal pairs: with a squared tolerance of 1e-6,
    // lengths 1 and 2000 are refused, since 1 < 1e-6 * 4000000.
    return squareA <= tolerance || squareB <= tolerance || squareA < tolerance * squareB ||
           squareB < tolerance * squareA;
}

// The squared tolerance, scaled by the lengths: no square root is needed.
float limit(const ZelMathVectorf& a, const ZelMathVectorf& b, float tolerance)
{
    return tolerance * tolerance * a.SquareNorm() * b.SquareNorm();
}
}

int IsSameDirectionVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance)
{
    ZelMathVectorf cross;
    return IsSameDirectionVector(a, b, tolerance, cross);
}

int IsSameDirectionVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance,
                          ZelMathVectorf& cross)
{
    // Taken before the call, which writes cross, so the sign stays right even if the caller passes
    // a or b as cross too.
    const float dot = a * b;
    const int colinear = IsColinearVector(a, b, tolerance, cross);
    // Only a clear yes is refined by the sign; 0 and -1 pass through unchanged.
    return colinear == 1 ? dot > 0 : colinear;
}

int IsColinearVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance)
{
    ZelMathVectorf cross;
    return IsColinearVector(a, b, tolerance, cross);
}

int IsColinearVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance, ZelMathVectorf& cross)
{
    if (isDegenerate(a, b)) return -1;
    // The squared cross product is the squared lengths times the squared sine. Lengths 2 and 3
    // with tolerance 0.1 give 0.01 * 4 * 9 = 0.36, so the sine must stay below 0.1.
    const float most = limit(a, b, tolerance);
    cross = a ^ b;
    return cross.SquareNorm() < most;
}

int IsOrthogonalVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance)
{
    float dot = 0;
    return IsOrthogonalVector(a, b, tolerance, dot);
}

int IsOrthogonalVector(const ZelMathVectorf& a, const ZelMathVectorf& b, const float& tolerance, float& dot)
{
    if (isDegenerate(a, b)) return -1;
    const float most = limit(a, b, tolerance);
    dot = a * b;
    return dot * dot < most;
}

int IsSameDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance)
{
    ZelMathVectorf cross;
    return IsSameDirection(a, b, tolerance, cross);
}

int IsSameDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance,
                    ZelMathVectorf& cross)
{
    const float dot = a * b;
    return IsColinearDirection(a, b, tolerance, cross) && dot > 0;
}

int IsColinearDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance)
{
    ZelMathVectorf cross;
    return IsColinearDirection(a, b, tolerance, cross);
}

int IsColinearDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance,
                        ZelMathVectorf& cross)
{
    cross = a ^ b;
    return cross.SquareNorm() < tolerance * tolerance;
}

int IsOrthogonalDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance)
{
    float dot = 0;
    return IsOrthogonalDirection(a, b, tolerance, dot);
}

int IsOrthogonalDirection(const ZelMathDirectionf& a, const ZelMathDirectionf& b, const float& tolerance, float& dot)
{
    dot = a * b;
    return dot * dot < tolerance * tolerance;
}

int AreDirectionsColinears(const ZelMathDirectionf& a, const ZelMathDirectionf& b, float tolerance)
{
    // Far looser than IsColinearDirection for the same number: 0.01 admits a cosine of 0.99, about
    // 8 degrees, where a sine of 0.01 admits about 0.6 degrees.
    return std::abs(std::abs(a * b) - 1) < tolerance;
}

int AreDirectionsHortogonals(const ZelMathDirectionf& a, const ZelMathDirectionf& b, float tolerance)
{
    return std::abs(a * b) < tolerance;
}

int Special_angle(const ZelMathVectorf& a, const ZelMathVectorf& b, const double& angle)
{
    const float squareA = a.SquareNorm(), squareB = b.SquareNorm();
    if (squareA <= defaults().small || squareB <= defaults().small) return 0;

    const float sine = float(angle <= defaults().small ? angle : std::sin(angle));
    const float most = squareA * squareB * sine * sine, dot = a * b;
    // Orthogonal within an angle means that the cosine is at most its sine: 0.1 radians accepts
    // 84.3 to 95.7 degrees. This test comes first, so 2 wins where a wide angle satisfies both.
    if (dot * dot <= most) return 2;
    return (a ^ b).SquareNorm() <= most;
}

double Value_angle(const ZelMathVectorf& a, const ZelMathVectorf& b, const ZelMathVectorf& axis)
{
    const ZelMathVectorf cross = a ^ b;
    const double sine = cross.Norm(), cosine = a * b, tolerance = defaults().small;
    // Parallel vectors have no usable cross product to tell the side, so the sign of the cosine
    // alone chooses between 0 and half a turn.
    if (sine <= tolerance) return cosine < -tolerance ? ZelPI : 0;

    const double angle = std::atan2(sine, cosine);
    // atan2 gives at most half a turn because the sine is not negative; the axis tells the side.
    // From x to -y about z the cross product is -z, so a quarter turn becomes three quarters.
    return axis * cross < 0 ? Zel2PI - angle : angle;
}

int IsIdenticalPoint(const ZelMathPointf& a, const ZelMathPointf& b, const float& tolerance)
{
    return a.SquareDistanceTo(b) < tolerance * tolerance;
}

int IsPointOnPlane(const ZelMathPointf& point, const ZelMathPointf& origin, const ZelMathVectorf& normal,
                   float tolerance)
{
    return std::abs(normal * (point - origin)) < tolerance;
}

int IsZerof(float x) { return std::abs(x) <= defaults().small; }
int IsGreaterf(float a, float b) { return a - b >= defaults().small; }
int IsLesserf(float a, float b) { return a - b <= -defaults().small; }

int IsTheSame(float a, float b, float tolerance)
{
    const float sum = std::abs(a) + std::abs(b);
    // The difference is measured against the sum: 100 and 101 give 1 / 201, just below 0.005,
    // while 100 and 102 give 0.0099 and go on to the tolerance. Two zeros would divide 0 by 0.
    if (sum != 0 && std::abs(std::abs(a) - std::abs(b)) / sum < 0.005f) return 1;
    return std::abs(a - b) < tolerance;
}
