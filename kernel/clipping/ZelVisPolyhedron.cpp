/*
 * Compares two triangular faces by the addresses of their corners; since repeated corners are
 * refused first, finding each corner of one face in the other is enough.
 */
#include "kernel/clipping/ZelVisPolyhedron.h"

#include <initializer_list>

HRESULT ZelVisPolyhedron::AreTriangularFacesEqual(const ZelVisPolyhedronVertex** first,
                                                  const ZelVisPolyhedronVertex** second) const
{
    for (const auto* triangle : {first, second})
        if (triangle[0] == triangle[1] || triangle[1] == triangle[2] || triangle[0] == triangle[2]) return E_FAIL;
    for (int i = 0; i < 3; ++i)
        if (first[i] != second[0] && first[i] != second[1] && first[i] != second[2]) return E_FAIL;
    return S_OK;
}
