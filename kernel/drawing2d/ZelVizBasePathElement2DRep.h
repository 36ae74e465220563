#pragma once

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/reps/PathElementRepOf.h"

class ZelVizBasePathElement2DRep : public zel::PathElementRepOf<Zel2DRep> {
    ZEL_CLASS(ZelVizBasePathElement2DRep, Zel2DRep)
    explicit ZelVizBasePathElement2DRep(ZelRepPath* path); // shares the path
    ZelVizBasePathElement2DRep(const ZelVizBasePathElement2DRep&) = default;
    using PathElementRepOf::GetRepPath;
    HRESULT GetRepPath(ZelRepPath*& path) const; // with a reference; E_FAIL without a path
};

extern template class zel::PathElementRepOf<Zel2DRep>;
