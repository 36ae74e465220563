// The topology of solids, for engines that remove hidden lines by themselves: a body for each rep, with faces, edges
// and what they consist of. Edges and faces are chains and sets of the smallest pieces, tessel edges and triangles,
// which know each other.
#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"
#include "platform/framework/ZelList.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisHLREdge;
class ZelVisHLRTesselEdge;
class ZelVisHLRTriangle;

namespace zel {
template<class T> class OwningList : public list<T> {
public:
    OwningList() = default;
    OwningList(const OwningList&) = delete;
    OwningList& operator=(const OwningList&) = delete;
    ~OwningList() { Destroy(); }
    void Destroy()
    {
        for (int i = 0; i < this->Count(); ++i) delete (*this)[i];
        this->Empty();
    }
};
}

class ZelVisHLRPoint : public ZelMathPointf {
public:
    ZelVisHLRPoint(const float x, const float y, const float z, int index) : ZelMathPointf(x, y, z), m_index(index) {}
    virtual ~ZelVisHLRPoint() = default;

    int GetIndex() const { return m_index; } // from 1, in ascending order of x, y and z
    void SetIndex(int index) { m_index = index; }
    void AddTesselEdge(ZelVisHLRTesselEdge* edge); // with one reference
    list<ZelVisHLRTesselEdge>* GetTesselEdges() { return &m_tesselEdges; }
    int GetNumberOfEdges() const; // its tessel edges that belong to an edge; more than two: several edges meet here
    void IncRef() { ++m_references; }
    void DecreaseRef() { --m_references; }
    int GetRef() const { return m_references; }

private:
    int m_index, m_references = 0;
    list<ZelVisHLRTesselEdge> m_tesselEdges;
};

// One segment between two points.
class ZelVisHLRTesselEdge {
public:
    ZelVisHLRTesselEdge(ZelVisHLRPoint* first, ZelVisHLRPoint* second, int index)
        : m_points{first, second}, m_index(index)
    {
    }
    virtual ~ZelVisHLRTesselEdge() = default;

    ZelVisHLRPoint* GetPoint1() const { return m_points[0]; }
    ZelVisHLRPoint* GetPoint2() const { return m_points[1]; }
    void SetPoint1(ZelVisHLRPoint* point) { m_points[0] = point; }
    void SetPoint2(ZelVisHLRPoint* point) { m_points[1] = point; }
    void ReplacePoint(ZelVisHLRPoint* old, ZelVisHLRPoint* point);   // which doesn't know it yet
    bool HasSameCoordinates(const ZelVisHLRTesselEdge& other) const; // in either direction

    ZelVisHLREdge* GetEdge() const { return m_edge; }
    void SetEdge(ZelVisHLREdge* edge) { m_edge = edge; }
    int GetBorderFlag() const { return m_border; } // 1: it lies on an edge
    void SetBorderFlag(int border) { m_border = border; }
    list<ZelVisHLRTriangle>* GetTriangles() { return &m_triangles; }
    void AddTriangle(ZelVisHLRTriangle* triangle) { m_triangles.Append(triangle); }
    int GetIndex() const { return m_index; }
    void SetIndex(int index) { m_index = index; }
    void IncRef() { ++m_references; } // while a face is made: its triangles here
    void SetRef(int references) { m_references = references; }
    int GetNumberOfRef() const { return m_references; }

private:
    ZelVisHLRPoint* m_points[2];
    ZelVisHLREdge* m_edge = nullptr;
    list<ZelVisHLRTriangle> m_triangles;
    int m_index, m_references = 0, m_border = 0;
};

class ZelVisHLRTriangle {
public:
    ZelVisHLRTriangle(ZelVisHLRTesselEdge* first, ZelVisHLRTesselEdge* second, ZelVisHLRTesselEdge* third,
                      const ZelMathVectorf& normal)
        : m_edges{first, second, third}, m_normal(normal)
    {
    }
    virtual ~ZelVisHLRTriangle() = default;

