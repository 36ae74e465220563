#pragma once

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/reps/ZelPathElementRepOf.h"

class ZelVizBasePathElement2DRep : public ZelPathElementRepOf<Zel2DRep> {
    ZEL_CLASS(ZelVizBasePathElement2DRep, Zel2DRep)
    explicit ZelVizBasePathElement2DRep(ZelRepPath* path); // shares the path
    ZelVizBasePathElement2DRep(const ZelVizBasePathElement2DRep&) = default;
    using ZelPathElementRepOf::GetRepPath;
    HRESULT GetRepPath(ZelRepPath*& path) const; // with a reference; E_FAIL without a path
};

extern template class ZelPathElementRepOf<Zel2DRep>;
