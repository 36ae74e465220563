/*
 * Carries points between the frame of the clipping geometries, the model and the pixels of the
 * picture. The constructor fixes both matrices, moves the viewport's planes into the geometries'
 * frame and makes the picture's four corners. Projection goes from geometry to model to pixel, and
 * LiftToFront comes back the other way. The same 3D vertex yields the same 2D object, so callers
 * can compare pixels by address.
 */
#include "kernel/clipping/VisScreenProjection.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTriangle3D.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"

using namespace zel;

namespace {
constexpr double snap = 0.001;  // pixels from the picture's border
constexpr float atEye = 0.001f; // of the distance to the front plane

// In a picture 800 wide, 799.9995 becomes 800 and -0.0004 becomes 0, while 799.99 stays. Exact
// values let Project find a corner by plain equality.
double snapped(double value, double size)
{
    return std::abs(value) < snap ? 0 : std::abs(value - size) < snap ? size : value;
}
}

VisScreenProjection::VisScreenProjection(Zel3DViewpoint& viewpoint, const Zel3DViewport& viewport,
                                         const Zel4x4Matrix& placement, float width, float height, float density,
                                         float aspect)
    : m_viewpoint(viewpoint), m_viewport(viewport), m_toModel(placement), m_width(width), m_height(height),
      m_density(density), m_aspect(aspect)
{
    if (!placement.IsIdentity()) m_viewport.MoveInto(placement);
    placement.GetInvertedMatrix(m_fromModel);
    // Index 0 is (0, 0), 1 is (0, height), 2 is (width, 0) and 3 is (width, height).
    for (int i = 0; i < 4; ++i)
        m_corners[i] = ZelRef<const ZelVisTriangle2DVertex>::Take(
            new ZelVisTriangle2DVertex(i < 2 ? 0 : width, i % 2 ? height : 0));
}

ZelMathPlane VisScreenProjection::ComputePlane(int plane) const
{
    const ZelMathVector normal = m_viewport.GetNormal(plane);
    // The point of the plane nearest the origin: normal (0, 0, 2) with constant -6 gives (0, 0,
    // 3), where 2 * 3 - 6 = 0.
    return {ZelMathPoint() - normal * (m_viewport.GetConstant(plane) / normal.SquareNorm()), normal};
}

ZelRef<const ZelVisTriangle2DVertex> VisScreenProjection::Project(const ZelMathPoint& point) const
{
    const ZelMathPointf model = m_toModel * ZelMathPointf(point);
    // Depth is measured along the line of sight, so a point behind the eye has a negative one and
    // is refused too.
    if (m_viewpoint.IsPerspective() &&
        (model - m_viewpoint.GetOrigin()) * m_viewpoint.GetSightDirection() < atEye * m_viewpoint.GetNearPlane())
        return {};
    ZelMathPoint2Df pixel;
    m_viewpoint.ComputePixelFromModel(model, pixel, m_width, m_height, m_density, m_aspect);
    const ZelMathPoint2D place(snapped(pixel.x, m_width), snapped(pixel.y, m_height));
    for (const auto& corner : m_corners)
        if (corner->point == place) return corner;
    return ZelRef<const ZelVisTriangle2DVertex>::Take(new ZelVisTriangle2DVertex(place));
}

const ZelVisTriangle2DVertex* VisScreenProjection::ProjectVertex3DOnViewpoint(const ZelVisPolyhedronVertex* vertex)
{
    if (!vertex) return nullptr;
    // A null pixel is stored as well, so a vertex at the eye is tried once.
    const auto [entry, isNew] = m_projected.try_emplace(vertex);
    if (isNew) entry->second = {ZelRef<const ZelVisPolyhedronVertex>::Share(vertex), Project(vertex->point)};
    return entry->second.pixel.Get();
}

ZelVisTriangle2D* VisScreenProjection::ProjectTriangle3DOnViewpoint(const ZelVisTriangle3D& triangle)
{
    const ZelVisTriangle2DVertex* corners[3];
    for (int i = 0; i < 3; ++i) corners[i] = ProjectVertex3DOnViewpoint(triangle.GetVertex(i));
    return new ZelVisTriangle2D(corners[0], corners[1], corners[2]);
}

bool VisScreenProjection::FacesEye(const ZelVisTriangle3D& triangle) const
{
    ZelMathVector sight = m_fromModel * ZelMathVectorf(m_viewpoint.GetSightDirection());
    // Under perspective the line of sight differs between triangles, so it runs from the eye to
    // the centroid, in the geometries' frame like the normal.
    if (m_viewpoint.IsPerspective()) {
        const ZelMathPoint middle =
            1 / 3. * (triangle.GetVertex(0)->point + triangle.GetVertex(1)->point + triangle.GetVertex(2)->point);
        sight = middle - ZelMathPoint(m_fromModel * m_viewpoint.GetOrigin());
    }
    return triangle.GetFullNormal() * sight < 0;
}

ZelMathPoint VisScreenProjection::LiftToFront(const ZelMathPoint2D& pixel) const
{
    ZelMathPointf onFront, onBack;
    m_viewpoint.ComputeModelFromPixel(float(pixel.x), float(pixel.y), onFront, onBack, m_width, m_height, m_density,
                                      m_aspect);
    return m_fromModel * onFront;
}
