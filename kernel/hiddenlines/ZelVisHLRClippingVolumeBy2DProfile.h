#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolume.h"
#include "kernel/viewpoints/View3D.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <vector>

class Zel3DViewpoint;
class ZelMathPlane;

// A closed outline on a plane of the scene, drawn out along the sight.
class ZelVisHLRClippingVolumeBy2DProfile : public ZelVisHLRClippingVolume {
    ZEL_CLASS(ZelVisHLRClippingVolumeBy2DProfile, ZelVisHLRClippingVolume)
    // Two floats a point; the matrix places the plane of x and y in the scene.
    ZelVisHLRClippingVolumeBy2DProfile(unsigned int count, const float* points, const Zel4x4Matrix& matrix,
                                       const Zel3DBoundingSphere& sphere, const Zel3DViewpoint& viewpoint);
    ~ZelVisHLRClippingVolumeBy2DProfile() override;
    HRESULT Visibility(Zel3DRep* rep, const Zel4x4Matrix* matrix, int& answer) const override; // perspective: undecided
    HRESULT ComputeEquivalentFilter(ZelVisFilter*& filter, Zel3DBoundingSphere& sphere) override;

    // The outline in front of the sphere, then behind it: 2 * count points of three floats, for delete[].
    virtual HRESULT ComputeVertex(float*& vertices, int& count) const;
    static bool InsidePolygon(const ZelMathPoint2D* points, unsigned int count, const ZelMathPoint2D& point);

private:
    std::vector<ZelMathPoint> GetOutline() const; // in the scene

    const std::vector<ZelMathPoint2Df> m_points;
    const Zel4x4Matrix m_matrix;
    const Zel3DBoundingSphere m_sphere;
    const zel::View3D m_view;
    ZelRef<ZelVisFilter> m_filter; // made when it is asked for
};
