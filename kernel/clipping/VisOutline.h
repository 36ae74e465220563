// What the polygons of the clipping volume share, in space and on the screen: a closed outline over counted vertices,
// which are compared by address, and its triangulation, which uses up the corners and keeps the triangles.
#pragma once

#include "kernel/clipping/ZelVisCountedLists.h"
#include "platform/framework/ZelResult.h"

namespace zel {
template<class V, class T> class VisOutline {
public:
    using Vertex = const V;

    VisOutline(Vertex** corners, int count) : m_corners(corners), m_count(corners ? count : 0) {}
    VisOutline(const VisOutline&) = delete;
    VisOutline& operator=(const VisOutline&) = delete;
    virtual ~VisOutline() { EmptyTriangles(); }

    virtual void Init()
    {
        EmptyTriangles();
        EmptyVertexTab();
    }
    virtual void RemoveAllPoints()
    {
        m_corners = nullptr;
        m_count = 0;
    }
    virtual void EmptyVertexTab() { VisOutline::RemoveAllPoints(); }
    virtual void RemovePoint(Vertex* vertex, int index) // nothing unless it is the corner there
    {
        if (index < 0 || index >= m_count || m_corners[index] != vertex) return;
        for (int i = index + 1; i < m_count; ++i) m_corners[i - 1] = m_corners[i];
        --m_count;
    }
    virtual void RemoveAlignedPoints() = 0;
    virtual void IsTriangleValid(int i, unsigned char& valid) const = 0; // whether corners i to i + 2 can be cut off

    void RemoveSimilarPoints() // a corner that follows itself
    {
        if (m_count < 3) return;
        for (int i = 0; i < m_count;) {
            if (CornerAt(i) == CornerAt(i + 1) && m_count > 1)
                RemovePoint(m_corners[i], i);
            else
                ++i;
        }
    }
    void RemoveContainedPoints() // the tip of a spike
    {
        if (m_count < 4) return;
        Vertex* previous = m_corners[m_count - 1];
        for (int i = 0; i < m_count;) {
            if (previous == CornerAt(i + 1) && m_count > 1)
                RemovePoint(m_corners[i], i);
            else
                previous = m_corners[i++];
        }
    }

    // Cuts off one ear after the other. When there are no more, the triangles found so far are the answer.
    HRESULT Triangulate(list<T>& triangles)
    {
        if (m_triangles.Count()) {
            triangles = m_triangles;
            return S_OK;
        }
        triangles.Empty();
        if (m_count < 3) return E_FAIL;

        if (m_count > 3) Reduce();
        for (int i = 0, refused = 0; m_count > 3 && refused <= 2 * m_count;) {
            unsigned char valid = 0;
            IsTriangleValid(i, valid);
            if (valid) {
                const int ear = (i + 1) % m_count;
                AddTriangle(m_corners[i], m_corners[ear], CornerAt(i + 2));
                RemovePoint(m_corners[ear], ear);
                Reduce();
                refused = 0;
            } else {
                ++refused;
                ++i;
            }
            if (i >= m_count) i = 0;
        }
        if (m_count == 3) AddTriangle(m_corners[0], m_corners[1], m_corners[2]);
        triangles = m_triangles;
        RemoveAllPoints();
        return S_OK;
    }

protected:
    Vertex* CornerAt(int i) const { return m_corners[i % m_count]; }
    virtual T* MakeTriangle(Vertex* a, Vertex* b, Vertex* c) const = 0;

    void AddTriangle(Vertex* a, Vertex* b, Vertex* c)
    {
        if (a && b && c) m_triangles.Append(MakeTriangle(a, b, c));
    }
    void EmptyTriangles() { ZelVisReleaseAll(m_triangles); }
    void RemoveSpikesAndRepeats()
    {
        for (int before = -1; before != m_count;) {
            before = m_count;
            RemoveContainedPoints();
            RemoveSimilarPoints();
        }
    }
    void Reduce()
    {
        for (int before = -1; before != m_count;) {
            before = m_count;
            RemoveSpikesAndRepeats();
            RemoveAlignedPoints();
        }
    }

    Vertex** m_corners;
    int m_count;

private:
    list<T> m_triangles;
};

// A polygon that owns its corners: an array that grows, with a reference on each.
template<class Polygon> class VisOwnedOutline : public Polygon {
public:
    using Vertex = typename Polygon::Vertex;

    VisOwnedOutline() : Polygon(nullptr, 0) {}
    ~VisOwnedOutline() override { VisOwnedOutline::EmptyVertexTab(); }

    void Init() override
    {
        this->EmptyTriangles();
        RemoveAllPoints();
    }
    void RemoveAllPoints() override
    {
        for (int i = 0; i < m_count; ++i) m_corners[i]->Release();
        m_count = 0;
    }
    void EmptyVertexTab() override
    {
        VisOwnedOutline::RemoveAllPoints();
        delete[] m_corners;
        m_corners = nullptr;
        m_capacity = 0;
    }
    void RemovePoint(Vertex* vertex, int index) override
    {
        const int before = m_count;
        Polygon::RemovePoint(vertex, index);
        if (m_count < before) vertex->Release();
    }
    // Whether the vertex is a corner outside the stretch from before corner i to after corner j.
    int IsPointIntoPolygon(Vertex* vertex, int i, int j) const
    {
        if (!vertex || m_count == 0) return 0;
        int m = 0;
        while (m < m_count && m_corners[m] != vertex && !(m_corners[m]->point == vertex->point)) ++m;
        return m < m_count && m != (i + m_count - 1) % m_count && m != (j + 1) % m_count;
    }

protected:
    using Polygon::m_corners, Polygon::m_count;

    void Insert(Vertex* vertex, int index)
    {
        if (!vertex || index < 0 || index > m_count) return;
        if (m_count == m_capacity) {
            const int firstCapacity = 100;
            m_capacity = m_capacity ? 2 * m_capacity : firstCapacity;
            auto** larger = new Vertex*[m_capacity]();
            for (int i = 0; i < m_count; ++i) larger[i] = m_corners[i];
            delete[] m_corners;
            m_corners = larger;
        }
        vertex->AddRef();
        for (int i = m_count++; i > index; --i) m_corners[i] = m_corners[i - 1];
        m_corners[index] = vertex;
    }

private:
    int m_capacity = 0;
};
}
