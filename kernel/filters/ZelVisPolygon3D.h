// A flat polygon over corners of the clipping volume, which are compared by address. It can be cut by planes and then
// triangulated, which uses up its corners and keeps the triangles.
#pragma once

#include "kernel/filters/ZelVisTriangle3D.h"
#include "platform/framework/ZelList.h"

class ZelMathPlane;

class ZelVisPolygon3D {
public:
    // Borrows an array made by new[], without references on the corners. A point that is added makes a new array and
    // frees the last one: get the current one back with GetVertexTab before it is forgotten, and free it.
    ZelVisPolygon3D(const ZelVisPolyhedronVertex** corners, int count);
    ZelVisPolygon3D(const ZelVisPolygon3D&) = delete;
    ZelVisPolygon3D& operator=(const ZelVisPolygon3D&) = delete;
    virtual ~ZelVisPolygon3D();
    virtual void Init();
    virtual void RemoveAllPoints();
    virtual void AddPoint(const ZelVisPolyhedronVertex* vertex, int index);
    virtual void RemovePoint(const ZelVisPolyhedronVertex* vertex, int index);
    virtual void EmptyVertexTab();
    virtual void RemoveAlignedPoints();

    HRESULT GetVertexTab(const ZelVisPolyhedronVertex**& corners, int& count);
    void EmptyTriangle3D();
    void AddTriangle(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c);

    void RemoveSimilarPoints();   // a corner that follows itself
    void RemoveContainedPoints(); // the tip of a spike
    void RemoveUselessPoints(int& changed);
    void IsTriangleValid(int i, unsigned char& valid) const; // whether the corners i to i + 2 can be cut off

    // The polygon holds the triangles; the caller takes references on what it keeps. When no more ears can be cut the
    // triangles found so far are the answer: compare areas where the rest matters.
    HRESULT GetTriangle3DList(list<ZelVisTriangle3D>& triangles);

    // Keeps the side where ax + by + cz + d isn't above 0. `newVertices` holds triples of two edge ends and the vertex
    // between them, with a reference on each, so that polygons that share an edge share its cut; the caller owns it.
    // Status 1: an edge crossed the plane, 2: one lies in it. `met` receives up to two vertices on the plane.
    void CutAccordingToPlane(ZelMathPlane& plane, float a, float b, float c, float d,
                             list<const ZelVisPolyhedronVertex>& newVertices, int& status,
                             const ZelVisPolyhedronVertex** met);
    void CutAsPolylineAccordingToPlane(ZelMathPlane& plane, float a, float b, float c, float d,
                                       list<const ZelVisPolyhedronVertex>& newVertices, int& status,
                                       const ZelVisPolyhedronVertex** met);

protected:
    const ZelVisPolyhedronVertex* cornerAt(int i) const { return m_corners[i % m_count]; }

    const ZelVisPolyhedronVertex** m_corners = nullptr;
    int m_count = 0;
    ZelMathVector m_normal; // the full normal of the triangles

private:
    void removeSpikesAndRepeats();
    void cut(const ZelMathPlane& plane, const float (&equation)[4], bool closed,
             list<const ZelVisPolyhedronVertex>& newVertices, int& status, const ZelVisPolyhedronVertex** met);

    list<ZelVisTriangle3D> m_triangles;
};
