/*
 * Turns the tetrahedra bordering on kept zones into the triangles that bound those zones, sorted
 * into those on sections and those lying on the last clipping geometry alone. The setters store
 * the input and drop triangles computed earlier; the clipping geometries must come first, since
 * setting them empties all the rest. The first request for the triangles collects faces zone by
 * zone, merges them into larger ones and keeps the result, which later requests hand out again
 * until an input is set anew.
 */
#include "kernel/clipping/ZelVisClipGeomSurfacesGenerator.h"

#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolygon3DFromTriangle.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/ZelVisTriangleMerge.h"

namespace {
using Vertex = const ZelVisPolyhedronVertex;

// Half the length of the cross product of two edges: edges (3,0,0) and (0,4,0) give 12, so 6.
double areaOf(const ZelVisTriangle3D& triangle)
{
    const ZelMathPoint& origin = triangle.GetVertex(0)->point;
    const ZelMathVector a = triangle.GetVertex(1)->point - origin, b = triangle.GetVertex(2)->point - origin;
    return (a ^ b).Norm() / 2;
}
}

ZelVisClipGeomSurfacesGenerator::~ZelVisClipGeomSurfacesGenerator()
{
    EmptyClippingGeomList();
    EmptyTriangle3DFullZonesSurface();
    EmptyLimitrophTetrahedron();
    EmptyTetrahedron();
}

void ZelVisClipGeomSurfacesGenerator::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisClipGeomSurfacesGenerator::EmptyLimitrophTetrahedron() { ZelVisReleaseAll(m_limitroph); }
void ZelVisClipGeomSurfacesGenerator::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }
void ZelVisClipGeomSurfacesGenerator::EmptyFullZones() { m_fullZones.RemoveAll(); }

// Triangles and counts must go together, because a count left behind would make
// ComputeTriangle3DListForFullZones believe that its work is done.
void ZelVisClipGeomSurfacesGenerator::EmptyTriangle3DFullZonesSurface()
{
    ZelVisReleaseAll(m_sectionTriangles);
    ZelVisReleaseAll(m_boxTriangles);
    m_sectionCounts.RemoveAll();
    m_boxCounts.RemoveAll();
}

HRESULT ZelVisClipGeomSurfacesGenerator::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    EmptyTriangle3DFullZonesSurface();
    EmptyFullZones();
    EmptyLimitrophTetrahedron();
    EmptyTetrahedron();
    return S_OK;
}

HRESULT ZelVisClipGeomSurfacesGenerator::SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra)
{
    EmptyTriangle3DFullZonesSurface();
    ZelVisHoldAll(m_tetrahedra, tetrahedra);
    return S_OK;
}

HRESULT ZelVisClipGeomSurfacesGenerator::SetLimitrophTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra)
{
    EmptyTriangle3DFullZonesSurface();
    ZelVisHoldAll(m_limitroph, tetrahedra);
    return S_OK;
}

HRESULT ZelVisClipGeomSurfacesGenerator::SetFullZones(const ZelRawCollint& fullZones)
{
    EmptyTriangle3DFullZonesSurface();
    m_fullZones = fullZones;
    return S_OK;
}

HRESULT ZelVisClipGeomSurfacesGenerator::GetTriangle3DListForFullZones(list<ZelVisTriangle3D>& sectionTriangles,
                                                                       ZelRawCollint& sectionCounts,
                                                                       list<ZelVisTriangle3D>& boxTriangles,
                                                                       ZelRawCollint& boxCounts)
{
    // Where every triangle lies on the box there are no section triangles, so the computation is
    // entered again; it then stops at the counts instead of appending the box triangles twice.
    const HRESULT result = m_sectionTriangles.Count() ? S_OK : ComputeTriangle3DListForFullZones();
    sectionTriangles = m_sectionTriangles;
    sectionCounts = m_sectionCounts;
    boxTriangles = m_boxTriangles;
    boxCounts = m_boxCounts;
    ZelVisShareAll(sectionTriangles);
    ZelVisShareAll(boxTriangles);
    return result;
}

