#include "kernel/primitives/Zel3DLineGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"

#include <algorithm>
#include <utility>

using namespace zel;

namespace {
// Drivers draw lines of a million units and more badly unless they are cut down to the view.
TessFlag StatusOf(const float* from, const float* to, double scale = 1)
{
    const double x = to[0] - from[0], y = to[1] - from[1], z = to[2] - from[2];
    return x * x + y * y + z * z >= scale * 1e12 * scale ? ZelTessEndless : ZelTessPlain;
}
}

Zel3DLineGP::Zel3DLineGP(const float* points, int count, int allocationMode, int lineType)
    : m_points(points, unsigned(std::max(count, 0)), unsigned(lineType), allocationMode & 1)
{
    const unsigned int size = m_points.GetCount();
    if (size >= 2) m_status = StatusOf(GetPoints(), GetPoints() + 3 * (size_t(size) - 1));
}

void Zel3DLineGP::SetOutwards(std::vector<Outward> outwards)
{
    m_outwards = std::make_unique<std::vector<Outward>>(std::move(outwards));
}

void Zel3DLineGP::SetPoints(LinePoints points)
{
    m_points = std::move(points);
    m_status = m_points.GetCount() >= 2 ? StatusOf(GetPoints(), GetPoints() + 3) : ZelTessPlain;
}

TessFlag Zel3DLineGP::GetTessStatus(float scale) const
{
    const bool computed = m_status == ZelTessPlain || m_status == ZelTessEndless;
    if (scale == 1 || !computed || m_points.GetCount() < 2) return m_status;
    return StatusOf(GetPoints(), GetPoints() + 3, scale);
}

int Zel3DLineGP::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    const float* points = GetPoints();
    const int count = points ? GetNumberOfPoints() : 0;
    if (box->IsAnyDrawable(points, count)) return 1;

    // Both ends outside; what lies between may still cross the box.
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    if (GetLineType() != ZelLineSegments)
        return box->CheckPolylineVersusBox(points, count, GetLineType() == ZelLineOpen, nullptr, 0, 1, way, 0);
    for (int i = 0; i + 1 < count; i += 2)
        if (box->CheckPolylineVersusBox(points + 3 * i, 2, 1, nullptr, 0, 1, way, 0)) return 1;
    return 0;
}

void Zel3DLineGP::Draw(ZelRender& render)
{
    if (m_points.GetCount() > 0) render.Draw3DLine(*this);
}

ZelVizPrimitive* Zel3DLineGP::GetVizPrimitive(int& allocated)
{
    allocated = 1;
    return new ZelViz3DLine(GetPoints(), m_points.GetCount(), m_points.GetJoin(), 1, 0);
}

void Zel3DLineGP::SetVizPrimitive(ZelVizPrimitive* line, int keep)
{
    if (!line) return;
    const auto* source = static_cast<ZelViz3DLine*>(line);
    SetPoints(LinePoints(source->GetPoints(), source->GetNumberOfPoints(), source->GetLineType(), true));
    if (!keep) line->Destroy();
}

// --- Streaming ---

void Zel3DLineGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagLine);
    StreamRecord(streamer);
}

void Zel3DLineGP::StreamRecord(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::Stream(streamer, 0);
    if (!StreamsGeometry(streamer)) return;
    streamer.WriteInt(GetNumberOfPoints(), 0);
    streamer.WriteInt(GetLineType(), 0);
    streamer.WriteFloat(GetPoints(), 3 * GetNumberOfPoints());
}

void Zel3DLineGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    if (!StreamsGeometry(streamer)) return;
    int count = 0, lineType = 0;
    streamer.ReadInt(count);
    streamer.ReadInt(lineType);
    LinePoints points;
    points.Read(streamer, unsigned(count), unsigned(lineType));
    SetPoints(std::move(points));
}

void Zel3DLineGP::Skip(ZelStreamer& streamer)
{
    Zel3DLineGP skipped;
    skipped.UnStream(streamer);
}
