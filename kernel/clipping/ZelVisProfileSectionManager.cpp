/*
 * Computes what the sections leave of space as a chain of cached stages: tetrahedra, limitroph
 * tetrahedra, full zones, surface triangles and the triangles of the screen. A stage that finds
 * its predecessor empty computes that first, so a question about a late stage pulls the whole
 * chain along. An empty list is the only sign that a stage has yet to run. The last two public
 * methods of each half turn the cached lists into plain arrays for drawing, and the screen stage
 * also depends on the view it was made for.
 */
#include "kernel/clipping/ZelVisProfileSectionManager.h"

#include "kernel/clipping/ZelVisClipGeomFullZonesGenerator.h"
#include "kernel/clipping/ZelVisClipGeomLimTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClipGeomScreenPartitionGenerator.h"
#include "kernel/clipping/ZelVisClipGeomSurfacesGenerator.h"
#include "kernel/clipping/ZelVisClipGeomTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/ZelVisTriangle2D.h"
#include "kernel/clipping/ZelVisTriangle3D.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

using namespace zel;

ZelVisProfileSectionManager::ZelVisProfileSectionManager(const ZelVisProfileSectionManager& other)
    : VisZones(other), m_geometries(other.m_geometries), m_limitroph(other.m_limitroph),
      m_sectionTriangles(other.m_sectionTriangles), m_boxTriangles(other.m_boxTriangles),
      m_sectionCounts(other.m_sectionCounts), m_boxCounts(other.m_boxCounts),
      m_screenTriangles(other.m_screenTriangles), m_view(other.m_view)
{
    // The lists were copied as pointers to the same objects, so this manager needs its own hold on
    // them before its destructor lets go. m_tetrahedra and m_fullZones belong to the base class
    // and arrive through its copy constructor.
    ZelVisShareAll(m_geometries);
    ZelVisShareAll(m_tetrahedra);
    ZelVisShareAll(m_limitroph);
    ZelVisShareAll(m_sectionTriangles);
    ZelVisShareAll(m_boxTriangles);
    ZelVisShareAll(m_screenTriangles);
}

// An empty list of geometries lets go of the old ones and empties every stage.
ZelVisProfileSectionManager::~ZelVisProfileSectionManager() { SetClippingGeomList({}); }

HRESULT ZelVisProfileSectionManager::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    // Each result derives from the geometries, so no stage may survive a change: the getters look
    // only at whether a list is empty and would hand out the old contents.
    EmptyTriangle2DScreenPartitioning();
    EmptyTriangle3DFullZonesSurface();
    EmptyFullZones();
    EmptyLimitrophTetrahedron();
    EmptyTetrahedron();
    return S_OK;
}

// Lets go of the geometries only. The computed stages stay as they are, unlike with
// SetClippingGeomList.
void ZelVisProfileSectionManager::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisProfileSectionManager::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }
void ZelVisProfileSectionManager::EmptyLimitrophTetrahedron() { ZelVisReleaseAll(m_limitroph); }
void ZelVisProfileSectionManager::EmptyTriangle2DScreenPartitioning() { ZelVisReleaseAll(m_screenTriangles); }
void ZelVisProfileSectionManager::EmptyTriangle3DFullZonesSurface()
{
    // Triangles and counts go together, since the counts tell which stretch of each list belongs
    // to which zone.
    ZelVisReleaseAll(m_sectionTriangles);
    ZelVisReleaseAll(m_boxTriangles);
    m_sectionCounts.RemoveAll();
    m_boxCounts.RemoveAll();
}

// --- Stages. One that fails is empty again, so that the next question starts anew ---

HRESULT ZelVisProfileSectionManager::ComputeTetrahedronList()
{
    // The Compute methods start their stage anew even when it has a result; the Get methods reuse
    // what is there.
    EmptyTetrahedron();
    ZelVisClipGeomTetrahedraGenerator generator;
    generator.SetClippingGeomList(m_geometries);
    const HRESULT result = generator.GetTetrahedronList(m_tetrahedra);
    // A negative result is a failure. A half-filled list left behind would pass for a finished
    // stage at the next Count.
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
    // The limitroph list isn't handed to the generator below, but computing it also makes sure of
    // m_tetrahedra, which is.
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
    // The two lists hold the triangles on sections and those on the box, each with its own count
    // for each kept zone.
    const HRESULT result =
        generator.GetTriangle3DListForFullZones(m_sectionTriangles, m_sectionCounts, m_boxTriangles, m_boxCounts);
    if (result < 0) EmptyTriangle3DFullZonesSurface();
    return result;
}

