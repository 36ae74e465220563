// The cells of the clipping volume with the zones that they form, and questions about a point among them.
#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisTetrahedron;

namespace zel {
class VisZones {
public:
    // The border belongs to the tetrahedron. In a flat one every point of its box counts as inside.
    HRESULT ComputeVertexInsideTetrahedra(const ZelMathPoint& point, const ZelMathPoint& a, const ZelMathPoint& b,
                                          const ZelMathPoint& c, const ZelMathPoint& d, int& inside) const;
    HRESULT ComputeVertexInsideTetrahedra(const ZelMathPoint& point, const ZelVisTetrahedron* tetrahedron,
                                          int& inside) const;
    HRESULT ComputeVertexInsideZoneNum(ZelMathPoint& point, int& zone) const;
    HRESULT IsFullTetrahedron(const ZelVisTetrahedron* tetrahedron, int& full) const; // whether its zone is kept

protected:
    static bool IsFlat(const ZelVisTetrahedron& tetrahedron);

    list<ZelVisTetrahedron> m_tetrahedra;
    ZelRawCollint m_fullZones; // for each zone, from 1: 1 when it is kept
};
}
