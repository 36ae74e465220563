// The surface around the kept material: for each full zone the triangles on sections, and apart from them those on the
// surrounding cube only. Triangles of one section are merged into fewer and larger ones.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"

class ZelVisClippingGeom;
class ZelVisTetrahedron;
class ZelVisTriangle3D;

class ZelVisClipGeomSurfacesGenerator {
public:
    ZelVisClipGeomSurfacesGenerator() = default;
    ~ZelVisClipGeomSurfacesGenerator();
    ZelVisClipGeomSurfacesGenerator(const ZelVisClipGeomSurfacesGenerator&) = delete;
    ZelVisClipGeomSurfacesGenerator& operator=(const ZelVisClipGeomSurfacesGenerator&) = delete;

    void EmptyClippingGeomList();
    void EmptyLimitrophTetrahedron();
    void EmptyTetrahedron();
    void EmptyTriangle3DFullZonesSurface();
    void EmptyFullZones();
    HRESULT SetClippingGeomList(const list<ZelVisClippingGeom>& geometries); // empties everything else
    HRESULT SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra);
    HRESULT SetLimitrophTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra);
    HRESULT SetFullZones(const ZelRawCollint& fullZones);

    // The counts have one entry for each full zone. Computes on first use, which frees what the tetrahedra know about
    // their faces. One reference on each triangle goes to the caller.
    HRESULT GetTriangle3DListForFullZones(list<ZelVisTriangle3D>& sectionTriangles, ZelRawCollint& sectionCounts,
                                          list<ZelVisTriangle3D>& boxTriangles, ZelRawCollint& boxCounts);
    HRESULT ComputeTriangle3DListForFullZones();
    // Both replace the triangles of the list, with its references.
    HRESULT SimplifyTriangle3DList(list<ZelVisTriangle3D>& triangles);
    HRESULT SimplifyCoPlanarTriangle3DList(list<ZelVisTriangle3D>& triangles);

private:
    void CollectTriangles(const ZelVisTetrahedron& tetrahedron, list<ZelVisTriangle3D>& triangles) const;

    list<ZelVisClippingGeom> m_geometries;
    list<ZelVisTriangle3D> m_sectionTriangles, m_boxTriangles;
    ZelRawCollint m_sectionCounts, m_boxCounts, m_fullZones;
    list<ZelVisTetrahedron> m_limitroph, m_tetrahedra;
};
