#pragma once

#include "kernel/reps/PathElementRepOf.h"
#include "kernel/reps/Zel3DRep.h"

class ZelVizBasePathElementRep : public zel::PathElementRepOf<Zel3DRep> {
    ZEL_CLASS(ZelVizBasePathElementRep, Zel3DRep)
    // Shares the path. A highlighted one shows its edges, in the colour of highlights after SetHighlightMode(1, 1).
    ZelVizBasePathElementRep(ZelRepPath* path, int highlighted);
    ZelVizBasePathElementRep(const ZelVizBasePathElementRep&) = default;
    using PathElementRepOf::GetRepPath;
    void GetRepPath(ZelRepPath*& path) const; // with a reference; null without a path
};

extern template class zel::PathElementRepOf<Zel3DRep>;
