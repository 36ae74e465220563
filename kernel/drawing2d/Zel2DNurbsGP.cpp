#include "kernel/drawing2d/Zel2DNurbsGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
constexpr int highestOrder = 32; // files hold anything

std::vector<float> Copy(const float* values, int count)
{
    return values && count > 0 ? std::vector<float>(values, values + count) : std::vector<float>();
}
}

Zel2DNurbsGP::Zel2DNurbsGP(const int order, const float* points, const int count, const float* knots,
                           const int knotCount, const float start, const float end, const float* weights, const int)
    : m_order(order), m_start(start), m_end(end), m_points(Copy(points, 2 * count)), m_knots(Copy(knots, knotCount)),
      m_weights(Copy(weights, count))
{
    if (m_weights.empty()) m_weights.assign(m_points.size() / 2, 1);
    const Zel2DBoundingBox box = ZelGet2DBoxOf(m_points.data(), int(m_points.size() / 2));
    if (!m_points.empty()) m_radius = std::hypot(box.xmax - box.xmin, box.ymax - box.ymin) / 2;
    if (!IsDrawable()) return;
    m_start = std::max(m_start, m_knots[size_t(m_order) - 1]);
    m_end = std::min(m_end, m_knots[m_weights.size()]);
    if (m_start > m_end) std::swap(m_start, m_end);
}

void Zel2DNurbsGP::SetBezierKnots(const float* xy, const int count) { m_bezierKnots = Copy(xy, 2 * count); }
void Zel2DNurbsGP::SetVisuPoints(const float* xy, const int count) { m_visuPoints = Copy(xy, 2 * count); }

// --- Drawing ---

bool Zel2DNurbsGP::IsDrawable() const
{
    const size_t count = m_weights.size();
    return m_order >= 1 && m_order <= highestOrder && count >= size_t(m_order) && m_points.size() == 2 * count &&
           m_knots.size() >= count + size_t(m_order);
}

int Zel2DNurbsGP::CountChords(ZelRender& render, const float* xy, int count)
{
    constexpr int most = 100;
    const Zel2DBoundingBox box = ZelGet2DBoxOf(xy, count);
    const double radius = std::hypot(double(box.xmax) - box.xmin, double(box.ymax) - box.ymin) / 2;
    float scale = 1;
    render.GetToleranceScale(scale);
    const double sag = ZelGet2DAccuracyMode() == 0 ? radius * ZelGet2DProportionnalAccuracy() / 100
                                                   : double(ZelGet2DFixedAccuracy()) * scale;
    if (!(radius > 0) || !(sag < radius)) return 1;
    const double angle = std::acos(1 - std::max(sag, 0.) / radius);
    const double chords = angle > 0 ? std::numbers::pi / angle * 0.5 + 0.5 : most;
    return std::clamp(int(std::min<double>(chords, most)), 1, most);
}

// De Boor's scheme on the weighted points.
bool Zel2DNurbsGP::Evaluate(float t, float* xy) const
{
    const int count = int(m_weights.size()), degree = m_order - 1;
    int span = int(std::upper_bound(m_knots.begin() + degree, m_knots.begin() + count, t) - m_knots.begin()) - 1;
    while (span > degree && m_knots[size_t(span)] >= m_knots[size_t(span) + 1]) --span; // the end of the curve
    span = std::max(span, degree);
    double values[highestOrder][3];
    for (int i = 0; i <= degree; ++i) {
        const size_t at = size_t(span - degree + i);
        const double weight = m_weights[at];
        values[i][0] = m_points[2 * at] * weight;
        values[i][1] = m_points[2 * at + 1] * weight;
        values[i][2] = weight;
    }
    for (int level = 1; level <= degree; ++level)
        for (int i = degree; i >= level; --i) {
            const double from = m_knots[size_t(span - degree + i)], to = m_knots[size_t(span + 1 + i - level)];
            const double part = to > from ? (t - from) / (to - from) : 0;
            for (int k = 0; k < 3; ++k) values[i][k] = (1 - part) * values[i - 1][k] + part * values[i][k];
        }
    constexpr double smallest = 1e-10;
    const double* const value = values[degree];
    if (!(value[2] > smallest)) return false;
    xy[0] = float(value[0] / value[2]);
    xy[1] = float(value[1] / value[2]);
    return true;
}

