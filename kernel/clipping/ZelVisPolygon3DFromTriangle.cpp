/*
 * Grows an outline by joining triangles to it one at a time along shared edges, then drops corners
 * that lie on straight runs. AddTriangle reports through `added` whether an edge matched, so a
 * triangle that found none can be offered again once the outline has grown. RemoveAlignedPoints
 * first goes by the section numbers stored on the corners, and leaves the rest to the base class.
 */
#include "kernel/clipping/ZelVisPolygon3DFromTriangle.h"

#include "kernel/clipping/ZelVisClippingGeom.h"

namespace {
constexpr double enoughNormal = 10.0; // squared length from which a normal is good enough
}

ZelVisPolygon3DFromTriangle::ZelVisPolygon3DFromTriangle(list<ZelVisClippingGeom>& geometries)
{
    for (int i = 0; i < geometries.Count(); ++i)
        if (geometries[i]) m_geometries.Append(geometries[i]);
}

void ZelVisPolygon3DFromTriangle::AddTriangle(const ZelVisTriangle3D* triangle, int& added)
{
    added = 0;
    if (!triangle || !triangle->GetVertex(0) || !triangle->GetVertex(1) || !triangle->GetVertex(2)) return;
    const ZelMathVector& normal = triangle->GetFullNormal();
    const double square = normal.SquareNorm();
    if (m_count == 0) {
        for (int k = 0; k < 3; ++k) AddPoint(triangle->GetVertex(k), k);
        m_normal = normal;
        m_normalSquare = square;
        added = 1;
        return;
    }

    // The first edge of the outline that is one of the triangle's, either way round, takes the third corner between
    // its ends.
    for (int i = 0; i < m_count && !added; ++i)
        for (int k = 0; k < 3 && !added; ++k) {
            const auto *a = triangle->GetVertex(k), *b = triangle->GetVertex((k + 1) % 3),
                       *third = triangle->GetVertex((k + 2) % 3), *from = m_corners[i], *to = CornerAt(i + 1);
            if (!(a == from && b == to) && !(a == to && b == from)) continue;
            // With the outline A B C, a triangle over C, B and D matches edge B C at i = 1, so D
            // goes in at 2 and gives A B D C. For the closing edge, i + 1 is the count and the
            // corner goes to the end.
            AddPoint(third, i + 1);
            added = 1;
        }
    // Normals with squares 4, 9, 12 and 50, in that order, leave the one with 12: it passes the
    // limit, so later ones no longer matter.
    if (added && m_normalSquare < enoughNormal && square > m_normalSquare) {
        m_normal = normal;
        m_normalSquare = square;
    }
}

void ZelVisPolygon3DFromTriangle::RemoveAlignedPoints()
{
    if (m_count <= 3) return;
    // Without geometries, geometry number 0 would equal the count and be taken for the axis planes
    // in NormalOfSection.
    if (m_geometries.Count()) {
        const auto* previous = m_corners[m_count - 1];
        for (int i = 0; i < m_count;) {
            // After a removal the next corner moves to i, so i stays, and `previous` remains the
            // last corner that was kept.
            if (LiesOnTwoSections(*previous, *m_corners[i], *CornerAt(i + 1)))
                RemovePoint(m_corners[i], i);
            else
                previous = m_corners[i++];
        }
    }
    ZelVisPolygon3D::RemoveAlignedPoints();
}

// Three corners on two planes that aren't parallel lie on a line, whatever rounding did to them.
bool ZelVisPolygon3DFromTriangle::LiesOnTwoSections(const ZelVisPolyhedronVertex& previous,
                                                    const ZelVisPolyhedronVertex& current,
                                                    const ZelVisPolyhedronVertex& next) const
{
    bool hasFirst = false;
    ZelMathVector first;
    for (unsigned int pair : previous.GetPairs()) {
        int geometry = 0, section = 0;
        previous.ConvertGeomAndSectionNum(pair, geometry, section);
        // A number equal to the count passes, since NormalOfSection has an answer for it. The
        // plane must hold all three corners.
        if (geometry > m_geometries.Count() || !current.IsInsideSection(pair) || !next.IsInsideSection(pair)) continue;
        const ZelMathVector normal = NormalOfSection(geometry, section);
        if (hasFirst && !first.IsParallel(normal)) return true;
        if (!hasFirst) first = normal;
        hasFirst = true;
    }
    return false;
}

ZelMathVector ZelVisPolygon3DFromTriangle::NormalOfSection(int geometry, int section) const
{
    // The number just past the last geometry means planes across the axes: sections 0 and 1 across
    // I, 2 and 3 across J, the others across I ^ J.
    if (geometry == m_geometries.Count())
        return section < 2 ? ZelMathI : section < 4 ? ZelMathJ : (ZelMathI ^ ZelMathJ);
    ZelMathPlane plane;
    ZelMathVector clipVector;
    m_geometries[geometry]->GetSectionPlane(section, plane, clipVector);
    return plane.GetNormal();
}
