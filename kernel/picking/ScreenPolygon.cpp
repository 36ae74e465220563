#include "kernel/picking/ScreenPolygon.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {
// Positive when c lies to the left of the way from a to b.
double GetTurn(const ZelMathPoint2Df& a, const ZelMathPoint2Df& b, const ZelMathPoint2Df& c)
{
    return double(b.x - a.x) * (c.y - a.y) - double(b.y - a.y) * (c.x - a.x);
}
}

ScreenPolygon::ScreenPolygon(std::vector<ZelMathPoint2Df> corners)
{
    if (corners.empty()) return;
    const auto [low, high] = std::ranges::minmax_element(corners, {}, &ZelMathPoint2Df::y);
    m_low = low->y;
    m_high = high->y;
    constexpr size_t mostRows = 256;
    m_rows.resize(std::isfinite(m_high - m_low) ? std::min(corners.size(), mostRows) : 1);
    for (size_t i = 0; i < corners.size(); ++i) {
        const Side side{corners[i], corners[(i + 1) % corners.size()]};
        const auto [from, to] = std::minmax({GetRow(side.from.y), GetRow(side.to.y)});
        for (int row = from; row <= to; ++row) m_rows[size_t(row)].push_back(side);
    }
}

int ScreenPolygon::GetRow(float y) const
{
    const int count = int(m_rows.size());
    if (count == 1 || !(y > m_low)) return 0;
    return y < m_high ? std::min(int((y - m_low) / (m_high - m_low) * float(count)), count - 1) : count - 1;
}

template<class Visit> bool ScreenPolygon::FindSide(float low, float high, const Visit& visit) const
{
    if (!(low <= m_high && high >= m_low)) return false;
    for (int row = GetRow(low), last = GetRow(high); row <= last; ++row)
        if (std::ranges::any_of(m_rows[size_t(row)], visit)) return true;
    return false;
}

bool ScreenPolygon::Contains(const ZelMathPoint2Df& point) const
{
    int windings = 0;
    const auto count = [&](const Side& side) {
        const auto& [a, b] = side;
        if ((a.y <= point.y) == (b.y <= point.y)) return false;
        if (a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y) > point.x) windings += a.y < b.y ? 1 : -1;
        return false;
    };
    FindSide(point.y, point.y, count);
    return windings != 0;
}

bool ScreenPolygon::Crosses(const ZelMathPoint2Df& a, const ZelMathPoint2Df& b) const
{
    return FindSide(std::min(a.y, b.y), std::max(a.y, b.y), [&](const Side& side) {
        const auto& [p, q] = side;
        return GetTurn(a, b, p) * GetTurn(a, b, q) < 0 && GetTurn(p, q, a) * GetTurn(p, q, b) < 0;
    });
}

bool ScreenPolygon::MayReach(const ZelMathPoint2Df& low, const ZelMathPoint2Df& high) const
{
    return FindSide(low.y, high.y, [&](const Side& side) {
        const auto& [p, q] = side;
        if (std::max(p.x, q.x) < low.x || std::min(p.x, q.x) > high.x) return false;
        const double turns[] = {GetTurn(p, q, low), GetTurn(p, q, {high.x, low.y}), GetTurn(p, q, high),
                                GetTurn(p, q, {low.x, high.y})};
        const auto [least, most] = std::ranges::minmax(turns);
        return !(least > 0 || most < 0);
    });
}
