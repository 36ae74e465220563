#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <vector>

namespace zel {
// Numbers the points of a mesh: positions within the tolerance of each other, along each axis, are one point.
class PointNumbers {
public:
    PointNumbers(double tolerance, size_t expected); // the tolerance is above 0

    int Find(const ZelMathPoint& position); // a new point has the highest number
    const std::vector<ZelMathPoint>& GetPoints() const { return m_points; }

private:
    size_t GetBucket(double x, double y, double z) const;

    const double m_tolerance;
    std::vector<ZelMathPoint> m_points;
    std::vector<int> m_buckets, m_next;
};
}