HRESULT ZelVisClipGeomSurfacesGenerator::ComputeTriangle3DListForFullZones()
{
    if (!m_tetrahedra.Count() || !m_limitroph.Count() || !m_fullZones.Size()) return E_FAIL;
    if (m_sectionCounts.Size()) return S_OK; // nothing on sections; the faces' records are gone

    // Zones are numbered from 1, so slot 0 stays empty.
    std::vector<list<ZelVisTriangle3D>> surfaces(m_fullZones.Size() + 1);
    for (int i = 0; i < m_limitroph.Count(); ++i) {
        int zone = 0;
        m_limitroph[i]->GetZoneNum(zone);
        if (zone >= 1 && zone <= m_fullZones.Size() && m_fullZones[zone] == 1)
            CollectTriangles(*m_limitroph[i], surfaces[zone]);
    }
    for (int zone = 1; zone <= m_fullZones.Size(); ++zone) {
        if (m_fullZones[zone] != 1) continue;
        auto& surface = surfaces[zone];
        // Merging within one zone keeps triangles of different zones apart, and the counts below
        // are taken from what is left after it.
        SimplifyTriangle3DList(surface);

        const int sectionsBefore = m_sectionTriangles.Count(), boxBefore = m_boxTriangles.Count();
        for (int i = 0; i < surface.Count(); ++i) {
            ZelRawCollint geometries, sections;
            surface[i]->GetGeomAndSectionNum(geometries, sections);
            // The box is the last geometry. With three geometries, a triangle on {3} goes to the
            // box, but one on {1, 3} counts as a section.
            const bool onBoxOnly = geometries.Size() == 1 && geometries[1] == m_geometries.Count();
            (onBoxOnly ? m_boxTriangles : m_sectionTriangles).Append(surface[i]);
        }
        // One entry for each zone marked 1, in rising order and even when it is 0. Marks 1, 0, 1
        // give two entries, the second for zone 3.
        m_sectionCounts.Append(m_sectionTriangles.Count() - sectionsBefore);
        m_boxCounts.Append(m_boxTriangles.Count() - boxBefore);
    }
    for (int i = 0; i < m_tetrahedra.Count(); ++i) m_tetrahedra[i]->EmptyForFullZoneComputing();
    return S_OK;
}

void ZelVisClipGeomSurfacesGenerator::CollectTriangles(const ZelVisTetrahedron& t,
                                                       list<ZelVisTriangle3D>& triangles) const
{
    for (int face = 0; face < 4; ++face) {
        ZelRawCollint geometries, sections;
        // Faces without a geometry bound nothing and are skipped.
        if (t.GetGeomAndSectionNumForFace(face, geometries, sections) != S_OK || !geometries.Size()) continue;
        Vertex* corners[3];
        t.GetOthersVertices(face, corners);
        auto* triangle = new ZelVisTriangle3D(corners);
        const ZelMathPoint& origin = corners[0]->point;
        const ZelMathVector normal = (corners[1]->point - origin) ^ (corners[2]->point - origin);
        // The corner opposite the face tells the inner side. For a normal (0,0,1) and that corner
        // at (0,0,-1) from the origin the product is -1, so the normal is turned and points into
        // the tetrahedron.
        const bool pointsOut = normal * (t.GetVertices()[face]->point - origin) < 0;
        triangle->SetFullNormal(pointsOut ? -normal : normal);
        triangle->SetGeomAndSectionNum(geometries, sections);
        triangles.Append(triangle);
    }
}

// Fewer, larger triangles

HRESULT ZelVisClipGeomSurfacesGenerator::SimplifyTriangle3DList(list<ZelVisTriangle3D>& triangles)
{
    // Only triangles with equal keys are merged. Geometries {1, 3} with sections {2, 5}, facing
    // along the direction below, give 1, 2, 3, 5, 1.
    const auto keyOf = [](const ZelVisTriangle3D& triangle) {
        ZelRawCollint geometries, sections;
        triangle.GetGeomAndSectionNum(geometries, sections);
        std::vector<int> key;
        for (int i = 1; i <= geometries.Size(); ++i) key.insert(key.end(), {geometries[i], sections[i]});
        // A zone may lie on both sides of a section. Hardly any section contains this direction.
        key.push_back(triangle.GetFullNormal() * ZelMathVector(0.61, 0.35, 0.71) > 0);
        return key;
    };
    ZelVisMergeByKind(triangles, keyOf, [this](list<ZelVisTriangle3D>& kind) { SimplifyCoPlanarTriangle3DList(kind); });
    return S_OK;
}

// Expects triangles of a single kind, as SimplifyTriangle3DList passes them, and replaces the
// list's content with the merged ones.
HRESULT ZelVisClipGeomSurfacesGenerator::SimplifyCoPlanarTriangle3DList(list<ZelVisTriangle3D>& triangles)
{
    ZelVisPolygon3DFromTriangle polygon(m_geometries);
    ZelVisMergeTriangles(triangles, polygon, areaOf);
    return S_OK;
}
