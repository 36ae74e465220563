// A triangle of the surface around the kept material, over the corners of the clipping volume's cells.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisPolyhedronVertex;

class ZelVisTriangle3D {
public:
    explicit ZelVisTriangle3D(const ZelVisPolyhedronVertex** corners);
    ZelVisTriangle3D(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c);
    ZelVisTriangle3D(const ZelVisTriangle3D&) = delete;
    ZelVisTriangle3D& operator=(const ZelVisTriangle3D&) = delete;
    virtual ~ZelVisTriangle3D();

    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }
    const ZelVisPolyhedronVertex* GetVertex(int i) const { return i >= 0 && i < 3 ? m_corners[i] : nullptr; }
    // Points into the kept material; of any length.
    void SetFullNormal(const ZelMathVector& normal) { m_fullNormal = normal; }
    const ZelMathVector& GetFullNormal() const { return m_fullNormal; }

    // The sections that it lies on.
    HRESULT GetGeomAndSectionNum(ZelRawCollint& geometries, ZelRawCollint& sections) const;
    HRESULT SetGeomAndSectionNum(int geometry, int section);
    HRESULT SetGeomAndSectionNum(const ZelRawCollint& geometries, const ZelRawCollint& sections);
    HRESULT SetGeomAndSectionNum(const ZelVisTriangle3D* other);

private:
    const ZelVisPolyhedronVertex* m_corners[3];
    ZelMathVector m_fullNormal;
    ZelRawCollint m_geometries, m_sections;
    int m_references = 1;
};
