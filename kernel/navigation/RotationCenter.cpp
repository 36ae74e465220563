#include "kernel/navigation/RotationCenter.h"

#include "kernel/navigation/ZelCameraMotions.h"

using namespace zel;

ZelMathPoint2Df RotationCenter::GetPixel(const zel::Screen& screen) const
{
    return {screen.corner.x + x * screen.width, screen.corner.y + y * screen.height};
}

ZelMathPointf RotationCenter::GetPoint(const View3D& view, const zel::Screen& screen) const
{
    if (IsMiddle() && !view.oblique) return view.GetTarget();
    return ZelGetPointerRay(GetPixel(screen), view, screen).GetPointAt(view, view.focus);
}
