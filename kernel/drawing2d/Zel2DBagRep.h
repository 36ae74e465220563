#pragma once

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/reps/ZelBagRepOf.h"
#include "kernel/reps/ZelWithToleranceScale.h"

// Groups 2D reps under an optional matrix.
class Zel2DBagRep : public ZelBagRepOf<Zel2DRep, Zel2DBoundingBox, Zel3x3Matrix> {
    ZEL_CLASS(Zel2DBagRep, Zel2DRep)
    Zel2DBagRep() = default;
    Zel2DBagRep(ZelModelIdentificator& id, void* controller) : ZelBagRepOf(id, controller) {}
};

extern template class ZelBagRepOf<Zel2DRep, Zel2DBoundingBox, Zel3x3Matrix>;

class Zel2DBagRepWithToleranceScale : public ZelWithToleranceScale<Zel2DBagRep> {
    ZEL_CLASS(Zel2DBagRepWithToleranceScale, Zel2DBagRep)
};
