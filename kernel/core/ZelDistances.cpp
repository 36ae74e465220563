#include "kernel/core/ZelDistances.h"

#include "kernel/core/ZelVectorTests.h"

#include <algorithm>
#include <span>

namespace {
struct Chord {
    ZelMathPointf start, end;
};

// Where the outline of a convex polygon crosses the plane of another one; false unless there are two such points.
bool cut(std::span<const ZelMathPointf> polygon, const ZelMathPointf* other, Chord& chord)
{
    ZelMathVectorf normal;
    float constant = 0;
    CalculateParametricPlane(other[0], other[1], other[2], normal, constant);

    bool found = false;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const ZelMathPointf &from = polygon[i], &to = polygon[i + 1 < polygon.size() ? i + 1 : 0];
        if (WhichSideOfPlane(from, normal, constant) == WhichSideOfPlane(to, normal, constant)) continue;
        const float before = normal * from - constant, after = normal * to - constant, t = before / (before - after);
        if (!(t >= 0 && t <= 1)) continue; // not a number

        // A corner on the plane belongs to two edges: taken as it stands it can be told from a second crossing.
        const ZelMathPointf crossing = after == 0 ? to : from + t * (to - from);
        if (!found)
            chord.start = crossing;
        else if (crossing != chord.start) {
            chord.end = crossing;
            return true;
        }
        found = true;
    }
    return false;
}
}

float ZelDistPtLn(const ZelMathPointf& point, const ZelMathPointf& origin, const ZelMathDirectionf& direction,
                  ZelMathPointf& foot)
{
    // Measured from the foot: a difference of squares would lose a small distance far along the line.
    const ZelMathPointf nearest = origin + (point - origin) * direction * direction;
    const float distance = point.DistanceTo(nearest);
    foot = nearest;
    return distance;
}

float ZelDistLnLn(const ZelMathPointf& origin1, const ZelMathDirectionf& direction1, const ZelMathPointf& origin2,
                  const ZelMathDirectionf& direction2, ZelMathPointf& nearest1, ZelMathPointf& nearest2)
{
    const ZelMathVectorf between = origin2 - origin1;
    const float along1 = between * direction1, along2 = between * direction2, cosine = direction1 * direction2;
    const float square = 1 - cosine * cosine;
    float t1 = along1, t2 = 0;
    if (square > ZelGetDefaultTolerance().small) {
        t1 = (along1 - along2 * cosine) * (1 / square);
        t2 = (along1 * cosine - along2) * (1 / square);
    }
    const ZelMathPointf point1 = origin1 + t1 * direction1, point2 = origin2 + t2 * direction2;
    nearest1 = point1;
    nearest2 = point2;
    return point1.DistanceTo(point2);
}

int ZelInterPlnLn(const ZelMathPointf& lineOrigin, const ZelMathDirectionf& lineDirection,
                  const ZelMathPointf& planeOrigin, const ZelMathDirectionf& planeNormal, ZelMathPointf& common)
{
    const float cosine = lineDirection * planeNormal, height = (planeOrigin - lineOrigin) * planeNormal;
    if (cosine * cosine <= ZelGetDefaultTolerance().squared)
        return std::abs(height) > ZelGetDefaultTolerance().small ? 2 : 1;

    common = lineOrigin + height / cosine * lineDirection;
    return 0;
}

void CalculateParametricPlane(ZelMathPointf p0, ZelMathPointf p1, ZelMathPointf p2, ZelMathVectorf& normal,
                              float& constant)
{
    normal = (p1 - p0) ^ (p2 - p0);
    constant = normal * p0;
}

int WhichSideOfPlane(ZelMathPointf point, ZelMathVectorf normal, float constant)
{
    const float height = normal * point - constant;
    return (height > 0) - (height < 0);
}

void IntersectLineAndPlane(ZelMathPointf origin, ZelMathVectorf direction, ZelMathVectorf normal, float constant,
                           ZelMathPointf& common, float& t, int& parallel, int& inPlane)
{
    const float slope = normal * direction, height = constant - normal * origin;
    parallel = IsZerof(slope);
    inPlane = parallel && IsZerof(height);
    t = inPlane ? 0 : parallel ? -1 : height / slope;
    common = origin + t * direction;
}

void IntersectLines(ZelMathPointf origin1, ZelMathVectorf direction1, ZelMathPointf origin2, ZelMathVectorf direction2,
                    ZelMathPointf& common, float& t, int& parallel, int& coincident)
{
    parallel = IsZerof((direction1 ^ direction2).Norm());
    coincident = parallel && IsZerof(((origin2 - origin1) ^ direction1).Norm());
    common = {};
    if (parallel) return;

    // In the plane of both directions, across the second one.
    const float dot = direction1 * direction2;
    const ZelMathVectorf across = IsZerof(dot) ? direction1 : direction2 + -direction2.SquareNorm() / dot * direction1;
    t = (origin2 - origin1) * across / (direction1 * across);
    common = origin1 + t * direction1;
}

int IntersectPolygones(const ZelMathPointf* a, const ZelMathPointf* b, int countA, int countB, ZelMathPointf& start,
                       ZelMathPointf& end)
{
    if (countA < 3 || countB < 3) return 0;
    Chord chordA, chordB;
    if (!cut({a, size_t(countA)}, b, chordA) || !cut({b, size_t(countB)}, a, chordB)) return 0;

    // Both chords lie on the line where the planes meet; measure the second along the first.
    const ZelMathVectorf along = chordA.end - chordA.start;
    if (IsZerof(along.Norm())) return 0;
    const auto parameter = [&](const ZelMathPointf& point) {
        return std::clamp((point - chordA.start) * along / along.SquareNorm(), 0.0f, 1.0f);
    };
    const auto [low, high] = std::minmax({parameter(chordB.start), parameter(chordB.end)});
    if (!IsGreaterf(high, low)) return 0;

    const ZelMathPointf origin = chordA.start;
    start = origin + low * along;
    end = origin + high * along;
    return 1;
}
