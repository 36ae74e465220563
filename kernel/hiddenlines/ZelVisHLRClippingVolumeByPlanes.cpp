#include "kernel/hiddenlines/ZelVisHLRClippingVolumeByPlanes.h"

#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/mathematics/ZelMathBox.h"

#include <utility>

ZelVisHLRClippingVolumeByPlanes::ZelVisHLRClippingVolumeByPlanes(std::vector<ZelMathPlane> planes,
                                                                 const Zel3DBoundingSphere& sphere,
                                                                 std::vector<int> values)
    : m_planes(std::move(planes)), m_values(std::move(values)), m_sphere(sphere)
{
}

ZelVisHLRClippingVolumeByPlanes::~ZelVisHLRClippingVolumeByPlanes() = default;

HRESULT ZelVisHLRClippingVolumeByPlanes::Visibility(Zel3DRep* rep, const Zel4x4Matrix* matrix, int& answer) const
{
    answer = Inside;
    if (!rep) return S_FALSE;
    const auto distance = [](const ZelMathPlane& plane, const ZelMathPoint& point) {
        return (point - plane.GetOrigin()) * plane.GetNormal();
    };

    // The sphere decides for most reps.
    Zel3DBoundingSphere sphere = rep->GetBoundingElement();
    if (matrix) sphere *= *matrix;
    if (sphere.IsFinite() && !sphere.IsUnbounded() && sphere.radius > 0) {
        bool isInside = true;
        for (const ZelMathPlane& plane : m_planes) {
            const double depth = distance(plane, sphere.center);
            if (depth <= -sphere.radius) {
                answer = Outside;
                return S_OK;
            }
            isInside &= depth >= sphere.radius;
        }
        if (isInside) return S_OK;
    }

    ZelMathBox box;
    if (ComputeBoundingBox(rep, matrix, box) != S_OK) {
        answer = Crossing;
        return S_OK;
    }
    const ZelMathPoint middle = 0.5 * (box.low + box.high);
    for (const ZelMathPlane& plane : m_planes) {
        if (box.IsIntersecting(plane) == 1) {
            answer = Crossing;
        } else if (distance(plane, middle) <= 0) {
            answer = Outside;
            return S_OK;
        }
    }
    return S_OK;
}

HRESULT ZelVisHLRClippingVolumeByPlanes::ComputeEquivalentFilter(ZelVisFilter*& filter, Zel3DBoundingSphere& sphere)
{
    sphere = m_sphere;
    if (!m_filter && !m_planes.empty()) {
        std::vector<float> points, normals;
        for (const ZelMathPlane& plane : m_planes) {
            const ZelMathPointf origin(plane.GetOrigin());
            const ZelMathVectorf normal(plane.GetNormal());
            points.insert(points.end(), {origin.x, origin.y, origin.z});
            normals.insert(normals.end(), {normal.x, normal.y, normal.z});
        }
        const std::vector<int> modes(m_planes.size());
        m_filter = ZelRef<ZelVisFilter>::Take(
            ZelVisClippingFilter::Create(int(m_planes.size()), points.data(), normals.data(), modes.data(),
                                         m_values.size() == m_planes.size() ? m_values.data() : nullptr));
    }
    filter = m_filter.Get();
    if (filter) filter->AddRef();
    return S_OK;
}
