// Finds which faces of the partition lie on a section, and writes it into their tetrahedra. Limitroph are those with
// such a face; faces of the surrounding cube count.
#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"

class ZelVisClippingGeom;
class ZelVisTetrahedron;

class ZelVisClipGeomLimTetrahedraGenerator {
public:
    ZelVisClipGeomLimTetrahedraGenerator() = default;
    ~ZelVisClipGeomLimTetrahedraGenerator();
    ZelVisClipGeomLimTetrahedraGenerator(const ZelVisClipGeomLimTetrahedraGenerator&) = delete;
    ZelVisClipGeomLimTetrahedraGenerator& operator=(const ZelVisClipGeomLimTetrahedraGenerator&) = delete;

    void EmptyClippingGeomList();
    void EmptyLimitrophTetrahedron();
    void EmptyTetrahedron();
    HRESULT SetClippingGeomList(const list<ZelVisClippingGeom>& geometries);
    HRESULT SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra);
    // Computes on first use. One reference on each tetrahedron goes to the caller.
    HRESULT GetLimitrophTetrahedronList(list<ZelVisTetrahedron>& tetrahedra);
    HRESULT ComputeLimitrophTetrahedronList();

private:
    void ExamineFace(ZelVisTetrahedron& tetrahedron, int face);

    list<ZelVisClippingGeom> m_geometries;
    list<ZelVisTetrahedron> m_limitroph, m_tetrahedra;
};