HRESULT ZelVisProfileSectionManager::GetTetrahedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    const HRESULT result = m_tetrahedra.Count() ? S_OK : ComputeTetrahedronList();
    // Assigned after a failure too: the list is empty then, and whatever the caller had in it is
    // gone.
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
    // Covers the triangles on sections only. Those on the box leave this class through
    // ComputeFullZoneSurfaces.
    const HRESULT result = m_sectionTriangles.Count() ? S_OK : ComputeTriangle3DListForFullZones();
    triangles = m_sectionTriangles;
    counts = m_sectionCounts;
    return result;
}

// --- For drawing ---

namespace {
template<class T> T* Hand(const std::vector<T>& values)
{
    // For no values this is an array of length 0, not null, and the caller still has to free it.
    auto* const array = new T[values.size()];
    std::copy(values.begin(), values.end(), array);
    return array;
}
}

// Writes its outputs only at the very end, so after a failure they are what the caller passed in.
// The number of indices isn't returned: it is three times the sum of trianglesPerZone.
HRESULT ZelVisProfileSectionManager::ComputeFullZoneSurfaces(float*& positions, float*& normals, int& floatCount,
                                                             int*& indices, int*& trianglesPerZone, int& zoneCount)
{
    ZelRawCollint fullZones;
    if (const HRESULT result = GetFullZones(fullZones); result < 0) return result;
    bool isAnyKept = false;
    // Zones are numbered from 1, and any value but 0 means that the zone is kept.
    for (int i = 1; i <= fullZones.Size(); ++i) isAnyKept |= fullZones[i] != 0;
    if (isAnyKept && m_sectionTriangles.Count() == 0) {
        if (const HRESULT result = ComputeTriangle3DListForFullZones(); result < 0) return result;
        // A kept zone without a single triangle on a section counts as a failure, even if it has
        // triangles on the box.
        if (m_sectionTriangles.Count() == 0) return E_FAIL;
    }
    // Where no zone is kept, nothing is left: no surface, and no failure.
    std::vector<float> points, directions;
    std::vector<int> corners, counts;
    std::unordered_map<const ZelVisPolyhedronVertex*, int> offsets; // a shared corner has its first triangle's normal
    const auto add = [&](const ZelVisTriangle3D* triangle) {
        if (!triangle || !triangle->GetVertex(0) || !triangle->GetVertex(1) || !triangle->GetVertex(2)) return;
        const ZelMathPoint& first = triangle->GetVertex(0)->point;
        const ZelMathVector side = triangle->GetVertex(1)->point - first, other = triangle->GetVertex(2)->point - first;
        // Compares the turn of the corners with the stored normal. Corners (0,0,0), (1,0,0),
        // (0,1,0) turn around (0,0,1); with a full normal of (0,0,-1) the product is -1, and the
        // corners are written in the order 0, 2, 1.
        const bool turned = (side ^ other) * triangle->GetFullNormal() < 0; // all turn the same way around the material
        for (const int i : {0, turned ? 2 : 1, turned ? 1 : 2}) {
            const ZelVisPolyhedronVertex* const vertex = triangle->GetVertex(i);
            // The size before the push is where this corner's x will stand: 0 for the first
            // corner, 3 for the second, 6 for the third. A corner seen before, in this zone or an
            // earlier one, gets its old offset and adds no floats. Points and directions grow
            // together, so one offset serves both.
            const auto [place, isNew] = offsets.try_emplace(vertex, int(points.size()));
            corners.push_back(place->second);
            if (!isNew) continue;
            const ZelMathVector& normal = triangle->GetFullNormal();
            for (const double value : {vertex->point.x, vertex->point.y, vertex->point.z})
                points.push_back(float(value));
            for (const double value : {normal.x, normal.y, normal.z}) directions.push_back(float(value));
        }
        // Reached only by triangles that were written, so the counts stay in step with the
        // indices. It needs the entry that the zone loop pushes before its first call.
        ++counts.back();
    };
    int onSections = 0, onBox = 0;
    for (int zone = 1; zone <= m_sectionCounts.Size(); ++zone) {
        counts.push_back(0);
        // Both cursors run on across the zones, because each list holds one zone behind the other.
        // With section counts 4, 2 and box counts 1, 3, the second zone takes section triangles 4
        // and 5 and box triangles 1 to 3. A triangle that `add` skips still moves the cursor.
        for (int i = 0; i < m_sectionCounts[zone]; ++i) add(m_sectionTriangles[onSections++]);
        for (int i = 0; i < m_boxCounts[zone]; ++i) add(m_boxTriangles[onBox++]);
    }

    positions = Hand(points);
    normals = Hand(directions);
    indices = Hand(corners);
    trianglesPerZone = Hand(counts);
    // Counts floats, not corners, and holds for positions and normals alike.
    floatCount = int(points.size());
    zoneCount = int(counts.size());
    return S_OK;
}

