// What a sections filter leaves of space, computed stage by stage when somebody asks, and kept until the clipping
// geometries change: cells that no section crosses, the zones they form, and the surfaces of those that are kept.
#pragma once

#include "kernel/clipping/VisZones.h"

#include <vector>

class Zel3DViewpoint;
class Zel3DViewport;
class Zel4x4Matrix;
class ZelVisClippingGeom;
class ZelVisTriangle2D;
class ZelVisTriangle3D;

// Lists that are handed out hold no references: they are valid until the geometries change.
class ZelVisProfileSectionManager : public zel::VisZones {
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
    void EmptyTriangle2DScreenPartitioning();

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

    // --- The screen as a view shows it, kept until the view changes. The matrix places the clipping geometries in the
    // model; the four numbers are those of the viewpoint's pixel conversions ---
    HRESULT GetScreenPartitioningTriangle2D(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                            const Zel4x4Matrix& matrix, float width, float height, float density,
                                            float aspect, list<ZelVisTriangle2D>& triangles);
    HRESULT ComputeScreenPartitioningTriangle2D(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                                const Zel4x4Matrix& matrix, float width, float height, float density,
                                                float aspect);
    // For drawing, in arrays that the caller frees with delete[]: three corners in pixels for each triangle, the number
    // of sections that cover it, and these from front to back, as planes in eye coordinates with their normals towards
    // the viewer. The front attribute is 1 where the first thing on the line of sight isn't kept material.
    HRESULT ComputeScreenBasedPartitioning(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                           const Zel4x4Matrix& matrix, float width, float height, float density,
                                           float aspect, float*& vertices, int& triangleCount, int*& planeCounts,
                                           int& planeTotal, int*& frontAttributes, float*& planes);

private:
    list<ZelVisClippingGeom> m_geometries;
    list<ZelVisTetrahedron> m_limitroph;
    list<ZelVisTriangle3D> m_sectionTriangles, m_boxTriangles; // one kept zone behind the other
    ZelRawCollint m_sectionCounts, m_boxCounts;                // for each of them
    list<ZelVisTriangle2D> m_screenTriangles;
    std::vector<float> m_view; // all that they depend on
};
