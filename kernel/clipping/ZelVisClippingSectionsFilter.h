#pragma once

#include "kernel/filters/ZelVisFilter.h"
#include "platform/framework/ZelList.h"

class ZelVisClippingGeom;
class ZelVisTetrahedron;
class l_ZelVisClippingSectionsFilter;

// Cuts what lies below it along clipping geometries, in the frame of the bag's children; cut solids look solid, but for
// those of glass, which look hollow: clicks there find the far wall. Two cuts that face away from each other take out
// only what lies between them. A change to a geometry that is in the filter shows only when the list changes: take it
// out and add it again. Scene files don't hold it: applications store their sections themselves. Engines for hidden
// lines get the parts below it uncut.
class ZelVisClippingSectionsFilter : public ZelVisFilter {
public:
    ZelVisClippingSectionsFilter();
    static ZelVisClippingSectionsFilter* Create() { return new ZelVisClippingSectionsFilter; }
    ~ZelVisClippingSectionsFilter() override;
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVisClippingSectionsFilterType;

    HRESULT AddClippingGeom(ZelVisClippingGeom* geometry); // E_FAIL for null and for one that is there already
    HRESULT RemoveClippingGeom(ZelVisClippingGeom* geometry);
    HRESULT RemoveAllClippingGeom();
    HRESULT GetClippingGeomCount(int& count) const;
    HRESULT GetClippingGeom(int index, ZelVisClippingGeom*& geometry) const; // without a reference
    HRESULT GetTetraedronList(list<ZelVisTetrahedron>& tetrahedra);

private:
    HRESULT Tell(HRESULT result); // of a change
    l_ZelVisClippingSectionsFilter* Letter() const;
};
