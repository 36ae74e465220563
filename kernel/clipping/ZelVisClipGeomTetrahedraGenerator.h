// Cuts a cube around the clipping geometries into tetrahedra that no section crosses. Neighbours share whole faces.
//
// Cut types of a single tetrahedron, for callers who cut cells of their own:
//   0 not cut              3 a corner on the plane, two cut points: three tetrahedra
//   1 one corner cut off   4 an edge on the plane, one cut point: two tetrahedra
//   2 two corners cut off  5 flat on the plane
//  -1 failure              6 crossed outside the section's extent: waits for the cuts of its neighbours
#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"

#include <memory>

class ZelMathPlane;
class ZelVisClippingGeom;
class ZelVisPolyhedronVertex;
class ZelVisTetrahedron;
namespace zel {
class VisConvexPartition;
}

class ZelVisClipGeomTetrahedraGenerator {
public:
    ZelVisClipGeomTetrahedraGenerator();
    ~ZelVisClipGeomTetrahedraGenerator();
    ZelVisClipGeomTetrahedraGenerator(const ZelVisClipGeomTetrahedraGenerator&) = delete;
    ZelVisClipGeomTetrahedraGenerator& operator=(const ZelVisClipGeomTetrahedraGenerator&) = delete;

    void EmptyClippingGeomList();
    void EmptyTetrahedron();
    HRESULT SetClippingGeomList(const list<ZelVisClippingGeom>& geometries);
    // Computes on first use, and again after a failure, which leaves the list empty. One reference on each tetrahedron
    // goes to the caller.
    HRESULT GetTetrahedronList(list<ZelVisTetrahedron>& tetrahedra);
    HRESULT ComputeTetrahedronList();

    // One more cut of the computed partition.
    HRESULT DividedSpaceByPlanSection(const ZelVisClippingGeom* geometry, int geometryNumber, int section);
    HRESULT ComputeTetrahedronChildren(ZelVisTetrahedron* tetrahedron, int type, ZelVisPolyhedronVertex** cutPoints,
                                       int* cutEdges, int* onPlane, list<ZelVisTetrahedron>& newList);
    HRESULT CreatePentahedraFromTetrahedron(const ZelVisPolyhedronVertex** cutPoints, const int* cutEdges,
                                            const ZelVisTetrahedron* tetrahedron, const ZelVisPolyhedronVertex** baseA1,
                                            const ZelVisPolyhedronVertex** baseA2,
                                            const ZelVisPolyhedronVertex** baseB1,
                                            const ZelVisPolyhedronVertex** baseB2, char* linkA, char* linkB);
    HRESULT AddTetrahedron(list<ZelVisTetrahedron>& tetrahedra, ZelVisTetrahedron* tetrahedron);

    // Collapses the edge (a, b): the end on more sections stays, a on a tie. Refused where the cells would fold.
    HRESULT ReplacePoint(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                         ZelVisTetrahedron* tetrahedron);
    HRESULT RemoveInvalidTetrahedron(ZelVisTetrahedron* tetrahedron);
    // Takes out the last occurrence and gives back the list's reference.
    HRESULT RemoveTetrahedron(list<ZelVisTetrahedron>& tetrahedra, ZelVisTetrahedron* tetrahedron);

private:
    list<ZelVisClippingGeom> m_geometries;
    list<ZelVisTetrahedron> m_tetrahedra;
    double m_halfSize = 0;
    std::unique_ptr<zel::VisConvexPartition> m_partition;
};

// Whether neighbours name each other across the same three corners, and all other faces lie on the cube, whose geometry
// number is `cube`.
HRESULT CheckTetraedraList(list<ZelVisTetrahedron> tetrahedra, int cube);
int GetVerticesOfEdge(int edge, int& i, int& j); // edges from 1
