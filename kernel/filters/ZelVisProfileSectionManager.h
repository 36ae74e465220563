// What a sections filter leaves of space, computed stage by stage when somebody asks, and kept until the clipping
// geometries change: cells that no section crosses, the zones they form, and the surfaces of those that are kept.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisClippingGeom;
class ZelVisTetrahedron;
class ZelVisTriangle3D;

// Lists that are handed out hold no references: they are valid until the geometries change.
class ZelVisProfileSectionManager {
public:
    ZelVisProfileSectionManager() = default;
    ZelVisProfileSectionManager(const ZelVisProfileSectionManager& other); // shares the results
    ZelVisProfileSectionManager& operator=(const ZelVisProfileSectionManager&) = delete;
    ~ZelVisProfileSectionManager();

    HRESULT SetClippingGeomList(const list<ZelVisClippingGeom>& geometries);
    void EmptyClippingGeomList();
    void EmptyTetrahedron();
    void EmptyLimitrophTetrahedron();
    void EmptyFullZones() { m_fullZones.RemoveAll(); }
    void EmptyTriangle3DFullZonesSurface();

    // --- The stages, each with those before it ---
    HRESULT ComputeTetrahedronList();
    HRESULT ComputeLimitrophTetrahedronList(); // cells with a face on a section
    HRESULT ComputeFullZones();                // for each zone, from 1: 1 when it is kept
    HRESULT ComputeTriangle3DListForFullZones();
    HRESULT GetTetrahedronList(list<ZelVisTetrahedron>& tetrahedra);
    HRESULT GetLimitrophTetrahedronList(list<ZelVisTetrahedron>& tetrahedra);
    HRESULT GetFullZones(ZelRawCollint& fullZones);
    HRESULT GetTriangle3DListForFullZones(list<ZelVisTriangle3D>& triangles, ZelRawCollint& counts);

    // The surfaces of the kept zones for drawing, in arrays that the caller frees with delete[]. Indices are float
    // offsets; normals point into the kept material and aren't unit vectors.
    HRESULT ComputeFullZoneSurfaces(float*& positions, float*& normals, int& floatCount, int*& indices,
                                    int*& trianglesPerZone, int& zoneCount);

    // --- Questions about a point; they compute nothing ---
    HRESULT ComputeVertexInsideTetrahedra(const ZelMathPoint& point, const ZelMathPoint& a, const ZelMathPoint& b,
                                          const ZelMathPoint& c, const ZelMathPoint& d, int& inside) const;
    HRESULT ComputeVertexInsideTetrahedra(const ZelMathPoint& point, ZelVisTetrahedron* tetrahedron, int& inside) const;
    HRESULT ComputeVertexInsideZoneNum(ZelMathPoint& point, int& zone) const;
    HRESULT IsFullTetrahedron(const ZelVisTetrahedron* tetrahedron, int& full) const;

private:
    list<ZelVisClippingGeom> m_geometries;
    list<ZelVisTetrahedron> m_tetrahedra, m_limitroph;
    ZelRawCollint m_fullZones;
    list<ZelVisTriangle3D> m_sectionTriangles, m_boxTriangles; // one kept zone behind the other
    ZelRawCollint m_sectionCounts, m_boxCounts;                // for each of them
};
