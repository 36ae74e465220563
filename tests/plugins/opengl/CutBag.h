#pragma once

#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

#include <vector>

// Its children are cut along lines in the plane y = 0, at all heights.
class CutBag : public Zel3DFilterBagRep {
public:
    CutBag() { AddFilter(m_filter.Get()); }

    void Cut(const std::vector<float>& line) // three floats a point
    {
        const auto profile =
            ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 1, 0), 1));
        profile->SetPolygon(int(line.size() / 3), line.data());
        EXPECT_EQ(m_filter->AddClippingGeom(profile.Get()), S_OK);
    }
    void CutInstead(const std::vector<float>& line)
    {
        m_filter->RemoveAllClippingGeom();
        Cut(line);
    }

private:
    const ZelRef<ZelVisClippingSectionsFilter> m_filter =
        ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
};
