// Numbers the zones, which are the sets of tetrahedra that no section separates, and tells which are full (kept) and
// which empty (cut away). Runs after the limitroph tetrahedra are known.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"

class ZelVisClippingGeom;
class ZelVisTetrahedron;

class ZelVisClipGeomFullZonesGenerator {
public:
    ZelVisClipGeomFullZonesGenerator() = default;
    ~ZelVisClipGeomFullZonesGenerator();
    ZelVisClipGeomFullZonesGenerator(const ZelVisClipGeomFullZonesGenerator&) = delete;
    ZelVisClipGeomFullZonesGenerator& operator=(const ZelVisClipGeomFullZonesGenerator&) = delete;

    void EmptyClippingGeomList();
    void EmptyTetrahedron();
    void EmptyFullZones();
    HRESULT SetClippingGeomList(const list<ZelVisClippingGeom>& geometries);
    HRESULT SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra);
    // Position z tells about zone z: 1 full, 0 empty. Computes on first use.
    HRESULT GetFullZones(ZelRawCollint& fullZones);
    HRESULT ComputeFullZones();
    // 1 full, 0 empty, -1 when its faces on sections disagree or there are none.
    void IsFullOrEmptyAccordingToItsOwnSections(const ZelVisTetrahedron* tetrahedron, int& state);

private:
    struct Opinions {
        bool full = false, empty = false, thin = false;
    };
    void Ask(const ZelVisTetrahedron& tetrahedron, double band, Opinions& opinions) const;

    list<ZelVisClippingGeom> m_geometries;
    ZelRawCollint m_fullZones;
    list<ZelVisTetrahedron> m_tetrahedra;
};