// --- The screen ---

namespace {
// Flattens the view into 43 floats: 12 single values, five triples and the 16 of the matrix. Two
// views can then be compared with ==, which is exact, so the smallest movement makes a new
// partition.
std::vector<float> describeView(const Zel3DViewpoint& viewpoint, const Zel4x4Matrix& matrix, float width, float height,
                                float density, float aspect)
{
    std::vector<float> view{viewpoint.GetZoom(),
                            viewpoint.GetMinimumZoomBound(),
                            viewpoint.GetMaximumZoomBound(),
                            viewpoint.GetFocus(),
                            viewpoint.GetAngle(),
                            viewpoint.GetNearPlane(),
                            float(viewpoint.GetPriority()),
                            float(viewpoint.GetProjectionType()),
                            width,
                            height,
                            density,
                            aspect};
    const ZelMathPointf eye = viewpoint.GetOrigin(), target = viewpoint.GetTarget();
    for (const float* triple : {eye.Data(), target.Data(), viewpoint.GetSightDirection().Data(),
                                viewpoint.GetUpDirection().Data(), viewpoint.GetRightDirection().Data()})
        view.insert(view.end(), triple, triple + 3);
    view.insert(view.end(), matrix.Data(), matrix.Data() + 16);
    return view;
}
}

HRESULT ZelVisProfileSectionManager::ComputeScreenPartitioningTriangle2D(Zel3DViewpoint* viewpoint,
                                                                         Zel3DViewport* viewport,
                                                                         const Zel4x4Matrix& matrix, float width,
                                                                         float height, float density, float aspect)
{
    // Emptied before the arguments are checked, so that a refused call leaves no triangles of an
    // earlier view.
    EmptyTriangle2DScreenPartitioning();
    // Written as !(x > 0) so that a width or height that isn't a number is refused as well.
    if (!viewpoint || !viewport || !(width > 0) || !(height > 0)) return E_FAIL;
    if (const HRESULT result = m_sectionTriangles.Count() ? S_OK : ComputeTriangle3DListForFullZones(); result < 0)
        return result;
    ZelVisClipGeomScreenPartitionGenerator generator;
    generator.SetClippingGeomList(m_geometries);
    generator.SetTetrahedronList(m_tetrahedra);
    generator.SetFullZones(m_fullZones);
    generator.SetTriangle3DListForFullZones(m_sectionTriangles, m_sectionCounts);
    // Taken from the same values that the generator gets, for the comparison in
    // GetScreenPartitioningTriangle2D.
    m_view = describeView(*viewpoint, matrix, width, height, density, aspect);
    return generator.GetScreenPartitioningTriangle2D(viewpoint, viewport, matrix, width, height, density, aspect,
                                                     m_screenTriangles);
}

HRESULT ZelVisProfileSectionManager::GetScreenPartitioningTriangle2D(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                                                     const Zel4x4Matrix& matrix, float width,
                                                                     float height, float density, float aspect,
                                                                     list<ZelVisTriangle2D>& triangles)
{
    // The viewpoint is tested before describeView uses it. A null one counts as unknown and goes
    // on to the computation, which refuses it.
    const bool isKnown = m_screenTriangles.Count() && viewpoint &&
                         m_view == describeView(*viewpoint, matrix, width, height, density, aspect);
    const HRESULT result =
        isKnown ? S_OK
                : ComputeScreenPartitioningTriangle2D(viewpoint, viewport, matrix, width, height, density, aspect);
    triangles = m_screenTriangles;
    return result;
}

