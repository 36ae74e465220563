#include "kernel/drawing2d/Zel2DArcEllipseGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
constexpr double turn = 2 * std::numbers::pi;
constexpr int fixedSegments = 400;   // of a whole turn
constexpr double maxPoints = 100000; // settings and files may ask for any accuracy
}

Zel2DArcEllipseGP::Zel2DArcEllipseGP(const ZelMathPoint2D& centre, const double radius1, const double radius2,
                                     const double start, const double end, const double rotation, const int fill,
                                     const int fixedTessellation)
    : m_centre(centre), m_radius1(radius1), m_radius2(radius2), m_start(start), m_end(end), m_rotation(rotation),
      m_fill(fill), m_fixedTessellation(fixedTessellation)
{
    NormalizeAngles();
    m_cosStart = std::cos(m_start);
    m_sinStart = std::sin(m_start);
}

Zel2DArcEllipseGP::Zel2DArcEllipseGP(const ZelMathPoint2Df& centre, const double radius1, const double radius2,
                                     const double start, const double end, const double rotation, const int fill,
                                     const int fixedTessellation)
    : Zel2DArcEllipseGP(ZelMathPoint2D(centre.x, centre.y), radius1, radius2, start, end, rotation, fill,
                        fixedTessellation)
{
}

void Zel2DArcEllipseGP::Modify(const float* centre, const float radius1, const float radius2)
{
    m_centre = {centre[0], centre[1]};
    m_radius1 = radius1;
    m_radius2 = radius2;
}

void Zel2DArcEllipseGP::NormalizeAngles()
{
    if (m_end < m_start) m_end += turn;
    if (m_start < 0) {
        m_start += turn;
        m_end += turn;
    }
    m_end = std::min(m_end, m_start + turn); // more turns would be filled over each other
}

// --- Points ---

int Zel2DArcEllipseGP::CountPoints(float toleranceScale) const
{
    const double radius = std::max(m_radius1, m_radius2), sweep = m_end - m_start;
    if (!(radius > 0) || !std::isfinite(radius) || !(sweep >= 0)) return 0;

    double segments = fixedSegments;
    if (!m_fixedTessellation) {
        float sag;
        if (ZelGet2DAccuracyMode() == 1) {
            sag = ZelGet2DFixedAccuracy() * toleranceScale;
        } else { // in percent of the arc's size
            const double size = sweep < std::numbers::pi / 2 ? radius * std::sin(sweep / 2) : radius;
            sag = float(ZelGet2DProportionnalAccuracy() * size * 0.01);
        }
        if (turn * radius < sag) return 0;
        const double halfAngle = std::acos(1 - std::min(double(sag), radius) / radius);
        if (halfAngle > 0) segments = std::floor(std::numbers::pi / halfAngle + 0.5);
    }
    return int(std::min(sweep * segments / turn + 2.5, maxPoints));
}

const std::vector<float>& Zel2DArcEllipseGP::ComputeGeometry(float toleranceScale) const
{
    static thread_local std::vector<float> points; // kept warm: arcs are drawn anew in every frame
    const int count = CountPoints(toleranceScale);
    points.resize(2 * size_t(count));
    if (count < 2) return points;

    // The unit circle point by point, each turned on from the one before; then radii, rotation and centre.
    const double step = (m_end - m_start) / (count - 1);
    const double cosStep = std::cos(step), sinStep = std::sin(step);
    const double cosRotation = std::cos(m_rotation), sinRotation = std::sin(m_rotation);
    double c = m_cosStart, s = m_sinStart;
    for (int i = 0; i < count; ++i) {
        const double x = m_radius1 * c, y = m_radius2 * s;
        points[2 * i] = float(m_centre.x + cosRotation * x - sinRotation * y);
        points[2 * i + 1] = float(m_centre.y + sinRotation * x + cosRotation * y);
        const double next = cosStep * c - sinStep * s;
        s = sinStep * c + cosStep * s;
        c = next;
    }
    return points;
}

Zel2DBoundingBox Zel2DArcEllipseGP::GetBox() const
{
    const double cosRotation = std::cos(m_rotation), sinRotation = std::sin(m_rotation);
    // Along x and y: the middle, then the factors of the angle's cosine and sine.
    const double axes[2][3] = {{m_centre.x, m_radius1 * cosRotation, -m_radius2 * sinRotation},
                               {m_centre.y, m_radius1 * sinRotation, m_radius2 * cosRotation}};
    float low[2], high[2];
    for (int i = 0; i < 2; ++i) {
        const auto& [middle, c, s] = axes[i];
        const auto at = [&](double angle) { return middle + c * std::cos(angle) + s * std::sin(angle); };
        const auto isOnArc = [&](double angle) { return angle + std::ceil((m_start - angle) / turn) * turn <= m_end; };
        const auto [least, most] = std::minmax({at(m_start), at(m_end)});
        const double reach = std::hypot(c, s), farthest = std::atan2(s, c);
        low[i] = float(isOnArc(farthest + turn / 2) ? middle - reach : least);
        high[i] = float(isOnArc(farthest) ? middle + reach : most);
    }
    return {low[0], high[0], low[1], high[1]};
}

