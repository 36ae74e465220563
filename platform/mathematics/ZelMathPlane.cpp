/*
 * Builds planes from a normal or from two spanning vectors, and projects points onto them and cuts
 * them with lines and other planes. SetVectors guards the rule the rest leans on: unit directions
 * that are clearly not parallel, with a unit normal. The normal then gives signed distances by a
 * plain dot product, and the directions give coordinates even when they are skew.
 */
#include "platform/mathematics/ZelMathPlane.h"

#include "platform/mathematics/ZelMathLine.h"

ZelMathPlane::ZelMathPlane(const ZelMathPoint& origin, const ZelMathVector& normal) : m_origin(origin), m_normal(normal)
{
    // y serves unless the normal runs close to it, where the cross product would nearly vanish.
    // The normal z gives y ^ z = x as first and z ^ x = y as second.
    const ZelMathVector aside = std::abs(m_normal.y) < 0.9 ? ZelMathVector(0, 1, 0) : ZelMathVector(0, 0, 1);
    m_first = ZelMathDirection(aside ^ m_normal);
    m_second = ZelMathDirection(m_normal ^ m_first);
}

ZelMathPlane::ZelMathPlane(const ZelMathPoint& origin, const ZelMathVector& first, const ZelMathVector& second)
    : m_origin(origin)
{
    if (SetVectors(first, second) == S_OK) return;

    const bool keepsFirst = !(second.SquareNorm() > first.SquareNorm());
    const ZelMathDirection kept(keepsFirst ? first : second);
    // A plane whose normal is the kept vector has its directions perpendicular to that vector, so
    // either can replace the lost one. The kept vector stays in its own place, first or second.
    const ZelMathDirection chosen = ZelMathPlane(origin, kept).m_first;
    keepsFirst ? SetVectors(kept, chosen) : SetVectors(chosen, kept);
}

HRESULT ZelMathPlane::SetVectors(const ZelMathVector& first, const ZelMathVector& second)
{
    // A null vector makes this 0 / 0, and the negated test below turns the NaN away before a
    // member has changed.
    const double sine = (first ^ second).Norm() / (first.Norm() * second.Norm());
    if (!(sine > ZelEpsilon)) return E_FAIL; // also without a length or a number

    m_first = ZelMathDirection(first);
    m_second = ZelMathDirection(second);
    m_normal = ZelMathDirection(m_first ^ m_second);
    return S_OK;
}

void ZelMathPlane::GetDirections(ZelMathDirection& first, ZelMathDirection& second) const
{
    first = m_first;
    second = m_second;
}

double ZelMathPlane::DistanceTo(const ZelMathPoint& point) const { return std::abs(m_normal * (point - m_origin)); }

ZelMathPoint ZelMathPlane::Project(const ZelMathPoint& point) const
{
    return point - m_normal * (point - m_origin) * m_normal;
}

void ZelMathPlane::Project(const ZelMathPoint& point, double& u, double& v) const
{
    const ZelMathVector fromOrigin = point - m_origin;
    const double alongFirst = fromOrigin * m_first, alongSecond = fromOrigin * m_second, cosine = m_first * m_second;
    // Solves for skew directions. With cosine 0.6, the point 2 first + 5 second has alongFirst 5
    // and alongSecond 6.2, so u = 1.28 / 0.64 = 2 and v = 3.2 / 0.64 = 5. The divisor is the
    // squared sine, which SetVectors keeps above zero.
    u = (alongFirst - cosine * alongSecond) / (1 - cosine * cosine);
    v = (alongSecond - cosine * alongFirst) / (1 - cosine * cosine);
}

int ZelMathPlane::Intersect(const ZelMathLine& line, double& t, double& u, double& v, double tolerance) const
{
    const double start = m_normal * (line.EvalPoint(0) - m_origin), end = m_normal * (line.EvalPoint(1) - m_origin);
    // t, u and v aren't written here, nor when the result is 0.
    if (std::abs(start) <= tolerance && std::abs(end) <= tolerance) return 2;

    // However flat it runs, a segment with an end on either side does cross.
    const double slope = end - start;
    const bool crosses = (start <= 0) != (end <= 0);
    if (!crosses && !(std::abs(slope) > ZelEpsilon * line.GetDirection().Norm())) return 0;

    // Signed distances 2 and -6 at the ends give slope -8 and t = 0.25. A line that meets the
    // plane beyond its ends gives a t outside 0 to 1.
    t = -start / slope;
    Project(line.EvalPoint(t), u, v);
    return 1;
}

int ZelMathPlane::Intersect(const ZelMathPlane& other, ZelMathLine& common) const
{
    if (m_normal.IsParallel(other.m_normal)) return 0;

    // From this origin, straight towards the common line.
    const ZelMathDirection direction(m_normal ^ other.m_normal), towards(direction ^ m_normal);
    // The divisor is the sine of the angle between the planes, hence the parallel test comes
    // first.
    const double way = other.m_normal * (other.m_origin - m_origin) / (other.m_normal * towards);
    common = ZelMathLine(m_origin + way * towards, direction);
    return 1;
}
