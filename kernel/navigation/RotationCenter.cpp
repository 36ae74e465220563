#include "kernel/navigation/RotationCenter.h"

#include "kernel/navigation/ZelCameraMotions.h"

using namespace zel;

ZelMathPoint2Df RotationCenter::GetPixel(const zel::Screen& screen) const
{
    const zel::Screen::Rectangle& part = screen.part;
    if (!part.IsSet()) return {x * screen.width, y * screen.height};
    return {x * float(part.width) + float(part.x), screen.height - (y * float(part.height) + float(part.y))};
}

ZelMathPointf RotationCenter::GetPoint(const View3D& view, const zel::Screen& screen) const
{
    if (IsMiddle() && !view.oblique) return view.GetTarget();
    return ZelGetPointerRay(GetPixel(screen), view, screen).GetPointAt(view, view.focus);
}