    // In an order that turns to the left, seen from where the normal points.
    ZelVisHLRTesselEdge* GetTesselEdge1() const { return m_edges[0]; }
    ZelVisHLRTesselEdge* GetTesselEdge2() const { return m_edges[1]; }
    ZelVisHLRTesselEdge* GetTesselEdge3() const { return m_edges[2]; }
    const ZelMathVectorf* GetNormal() const { return &m_normal; } // unit, or null for a flat triangle
    // The slots count from 1. What ended at the old edge's points ends at those of the new one then.
    void ReplaceTesselEdge(unsigned int slot, ZelVisHLRTesselEdge* edge);

private:
    ZelVisHLRTesselEdge* m_edges[3];
    const ZelMathVectorf m_normal;
};

// A chain: the border of a face, an edge that the rep has itself, or one of its lines.
class ZelVisHLREdge {
public:
    virtual ~ZelVisHLREdge() = default;
    list<ZelVisHLRTesselEdge>* GetTesselEdges() { return &m_tesselEdges; }
    void AddTesselEdge(ZelVisHLRTesselEdge* edge) { m_tesselEdges.Append(edge); }
    ZelVisHLRPoint* GetPoint1() const { return GetEnd(0, 1); } // null without tessel edges
    ZelVisHLRPoint* GetPoint2() const { return GetEnd(m_tesselEdges.Count() - 1, m_tesselEdges.Count() - 2); }

    bool IsGeometryEdge() const { return m_geometryEdge; } // of the rep itself: it stays as it is
    void SetGeometryEdge() { m_geometryEdge = true; }
    int IsMerged() const { return m_merged; } // another edge has taken its tessel edges
    void SetMerged() { m_merged = true; }
    ZelVisHLREdge* GetNextEdge(ZelVisHLRPoint* point) const; // the only other one there
    int MergeNextEdge(ZelVisHLRPoint*& point); // and those behind it. 0 at the end of the chain, -1 without a point

private:
    ZelVisHLRPoint* GetEnd(int last, int before) const;

    list<ZelVisHLRTesselEdge> m_tesselEdges;
    bool m_merged = false, m_geometryEdge = false;
};

class ZelVisHLRFace {
public:
    virtual ~ZelVisHLRFace() = default;
    zel::OwningList<ZelVisHLRTriangle>* GetTriangles() { return &m_triangles; }
    list<ZelVisHLREdge>* GetEdges() { return &m_edges; } // its borders
    list<ZelVisHLRTesselEdge>* GetTesselEdges() { return &m_tesselEdges; }
    void AddEdge(ZelVisHLREdge* edge); // once
    void AddTesselEdge(ZelVisHLRTesselEdge* edge) { m_tesselEdges.Append(edge); }
    void SetEdges(const list<ZelVisHLREdge>& edges) { m_edges = edges; }

private:
    zel::OwningList<ZelVisHLRTriangle> m_triangles;
    list<ZelVisHLREdge> m_edges;
    list<ZelVisHLRTesselEdge> m_tesselEdges;
};

// All that was made of one rep, and owned.
class ZelVisHLRBody {
public:
    virtual ~ZelVisHLRBody() = default;
    list<ZelVisHLRFace>* GetFaces() { return &m_faces; }
    list<ZelVisHLREdge>* GetEdges() { return &m_edges; }
    list<ZelVisHLRTesselEdge>* GetTesselEdges() { return &m_tesselEdges; }
    list<ZelVisHLRPoint>* GetPoints() { return &m_points; }
    void AddFace(ZelVisHLRFace* face) { m_faces.Append(face); }
    void AddEdge(ZelVisHLREdge* edge) { m_edges.Append(edge); }
    void AddTesselEdge(ZelVisHLRTesselEdge* edge) { m_tesselEdges.Append(edge); }
    void AddPoint(ZelVisHLRPoint* point) { m_points.Append(point); }
    const Zel3DBoundingSphere* GetBoundingSphere() const { return &m_sphere; } // of the rep, where it stands
    void SetBoundingSphere(const Zel3DBoundingSphere& sphere) { m_sphere = sphere; }

    void MergeInternalEdges(); // joins edges where just two of them meet

private:
    zel::OwningList<ZelVisHLRPoint> m_points;
    zel::OwningList<ZelVisHLRTesselEdge> m_tesselEdges;
    zel::OwningList<ZelVisHLREdge> m_edges;
    zel::OwningList<ZelVisHLRFace> m_faces;
    Zel3DBoundingSphere m_sphere;
};
