#pragma once

#include "kernel/reps/Zel3DRep.h"
#include "kernel/reps/ZelPathElementRepOf.h"

class ZelVizBasePathElementRep : public ZelPathElementRepOf<Zel3DRep> {
    ZEL_CLASS(ZelVizBasePathElementRep, Zel3DRep)
    ZelVizBasePathElementRep(ZelRepPath* path, int highlighted); // shares the path
    ZelVizBasePathElementRep(const ZelVizBasePathElementRep&) = default;
    using ZelPathElementRepOf::GetRepPath;
    void GetRepPath(ZelRepPath*& path) const; // with a reference; null without a path
};

extern template class ZelPathElementRepOf<Zel3DRep>;
