/*
 * Creates the trihedron letter that holds origin, axes and orientation, and forwards the accessors
 * to it. The general questions about sections are answered through the base class by the same
 * letter.
 */
#include "kernel/clipping/ZelVisClippingTrihedron.h"

#include "kernel/clipping/l_ZelVisClippingTrihedron.h"

ZelVisClippingTrihedron* ZelVisClippingTrihedron::Create(const ZelMathPointf& origin, const ZelMathDirectionf& axis1,
                                                         const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3,
                                                         const int orientation)
{
    return new ZelVisClippingTrihedron(origin, axis1, axis2, axis3, orientation);
}

ZelVisClippingTrihedron::ZelVisClippingTrihedron(const ZelMathPointf& origin, const ZelMathDirectionf& axis1,
                                                 const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3,
                                                 const int orientation)
{
    auto* trihedron = l_ZelVisClippingTrihedron::Create(origin, axis1, axis2, axis3, orientation);
    SetLetter(trihedron);
    // SetLetter has taken its own reference, so the one from Create is given back and the letter
    // lives as long as the handle uses it.
    trihedron->Release();
}

// Gives null when SetLetter, which anyone may call, has put in a letter of another kind or none.
// Each accessor tests for that.
l_ZelVisClippingTrihedron* ZelVisClippingTrihedron::Letter() const
{
    return dynamic_cast<l_ZelVisClippingTrihedron*>(GetLetter());
}

void ZelVisClippingTrihedron::SetOrigin(const ZelMathPointf& origin)
{
    if (auto* trihedron = Letter()) trihedron->SetOrigin(origin);
}

void ZelVisClippingTrihedron::GetOrigin(ZelMathPointf& origin) const
{
    // Without a trihedron letter the origin keeps the caller's value, so it should be initialised
    // before the call.
    if (const auto* trihedron = Letter()) trihedron->GetOrigin(origin);
}

void ZelVisClippingTrihedron::SetAxis(const ZelMathDirectionf& axis1, const ZelMathDirectionf& axis2,
                                      const ZelMathDirectionf& axis3)
{
    if (auto* trihedron = Letter()) trihedron->SetAxis(axis1, axis2, axis3);
}

void ZelVisClippingTrihedron::GetAxis(ZelMathDirectionf& axis1, ZelMathDirectionf& axis2,
                                      ZelMathDirectionf& axis3) const
{
    // The three axes are likewise left untouched when there is no trihedron letter.
    if (const auto* trihedron = Letter()) trihedron->GetAxis(axis1, axis2, axis3);
}

void ZelVisClippingTrihedron::SetClippingOrientation(int orientation)
{
    if (auto* trihedron = Letter()) trihedron->SetClippingOrientation(orientation);
}

int ZelVisClippingTrihedron::GetClippingOrientation() const
{
    const auto* trihedron = Letter();
    // Here 0 means that no trihedron letter is set, unless 0 was itself given as the orientation.
    return trihedron ? trihedron->GetClippingOrientation() : 0;
}
