#include "kernel/reps/Zel3DGeomRep.h"

namespace {
HRESULT Copy(const ZelGraphicAttributeSet* from, ZelGraphicAttributeSet* to)
{
    if (!from || !to) return E_FAIL;
    *to = *from;
    return S_OK;
}
}

HRESULT Zel3DGeomRep::GetGeomFaceAttribut(const int index, ZelGraphicAttributeSet& set) const
{
    return Copy(GeomFaceAttribut(index), &set);
}

HRESULT Zel3DGeomRep::GetGeomEdgesAttribut(ZelGraphicAttributeSet& set) const
{
    return Copy(GeomEdgeAttributes(), &set);
}

Zel3DLineGP** Zel3DGeomRep::GeomIso(const int, int* lineCount) const
{
    if (lineCount) *lineCount = 0;
    return nullptr;
}

HRESULT Zel3DGeomRep::GetGeomIsoAttribut(const int index, ZelGraphicAttributeSet& set) const
{
    return Copy(GeomIsoAttribut(index), &set);
}

HRESULT Zel3DGeomRep::SetGeomIsoAttribut(const int index, const ZelGraphicAttributeSet& set)
{
    return Copy(&set, GeomIsoAttribut(index));
}

HRESULT Zel3DGeomRep::GetGeomEltAttribut(const ZelGeomType type, const int index, ZelGraphicAttributeSet& set) const
{
    return Copy(GeomEltAttribut(type, index), &set);
}

HRESULT Zel3DGeomRep::SetGeomEltAttribut(const ZelGeomType type, const int index, const ZelGraphicAttributeSet& set)
{
    return Copy(&set, GeomEltAttribut(type, index));
}

HRESULT Zel3DGeomRep::GetLODFaceAttribut(const int index, ZelGraphicAttributeSet& set) const
{
    return Copy(LODFaceAttribut(index), &set);
}

HRESULT Zel3DGeomRep::SetLODFaceAttribut(const int index, const ZelGraphicAttributeSet& set)
{
    return Copy(&set, LODFaceAttribut(index));
}
