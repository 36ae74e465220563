#include "platform/mathematics/ZelMathBox.h"

#include "platform/mathematics/ZelMathPlane.h"

int ZelMathBox::IsIntersecting(const ZelMathPlane& plane) const
{
    // The corners that lie furthest behind the plane and furthest in front of it.
    const ZelMathDirection& normal = plane.GetNormal();
    const ZelMathPoint back(normal.x > 0 ? low.x : high.x, normal.y > 0 ? low.y : high.y,
                            normal.z > 0 ? low.z : high.z);
    const ZelMathPoint front(normal.x > 0 ? high.x : low.x, normal.y > 0 ? high.y : low.y,
                             normal.z > 0 ? high.z : low.z);
    return normal * (back - plane.GetOrigin()) <= ZelEpsilon && normal * (front - plane.GetOrigin()) >= -ZelEpsilon;
}
