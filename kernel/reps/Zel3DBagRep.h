#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/reps/ZelBagRepOf.h"

// Groups 3D reps under an optional matrix.
class Zel3DBagRep : public ZelBagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix> {
    ZEL_CLASS(Zel3DBagRep, Zel3DRep)
    Zel3DBagRep() = default;
    Zel3DBagRep(ZelModelIdentificator& id, void* controller) : ZelBagRepOf(id, controller) {}
    int IsUVMeshToCompute() const override;
};

extern template class ZelBagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix>;
