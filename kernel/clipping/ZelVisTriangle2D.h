// The cells of the screen's partition: triangles in pixels over shared corners, which are compared by address. A cell
// knows the sections that cover it.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <vector>

class ZelVisTriangle2DVertex {
public:
    const ZelMathPoint2D point;

    explicit ZelVisTriangle2DVertex(const ZelMathPoint2D& position = {}) : point(position) {}
    ZelVisTriangle2DVertex(double x, double y) : point(x, y) {}
    void AddRef() const { ++m_references; }
    void Release() const
    {
        if (--m_references == 0) delete this;
    }

private:
    mutable int m_references = 1;
};

// Twice the area of the triangle, above 0 when a, b, c turn counter-clockwise with y upwards.
inline double ZelVisTurn(const ZelMathPoint2D& a, const ZelMathPoint2D& b, const ZelMathPoint2D& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

class ZelVisTriangle2D {
public:
    ZelVisTriangle2D(const ZelVisTriangle2DVertex* a, const ZelVisTriangle2DVertex* b, const ZelVisTriangle2DVertex* c);
    ZelVisTriangle2D(const ZelVisTriangle2D&) = delete;
    ZelVisTriangle2D& operator=(const ZelVisTriangle2D&) = delete;
    virtual ~ZelVisTriangle2D();

    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }
    const ZelVisTriangle2DVertex* GetVertex(int i) const { return i >= 0 && i < 3 ? m_corners[i] : nullptr; }
    double GetArea() const; // 0 without a corner
    // 1 unless corners are missing, coincide or lie on a line.
    int IsValid();
    // The border belongs to the triangle.
    HRESULT IsVertexInside(const ZelVisTriangle2DVertex* vertex, int& inside) const;

    // Of a cell that no section covers: 1 where the view begins outside the kept material. Takes the sections away.
    HRESULT GetFrontClippingAtt(int& attribute) const;
    void SetFrontClippingAtt(int attribute);

    // The sections, each with the clipping geometry's number and 1 where it turns away from the eye or is seen from the
    // side. E_FAIL, and nothing changed, without the other triangle or for lists of different lengths.
    HRESULT GetGeomAndSectionNumCount(int& count) const;
    HRESULT GetGeomAndSectionNum(ZelRawCollint& geometries, ZelRawCollint& sections, ZelRawCollint& facings) const;
    HRESULT SetGeomAndSectionNum(int geometry, int section, int facing);
    HRESULT SetGeomAndSectionNum(const ZelRawCollint& geometries, const ZelRawCollint& sections,
                                 const ZelRawCollint& facings);
    HRESULT SetGeomAndSectionNum(const ZelVisTriangle2D* other);
    HRESULT AddGeomAndSectionNum(const ZelVisTriangle2D* other);
    HRESULT AddFirstGeomAndSectionNum(const ZelVisTriangle2D* other);
    bool IsGeomAndSectionNumIdentical(const ZelVisTriangle2D* other) const; // whatever the facings
    bool IsCoveredByFirstOf(const ZelVisTriangle2D& other) const;           // whether its first section is here already

private:
    struct Section {
        int geometry, number, facing;
        bool IsSame(const Section& other) const { return geometry == other.geometry && number == other.number; }
    };

    const ZelVisTriangle2DVertex* m_corners[3];
    std::vector<Section> m_sections;
    signed char m_frontClipping = 0;
    signed char m_validity = -1; // not known yet
    int m_references = 1;
};
