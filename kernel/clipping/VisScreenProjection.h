// A 3D view as the partition of the screen needs it: in the frame of the clipping geometries, and with one corner in
// pixels for each corner of the clipping volume.
#pragma once

#include "kernel/clipping/ZelVisTriangle2D.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelRef.h"

#include <unordered_map>

class Zel3DViewpoint;
class ZelMathPlane;
class ZelVisPolyhedronVertex;
class ZelVisTriangle3D;

namespace zel {
class VisScreenProjection {
public:
    enum Plane { Front, Back, Left, Right, Bottom, Top, PlaneCount }; // of a 3D viewpoint's viewport

    // The last four numbers are what the viewpoint's pixel conversions take. The matrix places the geometries in the
    // model.
    VisScreenProjection(Zel3DViewpoint& viewpoint, const Zel3DViewport& viewport, const Zel4x4Matrix& placement,
                        float width, float height, float density, float aspect);

    bool IsPlaced() const { return m_toModel.IsIdentity() || !m_fromModel.IsIdentity(); } // not by a singular matrix
    const Zel3DViewport& GetViewport() const { return m_viewport; }
    bool HasPlane(int plane) const { return plane < m_viewport.GetPlaneCount(); }
    ZelMathPlane ComputePlane(int plane) const;

    const ZelVisTriangle2DVertex* GetCorner(int i) const { return m_corners[i].Get(); } // of the picture
    // The same corner for the same vertex, borrowed; null for one at the eye.
    const ZelVisTriangle2DVertex* ProjectVertex3DOnViewpoint(const ZelVisPolyhedronVertex* vertex);
    ZelVisTriangle2D* ProjectTriangle3DOnViewpoint(const ZelVisTriangle3D& triangle); // without sections
    bool FacesEye(const ZelVisTriangle3D& triangle) const;                            // not seen from the side either
    ZelMathPoint LiftToFront(const ZelMathPoint2D& pixel) const;

private:
    struct Projected {
        ZelRef<const ZelVisPolyhedronVertex> vertex; // held, since it is found by its address
        ZelRef<const ZelVisTriangle2DVertex> pixel;
    };
    ZelRef<const ZelVisTriangle2DVertex> Project(const ZelMathPoint& point) const;

    Zel3DViewpoint& m_viewpoint;
    Zel3DViewport m_viewport;
    Zel4x4Matrix m_toModel, m_fromModel;
    const float m_width, m_height, m_density, m_aspect;
    ZelRef<const ZelVisTriangle2DVertex> m_corners[4];
    std::unordered_map<const ZelVisPolyhedronVertex*, Projected> m_projected;
};
}
