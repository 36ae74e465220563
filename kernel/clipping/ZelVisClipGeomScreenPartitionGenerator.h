// The partition of the screen by a clipping volume: triangles in pixels that don't overlap and fill the picture. Each
// knows all the sections around kept material that lie behind it; where there is none it tells whether the view begins
// in kept material.
#pragma once

#include "kernel/clipping/VisZones.h"

class Zel3DViewpoint;
class Zel3DViewport;
class Zel4x4Matrix;
class ZelVisClippingGeom;
class ZelVisTriangle2D;
class ZelVisTriangle2DVertex;
class ZelVisTriangle3D;
namespace zel {
class VisScreenProjection;
}

class ZelVisClipGeomScreenPartitionGenerator : public zel::VisZones {
public:
    ZelVisClipGeomScreenPartitionGenerator() = default;
    ZelVisClipGeomScreenPartitionGenerator(const ZelVisClipGeomScreenPartitionGenerator&) = delete;
    ZelVisClipGeomScreenPartitionGenerator& operator=(const ZelVisClipGeomScreenPartitionGenerator&) = delete;
    ~ZelVisClipGeomScreenPartitionGenerator() { EmptyClippingGeomList(); }

    // To be set in this order: the first two empty what comes after them. Cells and triangles stay the caller's.
    HRESULT SetClippingGeomList(const list<ZelVisClippingGeom>& geometries);
    HRESULT SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra);
    HRESULT SetFullZones(const ZelRawCollint& fullZones);
    HRESULT SetTriangle3DListForFullZones(const list<ZelVisTriangle3D>& triangles, const ZelRawCollint& counts);
    void EmptyClippingGeomList();
    void EmptyTetrahedron() { m_tetrahedra.Empty(); }
    void EmptyFullZones() { m_fullZones.RemoveAll(); }
    void EmptyTriangle3DFullZonesSurface();

    // Appends the partition, with one reference on each triangle for the caller. The matrix places the clipping
    // geometries in the model; the four numbers are those of the viewpoint's pixel conversions. E_FAIL, with nothing
    // appended, for an empty picture or a singular matrix, without triangles, and when there would be too many.
    HRESULT GetScreenPartitioningTriangle2D(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                            const Zel4x4Matrix& matrix, float width, float height, float density,
                                            float aspect, list<ZelVisTriangle2D>& partition);

    // Lays the triangles over a picture of that size, with their references. Missing corners, in the order left top,
    // left bottom, right top, right bottom, are made.
    HRESULT ComputeTriangles2DOverlapping(list<ZelVisTriangle2D>& triangles, float width, float height,
                                          const ZelVisTriangle2DVertex* leftTop,
                                          const ZelVisTriangle2DVertex* leftBottom,
                                          const ZelVisTriangle2DVertex* rightTop,
                                          const ZelVisTriangle2DVertex* rightBottom, list<ZelVisTriangle2D>& partition);

    // Fewer triangles, with one reference on each for the caller; those of `triangles` are used up. The second form
    // merges whatever it gets, and leaves the sections to the caller.
    void SimplifyTriangle2DList(list<ZelVisTriangle2D>& triangles, list<ZelVisTriangle2D>& simplified);
    void SimplifyCoPlanarTriangle2DList(list<ZelVisTriangle2D>& triangles, list<ZelVisTriangle2D>& simplified);

private:
    void ComputeClippedTriangle3DListForFullZones(const zel::VisScreenProjection& projection,
                                                  list<ZelVisTriangle3D>& triangles) const;
    void ComputeTriangle2DFromClippedTriangle3D(zel::VisScreenProjection& projection,
                                                const list<ZelVisTriangle3D>& clipped,
                                                list<ZelVisTriangle2D>& triangles) const;
    void ComputeFrontClippingAttributForTriangle2DWithoutSection(const zel::VisScreenProjection& projection,
                                                                 const list<ZelVisTriangle2D>& partition) const;

    list<ZelVisClippingGeom> m_geometries;
    list<ZelVisTriangle3D> m_triangles;
};
