#include "kernel/drawing2d/Zel2DPolyBezierGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/Zel2DNurbsGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <vector>

namespace {
void AddCurve(std::vector<float>& line, ZelRender& render, const float* p) // four points, of which the first is there
{
    const int chords = Zel2DNurbsGP::CountChords(render, p, 4);
    for (int i = 1; i <= chords; ++i) {
        const double u = double(i) / chords, v = 1 - u;
        const double factors[] = {v * v * v, 3 * v * v * u, 3 * v * u * u, u * u * u};
        for (size_t axis = 0; axis < 2; ++axis) {
            double sum = 0;
            for (size_t k = 0; k < 4; ++k) sum += factors[k] * p[2 * k + axis];
            line.push_back(float(sum));
        }
    }
}
}

void Zel2DPolyBezierGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    const int count = m_points.GetCount();
    if (count < 4) return;
    const float* const p = m_points.Get();
    const int rest = (count - 1) % 3, last = count - 1 - rest;
    if (render.IsPrinting()) {
        render.ImmediateDraw2DNurbsOrPolyBezier(0, nullptr, 0, nullptr, 0, 0, 0, nullptr, p, last + 1);
        if (rest > 0) render.ImmediateDraw2DPolyline(p + 2 * last, rest + 1, ZelTessCurve);
        return;
    }
    std::vector<float> line(p, p + 2); // one for all, so that dashes go on
    for (int i = 0; i < last; i += 3) AddCurve(line, render, p + 2 * i);
    line.insert(line.end(), p + 2 * (last + 1), p + 2 * count);
    render.ImmediateDraw2DPolyline(line.data(), int(line.size() / 2), ZelTessCurve);
}

void Zel2DPolyBezierGP::Stream(ZelStreamer& streamer, int tag)
{
    constexpr int since = 1101810;
    const bool isKnown = streamer.GetVersion() >= since;
    if (tag) streamer.WriteUChar(isKnown ? ZelTag2DPolyBezierCurve : ZelTagNoForm);
    if (tag && !isKnown) return;
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(m_points.GetCount(), 0);
    m_points.Write(streamer, m_points.GetCount());
}

void Zel2DPolyBezierGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int count = 0;
    streamer.ReadInt(count);
    m_points.Read(streamer, count);
}
