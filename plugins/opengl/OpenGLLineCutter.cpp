#include "plugins/opengl/OpenGLLineCutter.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

using namespace zel;

OpenGLLineCutter::OpenGLLineCutter(const OpenGLMatrix& toClip, const float* size, int lineWidth, int period)
    : m_toClip(toClip), m_period(period)
{
    for (int i = 0; i < 2; ++i) {
        m_size[i] = size[i];
        m_border[i] = 1.01 + (lineWidth - 1) / m_size[i];
    }
    m_last = Find(m_end);
}

OpenGLLineCutter::Place OpenGLLineCutter::Find(const float* point) const
{
    const double* const m = m_toClip.m;
    const auto row = [&](int r) { return m[r] * point[0] + m[4 + r] * point[1] + m[8 + r] * point[2] + m[12 + r]; };
    return {row(0), row(1), row(2), row(3)};
}

// As GL counts the pixels of a line
double OpenGLLineCutter::GetDistance(const Place& a, const Place& b) const
{
    return std::max(std::abs(a.x / a.w - b.x / b.w) * m_size[0], std::abs(a.y / a.w - b.y / b.w) * m_size[1]) / 2;
}

bool OpenGLLineCutter::Cut(const float* from, const float* to, End (&ends)[2])
{
    const bool goesOn = std::equal(from, from + 3, m_end);
    const double before = goesOn ? m_along : 0;
    const Place a = goesOn ? m_last : Find(from), b = Find(to);
    m_last = b;
    std::copy_n(to, 3, m_end);
    const double after = a.w > 0 && b.w > 0 ? before + GetDistance(a, b) : 0; // behind the eye nothing has a length
    m_along = std::fmod(after, m_period);

    const auto isSeen = [this](const Place& p) {
        return std::abs(p.x) <= m_border[0] * p.w && std::abs(p.y) <= m_border[1] * p.w && std::abs(p.z) <= p.w;
    };
    if (isSeen(a) && isSeen(b)) {
        ends[0] = {0, before};
        ends[1] = {1, after};
        return true;
    }

    double first = 0, last = 1;
    const auto cut = [&](double atFirst, double atLast) { // below 0: beyond the border
        if (atFirst < 0) first = std::max(first, atLast > 0 ? atFirst / (atFirst - atLast) : 1);
        if (atLast < 0) last = std::min(last, atFirst > 0 ? atFirst / (atFirst - atLast) : 0);
    };
    for (const double side : {-1, 1}) {
        cut(m_border[0] * a.w + side * a.x, m_border[0] * b.w + side * b.x);
        cut(m_border[1] * a.w + side * a.y, m_border[1] * b.w + side * b.y);
        cut(1.01 * a.w + side * a.z, 1.01 * b.w + side * b.z);
    }
    if (!(first < last)) return false;

    const auto at = [&](double t) {
        return Place{a.x + t * (b.x - a.x), a.y + t * (b.y - a.y), a.z + t * (b.z - a.z), a.w + t * (b.w - a.w)};
    };
    const Place start = at(first);
    const double along = a.w > 0 ? before + GetDistance(a, start) : -GetDistance(start, b);
    ends[0] = {first, std::fmod(along, m_period) + (along < 0 ? m_period : 0)};
    ends[1] = {last, ends[0].along + GetDistance(start, at(last))};
    return ends[1].along < INT16_MAX; // no window is larger; a line through the eye has no length at all
}
