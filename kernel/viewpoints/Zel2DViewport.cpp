#include "kernel/viewpoints/Zel2DViewport.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3x3Matrix.h"

#include <algorithm>

Zel2DViewport::Zel2DViewport(float x1, float x2, float y1, float y2)
    : xmin(std::min(x1, x2)), xmax(std::max(x1, x2)), ymin(std::min(y1, y2)), ymax(std::max(y1, y2))
{
}

void Zel2DViewport::operator*=(const Zel3x3Matrix& matrix)
{
    Zel2DBoundingBox box(xmin, xmax, ymin, ymax);
    box *= matrix;
    xmin = box.xmin;
    xmax = box.xmax;
    ymin = box.ymin;
    ymax = box.ymax;
}

int Zel2DViewport::IsOutside(const Zel2DBoundingBox& box, float ratio) const
{
    if (box.GetState() != ZelBoundingElement::Finite) return 0;
    const float margin = box.pixelSize * ratio;
    return box.xmax + margin < xmin || box.xmin - margin > xmax || box.ymax + margin < ymin || box.ymin - margin > ymax;
}

int Zel2DViewport::IsInside(const Zel2DBoundingBox& box, float ratio) const
{
    if (box.GetState() != ZelBoundingElement::Finite) return 0;
    const float margin = box.pixelSize * ratio;
    return box.xmax + margin <= xmax && box.xmin - margin >= xmin && box.ymax + margin <= ymax &&
           box.ymin - margin >= ymin;
}

void Zel2DViewport::GetParameter(float* x1, float* x2, float* y1, float* y2) const
{
    *x1 = xmin;
    *x2 = xmax;
    *y1 = ymin;
    *y2 = ymax;
}
