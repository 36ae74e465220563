#include "kernel/filters/ZelVisProfileSectionManager.h"

#include "kernel/filters/ZelVisClipGeomFullZonesGenerator.h"
#include "kernel/filters/ZelVisClipGeomLimTetrahedraGenerator.h"
#include "kernel/filters/ZelVisClipGeomSurfacesGenerator.h"
#include "kernel/filters/ZelVisClipGeomTetrahedraGenerator.h"
#include "kernel/filters/ZelVisClippingGeom.h"
#include "kernel/filters/ZelVisCountedLists.h"
#include "kernel/filters/ZelVisPolyhedronVertex.h"
#include "kernel/filters/ZelVisTetrahedron.h"
#include "kernel/filters/ZelVisTriangle3D.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

ZelVisProfileSectionManager::ZelVisProfileSectionManager(const ZelVisProfileSectionManager& other)
    : m_geometries(other.m_geometries), m_tetrahedra(other.m_tetrahedra), m_limitroph(other.m_limitroph),
      m_fullZones(other.m_fullZones), m_sectionTriangles(other.m_sectionTriangles),
      m_boxTriangles(other.m_boxTriangles), m_sectionCounts(other.m_sectionCounts), m_boxCounts(other.m_boxCounts)
{
    ZelVisShareAll(m_geometries);
    ZelVisShareAll(m_tetrahedra);
    ZelVisShareAll(m_limitroph);
    ZelVisShareAll(m_sectionTriangles);
    ZelVisShareAll(m_boxTriangles);
}

ZelVisProfileSectionManager::~ZelVisProfileSectionManager() { SetClippingGeomList({}); }

HRESULT ZelVisProfileSectionManager::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    EmptyTriangle3DFullZonesSurface();
    EmptyFullZones();
    EmptyLimitrophTetrahedron();
    EmptyTetrahedron();
    return S_OK;
}

void ZelVisProfileSectionManager::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisProfileSectionManager::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }
void ZelVisProfileSectionManager::EmptyLimitrophTetrahedron() { ZelVisReleaseAll(m_limitroph); }
void ZelVisProfileSectionManager::EmptyTriangle3DFullZonesSurface()
{
    ZelVisReleaseAll(m_sectionTriangles);
    ZelVisReleaseAll(m_boxTriangles);
    m_sectionCounts.RemoveAll();
    m_boxCounts.RemoveAll();
}

// --- Stages. One that fails is empty again, so that the next question starts anew ---

HRESULT ZelVisProfileSectionManager::ComputeTetrahedronList()
{
    EmptyTetrahedron();
    ZelVisClipGeomTetrahedraGenerator generator;
    generator.SetClippingGeomList(m_geometries);
    const HRESULT result = generator.GetTetrahedronList(m_tetrahedra);
    if (result < 0) EmptyTetrahedron();
    return result;
}

HRESULT ZelVisProfileSectionManager::ComputeLimitrophTetrahedronList()
{
    if (const HRESULT result = m_tetrahedra.Count() ? S_OK : ComputeTetrahedronList(); result < 0) return result;
    EmptyLimitrophTetrahedron();
    ZelVisClipGeomLimTetrahedraGenerator generator;
    generator.SetClippingGeomList(m_geometries);
    generator.SetTetrahedronList(m_tetrahedra);
    const HRESULT result = generator.GetLimitrophTetrahedronList(m_limitroph);
    if (result < 0) EmptyLimitrophTetrahedron();
    return result;
}

HRESULT ZelVisProfileSectionManager::ComputeFullZones()
{
    if (const HRESULT result = m_limitroph.Count() ? S_OK : ComputeLimitrophTetrahedronList(); result < 0)
        return result;
    ZelVisClipGeomFullZonesGenerator generator;
    generator.SetClippingGeomList(m_geometries);
    generator.SetTetrahedronList(m_tetrahedra);
    const HRESULT result = generator.GetFullZones(m_fullZones);
    if (result < 0) EmptyFullZones();
    return result;
}

HRESULT ZelVisProfileSectionManager::ComputeTriangle3DListForFullZones()
{
    if (const HRESULT result = m_fullZones.Size() ? S_OK : ComputeFullZones(); result < 0) return result;
    EmptyTriangle3DFullZonesSurface();
    ZelVisClipGeomSurfacesGenerator generator;
    generator.SetClippingGeomList(m_geometries);
    generator.SetTetrahedronList(m_tetrahedra);
    generator.SetLimitrophTetrahedronList(m_limitroph);
    generator.SetFullZones(m_fullZones);
    const HRESULT result =
        generator.GetTriangle3DListForFullZones(m_sectionTriangles, m_sectionCounts, m_boxTriangles, m_boxCounts);
    if (result < 0) EmptyTriangle3DFullZonesSurface();
    return result;
}

HRESULT ZelVisProfileSectionManager::GetTetrahedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    const HRESULT result = m_tetrahedra.Count() ? S_OK : ComputeTetrahedronList();
    tetrahedra = m_tetrahedra;
    return result;
}

HRESULT ZelVisProfileSectionManager::GetLimitrophTetrahedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    const HRESULT result = m_limitroph.Count() ? S_OK : ComputeLimitrophTetrahedronList();
    tetrahedra = m_limitroph;
    return result;
}

HRESULT ZelVisProfileSectionManager::GetFullZones(ZelRawCollint& fullZones)
{
    const HRESULT result = m_fullZones.Size() ? S_OK : ComputeFullZones();
    fullZones = m_fullZones;
    return result;
}

