// A polygon that grows from triangles of one plane which share edges. It owns its corners.
#pragma once

#include "kernel/filters/ZelVisPolygon3D.h"

class ZelVisClippingGeom;

class ZelVisPolygon3DFromTriangle : public ZelVisPolygon3D {
public:
    ZelVisPolygon3DFromTriangle() : ZelVisPolygon3D(nullptr, 0) {}
    // With the geometries that the corners' numbers refer to, corners on the line where two sections meet are dropped.
    // No references are taken.
    explicit ZelVisPolygon3DFromTriangle(list<ZelVisClippingGeom>& geometries);
    ~ZelVisPolygon3DFromTriangle() override;
    void Init() override;
    void RemoveAllPoints() override;
    void AddPoint(const ZelVisPolyhedronVertex* vertex, int index) override;
    void RemovePoint(const ZelVisPolyhedronVertex* vertex, int index) override;
    void EmptyVertexTab() override;
    void RemoveAlignedPoints() override;

    using ZelVisPolygon3D::AddTriangle;
    void AddTriangle(const ZelVisTriangle3D* triangle, int& added);
    // Whether the vertex is a corner outside the stretch from before corner i to after corner j.
    int IsPointIntoPolygon(const ZelVisPolyhedronVertex* vertex, int i, int j) const;

private:
    ZelMathVector normalOfSection(int geometry, int section) const;
    bool liesOnTwoSections(const ZelVisPolyhedronVertex& previous, const ZelVisPolyhedronVertex& current,
                           const ZelVisPolyhedronVertex& next) const;

    int m_capacity = 0;
    double m_normalSquare = 0;
    list<ZelVisClippingGeom> m_geometries;
};
