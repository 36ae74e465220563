/*
 * Describes a clipping shape by an origin, three axes and an orientation, which are given together
 * at creation and can each be replaced or read back later, the three axes as one set.
 */
#pragma once

#include "kernel/clipping/ZelVisClippingGeom.h"

class l_ZelVisClippingTrihedron;

// A corner of three planes that is cut away (orientation above 0), or that alone remains (below 0).
class ZelVisClippingTrihedron : public ZelVisClippingGeom {
public:
    static ZelVisClippingTrihedron* Create(const ZelMathPointf& origin, const ZelMathDirectionf& axis1,
                                           const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3,
                                           const int orientation);
    ZelVisClippingTrihedron(const ZelMathPointf& origin, const ZelMathDirectionf& axis1, const ZelMathDirectionf& axis2,
                            const ZelMathDirectionf& axis3, const int orientation);

    void SetOrigin(const ZelMathPointf& origin);
    void GetOrigin(ZelMathPointf& origin) const;
    void SetAxis(const ZelMathDirectionf& axis1, const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3);
    void GetAxis(ZelMathDirectionf& axis1, ZelMathDirectionf& axis2, ZelMathDirectionf& axis3) const;
    void SetClippingOrientation(int orientation);
    int GetClippingOrientation() const;

protected:
    // Protected, so outside code can neither delete the shape nor put one on the stack.
    ~ZelVisClippingTrihedron() override = default;

private:
    // The type is just declared in this header, so including code can't look inside it.
    l_ZelVisClippingTrihedron* Letter() const;
};
