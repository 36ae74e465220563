#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/reps/BagRepOf.h"
#include "kernel/reps/Zel3DRep.h"

#include <atomic>

// Groups 3D reps under an optional matrix.
class Zel3DBagRep : public zel::BagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix> {
    ZEL_CLASS(Zel3DBagRep, Zel3DRep)
    Zel3DBagRep() = default;
    Zel3DBagRep(ZelModelIdentificator& id, void* controller) : BagRepOf(id, controller) {}
    ~Zel3DBagRep() override;
    int IsUVMeshToCompute() const override;

    zel::ChildIndex* GetIndex() override; // others than filter bags have none: they may draw children in other ways
    void ForgetKept(const ZelRep* child) override;

private:
    std::atomic<zel::ChildIndex*> m_index = nullptr; // made by the first walk, maybe on several threads
};

extern template class zel::BagRepOf<Zel3DRep, Zel3DBoundingSphere, Zel4x4Matrix>;
