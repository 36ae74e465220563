#include "kernel/primitives/Zel3DArcEllipseGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr int ConstantSegments = 400; // of a whole turn
constexpr double MaxPoints = 100000;  // settings and files may ask for any accuracy
constexpr int RecordSince = 1101700;
}

// --- The curve ---

Zel3DArcEllipseGP::Zel3DArcEllipseGP() : m_end(float(Zel2PI)) {}

Zel3DArcEllipseGP::Zel3DArcEllipseGP(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                                     const float secondRadius, const ZelMathVectorf& firstAxis, const float start,
                                     const float end, const int constantSampling)
{
    Modify(center, normal, firstRadius, secondRadius, firstAxis, start, end, constantSampling);
}

void Zel3DArcEllipseGP::Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                               const float secondRadius, const ZelMathVectorf& firstAxis, const float start,
                               const float end, const int constantSampling)
{
    m_constantSampling = constantSampling;
    Modify(center, normal, firstAxis);
    Modify(center, firstRadius, secondRadius, start, end);
}

void Zel3DArcEllipseGP::Modify(const ZelMathPointf& center, const float firstRadius, const float secondRadius,
                               const float start, const float end)
{
    m_center = center;
    m_firstRadius = firstRadius;
    m_secondRadius = secondRadius;
    m_start = start;
    m_end = end;
    NormalizeAngles();
}

void Zel3DArcEllipseGP::Modify(const ZelMathPointf& center, const ZelMathVectorf& normal,
                               const ZelMathVectorf& firstAxis)
{
    m_center = center;
    m_normal = normal;
    m_firstAxis = firstAxis;
}

void Zel3DArcEllipseGP::NormalizeAngles()
{
    if (m_end < m_start) m_end += Zel2PI;
    if (m_start < 0) {
        m_start += Zel2PI;
        m_end += Zel2PI;
    }
}

ZelMathPointf Zel3DArcEllipseGP::GetPoint(double angle) const
{
    return m_center + m_firstAxis * float(m_firstRadius * std::cos(angle)) +
           (m_normal ^ m_firstAxis) * float(m_secondRadius * std::sin(angle));
}

float Zel3DArcEllipseGP::GetReach() const
{
    return float(std::max(m_firstRadius * m_firstAxis.Norm(), m_secondRadius * (m_normal ^ m_firstAxis).Norm()));
}

Zel3DBoundingSphere Zel3DArcEllipseGP::GetSphere() const
{
    // Around the middle between both ends; from a quarter of a turn on the whole ellipse is hardly larger.
    const double half = (m_end - m_start) / 2;
    const ZelMathPointf start = GetPoint(m_start), end = GetPoint(m_end), middle = start + 0.5f * (end - start);
    const float reach = GetReach(), radius = 0.5f * (end - start).Norm() + (GetPoint(m_start + half) - middle).Norm();
    if (half < ZelPI / 4 && radius < reach) return {middle, radius, 0};
    return {m_center, reach, 0};
}

// --- Points ---

int Zel3DArcEllipseGP::CountPoints(ZelRender& render) const
{
    constexpr double roundingOfFloats = 1e-6;
    const float radius = GetLargerRadius();
    const double sweep = std::min(m_end - m_start, Zel2PI + roundingOfFloats);
    if (!(radius > 0) || !std::isfinite(radius) || !(sweep >= 0)) return 0;

    float sag;
    if (ZelGet3DAccuracyMode() == 1) {
        float scale = 1;
        render.GetToleranceScale(scale);
        sag = ZelGet3DFixedAccuracy() * scale;
    } else { // in percent of the arc's size
        sag = ZelGet3DProportionnalAccuracy() * radius * 0.01f;
    }
    if (Zel2PI * radius < sag) return 0;
    double segments = ConstantSegments;
    if (!m_constantSampling) {
        const double halfAngle = std::acos(1 - double(std::min(sag, radius)) / radius);
        if (halfAngle > 0) segments = std::floor(ZelPI / halfAngle + 0.5);
    }
    return int(std::min(sweep * segments / Zel2PI + 2.5, MaxPoints));
}

const std::vector<ZelMathPointf>& Zel3DArcEllipseGP::ComputePoints(ZelRender& render) const
{
    static thread_local std::vector<ZelMathPointf> points; // kept warm: arcs are drawn anew in every frame
    const int count = CountPoints(render);
    points.clear();
    if (count < 2) return points;

    // The unit circle point by point, each turned on from the one before.
    const double step = std::min(m_end - m_start, Zel2PI) / (count - 1);
    const double cosStep = std::cos(step), sinStep = std::sin(step);
    const double scale = m_isFixed ? render.GetMMFromModelRatio(m_center) : 1;
    const ZelMathVectorf across = m_normal ^ m_firstAxis;
    double c = std::cos(m_start), s = std::sin(m_start);
    for (int i = 0; i < count; ++i) {
        points.push_back(m_center + m_firstAxis * float(m_firstRadius * scale * c) +
                         across * float(m_secondRadius * scale * s));
        const double next = cosStep * c - sinStep * s;
        s = sinStep * c + cosStep * s;
        c = next;
    }
    return points;
}

// --- Drawing ---

void Zel3DArcEllipseGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    const std::vector<ZelMathPointf>& points = ComputePoints(render);
    if (!points.empty()) render.ImmediateDraw3DPolyline(points[0].Data(), int(points.size()), ZelTessCurve);
}

int Zel3DArcEllipseGP::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    const std::vector<ZelMathPointf>& points = ComputePoints(*render);
    if (points.empty()) return 0;
    const int count = int(points.size());
    return box->IsAnyDrawable(points[0].Data(), count) ||
           box->CheckPolylineVersusBox(points[0].Data(), count, 1, nullptr, 0, 1, box->GetWayIntoBox(), 0) > 0;
}

// --- Streaming ---

void Zel3DArcEllipseGP::Stream(ZelStreamer& streamer, int tag) { StreamRecord(streamer, tag ? ZelTagArcEllipse : 0); }
void Zel3DArcCircleGP::Stream(ZelStreamer& streamer, int tag) { StreamRecord(streamer, tag ? ZelTagArcCircle : 0); }

void Zel3DArcEllipseGP::StreamRecord(ZelStreamer& streamer, int tag)
{
    if (streamer.GetVersion() < RecordSince) {
        streamer.WriteUChar(ZelTagNoForm);
        return;
    }
    if (tag) streamer.WriteUChar(static_cast<unsigned char>(tag));
    ZelGraphicPrimitive::Stream(streamer, 0);
    for (const double value : {m_firstRadius, m_secondRadius, m_start, m_end}) streamer.WriteFloat(float(value));
    streamer.WriteInt(m_constantSampling, 0);
    streamer.WriteFloat(m_center.Data(), 3);
    streamer.WriteFloat(m_firstAxis.Data(), 3);
    streamer.WriteFloat(m_normal.Data(), 3);
}

void Zel3DArcEllipseGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    for (double* value : {&m_firstRadius, &m_secondRadius, &m_start, &m_end}) {
        float stored = 0;
        streamer.ReadFloat(stored);
        *value = stored;
    }
    streamer.ReadInt(m_constantSampling);
    streamer.ReadFloat(m_center.Data(), 3);
    streamer.ReadFloat(m_firstAxis.Data(), 3);
    streamer.ReadFloat(m_normal.Data(), 3);
    NormalizeAngles();
}
