#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/reps/ZelBagRepOf.h"

#include <atomic>

// Groups 3D reps under an optional matrix.
class Zel3DBagRep : public ZelBagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix> {
    ZEL_CLASS(Zel3DBagRep, Zel3DRep)
    Zel3DBagRep() = default;
    Zel3DBagRep(ZelModelIdentificator& id, void* controller) : ZelBagRepOf(id, controller) {}
    ~Zel3DBagRep() override;
    int IsUVMeshToCompute() const override;

    ZelChildIndex* GetIndex() override; // subclasses have none: they may draw their children in other ways
    void ForgetKept(const ZelRep* child) override;

private:
    std::atomic<ZelChildIndex*> m_index = nullptr; // made by the first walk, maybe on several threads
};

extern template class ZelBagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix>;
