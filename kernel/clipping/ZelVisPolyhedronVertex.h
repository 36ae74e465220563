// A corner that the cells of the clipping volume share. It knows on which section planes it lies, as pairs of a
// clipping geometry's number and a section's number. Cells compare corners by address, so one place has one corner.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

#include <vector>

class ZelVisPolyhedronVertex {
public:
    const ZelMathPoint point;

    explicit ZelVisPolyhedronVertex(const ZelMathPoint& position) : point(position) {}
    void AddRef() const { ++m_references; }
    void Release() const
    {
        if (--m_references == 0) delete this;
    }

    HRESULT GetGeomAndSectionNum(ZelRawCollint& geometries, ZelRawCollint& sections) const;
    HRESULT SetGeomAndSectionNum(int geometry, int section); // the only pair from now on
    HRESULT SetGeomAndSectionNum(const ZelRawCollint& geometries, const ZelRawCollint& sections);
    HRESULT SetCommunGeomAndSectionNum(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b);

    // Once each, except for a packed pair, which is appended as it comes.
    HRESULT AddGeomAndSectionNum(int geometry, int section);
    HRESULT AddGeomAndSectionNum(const ZelVisPolyhedronVertex* other);
    HRESULT AddGeomAndSectionNum(unsigned int packed);

    int IsInsideSection(int geometry, int section) const { return IsInsideSection(Pack(geometry, section)); }
    int IsInsideSection(unsigned int packed) const
    {
        for (unsigned int pair : m_pairs)
            if (pair == packed) return 1;
        return 0;
    }
    const std::vector<unsigned int>& GetPairs() const { return m_pairs; }

    // 14 bits of geometry above 16 bits of section.
    static constexpr unsigned int Pack(int geometry, int section)
    {
        return (unsigned(geometry) & 0x3FFF) << 16 | (unsigned(section) & 0xFFFF);
    }
    HRESULT ConvertGeomAndSectionNum(int geometry, int section, unsigned int& packed) const;
    HRESULT ConvertGeomAndSectionNum(unsigned int packed, int& geometry, int& section) const;

private:
    std::vector<unsigned int> m_pairs;
    mutable int m_references = 1;
};
