#include "kernel/core/PointNumbers.h"

#include <array>
#include <bit>
#include <cstdint>

using namespace zel;

PointNumbers::PointNumbers(double tolerance, size_t expected)
    : m_tolerance(tolerance), m_buckets(std::bit_ceil(2 * expected + 1), -1)
{
}

// Points are kept by the cell that they lie in; a position looks into every cell that its tolerance reaches.
int PointNumbers::Find(const ZelMathPoint& p)
{
    const double cell = 4 * m_tolerance;
    const auto range = [&](double x) {
        return std::array{std::floor((x - m_tolerance) / cell), std::floor((x + m_tolerance) / cell)};
    };
    const auto isClose = [&](double a, double b) { return std::abs(a - b) < m_tolerance; };
    const auto x = range(p.x), y = range(p.y), z = range(p.z);
    for (int i = 0; i <= (x[0] != x[1]); ++i)
        for (int j = 0; j <= (y[0] != y[1]); ++j)
            for (int k = 0; k <= (z[0] != z[1]); ++k)
                for (int q = m_buckets[GetBucket(x[i], y[j], z[k])]; q >= 0; q = m_next[q])
                    if (isClose(m_points[q].x, p.x) && isClose(m_points[q].y, p.y) && isClose(m_points[q].z, p.z))
                        return q;

    const int made = int(m_points.size());
    m_points.push_back(p);
    int& head = m_buckets[GetBucket(std::floor(p.x / cell), std::floor(p.y / cell), std::floor(p.z / cell))];
    m_next.push_back(head);
    return head = made;
}

size_t PointNumbers::GetBucket(double x, double y, double z) const
{
    uint64_t hash = 0;
    for (double v : {x, y, z}) { // + 0.0 makes one zero of the two
        hash = (hash ^ std::bit_cast<uint64_t>(v + 0.0)) * 0x9e3779b97f4a7c15;
        hash ^= hash >> 32;
    }
    return hash & (m_buckets.size() - 1);
}
