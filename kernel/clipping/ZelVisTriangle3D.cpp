#include "kernel/clipping/ZelVisTriangle3D.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"

ZelVisTriangle3D::ZelVisTriangle3D(const ZelVisPolyhedronVertex** corners)
    : ZelVisTriangle3D(corners[0], corners[1], corners[2])
{
}

ZelVisTriangle3D::ZelVisTriangle3D(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                   const ZelVisPolyhedronVertex* c)
    : m_corners{a, b, c}
{
    for (const auto* corner : m_corners)
        if (corner) corner->AddRef();
}

ZelVisTriangle3D::~ZelVisTriangle3D()
{
    for (const auto* corner : m_corners)
        if (corner) corner->Release();
}

HRESULT ZelVisTriangle3D::GetGeomAndSectionNum(ZelRawCollint& geometries, ZelRawCollint& sections) const
{
    geometries = m_geometries;
    sections = m_sections;
    return S_OK;
}

HRESULT ZelVisTriangle3D::SetGeomAndSectionNum(int geometry, int section)
{
    m_geometries.RemoveAll();
    m_sections.RemoveAll();
    m_geometries.Append(geometry);
    m_sections.Append(section);
    return S_OK;
}

HRESULT ZelVisTriangle3D::SetGeomAndSectionNum(const ZelRawCollint& geometries, const ZelRawCollint& sections)
{
    if (geometries.Size() != sections.Size()) return E_FAIL;
    m_geometries = geometries;
    m_sections = sections;
    return S_OK;
}

HRESULT ZelVisTriangle3D::SetGeomAndSectionNum(const ZelVisTriangle3D* other)
{
    return other ? SetGeomAndSectionNum(other->m_geometries, other->m_sections) : E_FAIL;
}
