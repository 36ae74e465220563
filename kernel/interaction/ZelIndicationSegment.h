#pragma once

#include "platform/framework/ZelBaseUnknown.h"
#include "platform/mathematics/ZelMathVector.h"

// What was pointed at in space: a piece of the line of sight.
class ZelIndicationSegment : public ZelBaseUnknown {
    ZEL_CLASS(ZelIndicationSegment, ZelBaseUnknown)
    ZelIndicationSegment() = default;
    ZelIndicationSegment(const ZelMathPoint& start, const ZelMathPoint& end) : start(start), end(end) {}
    ZelIndicationSegment(const ZelMathPointf& start, const ZelMathPointf& end) : start(start), end(end) {}
    ZelMathPoint start, end;
};
