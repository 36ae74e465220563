#pragma once

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/reps/BagRepOf.h"
#include "kernel/reps/WithToleranceScale.h"

// Groups 2D reps under an optional matrix.
class Zel2DBagRep : public zel::BagRepOf<Zel2DRep, Zel2DBoundingBox, Zel3x3Matrix> {
    ZEL_CLASS(Zel2DBagRep, Zel2DRep)
    Zel2DBagRep() = default;
    Zel2DBagRep(ZelModelIdentificator& id, void* controller) : BagRepOf(id, controller) {}
};

extern template class zel::BagRepOf<Zel2DRep, Zel2DBoundingBox, Zel3x3Matrix>;

class Zel2DBagRepWithToleranceScale : public zel::WithToleranceScale<Zel2DBagRep> {
    ZEL_CLASS(Zel2DBagRepWithToleranceScale, Zel2DBagRep)
};
