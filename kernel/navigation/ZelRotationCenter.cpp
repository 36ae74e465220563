#include "kernel/navigation/ZelRotationCenter.h"

#include "kernel/navigation/ZelCameraMotions.h"

ZelMathPoint2Df ZelRotationCenter::GetPixel(const ZelScreen& screen) const
{
    const ZelScreen::Rectangle& part = screen.part;
    if (!part.IsSet()) return {x * screen.width, y * screen.height};
    return {x * float(part.width) + float(part.x), screen.height - (y * float(part.height) + float(part.y))};
}

ZelMathPointf ZelRotationCenter::GetPoint(const ZelView3D& view, const ZelScreen& screen) const
{
    if (IsMiddle() && !view.oblique) return view.GetTarget();
    return ZelGetPointerRay(GetPixel(screen), view, screen).GetPointAt(view, view.focus);
}
