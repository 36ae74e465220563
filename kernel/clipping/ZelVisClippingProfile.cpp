/*
 * Creates the profile letter that does the work and forwards polygon and orientation to it.
 */
#include "kernel/clipping/ZelVisClippingProfile.h"

#include "kernel/clipping/l_ZelVisClippingProfile.h"

ZelVisClippingProfile* ZelVisClippingProfile::Create(const ZelMathPointf& anchor, const ZelMathDirectionf& direction,
                                                     const int orientation)
{
    return new ZelVisClippingProfile(anchor, direction, orientation);
}

ZelVisClippingProfile::ZelVisClippingProfile(const ZelMathPointf& anchor, const ZelMathDirectionf& direction,
                                             const int orientation)
{
    auto* profile = l_ZelVisClippingProfile::Create(anchor, direction, orientation);
    SetLetter(profile);
    // The letter comes from Create with one reference and SetLetter takes another. Giving back the
    // first leaves the handle as the only owner.
    profile->Release();
}

// SetLetter is public, so the letter may be of another kind or null. The checked cast then gives
// null, setters do nothing, GetPolygon leaves its outputs untouched and the orientation reads 0.
l_ZelVisClippingProfile* ZelVisClippingProfile::Letter() const
{
    return dynamic_cast<l_ZelVisClippingProfile*>(GetLetter());
}

void ZelVisClippingProfile::SetPolygon(const int count, const float* points)
{
    if (auto* profile = Letter()) profile->SetPolygon(count, points);
}

void ZelVisClippingProfile::GetPolygon(int* count, float** points) const
{
    if (const auto* profile = Letter()) profile->GetPolygon(count, points);
}

void ZelVisClippingProfile::SetClippingOrientation(int orientation)
{
    if (auto* profile = Letter()) profile->SetClippingOrientation(orientation);
}

int ZelVisClippingProfile::GetClippingOrientation() const
{
    const auto* profile = Letter();
    return profile ? profile->GetClippingOrientation() : 0;
}
