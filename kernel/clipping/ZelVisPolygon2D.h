// A polygon on the screen over corners that are compared by address. It can turn either way, and is triangulated, which
// uses up its corners and keeps the triangles.
#pragma once

#include "kernel/clipping/VisOutline.h"
#include "kernel/clipping/ZelVisTriangle2D.h"

class ZelVisPolygon2D : public zel::VisOutline<ZelVisTriangle2DVertex, ZelVisTriangle2D> {
public:
    using VisOutline::VisOutline; // borrows the array, which loses the corners that are removed
    void Set(Vertex** corners, int count);
    void EmptyTriangle2D() { EmptyTriangles(); }
    using VisOutline::AddTriangle;

    void RemoveAlignedPoints() override; // where the outline goes nearly straight on or back, or ends of a tiny edge
    void RemoveUselessPoints(int& changed);
    void IsTriangleValid(int i, unsigned char& valid) const override;

    // The polygon holds the triangles; the caller takes references on what it keeps. When no more ears can be cut the
    // triangles found so far are the answer: compare areas where the rest matters.
    HRESULT GetTriangle2DList(list<ZelVisTriangle2D>& triangles) { return Triangulate(triangles); }

protected:
    ZelVisTriangle2D* MakeTriangle(Vertex* a, Vertex* b, Vertex* c) const override;
};

// Grows from triangles that share edges.
class ZelVisPolygon2DFromTriangle : public zel::VisOwnedOutline<ZelVisPolygon2D> {
public:
    void AddPoint(Vertex* vertex, int index) { Insert(vertex, index); }
    using ZelVisPolygon2D::AddTriangle;
    // Only where the outline still goes round one area: no corner of it is met a second time.
    void AddTriangle(const ZelVisTriangle2D* triangle, int& added);
};
