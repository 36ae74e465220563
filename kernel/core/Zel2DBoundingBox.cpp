#include "kernel/core/Zel2DBoundingBox.h"

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

Zel2DBoundingBox::Zel2DBoundingBox(float x, float y, float pixelSize)
    : xmin(x), xmax(x), ymin(y), ymax(y), pixelSize(pixelSize)
{
    SetState(Finite);
}

Zel2DBoundingBox::Zel2DBoundingBox(float x1, float x2, float y1, float y2)
    : xmin(std::min(x1, x2)), xmax(std::max(x1, x2)), ymin(std::min(y1, y2)), ymax(std::max(y1, y2))
{
    SetState(Finite);
}

Zel2DBoundingBox::Zel2DBoundingBox(const Zel2DBoundingSphere& circle)
    : ZelBoundingElement(circle), xmin(circle.center.x - circle.radius), xmax(circle.center.x + circle.radius),
      ymin(circle.center.y - circle.radius), ymax(circle.center.y + circle.radius), pixelSize(circle.pixelSize)
{
}

void Zel2DBoundingBox::operator+=(const Zel2DBoundingBox& other)
{
    if (other.IsFinite()) {
        const bool first = !IsFinite();
        xmin = first ? other.xmin : std::min(xmin, other.xmin);
        xmax = first ? other.xmax : std::max(xmax, other.xmax);
        ymin = first ? other.ymin : std::min(ymin, other.ymin);
        ymax = first ? other.ymax : std::max(ymax, other.ymax);
    }
    pixelSize = std::max(pixelSize, other.pixelSize);
    ZelBoundingElement::operator+=(other);
}

void Zel2DBoundingBox::operator*=(const Zel3x3Matrix& matrix)
{
    if (!IsFinite()) return;
    const ZelMathPoint2Df corners[] = {matrix * ZelMathPoint2Df(xmin, ymin), matrix * ZelMathPoint2Df(xmax, ymin),
                                       matrix * ZelMathPoint2Df(xmin, ymax), matrix * ZelMathPoint2Df(xmax, ymax)};
    xmin = xmax = corners[0].x;
    ymin = ymax = corners[0].y;
    for (const ZelMathPoint2Df& corner : corners) {
        xmin = std::min(xmin, corner.x);
        xmax = std::max(xmax, corner.x);
        ymin = std::min(ymin, corner.y);
        ymax = std::max(ymax, corner.y);
    }
}

namespace {
constexpr int PixelSizeSince = 1101330;
}

void Zel2DBoundingBox::Stream(ZelStreamer& streamer, int reserved)
{
    ZelBoundingElement::Stream(streamer, reserved);
    for (const float value : {xmin, xmax, ymin, ymax}) streamer.WriteFloat(value);
    if (streamer.GetVersion() >= PixelSizeSince) streamer.WriteFloat(pixelSize);
}

void Zel2DBoundingBox::UnStream(ZelStreamer& streamer)
{
    ZelBoundingElement::UnStream(streamer);
    for (float* value : {&xmin, &xmax, &ymin, &ymax}) streamer.ReadFloat(*value);
    if (streamer.GetVersion() >= PixelSizeSince) streamer.ReadFloat(pixelSize);
}
