#include "kernel/fonts/ZelBezierGlyph.h"

#include <algorithm>
#include <cmath>

using Point = ZelBezierGlyph::Point;

void ZelBezierGlyph::AddMove(Point to)
{
    m_segments.push_back(0);
    m_points.push_back(to);
    m_pen = to;
}

void ZelBezierGlyph::Begin()
{
    if (m_segments.empty()) AddMove(m_pen);
    ++m_segments.back();
}

void ZelBezierGlyph::AddLine(Point to)
{
    Begin();
    m_curves.push_back(0);
    m_points.push_back(to);
    m_pen = to;
}

void ZelBezierGlyph::AddCurve(Point first, Point second, Point to)
{
    Begin();
    m_curves.push_back(1);
    m_points.insert(m_points.end(), {first, second, to});
    m_pen = to;
}

void ZelBezierGlyph::AddQuadratic(Point control, Point to)
{
    const auto towards = [control](Point end) {
        return Point{end.x + (control.x - end.x) * 2 / 3, end.y + (control.y - end.y) * 2 / 3};
    };
    AddCurve(towards(m_pen), towards(to), to);
}

void ZelBezierGlyph::Flatten(double sag, std::vector<int>& sizes, std::vector<float>& points) const
{
    constexpr double finest = 0.5; // font units
    constexpr int mostChords = 64;
    sag = std::max(sag, finest);
    const Point* p = m_points.data();
    const char* curve = m_curves.data();
    for (int segments : m_segments) {
        const size_t first = points.size();
        const auto add = [&](Point to) {
            if (points.size() > first && points[points.size() - 2] == to.x && points.back() == to.y) return;
            points.push_back(to.x);
            points.push_back(to.y);
        };
        Point from = *p++;
        add(from);
        for (int i = 0; i < segments; ++i) {
            if (!*curve++) {
                add(from = *p++);
                continue;
            }
            const Point a = p[0], b = p[1], to = p[2];
            p += 3;
            // The second differences bound the distance from the chords.
            const double bend = std::max(std::hypot(from.x - 2 * a.x + b.x, from.y - 2 * a.y + b.y),
                                         std::hypot(a.x - 2 * b.x + to.x, a.y - 2 * b.y + to.y));
            const int chords = std::clamp(int(std::ceil(std::sqrt(0.75 * bend / sag))), 1, mostChords);
            for (int k = 1; k < chords; ++k) {
                const float t = float(k) / float(chords), u = 1 - t;
                const float f0 = u * u * u, f1 = 3 * u * u * t, f2 = 3 * u * t * t, f3 = t * t * t;
                add({f0 * from.x + f1 * a.x + f2 * b.x + f3 * to.x, f0 * from.y + f1 * a.y + f2 * b.y + f3 * to.y});
            }
            add(from = to);
        }
        if (points.size() - first > 2 && points[first] == points[points.size() - 2] &&
            points[first + 1] == points.back())
            points.resize(points.size() - 2);
        if (points.size() - first >= 6)
            sizes.push_back(int(points.size() - first) / 2);
        else
            points.resize(first); // encloses nothing
    }
}