void Zel2DNurbsGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    if (!IsDrawable()) return;
    if (render.IsPrinting())
        return render.ImmediateDraw2DNurbsOrPolyBezier(m_order, m_points.data(), int(m_weights.size()), m_knots.data(),
                                                       int(m_knots.size()), m_start, m_end, m_weights.data(),
                                                       m_bezierKnots.data(), int(m_bezierKnots.size() / 2));
    if (!m_visuPoints.empty())
        return render.ImmediateDraw2DPolyline(m_visuPoints.data(), int(m_visuPoints.size() / 2), ZelTessCurve);
    if (!(m_start < m_end)) return;
    std::vector<float> line;
    const auto add = [&](float t) {
        float point[2];
        if (Evaluate(t, point)) line.insert(line.end(), point, point + 2);
    };
    add(m_start);
    for (size_t span = size_t(m_order) - 1; span < m_weights.size(); ++span) { // each may have a bend of its own
        const float from = std::max(m_knots[span], m_start), to = std::min(m_knots[span + 1], m_end);
        if (!(from < to)) continue;
        const int chords = CountChords(render, &m_points[2 * (span + 1 - size_t(m_order))], m_order);
        for (int i = 1; i < chords; ++i) add(from + float(i) * (to - from) / float(chords));
        add(to);
    }
    if (!line.empty()) render.ImmediateDraw2DPolyline(line.data(), int(line.size() / 2), ZelTessCurve);
}

// --- Streaming ---

void Zel2DNurbsGP::Stream(ZelStreamer& streamer, int tag)
{
    constexpr int since = 1101810;
    const bool isKnown = streamer.GetVersion() >= since;
    if (tag) streamer.WriteUChar(isKnown ? ZelTag2DNurbsCurve : ZelTagNoForm);
    if (tag && !isKnown) return;
    ZelGraphicPrimitive::Stream(streamer, 0);
    for (const size_t count : {m_knots.size(), m_weights.size(), m_bezierKnots.size() / 2, m_visuPoints.size() / 2})
        streamer.WriteInt(int(count), 0);
    streamer.WriteInt(m_order, 0);
    for (const float value : {m_start, m_end, m_radius}) streamer.WriteFloat(value);
    const auto write = [&](const std::vector<float>& values) {
        streamer.WriteFloat(values.data(), int(values.size()));
    };
    if (!m_knots.empty() && !m_weights.empty())
        for (const auto* values : {&m_points, &m_knots, &m_weights}) write(*values);
    write(m_bezierKnots);
    write(m_visuPoints);
}

void Zel2DNurbsGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int knots = 0, points = 0, bezierKnots = 0, visuPoints = 0;
    for (int* count : {&knots, &points, &bezierKnots, &visuPoints, &m_order}) streamer.ReadInt(*count);
    for (float* value : {&m_start, &m_end, &m_radius}) streamer.ReadFloat(*value);
    const auto read = [&](std::vector<float>& values, int count, int each) {
        values.resize(size_t(each) * size_t(streamer.CheckCount(count, size_t(each) * sizeof(float))));
        streamer.ReadFloat(values.data(), int(values.size()));
    };
    const bool hasCurve = knots > 0 && points > 0;
    read(m_points, hasCurve ? points : 0, 2);
    read(m_knots, hasCurve ? knots : 0, 1);
    read(m_weights, hasCurve ? points : 0, 1);
    read(m_bezierKnots, bezierKnots, 2);
    read(m_visuPoints, visuPoints, 2);
}
