/*
 * Keeps its geometries in a letter and forwards each call there. Calls that alter the list pass
 * their result through Tell, which reports the change only on success; reading calls go straight
 * through.
 */
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"

#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"

const unsigned int ZelVisClippingSectionsFilter::_sZelVisClippingSectionsFilterType = NewType();

ZelVisClippingSectionsFilter::ZelVisClippingSectionsFilter()
{
    // The temporary ZelRef gives back the creation reference at the end of the statement, leaving
    // the one held through SetLetter.
    SetLetter(ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create()).Get());
}

// Runs while the base class still holds the letter.
ZelVisClippingSectionsFilter::~ZelVisClippingSectionsFilter() { RemoveAllClippingGeom(); }

bool ZelVisClippingSectionsFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVisClippingSectionsFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

l_ZelVisClippingSectionsFilter* ZelVisClippingSectionsFilter::Letter() const
{
    // The cast is unchecked and callers don't test for null, so the letter set by the constructor
    // must stay in place.
    return static_cast<l_ZelVisClippingSectionsFilter*>(GetLetter());
}

HRESULT ZelVisClippingSectionsFilter::Tell(HRESULT result)
{
    // A refused call, such as adding a geometry twice, changes nothing and is not announced.
    if (result == S_OK) Changed();
    return result;
}

HRESULT ZelVisClippingSectionsFilter::AddClippingGeom(ZelVisClippingGeom* geometry)
{
    return Tell(Letter()->AddClippingGeom(geometry));
}
HRESULT ZelVisClippingSectionsFilter::RemoveClippingGeom(ZelVisClippingGeom* geometry)
{
    return Tell(Letter()->RemoveClippingGeom(geometry));
}
HRESULT ZelVisClippingSectionsFilter::RemoveAllClippingGeom() { return Tell(Letter()->RemoveAllClippingGeom()); }
HRESULT ZelVisClippingSectionsFilter::GetClippingGeomCount(int& count) const
{
    return Letter()->GetClippingGeomCount(count);
}
HRESULT ZelVisClippingSectionsFilter::GetClippingGeom(int index, ZelVisClippingGeom*& geometry) const
{
    return Letter()->GetClippingGeom(index, geometry);
}
HRESULT ZelVisClippingSectionsFilter::GetTetraedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    return Letter()->GetTetraedronList(tetrahedra);
}
