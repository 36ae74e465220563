// A cell of the clipping volume: a tetrahedron, or the prism that is left when a plane cuts a corner off one.
#pragma once

#include "platform/framework/ZelResult.h"

class ZelVisPolyhedronVertex;

class ZelVisPolyhedron {
public:
    ZelVisPolyhedron() = default;
    ZelVisPolyhedron(const ZelVisPolyhedron&) = delete;
    ZelVisPolyhedron& operator=(const ZelVisPolyhedron&) = delete;
    virtual ~ZelVisPolyhedron() = default;

    virtual void AddRef() { ++m_references; }
    virtual void Release()
    {
        if (--m_references == 0) delete this;
    }
    virtual int GetNumberOfVertices() const = 0; // 4 or 6 tells the kind of cell
    virtual double GetVolume() const = 0;
    virtual int BelongToPolyhedron(const ZelVisPolyhedronVertex* vertex) const = 0; // not 0 for a corner

    // S_OK for the same three different corners in any order.
    HRESULT AreTriangularFacesEqual(const ZelVisPolyhedronVertex** first, const ZelVisPolyhedronVertex** second) const;

private:
    int m_references = 1;
};