bool Zel2DArcEllipseGP::FillsWithTurn(const Zel2DBoundingBox& box) const
{
    const double radius = std::max(m_radius1, m_radius2),
                 rounding = 1e-6 * (radius + std::hypot(m_centre.x, m_centre.y));
    const auto isAt = [&](double bound, double value) { return std::abs(bound - value) <= rounding; };
    return isAt(box.xmin, m_centre.x - radius) && isAt(box.xmax, m_centre.x + radius) &&
           isAt(box.ymin, m_centre.y - radius) && isAt(box.ymax, m_centre.y + radius);
}

void Zel2DArcEllipseGP::GetTangents(float* xy) const
{
    for (const double angle : {m_start, m_end}) {
        const double x = -m_radius1 * std::sin(angle), y = m_radius2 * std::cos(angle), length = std::hypot(x, y);
        *xy++ = float((std::cos(m_rotation) * x - std::sin(m_rotation) * y) / length);
        *xy++ = float((std::sin(m_rotation) * x + std::cos(m_rotation) * y) / length);
    }
}

// --- Drawing ---

void Zel2DArcEllipseGP::Draw(ZelRender& render) { render.Draw2DArcEllipse(*this); }
void Zel2DArcCircleGP::Draw(ZelRender& render) { render.Draw2DArcCircle(*this); }

void Zel2DArcEllipseGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    float scale = 1;
    render.GetToleranceScale(scale);
    const std::vector<float>& points = ComputeGeometry(scale);
    const int count = int(points.size() / 2);
    if (count == 0) return;
    if (m_fill)
        render.ImmediateDraw2DPolygon(points.data(), count, m_fill, 0, nullptr, nullptr, nullptr, ZelTessCurve);
    else
        render.ImmediateDraw2DPolyline(points.data(), count, ZelTessCurve);
}

int Zel2DArcEllipseGP::DetailCulling(ZelRender* render)
{
    if (!render) return 0;
    float scale = 1;
    render->GetToleranceScale(scale);
    const std::vector<float>& points = ComputeGeometry(scale);
    const int count = int(points.size() / 2);
    if (count == 0) return 0;
    return m_fill ? ZelIs2DAreaInBox(render, points.data(), count) : ZelIs2DLineInBox(render, points.data(), count, 1);
}

// --- Streaming ---

void Zel2DArcEllipseGP::StreamCurve(ZelStreamer& streamer, bool circle)
{
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteDouble(&m_centre.x, 2);
    streamer.WriteDouble(m_radius1);
    if (!circle) streamer.WriteDouble(m_radius2);
    streamer.WriteDouble(m_start);
    streamer.WriteDouble(m_end);
    if (!circle) streamer.WriteDouble(m_rotation);
    streamer.WriteUChar(static_cast<unsigned char>(m_fill));
    streamer.WriteInt(m_fixedTessellation, 0);
    streamer.WriteDouble(m_cosStart);
    streamer.WriteDouble(m_sinStart);
}

void Zel2DArcEllipseGP::UnStreamCurve(ZelStreamer& streamer, bool circle)
{
    ZelGraphicPrimitive::UnStream(streamer);
    streamer.ReadDouble(&m_centre.x, 2);
    streamer.ReadDouble(m_radius1);
    m_radius2 = m_radius1;
    if (!circle) streamer.ReadDouble(m_radius2);
    streamer.ReadDouble(m_start);
    streamer.ReadDouble(m_end);
    m_rotation = 0;
    if (!circle) streamer.ReadDouble(m_rotation);
    unsigned char fill = 0;
    streamer.ReadUChar(fill);
    m_fill = fill;
    streamer.ReadInt(m_fixedTessellation);
    streamer.ReadDouble(m_cosStart);
    streamer.ReadDouble(m_sinStart);
    NormalizeAngles();
}

void Zel2DArcEllipseGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DArcEllipse);
    StreamCurve(streamer, false);
}
void Zel2DArcEllipseGP::UnStream(ZelStreamer& streamer) { UnStreamCurve(streamer, false); }

void Zel2DArcCircleGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DArcCircle);
    StreamCurve(streamer, true);
}
void Zel2DArcCircleGP::UnStream(ZelStreamer& streamer) { UnStreamCurve(streamer, true); }
