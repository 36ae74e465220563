#pragma once

#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

// Where a flight began: the corners of a square, over the picture. Picks don't see them.
class ZelSightsRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(ZelSightsRep, Zel2DRep)
    ZelSightsRep(const ZelMathPoint2Df& center, const int halfSize, const int tick);
};
