/*
 * Finds the cell that a point lies in, the zone of that cell and whether the zone is kept. A point
 * is tested against a cell's box and then its four faces; the zone search walks the list with this
 * test and reads the number from the cell it finds. Zone numbers start at 1.
 */
#include "kernel/clipping/VisZones.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

#include <algorithm>

using namespace zel;

bool VisZones::IsFlat(const ZelVisTetrahedron& tetrahedron)
{
    // An absolute volume: three perpendicular edges of 0.001 enclose about 1.7e-10 and so count as
    // flat.
    const double nearlyFlat = 1e-9;
    return tetrahedron.GetVolume() < nearlyFlat;
}

HRESULT VisZones::ComputeVertexInsideTetrahedra(const ZelMathPoint& p, const ZelMathPoint& a, const ZelMathPoint& b,
                                                const ZelMathPoint& c, const ZelMathPoint& d, int& inside) const
{
    inside = 0;
    const ZelMathPoint* const corners[] = {&a, &b, &c, &d};
    for (double ZelMathPoint::*axis : {&ZelMathPoint::x, &ZelMathPoint::y, &ZelMathPoint::z}) {
        if (std::all_of(corners, corners + 4, [&](const ZelMathPoint* corner) { return p.*axis < corner->*axis; }) ||
            std::all_of(corners, corners + 4, [&](const ZelMathPoint* corner) { return p.*axis > corner->*axis; }))
            return S_OK;
    }
    // Each face compares the point with the corner opposite, so the winding of the cell doesn't
    // matter. With corners at the origin and at 1 on each axis, (0.5, 0.5, 0.5) passes the box but
    // fails the slanted face, where 0.5 * -1 < 0.
    const ZelMathVector sides[] = {(b - a) ^ (c - a), (c - a) ^ (d - a), (b - a) ^ (d - a), (c - b) ^ (d - b)};
    inside = ((p - a) * sides[0]) * ((d - a) * sides[0]) >= 0 && ((p - a) * sides[1]) * ((b - a) * sides[1]) >= 0 &&
             ((p - a) * sides[2]) * ((c - a) * sides[2]) >= 0 && ((p - b) * sides[3]) * ((a - b) * sides[3]) >= 0;
    return S_OK;
}

HRESULT VisZones::ComputeVertexInsideTetrahedra(const ZelMathPoint& point, const ZelVisTetrahedron* tetrahedron,
                                                int& inside) const
{
    if (!tetrahedron) return E_FAIL;
    const auto* const corners = tetrahedron->GetVertices();
    for (int i = 0; i < 4; ++i)
        if (!corners[i]) return E_FAIL;
    return ComputeVertexInsideTetrahedra(point, corners[0]->point, corners[1]->point, corners[2]->point,
                                         corners[3]->point, inside);
}

HRESULT VisZones::ComputeVertexInsideZoneNum(ZelMathPoint& point, int& zone) const
{
    zone = 0;
    if (m_fullZones.Size() == 0) return E_FAIL;
    for (int i = 0; i < m_tetrahedra.Count(); ++i) {
        int inside = 0;
        // A flat cell would claim points of its box that belong to others. On a shared border the
        // first cell in the list wins.
        if (!m_tetrahedra[i] || IsFlat(*m_tetrahedra[i])) continue;
        if (ComputeVertexInsideTetrahedra(point, m_tetrahedra[i], inside) == S_OK && inside)
            return m_tetrahedra[i]->GetZoneNum(zone);
    }
    return E_FAIL;
}

HRESULT VisZones::IsFullTetrahedron(const ZelVisTetrahedron* tetrahedron, int& full) const
{
    int zone = 0;
    // On failure full keeps the caller's value.
    if (!tetrahedron || tetrahedron->GetZoneNum(zone) < 0 || zone < 1 || zone > m_fullZones.Size()) return E_FAIL;
    full = m_fullZones[zone] > 0;
    return S_OK;
}
