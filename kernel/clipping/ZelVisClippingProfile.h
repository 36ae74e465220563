#pragma once

#include "kernel/clipping/ZelVisClippingGeom.h"

class l_ZelVisClippingProfile;

// A polyline drawn out along a direction. With a positive orientation, seen against the direction, it cuts away what
// lies on the left side of each segment; the first and the last one go on without end. The anchor is only kept.
class ZelVisClippingProfile : public ZelVisClippingGeom {
public:
    static ZelVisClippingProfile* Create(const ZelMathPointf& anchor, const ZelMathDirectionf& direction,
                                         const int orientation);
    ZelVisClippingProfile(const ZelMathPointf& anchor, const ZelMathDirectionf& direction, const int orientation);

    void SetPolygon(const int count, const float* points); // three floats a point, in the frame of what is cut
    void GetPolygon(int* count, float** points) const;     // the profile's own array
    void SetClippingOrientation(int orientation);
    int GetClippingOrientation() const;

protected:
    ~ZelVisClippingProfile() override = default;

private:
    l_ZelVisClippingProfile* Letter() const;
};
