// A polygon that grows from triangles of one plane which share edges. It owns its corners.
#pragma once

#include "kernel/clipping/ZelVisPolygon3D.h"

class ZelVisClippingGeom;

class ZelVisPolygon3DFromTriangle : public zel::VisOwnedOutline<ZelVisPolygon3D> {
public:
    ZelVisPolygon3DFromTriangle() = default;
    // With the geometries that the corners' numbers refer to, corners on the line where two sections meet are dropped.
    // No references are taken.
    explicit ZelVisPolygon3DFromTriangle(list<ZelVisClippingGeom>& geometries);
    void AddPoint(Vertex* vertex, int index) override { Insert(vertex, index); }
    void RemoveAlignedPoints() override;

    using ZelVisPolygon3D::AddTriangle;
    void AddTriangle(const ZelVisTriangle3D* triangle, int& added);

private:
    ZelMathVector NormalOfSection(int geometry, int section) const;
    bool LiesOnTwoSections(const ZelVisPolyhedronVertex& previous, const ZelVisPolyhedronVertex& current,
                           const ZelVisPolyhedronVertex& next) const;

    double m_normalSquare = 0;
    list<ZelVisClippingGeom> m_geometries;
};
