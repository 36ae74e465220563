#pragma once

#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelResult.h"

class Zel3DBoundingSphere;
class Zel3DRep;
class Zel4x4Matrix;
class ZelVisFilter;
struct ZelMathBox;

// A region of the scene outside of which a view without hidden lines shows nothing.
class ZelVisHLRClippingVolume : public ZelBaseUnknown {
    ZEL_CLASS(ZelVisHLRClippingVolume, ZelBaseUnknown)
    enum Answer : int { Outside = 0, Inside = 1, Crossing = 2 }; // the last one also when it can't be decided

    // Where a rep lies that the matrix places in the scene; without a matrix it lies in the scene itself.
    virtual HRESULT Visibility(Zel3DRep* rep, const Zel4x4Matrix* matrix, int& answer) const = 0;
    // A filter that cuts by the same region, with a reference for the caller; null when there is nothing to cut by. The
    // sphere is around what it was made for.
    virtual HRESULT ComputeEquivalentFilter(ZelVisFilter*& filter, Zel3DBoundingSphere& sphere) = 0;

    HRESULT ComputeBoundingBox(Zel3DRep* rep, const Zel4x4Matrix* matrix, ZelMathBox& box) const; // in the scene
};
