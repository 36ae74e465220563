#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolume.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <vector>

// Bounded by planes: what lies on the side of each normal is kept.
class ZelVisHLRClippingVolumeByPlanes : public ZelVisHLRClippingVolume {
    ZEL_CLASS(ZelVisHLRClippingVolumeByPlanes, ZelVisHLRClippingVolume)
    // The values, one for each plane or none, are for renders.
    ZelVisHLRClippingVolumeByPlanes(std::vector<ZelMathPlane> planes, const Zel3DBoundingSphere& sphere,
                                    std::vector<int> values = {});
    ~ZelVisHLRClippingVolumeByPlanes() override;
    HRESULT Visibility(Zel3DRep* rep, const Zel4x4Matrix* matrix, int& answer) const override;
    HRESULT ComputeEquivalentFilter(ZelVisFilter*& filter, Zel3DBoundingSphere& sphere) override;

private:
    const std::vector<ZelMathPlane> m_planes;
    const std::vector<int> m_values;
    const Zel3DBoundingSphere m_sphere;
    ZelRef<ZelVisFilter> m_filter; // made when it is asked for
};
