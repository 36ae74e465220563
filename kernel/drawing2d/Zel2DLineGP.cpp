#include "kernel/drawing2d/Zel2DLineGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <utility>

using namespace zel;

namespace {
constexpr int StatusSince = 1101850; // streams before carry no status

TessFlag StatusOf(const Points2D& points, double scale = 1)
{
    if (points.GetCount() != 2) return ZelTessPlain;
    const double x = points.Get()[2] - points.Get()[0], y = points.Get()[3] - points.Get()[1];
    return x * x + y * y >= scale * 1e12 * scale ? ZelTessEndless : ZelTessPlain;
}
}

Zel2DLineGP::Zel2DLineGP(const float* points, const int count, const int copy, const int mode)
    : m_points(points, count, copy != 0), m_mode(mode), m_status(StatusOf(m_points))
{
}

TessFlag Zel2DLineGP::GetTessStatus(float scale) const
{
    const bool computed = m_status == ZelTessPlain || m_status == ZelTessEndless;
    return scale == 1 || !computed || m_points.GetCount() != 2 ? m_status : StatusOf(m_points, scale);
}

void Zel2DLineGP::ReverseLineRoute()
{
    std::vector<float>& xy = m_points.Own();
    const size_t count = xy.size() / 2;
    const auto swap = [&](size_t a, size_t b) { std::swap_ranges(&xy[2 * a], &xy[2 * a] + 2, &xy[2 * b]); };
    if (m_mode)
        for (size_t i = 0; i < count / 2; ++i) swap(i, count - 1 - i);
    else
        for (size_t i = 0; i + 1 < count; i += 2) swap(i, i + 1);
}

void Zel2DLineGP::Draw(ZelRender& render) { render.Draw2DLine(*this); }

int Zel2DLineGP::DetailCulling(ZelRender* render)
{
    return ZelIs2DLineInBox(render, GetPoints(), GetNumberOfPoints(), m_mode);
}

void Zel2DLineGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DLine);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(GetNumberOfPoints(), 0);
    streamer.WriteUChar(static_cast<unsigned char>(m_mode));
    m_points.Write(streamer, GetNumberOfPoints());
    if (streamer.GetVersion() >= StatusSince) streamer.WriteUChar(static_cast<unsigned char>(m_status));
}

void Zel2DLineGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int count = 0;
    unsigned char mode = 0, status = 0;
    streamer.ReadInt(count);
    streamer.ReadUChar(mode);
    m_mode = mode;
    m_points.Read(streamer, count);
    if (streamer.GetVersion() >= StatusSince) {
        streamer.ReadUChar(status);
        m_status = TessFlag(status);
    } else {
        m_status = StatusOf(m_points);
    }
}

Zel2DLineGeometryGP::Zel2DLineGeometryGP(const float* points, const int count, const float* tangents, const int copy,
                                         const int mode)
    : Zel2DLineGP(points, count, copy, mode), m_start(ZelMathDirection2Df::Raw(tangents[0], tangents[1])),
      m_end(ZelMathDirection2Df::Raw(tangents[2], tangents[3])), m_copied(copy != 0)
{
}

void Zel2DLineGeometryGP::ReverseLineRoute()
{
    if (!m_copied) return;
    const ZelMathDirection2Df start = m_start;
    m_start = ZelMathDirection2Df::Raw(-m_end.x, -m_end.y);
    m_end = ZelMathDirection2Df::Raw(-start.x, -start.y);
    Zel2DLineGP::ReverseLineRoute();
}
