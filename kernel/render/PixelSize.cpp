#include "kernel/render/PixelSize.h"

#include "kernel/render/ZelRender.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

using namespace zel;

PixelSize::PixelSize(const ZelRender& render, ZelViewpoint& viewpoint, const ZelMathPointf& point, int columns,
                     int rows)
{
    const float width = render.GetWidth(), height = render.GetHeight(), density = render.GetPixelsPerMillimeter(),
                aspect = render.GetPixelAspect();
    ZelMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(point, pixel, width, height, density, aspect);
    const auto find = [&](float column, float row) {
        ZelMathPointf nearPoint, farPoint;
        viewpoint.ComputeModelFromPixel(column, row, nearPoint, farPoint, width, height, density, aspect);
        return farPoint; // near ones may lie too close to each other to tell
    };
    const ZelMathPointf origin = find(pixel.x, pixel.y);
    x = origin.DistanceTo(find(pixel.x + float(columns), pixel.y)) / float(columns);
    y = origin.DistanceTo(find(pixel.x, pixel.y - float(rows))) / float(rows);

    // In perspective it grows with the distance.
    if (!viewpoint.IsAKindOf(Zel3DViewpoint::MetaObject())) return;
    const auto& camera = static_cast<const Zel3DViewpoint&>(viewpoint);
    const float toFar = origin.DistanceTo(camera.GetOrigin());
    if (camera.GetProjectionType() != ZelPerspective || !(toFar > 0)) return;
    const float factor = point.DistanceTo(camera.GetOrigin()) / toFar;
    x *= factor;
    y *= factor;
}
