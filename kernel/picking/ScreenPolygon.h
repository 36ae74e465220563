#pragma once

#include "platform/mathematics/ZelMathVector2D.h"

#include <vector>

namespace zel {
// A polygon in pixels, which may cross itself. Its sides are sorted by height: whoever asks meets a few of them only.
class ScreenPolygon {
public:
    explicit ScreenPolygon(std::vector<ZelMathPoint2Df> corners);

    bool Contains(const ZelMathPoint2Df& point) const;
    bool Crosses(const ZelMathPoint2Df& a, const ZelMathPoint2Df& b) const;       // a side, strictly between its ends
    bool MayReach(const ZelMathPoint2Df& low, const ZelMathPoint2Df& high) const; // a side, into a rectangle

private:
    struct Side {
        ZelMathPoint2Df from, to;
    };
    int GetRow(float y) const;
    template<class Visit> bool FindSide(float low, float high, const Visit& visit) const; // until it answers true

    std::vector<std::vector<Side>> m_rows; // from m_low to m_high; a side stands in all that it runs through
    float m_low = 0, m_high = -1;
};
}
