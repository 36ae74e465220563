#pragma once

#include "kernel/reps/PathElementRepOf.h"
#include "kernel/reps/Zel3DRep.h"

class ZelVizBasePathElementRep : public zel::PathElementRepOf<Zel3DRep> {
    ZEL_CLASS(ZelVizBasePathElementRep, Zel3DRep)
    ZelVizBasePathElementRep(ZelRepPath* path, int highlighted); // shares the path
    ZelVizBasePathElementRep(const ZelVizBasePathElementRep&) = default;
    using PathElementRepOf::GetRepPath;
    void GetRepPath(ZelRepPath*& path) const; // with a reference; null without a path
};

extern template class zel::PathElementRepOf<Zel3DRep>;
