#include "kernel/vertexbuffers/PlaneSymbol.h"

#include "kernel/core/TessFlag.h"
#include "kernel/render/ScreenUnit.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <numbers>

using namespace zel;

int PlaneSymbol::GetPoints(ZelRender& render, ZelMathPointf (&points)[5]) const
{
    const ScreenUnit millimetre(render, origin);
    const float halfSide = size * std::numbers::sqrt2_v<float> / 4;
    const ZelMathVectorf u = millimetre.Along(firstDiagonal + secondDiagonal) * halfSide,
                         v = millimetre.Along(firstDiagonal - secondDiagonal) * halfSide, a = u + v, b = u - v;
    if (mode == Corner) {
        points[0] = origin + a + (a + b) * 0.5f;
        points[1] = origin + a;
        points[2] = origin + a + (a - b) * 0.5f;
        return 3;
    }
    points[0] = points[4] = origin + a;
    points[1] = origin + b;
    points[2] = origin - a;
    points[3] = origin - b;
    return 5;
}

void PlaneSymbol::Draw(ZelRender& render) const
{
    ZelMathPointf points[5];
    const int count = GetPoints(render, points);
    render.ImmediateDraw3DPolyline(points[0].Data(), count, ZelTessPlain);
}

void PlaneSymbol::Stream(ZelStreamer& streamer, bool withMode) const
{
    streamer.WriteFloat(origin.Data(), 3);
    streamer.WriteFloat(firstDiagonal.Data(), 3);
    streamer.WriteFloat(secondDiagonal.Data(), 3);
    streamer.WriteFloat(size);
    if (withMode) streamer.WriteUChar(mode == Corner);
}

void PlaneSymbol::UnStream(ZelStreamer& streamer, bool withMode)
{
    streamer.ReadFloat(origin.Data(), 3);
    streamer.ReadFloat(firstDiagonal.Data(), 3);
    streamer.ReadFloat(secondDiagonal.Data(), 3);
    streamer.ReadFloat(size);
    unsigned char stored = 0;
    if (withMode) streamer.ReadUChar(stored);
    if (withMode) mode = stored;
}
