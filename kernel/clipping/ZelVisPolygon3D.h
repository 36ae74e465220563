// A flat polygon over corners of the clipping volume, which are compared by address. It can be cut by planes and then
// triangulated, which uses up its corners and keeps the triangles.
#pragma once

#include "kernel/clipping/VisOutline.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTriangle3D.h"

class ZelMathPlane;

class ZelVisPolygon3D : public zel::VisOutline<ZelVisPolyhedronVertex, ZelVisTriangle3D> {
public:
    // Borrows an array made by new[], without references on the corners. A point that is added makes a new array and
    // frees the last one: get the current one back with GetVertexTab before it is forgotten, and free it.
    using VisOutline::VisOutline;
    virtual void AddPoint(Vertex* vertex, int index);
    void RemoveAlignedPoints() override;
    void IsTriangleValid(int i, unsigned char& valid) const override;

    HRESULT GetVertexTab(Vertex**& corners, int& count);
    void EmptyTriangle3D() { EmptyTriangles(); }
    using VisOutline::AddTriangle;
    void RemoveUselessPoints(int& changed);

    // The polygon holds the triangles; the caller takes references on what it keeps. When no more ears can be cut the
    // triangles found so far are the answer: compare areas where the rest matters.
    HRESULT GetTriangle3DList(list<ZelVisTriangle3D>& triangles) { return Triangulate(triangles); }

    // Keeps the side where ax + by + cz + d isn't above 0. `newVertices` holds triples of two edge ends and the vertex
    // between them, with a reference on each, so that polygons that share an edge share its cut; the caller owns it.
    // Status 1: an edge crossed the plane, 2: one lies in it. `met` receives up to two vertices on the plane.
    void CutAccordingToPlane(ZelMathPlane& plane, float a, float b, float c, float d, list<Vertex>& newVertices,
                             int& status, Vertex** met);
    void CutAsPolylineAccordingToPlane(ZelMathPlane& plane, float a, float b, float c, float d,
                                       list<Vertex>& newVertices, int& status, Vertex** met);

protected:
    ZelVisTriangle3D* MakeTriangle(Vertex* a, Vertex* b, Vertex* c) const override;

    ZelMathVector m_normal; // the full normal of the triangles

private:
    void Cut(const ZelMathPlane& plane, const float (&equation)[4], bool closed, list<Vertex>& newVertices, int& status,
             Vertex** met);
};
