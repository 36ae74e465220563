#include "kernel/drawing2d/Vis2DLineTypeServices.h"

#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace {
constexpr float closest = 0.001f; // points that count as one
constexpr double shortest = 1e-6; // pattern

// One copy, from x = 0 on along the base line.
struct Pattern {
    std::vector<int> sizes;
    std::vector<float> points;
    float length = 0, side = 0;
};

Pattern MakePattern(unsigned short code, float height, ZelFont& font)
{
    constexpr int left = 0, middle = 2, proportional = 1;
    const float origin[] = {0, 0};
    Zel2DGeomTextAttributeSet set;
    Zel2DGeomTextBoundingBox box;
    ZelFont::sComputeGeomAttributeSet(set, origin, {}, height, left, middle, proportional, &font, 0, 0, 0, 1, 0, 0, 0);
    font.Compute2DGeomTextBoundingBox(1, &code, set, box, nullptr);
    Pattern pattern;
    pattern.length = box.length;
    pattern.side = box.extent / 2;
    if (const intptr_t strokes = font.Show2DText(ZelFont::Outlined, nullptr, 1, &code, set, box)) {
        const auto& list = *reinterpret_cast<const Zel2DGeomTextPolylineList*>(strokes);
        pattern.sizes = list.sizes;
        pattern.points = list.points;
    }
    return pattern;
}

// Drawings use few patterns for many lines. Valid until the thread's next call.
const Pattern& GetPattern(unsigned short code, float height, ZelFont& font)
{
    struct Known {
        unsigned int font = 0; // its serial: a font that is loaded later may have the same address
        unsigned short code = 0;
        float height = 0;
        Pattern pattern;
    };
    static thread_local std::array<Known, 16> recent;
    static thread_local size_t oldest = 0;
    for (const Known& known : recent)
        if (known.font == font.GetSerial() && known.code == code && known.height == height) return known.pattern;
    Known& known = recent[oldest];
    oldest = (oldest + 1) % recent.size();
    known = {font.GetSerial(), code, height, MakePattern(code, height, font)};
    return known.pattern;
}

// A polyline that patterns are bent along. At its corners they are cut off at the angle between both sides.
class Curve {
public:
    struct Point {
        float x, y;
    };

    // Up to the first sharp corner, which would slant the pattern beside it, unless there may be some.
    Curve(const float* xy, int count, float tolerance, bool hasCorners)
    {
        m_points.push_back({xy[0], xy[1]});
        for (; m_last + 1 < count; ++m_last) {
            const Point last = m_points.back(), next{xy[2 * m_last + 2], xy[2 * m_last + 3]};
            const float dx = next.x - last.x, dy = next.y - last.y, square = dx * dx + dy * dy;
            if (!(square > closest * closest * tolerance * tolerance) || !std::isfinite(square)) continue;
            const float angle = std::atan2(dy, dx), end = m_starts.back() + std::sqrt(square);
            if (end == m_starts.back()) continue; // too short beside the sides so far
            if (!hasCorners && !m_angles.empty() && std::cos(angle - m_angles.back()) < smooth) break;
            m_points.push_back(next);
            m_angles.push_back(angle);
            m_starts.push_back(end);
        }
        m_corners.assign(m_points.size(), 0);
        for (size_t i = 1; i < m_angles.size(); ++i) m_corners[i] = GetCorner(m_angles[i] - m_angles[i - 1]);
    }
    float GetLength() const { return m_starts.back(); }
    int GetLast() const { return m_last; } // of the points given

    void SetEnds(const Zel2DLineGeometryGP& arc)
    {
        if (m_angles.empty()) return;
        const ZelMathDirection2Df &start = arc.GetStartTangent(), &end = arc.GetEndTangent();
        m_corners.front() = std::clamp(std::tan(m_angles.front() - std::atan2(start.y, start.x)), -sharpest, sharpest);
        m_corners.back() = std::clamp(std::tan(std::atan2(end.y, end.x) - m_angles.back()), -sharpest, sharpest);
    }

    // The stroke from one point to another, x along this line and y to its left, without its first point.
    template<class Add> void Bend(const float* from, const float* to, const Add& add) const
    {
        const int first = FindSide(from[0]), last = FindSide(to[0]), step = last < first ? -1 : 1;
        for (int side = first; side != last; side += step) {
            const int corner = std::max(side, side + step);
            const float part = (m_starts[size_t(corner)] - from[0]) / (to[0] - from[0]);
            const float y = from[1] + part * (to[1] - from[1]);
            add(Place(side, m_starts[size_t(corner)], y));
            add(Place(side + step, m_starts[size_t(corner)], y)); // elsewhere at a sharp corner
        }
        add(Place(last, to[0], to[1]));
    }
    Point Start(const float* p) const { return Place(FindSide(p[0]), p[0], p[1]); }

private:
    static constexpr float sharpest = 1.7320508f; // the tangent of 60 degrees
    static constexpr float smooth = 0.8f;         // sharp corners have a cosine below
    static float GetCorner(float turn) { return std::clamp(std::tan(turn / 2), -sharpest, sharpest); }

