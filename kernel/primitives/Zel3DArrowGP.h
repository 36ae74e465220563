#pragma once

#include "kernel/primitives/ArrowGP.h"

#include <array>

// An arrow with lengths in the model.
class Zel3DArrowGP : public zel::ArrowGP {
    ZEL_CLASS(Zel3DArrowGP, ZelDynamicGP)
    Zel3DArrowGP() : zel::ArrowGP(ZelTagArrow) {}
    Zel3DArrowGP(const ZelMathPointf& point, const ZelMathDirectionf& direction, const int totalLength,
                 const int headLength, const int startOffset)
        : zel::ArrowGP(ZelTagArrow, point, direction, totalLength, headLength, startOffset)
    {
    }
    // Both ends, and corners around the head wherever it turns to.
    std::array<ZelMathPointf, 6> GetExtent() const;
};
