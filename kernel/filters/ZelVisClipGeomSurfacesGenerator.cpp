#include "kernel/filters/ZelVisClipGeomSurfacesGenerator.h"

#include "kernel/filters/ZelVisClippingGeom.h"
#include "kernel/filters/ZelVisCountedLists.h"
#include "kernel/filters/ZelVisPolygon3DFromTriangle.h"
#include "kernel/filters/ZelVisPolyhedronVertex.h"
#include "kernel/filters/ZelVisTetrahedron.h"

#include <unordered_map>
#include <unordered_set>

namespace {
using Vertex = const ZelVisPolyhedronVertex;

constexpr double areaBand = 1e-6; // of the whole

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

    std::vector<list<ZelVisTriangle3D>> surfaces(m_fullZones.Size() + 1);
    for (int i = 0; i < m_limitroph.Count(); ++i) {
        int zone = 0;
        m_limitroph[i]->GetZoneNum(zone);
        if (zone >= 1 && zone <= m_fullZones.Size() && m_fullZones[zone] == 1)
            collectTriangles(*m_limitroph[i], surfaces[zone]);
    }
    for (int zone = 1; zone <= m_fullZones.Size(); ++zone) {
        if (m_fullZones[zone] != 1) continue;
        auto& surface = surfaces[zone];
        SimplifyTriangle3DList(surface);

        const int sectionsBefore = m_sectionTriangles.Count(), boxBefore = m_boxTriangles.Count();
        for (int i = 0; i < surface.Count(); ++i) {
            ZelRawCollint geometries, sections;
            surface[i]->GetGeomAndSectionNum(geometries, sections);
            const bool onBoxOnly = geometries.Size() == 1 && geometries[1] == m_geometries.Count();
            (onBoxOnly ? m_boxTriangles : m_sectionTriangles).Append(surface[i]);
        }
        m_sectionCounts.Append(m_sectionTriangles.Count() - sectionsBefore);
        m_boxCounts.Append(m_boxTriangles.Count() - boxBefore);
    }
    for (int i = 0; i < m_tetrahedra.Count(); ++i) m_tetrahedra[i]->EmptyForFullZoneComputing();
    return S_OK;
}

void ZelVisClipGeomSurfacesGenerator::collectTriangles(const ZelVisTetrahedron& t,
                                                       list<ZelVisTriangle3D>& triangles) const
{
    for (int face = 0; face < 4; ++face) {
        ZelRawCollint geometries, sections;
        if (t.GetGeomAndSectionNumForFace(face, geometries, sections) != S_OK || !geometries.Size()) continue;
        Vertex* corners[3];
        t.GetOthersVertices(face, corners);
        auto* triangle = new ZelVisTriangle3D(corners);
        const ZelMathPoint& origin = corners[0]->point;
        const ZelMathVector normal = (corners[1]->point - origin) ^ (corners[2]->point - origin);
        const bool pointsOut = normal * (t.GetVertices()[face]->point - origin) < 0;
        triangle->SetFullNormal(pointsOut ? -normal : normal);
        triangle->SetGeomAndSectionNum(geometries, sections);
        triangles.Append(triangle);
    }
}

// Fewer, larger triangles

HRESULT ZelVisClipGeomSurfacesGenerator::SimplifyTriangle3DList(list<ZelVisTriangle3D>& triangles)
{
    struct Group {
        ZelRawCollint geometries, sections;
        list<ZelVisTriangle3D> triangles;
    };
    std::vector<Group> groups;
    for (int i = 0; i < triangles.Count(); ++i) {
        if (!triangles[i]) continue;
        ZelRawCollint geometries, sections;
        triangles[i]->GetGeomAndSectionNum(geometries, sections);
        size_t g = 0;
        while (g < groups.size() && !(groups[g].geometries == geometries && groups[g].sections == sections)) ++g;
        if (g == groups.size()) groups.push_back({geometries, sections, {}});
        groups[g].triangles.Append(triangles[i]);
    }

    triangles.Empty();
    for (auto& group : groups) {
        SimplifyCoPlanarTriangle3DList(group.triangles);
        for (int i = 0; i < group.triangles.Count(); ++i) {
            group.triangles[i]->SetGeomAndSectionNum(group.geometries, group.sections);
            triangles.Append(group.triangles[i]);
        }
    }
    return S_OK;
}

HRESULT ZelVisClipGeomSurfacesGenerator::SimplifyCoPlanarTriangle3DList(list<ZelVisTriangle3D>& triangles)
{
    std::unordered_map<Vertex*, std::vector<int>> trianglesAt;
    for (int i = 0; i < triangles.Count(); ++i)
        for (int k = 0; k < 3; ++k) trianglesAt[triangles[i]->GetVertex(k)].push_back(i);

    list<ZelVisTriangle3D> result;
    std::vector<char> isMerged(triangles.Count());
    for (int seed = 0; seed < triangles.Count(); ++seed) {
        if (isMerged[seed]) continue;
        ZelVisPolygon3DFromTriangle polygon(m_geometries);
        std::vector<int> merged;
        std::vector<Vertex*> frontier;
        std::unordered_set<Vertex*> reached;
        double area = 0;
        const auto merge = [&](int i) {
            // A zone may lie on both sides of a section.
            if (triangles[i]->GetFullNormal() * triangles[seed]->GetFullNormal() < 0) return false;
            int added = 0;
            polygon.AddTriangle(triangles[i], added);
            if (!added) return false;
            isMerged[i] = 1;
            merged.push_back(i);
            area += areaOf(*triangles[i]);
            for (int k = 0; k < 3; ++k)
                if (reached.insert(triangles[i]->GetVertex(k)).second) frontier.push_back(triangles[i]->GetVertex(k));
            return true;
        };

        // The patch grows around one corner after the other. What it has closed in is dropped at once, which keeps the
        // outline short.
        if (!merge(seed)) merged.push_back(seed);
        for (size_t k = 0; k < frontier.size(); ++k) {
            const auto& candidates = trianglesAt[frontier[k]];
            for (size_t c = 0; c < candidates.size();) c = !isMerged[candidates[c]] && merge(candidates[c]) ? 0 : c + 1;
            polygon.RemoveContainedPoints();
            polygon.RemoveSimilarPoints();
        }

        // An outline that can't be cut up fully, for its holes or for rounding, leaves the patch as it was.
        list<ZelVisTriangle3D> larger;
        polygon.GetTriangle3DList(larger);
        double newArea = 0;
        for (int i = 0; i < larger.Count(); ++i) newArea += areaOf(*larger[i]);
        if (!larger.Count() || std::abs(newArea - area) > areaBand * area) {
            larger.Empty();
            for (int i : merged) larger.Append(triangles[i]);
        }
        ZelVisShareAll(larger);
        for (int i = 0; i < larger.Count(); ++i) result.Append(larger[i]);
    }
    ZelVisReleaseAll(triangles);
    triangles = result;
    return S_OK;
}