HRESULT ZelVisProfileSectionManager::ComputeScreenBasedPartitioning(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport,
                                                                    const Zel4x4Matrix& matrix, float width,
                                                                    float height, float density, float aspect,
                                                                    float*& vertices, int& triangleCount,
                                                                    int*& planeCounts, int& planeTotal,
                                                                    int*& frontAttributes, float*& planes)
{
    // Cleared first, so that after a failure the caller finds null arrays and zero counts, and
    // delete[] on them does nothing.
    vertices = planes = nullptr;
    planeCounts = frontAttributes = nullptr;
    triangleCount = planeTotal = 0;
    list<ZelVisTriangle2D> triangles;
    if (GetScreenPartitioningTriangle2D(viewpoint, viewport, matrix, width, height, density, aspect, triangles) < 0)
        return E_FAIL;

    struct Section {
        float depth; // along the line of sight
        int facing;
        float plane[4];
    };
    const Zel4x4Matrix& toEye = viewpoint->GetModelToEyeMatrix();
    const ZelMathPointf eye = viewpoint->GetOrigin();
    std::vector<float> corners, equations;
    std::vector<int> counts, attributes;
    for (int i = 0; i < triangles.Count(); ++i) {
        const ZelVisTriangle2D& triangle = *triangles[i];
        ZelMathPoint2D middle;
        for (int k = 0; k < 3; ++k) {
            const ZelMathPoint2D& corner = triangle.GetVertex(k)->point;
            corners.insert(corners.end(), {float(corner.x), float(corner.y)});
            // The mean of the corners: (0,0), (30,0) and (0,60) give (10,20). It lies inside the
            // triangle, away from the edges where the set of covering sections changes, so one
            // line of sight can stand for the whole triangle.
            middle = {middle.x + corner.x / 3, middle.y + corner.y / 3};
        }
        ZelMathPointf from, to;
        viewpoint->ComputeModelFromPixel(float(middle.x), float(middle.y), from, to, width, height, density, aspect);

        ZelRawCollint geometries, numbers, facings;
        triangle.GetGeomAndSectionNum(geometries, numbers, facings);
        std::vector<Section> sections;
        for (int k = 1; k <= geometries.Size(); ++k) {
            ZelMathPlane plane;
            ZelMathVector clipVector;
            if (!m_geometries[geometries[k]]) continue;
            m_geometries[geometries[k]]->GetSectionPlane(numbers[k], plane, clipVector);
            const ZelMathPointf origin = matrix * ZelMathPointf(plane.GetOrigin());
            const ZelMathVectorf normal = matrix * ZelMathVectorf(ZelMathVector(plane.GetNormal()));
            // How far the line of sight from `from` to `to` advances along the normal; 0 when it
            // runs parallel to the plane.
            const float along = (to - from) * normal;
            ZelMathVectorf inEye = toEye * normal;
            // With perspective, the side of the plane on which the eye lies decides, since lines
            // of sight differ in direction. Otherwise they are all parallel and the sign of z in
            // eye coordinates is enough. Only inEye is turned: in the depth below, the sign of
            // `normal` cancels out.
            if (viewpoint->IsPerspective() ? normal * (eye - origin) < 0 : inEye.z < 0) inEye = -inEye;
            // Depth is a fraction of the way from `from` to `to`. For the plane z = 4 seen from z
            // = 10 towards z = 0 it is -6 / -10 = 0.6; a parallel plane gets 1, the far end. The
            // fourth number makes the equation 0 on the plane: normal (0,0,1) through z = -5 gives
            // 5, and the eye at 0 is on the positive side. It uses inEye after the turn, so all
            // four signs agree.
            sections.push_back({along != 0 ? ((origin - from) * normal) / along : 1,
                                facings[k],
                                {inEye.x, inEye.y, inEye.z, -(inEye * (toEye * origin))}});
        }
        // Stable, so sections of equal depth keep the order in which the triangle lists them.
        std::ranges::stable_sort(sections, {}, &Section::depth);
        for (const Section& section : sections) equations.insert(equations.end(), section.plane, section.plane + 4);
        // The number of sections written, not of those listed, since sections without a geometry
        // were skipped. A reader walks through `planes` by these counts.
        counts.push_back(int(sections.size()));
        int attribute = 0;
        triangle.GetFrontClippingAtt(attribute);
        // After sorting, the first section is the nearest one, and its facing decides. A triangle
        // that no section covers uses its own attribute.
        attributes.push_back(sections.empty() ? attribute : sections[0].facing);
    }

    vertices = Hand(corners);
    planeCounts = Hand(counts);
    frontAttributes = Hand(attributes);
    planes = Hand(equations);
    triangleCount = int(counts.size());
    // Four floats make a plane, so this is also the sum of planeCounts. `vertices` holds six
    // floats for each triangle.
    planeTotal = int(equations.size() / 4);
    return S_OK;
}