HRESULT ZelVisProfileSectionManager::GetTriangle3DListForFullZones(list<ZelVisTriangle3D>& triangles,
                                                                   ZelRawCollint& counts)
{
    const HRESULT result = m_sectionTriangles.Count() ? S_OK : ComputeTriangle3DListForFullZones();
    triangles = m_sectionTriangles;
    counts = m_sectionCounts;
    return result;
}

// --- For drawing ---

namespace {
template<class T> T* Hand(const std::vector<T>& values)
{
    auto* const array = new T[values.size()];
    std::copy(values.begin(), values.end(), array);
    return array;
}
}

HRESULT ZelVisProfileSectionManager::ComputeFullZoneSurfaces(float*& positions, float*& normals, int& floatCount,
                                                             int*& indices, int*& trianglesPerZone, int& zoneCount)
{
    if (m_sectionTriangles.Count() == 0) {
        if (const HRESULT result = ComputeTriangle3DListForFullZones(); result < 0) return result;
        if (m_sectionTriangles.Count() == 0) return E_FAIL;
    }
    std::vector<float> points, directions;
    std::vector<int> corners, counts;
    std::unordered_map<const ZelVisPolyhedronVertex*, int> offsets; // a shared corner has its first triangle's normal
    const auto add = [&](const ZelVisTriangle3D* triangle) {
        if (!triangle || !triangle->GetVertex(0) || !triangle->GetVertex(1) || !triangle->GetVertex(2)) return;
        for (int i = 0; i < 3; ++i) {
            const ZelVisPolyhedronVertex* const vertex = triangle->GetVertex(i);
            const auto [place, isNew] = offsets.try_emplace(vertex, int(points.size()));
            corners.push_back(place->second);
            if (!isNew) continue;
            const ZelMathVector& normal = triangle->GetFullNormal();
            for (const double value : {vertex->point.x, vertex->point.y, vertex->point.z})
                points.push_back(float(value));
            for (const double value : {normal.x, normal.y, normal.z}) directions.push_back(float(value));
        }
        ++counts.back();
    };
    int onSections = 0, onBox = 0;
    for (int zone = 1; zone <= m_sectionCounts.Size(); ++zone) {
        counts.push_back(0);
        for (int i = 0; i < m_sectionCounts[zone]; ++i) add(m_sectionTriangles[onSections++]);
        for (int i = 0; i < m_boxCounts[zone]; ++i) add(m_boxTriangles[onBox++]);
    }

    positions = Hand(points);
    normals = Hand(directions);
    indices = Hand(corners);
    trianglesPerZone = Hand(counts);
    floatCount = int(points.size());
    zoneCount = int(counts.size());
    return S_OK;
}

// --- Questions ---

HRESULT ZelVisProfileSectionManager::ComputeVertexInsideTetrahedra(const ZelMathPoint& p, const ZelMathPoint& a,
                                                                   const ZelMathPoint& b, const ZelMathPoint& c,
                                                                   const ZelMathPoint& d, int& inside) const
{
    inside = 0;
    const ZelMathPoint* const corners[] = {&a, &b, &c, &d};
    for (double ZelMathPoint::*axis : {&ZelMathPoint::x, &ZelMathPoint::y, &ZelMathPoint::z}) {
        if (std::all_of(corners, corners + 4, [&](const ZelMathPoint* corner) { return p.*axis < corner->*axis; }) ||
            std::all_of(corners, corners + 4, [&](const ZelMathPoint* corner) { return p.*axis > corner->*axis; }))
            return S_OK;
    }
    const ZelMathVector sides[] = {(b - a) ^ (c - a), (c - a) ^ (d - a), (b - a) ^ (d - a), (c - b) ^ (d - b)};
    inside = ((p - a) * sides[0]) * ((d - a) * sides[0]) >= 0 && ((p - a) * sides[1]) * ((b - a) * sides[1]) >= 0 &&
             ((p - a) * sides[2]) * ((c - a) * sides[2]) >= 0 && ((p - b) * sides[3]) * ((a - b) * sides[3]) >= 0;
    return S_OK;
}

HRESULT ZelVisProfileSectionManager::ComputeVertexInsideTetrahedra(const ZelMathPoint& point,
                                                                   ZelVisTetrahedron* tetrahedron, int& inside) const
{
    if (!tetrahedron) return E_FAIL;
    const auto* const corners = tetrahedron->GetVertices();
    for (int i = 0; i < 4; ++i)
        if (!corners[i]) return E_FAIL;
    return ComputeVertexInsideTetrahedra(point, corners[0]->point, corners[1]->point, corners[2]->point,
                                         corners[3]->point, inside);
}

HRESULT ZelVisProfileSectionManager::ComputeVertexInsideZoneNum(ZelMathPoint& point, int& zone) const
{
    zone = 0;
    if (m_fullZones.Size() == 0) return E_FAIL;
    for (int i = 0; i < m_tetrahedra.Count(); ++i) {
        int inside = 0;
        const double nearlyFlat = 1e-9; // every point of its box would count as inside
        if (!m_tetrahedra[i] || m_tetrahedra[i]->GetVolume() < nearlyFlat) continue;
        if (ComputeVertexInsideTetrahedra(point, m_tetrahedra[i], inside) == S_OK && inside)
            return m_tetrahedra[i]->GetZoneNum(zone);
    }
    return E_FAIL;
}

HRESULT ZelVisProfileSectionManager::IsFullTetrahedron(const ZelVisTetrahedron* tetrahedron, int& full) const
{
    int zone = 0;
    if (!tetrahedron || tetrahedron->GetZoneNum(zone) < 0 || zone < 1 || zone > m_fullZones.Size()) return E_FAIL;
    full = m_fullZones[zone] > 0;
    return S_OK;
}