    int FindSide(float x) const
    {
        const auto next = std::upper_bound(m_starts.begin(), m_starts.end(), x);
        return std::clamp(int(next - m_starts.begin()) - 1, 0, int(m_angles.size()) - 1);
    }
    Point Place(int side, float x, float y) const
    {
        const size_t i = size_t(side);
        const float length = m_starts[i + 1] - m_starts[i], c = std::cos(m_angles[i]), s = std::sin(m_angles[i]);
        const float along = y * m_corners[i] + (1 - y * (m_corners[i] + m_corners[i + 1]) / length) * (x - m_starts[i]);
        return {m_points[i].x + along * c - y * s, m_points[i].y + along * s + y * c};
    }

    std::vector<Point> m_points;
    std::vector<float> m_angles;    // of the sides
    std::vector<float> m_starts{0}; // of the sides along the line, and the end
    std::vector<float> m_corners;   // how far a side is cut off at height 1
    int m_last = 0;
};

// False: too many copies.
bool LayPattern(const Pattern& pattern, const Curve& curve, float mostCopies, float tolerance,
                std::vector<float>& segments)
{
    const float length = curve.GetLength(), fitting = std::floor(length / pattern.length + 0.5f);
    if (!(fitting < mostCopies)) return false;
    const int copies = std::max(int(fitting), 1);
    const float stretch = length / (float(copies) * pattern.length);
    const float rise = ZelVisBaseEnv::IsBIDimensionalCompressionEnabled() ? stretch : 1;
    for (int copy = 0; copy < copies; ++copy) {
        const float* p = pattern.points.data();
        const auto get = [&](int i, float* point) {
            point[0] = std::clamp((float(copy) * pattern.length + p[2 * i]) * stretch, 0.f, length);
            point[1] = p[2 * i + 1] * rise;
        };
        for (const int size : pattern.sizes) {
            float from[2], to[2];
            get(0, from);
            Curve::Point pen = curve.Start(from);
            for (int i = 1; i < size; ++i) {
                get(i, to);
                curve.Bend(from, to, [&](Curve::Point next) {
                    if (std::abs(next.x - pen.x) < closest * tolerance &&
                        std::abs(next.y - pen.y) < closest * tolerance)
                        return;
                    segments.insert(segments.end(), {pen.x, pen.y, next.x, next.y});
                    pen = next;
                });
                std::copy_n(to, 2, from);
            }
            p += 2 * size;
        }
    }
    return true;
}
}

void Vis2DLineTypeServices::GetPatternSize(unsigned short code, float height, ZelFont& font, float& length, float& side)
{
    const Pattern& pattern = GetPattern(code, height, font);
    length = pattern.length;
    side = pattern.side;
}

HRESULT Vis2DLineTypeServices::Apply2DLineType(Zel2DLineGP& line, unsigned short& code, float& height, ZelFont* font,
                                               Zel2DLineGP*& result, float tolerance)
{
    result = nullptr;
    const int count = line.GetNumberOfPoints(), mode = line.GetLineMode();
    if (!font || !(height > 0) || count < 2) return E_FAIL;
    const Pattern& pattern = GetPattern(code, height, *font);
    if (!(pattern.length > shortest) || pattern.sizes.empty()) return E_FAIL;

    constexpr int single = 0, open = 1;
    const auto* const arc = dynamic_cast<const Zel2DLineGeometryGP*>(&line);
    if (arc && mode != open) return E_FAIL;
    std::vector<float> points(line.GetPoints(), line.GetPoints() + 2 * size_t(count)), segments;
    if (mode > open) points.insert(points.end(), {points[0], points[1]});

    // Each side for itself, but those that stand for a curve together, for they may be shorter than the pattern
    const bool isCurve = arc || (mode != single && line.GetTessStatus(1) == ZelTessCurve);
    const int last = int(points.size() / 2) - 1;
    for (int i = 0; i < last;) {
        Curve part(&points[2 * size_t(i)], isCurve ? last - i + 1 : 2, tolerance, arc);
        if (arc) part.SetEnds(*arc);
        const float mostCopies = 10000 * float(arc ? 1 : part.GetLast()); // for each side, but not of an arc
        if (part.GetLength() > 0 && !LayPattern(pattern, part, mostCopies, tolerance, segments)) return E_FAIL;
        i += mode == single ? 2 : part.GetLast();
    }
    if (segments.empty()) return E_FAIL;
    result = new Zel2DLineGP(segments.data(), int(segments.size() / 2), 1, 0);
    return S_OK;
}

HRESULT Vis2DLineTypeServices::GetPolylineFromEllipse(Zel2DArcEllipseGP* arc, Zel2DLineGP*& result, float tolerance)
{
    result = nullptr;
    if (!arc) return E_FAIL;
    const std::vector<float>& points = arc->ComputeGeometry(tolerance);
    if (points.size() < 4) return E_FAIL;
    float tangents[4];
    arc->GetTangents(tangents);
    result = new Zel2DLineGeometryGP(points.data(), int(points.size() / 2), tangents, 1, 1);
    return S_OK;
}
