#include "kernel/drawing2d/Points2D.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

using namespace zel;

Points2D::Points2D(const float* xy, int count, bool copy)
{
    if (!xy || count <= 0) return;
    if (copy) {
        m_own.assign(xy, xy + 2 * size_t(count));
    } else {
        m_borrowed = xy;
        m_borrowedCount = count;
    }
}

void Points2D::Write(ZelStreamer& streamer, int count) const { streamer.WriteFloat(Get(), 2 * count); }

void Points2D::Read(ZelStreamer& streamer, int storedCount)
{
    const int count = streamer.CheckCount(storedCount, 2 * sizeof(float));
    m_borrowed = nullptr;
    m_own.resize(2 * size_t(count));
    streamer.ReadFloat(m_own.data(), 2 * count);
}

Zel2DBoundingBox ZelGet2DBoxOf(const float* xy, int count)
{
    if (!xy || count <= 0) return {};
    float x1 = xy[0], x2 = x1, y1 = xy[1], y2 = y1;
    for (int i = 1; i < count; ++i) {
        x1 = std::min(x1, xy[2 * i]);
        x2 = std::max(x2, xy[2 * i]);
        y1 = std::min(y1, xy[2 * i + 1]);
        y2 = std::max(y2, xy[2 * i + 1]);
    }
    return {x1, x2, y1, y2};
}

// --- Against the box of a render ---

namespace {
const std::vector<float>& InSpace(const float* xy, int count)
{
    static thread_local std::vector<float> points; // kept warm: walks come here for every line
    points.resize(3 * size_t(std::max(count, 0)));
    for (int i = 0; i < count; ++i) {
        points[3 * i] = xy[2 * i];
        points[3 * i + 1] = xy[2 * i + 1];
        points[3 * i + 2] = 0;
    }
    return points;
}
}

int ZelIsAny2DPointInBox(ZelRender* render, const float* xy, int count)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    return box ? box->IsAnyDrawable(InSpace(xy, count).data(), count) : render != nullptr;
}

int ZelIs2DLineInBox(ZelRender* render, const float* xy, int count, int lineType)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    const float* points = InSpace(xy, count).data();
    if (box->IsAnyDrawable(points, count)) return 1;

    // All points outside; what lies between may still cross the box.
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    if (lineType != 0) return box->CheckPolylineVersusBox(points, count, lineType == 1, nullptr, 0, 1, way, 0);
    for (int i = 0; i + 1 < count; i += 2)
        if (box->CheckPolylineVersusBox(points + 3 * i, 2, 1, nullptr, 0, 1, way, 0)) return 1;
    return 0;
}

int ZelIs2DAreaInBox(ZelRender* render, const float* xy, int count)
{
    constexpr int closed = 2;
    if (ZelIs2DLineInBox(render, xy, count, closed)) return 1;
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return 0;
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    for (int i = 2; i < count; ++i) { // the box may lie wholly inside
        const float triangle[] = {xy[0], xy[1], 0, xy[2 * i - 2], xy[2 * i - 1], 0, xy[2 * i], xy[2 * i + 1], 0};
        if (box->CheckTriangleVersusBox(triangle, way, 0)) return 1;
    }
    return 0;
}
