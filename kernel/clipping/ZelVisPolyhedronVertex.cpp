/*
 * Keeps the section planes of a corner as a list of packed numbers, so that asking whether two
 * corners share a plane is a comparison of integers. The setters replace the list and the adders
 * extend it; both go through Pack, and ConvertGeomAndSectionNum takes a number apart again.
 */
#include "kernel/clipping/ZelVisPolyhedronVertex.h"

HRESULT ZelVisPolyhedronVertex::GetGeomAndSectionNum(ZelRawCollint& geometries, ZelRawCollint& sections) const
{
    geometries.RemoveAll();
    sections.RemoveAll();
    for (unsigned int pair : m_pairs) {
        int geometry = 0, section = 0;
        ConvertGeomAndSectionNum(pair, geometry, section);
        geometries.Append(geometry);
        sections.Append(section);
    }
    return S_OK;
}

HRESULT ZelVisPolyhedronVertex::SetGeomAndSectionNum(int geometry, int section)
{
    m_pairs.clear();
    return AddGeomAndSectionNum(Pack(geometry, section));
}

HRESULT ZelVisPolyhedronVertex::SetGeomAndSectionNum(const ZelRawCollint& geometries, const ZelRawCollint& sections)
{
    // Checked before the list is cleared, so a failure leaves the old pairs in place.
    if (geometries.Size() != sections.Size()) return E_FAIL;
    m_pairs.clear();
    // These collections count from 1. Pairs are taken as they come, repeated ones included.
    for (int i = 1; i <= geometries.Size(); ++i) m_pairs.push_back(Pack(geometries[i], sections[i]));
    return S_OK;
}

HRESULT ZelVisPolyhedronVertex::SetCommunGeomAndSectionNum(const ZelVisPolyhedronVertex* a,
                                                           const ZelVisPolyhedronVertex* b)
{
    if (!a || !b) return E_FAIL;
    std::vector<unsigned int> common; // apart, since a or b may be this vertex
    // Keeps the order of a's pairs. Corners without a common plane leave this one with an empty
    // list, which is still S_OK.
    for (unsigned int pair : a->m_pairs)
        if (b->IsInsideSection(pair)) common.push_back(pair);
    m_pairs.swap(common);
    return S_OK;
}

HRESULT ZelVisPolyhedronVertex::AddGeomAndSectionNum(int geometry, int section)
{
    const unsigned int pair = Pack(geometry, section);
    return IsInsideSection(pair) ? S_OK : AddGeomAndSectionNum(pair);
}

HRESULT ZelVisPolyhedronVertex::AddGeomAndSectionNum(const ZelVisPolyhedronVertex* other)
{
    if (!other) return E_FAIL;
    if (other == this) return S_OK;
    for (unsigned int pair : other->m_pairs)
        if (!IsInsideSection(pair)) m_pairs.push_back(pair);
    return S_OK;
}

HRESULT ZelVisPolyhedronVertex::AddGeomAndSectionNum(unsigned int packed)
{
    m_pairs.push_back(packed);
    return S_OK;
}

HRESULT ZelVisPolyhedronVertex::ConvertGeomAndSectionNum(int geometry, int section, unsigned int& packed) const
{
    packed = Pack(geometry, section);
    return S_OK;
}

HRESULT ZelVisPolyhedronVertex::ConvertGeomAndSectionNum(unsigned int packed, int& geometry, int& section) const
{
    // The shift binds tighter than the mask. Geometry 2 and section 5 are packed as 0x20005 and
    // come back as 2 and 5; a geometry number above 16383 loses its upper bits in Pack.
    geometry = packed >> 16 & 0x3FFF;
    section = packed & 0xFFFF;
    return S_OK;
}
