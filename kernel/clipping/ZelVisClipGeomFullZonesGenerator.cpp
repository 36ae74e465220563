#include "kernel/clipping/ZelVisClipGeomFullZonesGenerator.h"

#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {
enum State { Undecided = -1, Empty = 0, Full = 1 };
constexpr int onNoSection = 1;
// Corners this near to a section count as lying on it; in small models it is a share of the space around them, and of
// the sections' own coordinates.
constexpr double thin = 0.01, thinShare = 1e-7, thinShareOfSections = 2e-5;

double GetReachOfSections(const list<ZelVisClippingGeom>& geometries) // their largest coordinate
{
    double largest = 0;
    for (int g = 0; g < geometries.Count(); ++g) {
        int sections = 0;
        geometries[g]->GetSectionCount(sections);
        for (int s = 0; s < sections; ++s) {
            ZelMathPlane plane;
            ZelMathVector clipVector;
            if (geometries[g]->GetSectionPlane(s, plane, clipVector) != S_OK) continue;
            const ZelMathPoint& origin = plane.GetOrigin();
            for (const double x : {origin.x, origin.y, origin.z})
                if (std::isfinite(x)) largest = std::max(largest, std::abs(x));
        }
    }
    return largest;
}
}

ZelVisClipGeomFullZonesGenerator::~ZelVisClipGeomFullZonesGenerator()
{
    EmptyClippingGeomList();
    EmptyTetrahedron();
}

void ZelVisClipGeomFullZonesGenerator::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisClipGeomFullZonesGenerator::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }
void ZelVisClipGeomFullZonesGenerator::EmptyFullZones() { m_fullZones.RemoveAll(); }

HRESULT ZelVisClipGeomFullZonesGenerator::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    EmptyFullZones();
    EmptyTetrahedron();
    return S_OK;
}

HRESULT ZelVisClipGeomFullZonesGenerator::SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra)
{
    ZelVisHoldAll(m_tetrahedra, tetrahedra);
    EmptyFullZones();
    return S_OK;
}

HRESULT ZelVisClipGeomFullZonesGenerator::GetFullZones(ZelRawCollint& fullZones)
{
    const HRESULT result = m_fullZones.Size() ? S_OK : ComputeFullZones();
    fullZones = m_fullZones;
    return result;
}

HRESULT ZelVisClipGeomFullZonesGenerator::ComputeFullZones()
{
    if (m_tetrahedra.Count() == 0) return E_FAIL;

    double farthest = 0;
    for (int i = 0; i < m_tetrahedra.Count(); ++i)
        for (const ZelVisPolyhedronVertex* vertex : std::span(m_tetrahedra[i]->GetVertices(), 4))
            farthest = std::max(farthest, std::abs(vertex->point.x));
    double band = std::min(thin, thinShare * farthest);
    if (const double reach = GetReachOfSections(m_geometries); reach > 0)
        band = std::min(band, thinShareOfSections * reach);

    std::vector<ZelVisTetrahedron*> zone;
    for (int i = 0; i < m_tetrahedra.Count(); ++i) {
        if (m_tetrahedra[i]->IsZoneNumDefined()) continue;
        const int number = m_fullZones.Size() + 1;
        Opinions opinions;

        m_tetrahedra[i]->AssignZone(number);
        zone.assign(1, m_tetrahedra[i]);
        for (size_t k = 0; k < zone.size(); ++k) {
            auto* t = zone[k];
            Ask(*t, band, opinions);
            for (int face = 0; face < 4; ++face) {
                int faceState = 0;
                t->GetGeomAndSectionNumToFaceAsDone(face, faceState);
                auto* neighbour = faceState == onNoSection ? t->GetAdjacentTetrahedronFromFace(face) : nullptr;
                if (!neighbour || neighbour->IsZoneNumDefined()) continue;
                neighbour->AssignZone(number);
                zone.push_back(neighbour);
            }
        }
        // What one section removes is gone, whatever others keep. Each face is heard by itself: a cell between two
        // sections may have both opinions, and which cells there are is chance. Without one a zone is full, unless it
        // is just the slit between sections that nearly coincide.
        m_fullZones.Append(opinions.empty || (opinions.thin && !opinions.full) ? Empty : Full);
    }
    return S_OK;
}

void ZelVisClipGeomFullZonesGenerator::IsFullOrEmptyAccordingToItsOwnSections(const ZelVisTetrahedron* tetrahedron,
                                                                              int& state)
{
    Opinions opinions;
    if (tetrahedron) Ask(*tetrahedron, 0, opinions);
    state = opinions.empty == opinions.full ? Undecided : opinions.full ? Full : Empty;
}

namespace {
double getWidth(const ZelVisTetrahedron& t, int face)
{
    const ZelVisPolyhedronVertex* corners[3];
    t.GetOthersVertices(face, corners);
    const ZelMathPoint &a = corners[0]->point, &b = corners[1]->point, &c = corners[2]->point;
    const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
    return longest > 0 ? ((b - a) ^ (c - a)).Norm() / longest : 0;
}
}

// A corner within the band of a section has no opinion about its side: rounding may have put it on the wrong one. Nor
// has a face that is no wider: it may lie beyond the end of its section.
void ZelVisClipGeomFullZonesGenerator::Ask(const ZelVisTetrahedron& t, double band, Opinions& opinions) const
{
    ZelRawCollint geometries, sections;
    for (int face = 0; face < 4; ++face) {
        if (t.GetGeomAndSectionNumForFace(face, geometries, sections) != S_OK) return;
        if (geometries.Size() > 0 && getWidth(t, face) < band) continue;
        for (int k = 1; k <= geometries.Size(); ++k) {
            ZelMathPlane plane;
            ZelMathVector clipVector;
            if (geometries[k] >= m_geometries.Count() ||
                m_geometries[geometries[k]]->GetSectionPlane(sections[k], plane, clipVector) != S_OK)
                continue;
            const double d = (t.GetVertices()[face]->point - plane.GetOrigin()) * clipVector,
                         least = band * clipVector.Norm();
            opinions.empty |= d > least;
            opinions.full |= d < -least;
            opinions.thin |= std::abs(d) <= least;
        }
    }
}
