#include "kernel/hiddenlines/ZelVisHLRClippingVolumeBy2DProfile.h"

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathLine2D.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>

ZelVisHLRClippingVolumeBy2DProfile::ZelVisHLRClippingVolumeBy2DProfile(unsigned int count, const float* points,
                                                                       const Zel4x4Matrix& matrix,
                                                                       const Zel3DBoundingSphere& sphere,
                                                                       const Zel3DViewpoint& viewpoint)
    : m_points([&] {
          std::vector<ZelMathPoint2Df> copy;
          for (unsigned int i = 0; points && i < count; ++i) copy.emplace_back(points[2 * i], points[2 * i + 1]);
          return copy;
      }()),
      m_matrix(matrix), m_sphere(sphere), m_view(viewpoint.GetView())
{
}

ZelVisHLRClippingVolumeBy2DProfile::~ZelVisHLRClippingVolumeBy2DProfile() = default;

std::vector<ZelMathPoint> ZelVisHLRClippingVolumeBy2DProfile::GetOutline() const
{
    std::vector<ZelMathPoint> outline;
    for (const ZelMathPoint2Df& point : m_points) outline.push_back(m_matrix * ZelMathPointf(point.x, point.y, 0));
    return outline;
}

bool ZelVisHLRClippingVolumeBy2DProfile::InsidePolygon(const ZelMathPoint2D* points, unsigned int count,
                                                       const ZelMathPoint2D& p)
{
    if (!points || count == 0) return true;
    bool isInside = false;
    for (unsigned int i = 0, j = count - 1; i < count; j = i++) {
        const ZelMathPoint2D &a = points[i], &b = points[j];
        if ((a.y <= p.y) != (b.y <= p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) isInside = !isInside;
    }
    return isInside;
}

// On a plane across the sight, where the outline is a polygon and the rep a disc.
HRESULT ZelVisHLRClippingVolumeBy2DProfile::Visibility(Zel3DRep* rep, const Zel4x4Matrix* matrix, int& answer) const
{
    answer = Crossing;
    if (!rep || m_points.size() < 3) return E_FAIL;
    if (m_view.IsPerspective()) return S_OK;

    const ZelMathPlane screen(ZelMathPoint(m_sphere.center), -ZelMathVector(m_view.sight));
    const auto project = [&](const ZelMathPoint& point) {
        ZelMathPoint2D projected;
        screen.Project(point, projected.x, projected.y);
        return projected;
    };
    std::vector<ZelMathPoint2D> polygon;
    for (const ZelMathPoint& point : GetOutline()) polygon.push_back(project(point));
    Zel3DBoundingSphere sphere = rep->GetBoundingElement();
    if (matrix) sphere *= *matrix;
    const ZelMathPoint2D center = project(sphere.center);

    for (size_t i = 0; i < polygon.size(); ++i) {
        const ZelMathLine2D side(polygon[i], polygon[(i + 1) % polygon.size()]);
        const double length = side.GetScale();
        if (length < ZelEpsilon || side.DistanceTo(center) >= sphere.radius) continue;
        const double reach = sphere.radius / length, at = side.GetParameter(center);
        if (at > -reach && at < 1 + reach) return S_OK;
    }
    answer = InsidePolygon(polygon.data(), unsigned(polygon.size()), center) ? Inside : Outside;
    return S_OK;
}

HRESULT ZelVisHLRClippingVolumeBy2DProfile::ComputeEquivalentFilter(ZelVisFilter*& filter, Zel3DBoundingSphere& sphere)
{
    sphere = m_sphere;
    if (!m_filter) {
        ZelMathDirectionf first, second, third;
        ZelMathPointf origin;
        m_matrix.GetComponents(first, second, third, origin);
        m_filter = ZelRef<ZelVisFilter>::Take(ZelVisPolygonalScissorFilter::Create(
            int(m_points.size()), m_points.empty() ? nullptr : &m_points[0].x, origin, first, second, {}));
    }
    filter = m_filter.Get();
    if (filter) filter->AddRef();
    return S_OK;
}

HRESULT ZelVisHLRClippingVolumeBy2DProfile::ComputeVertex(float*& vertices, int& count) const
{
    vertices = nullptr;
    count = 0;
    if (m_points.empty()) return E_FAIL;
    const ZelMathVector direction(m_view.IsPerspective() && m_view.oblique ? m_view.projectionDirection : m_view.sight);
    const ZelMathPoint center(m_sphere.center), eye(m_view.eye);
    const ZelMathPlane nearPlane(center - double(m_sphere.radius) * direction, -direction),
        farPlane(center + double(m_sphere.radius) * direction, -direction);

    const auto reach = [&](const ZelMathPlane& plane, const ZelMathPoint& point) {
        if (!m_view.IsPerspective()) return plane.Project(point);
        const ZelMathLine ray(eye, point);
        double t = 0, u, v;
        return plane.Intersect(ray, t, u, v, ZelEpsilon) == 1 ? eye + t * (point - eye) : plane.Project(point);
    };
    vertices = new float[6 * m_points.size()];
    count = int(m_points.size());
    float* next = vertices;
    for (const ZelMathPlane* plane : {&nearPlane, &farPlane})
        for (const ZelMathPoint& point : GetOutline()) {
            const ZelMathPointf vertex(reach(*plane, point));
            next = std::copy_n(vertex.Data(), 3, next);
        }
    return S_OK;
}
