/*
 * Decides for the faces of the tetrahedra on which sections they lie, and collects the cells that
 * have such a face. Geometries are set before tetrahedra, since new geometries drop the cells; the
 * result is then computed on demand. A face is examined from the cell that comes first, and the
 * answer is written to the cells on both sides. The three lists hold references on their items.
 */
#include "kernel/clipping/ZelVisClipGeomLimTetrahedraGenerator.h"

#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

namespace {
enum FaceState { NotExamined = 0, OnNoSection = 1, OnSection = 2 };
constexpr int sidesOfCube = 6;
}

ZelVisClipGeomLimTetrahedraGenerator::~ZelVisClipGeomLimTetrahedraGenerator()
{
    EmptyClippingGeomList();
    EmptyLimitrophTetrahedron();
    EmptyTetrahedron();
}

void ZelVisClipGeomLimTetrahedraGenerator::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }
void ZelVisClipGeomLimTetrahedraGenerator::EmptyLimitrophTetrahedron() { ZelVisReleaseAll(m_limitroph); }
void ZelVisClipGeomLimTetrahedraGenerator::EmptyTetrahedron() { ZelVisReleaseAll(m_tetrahedra); }

HRESULT ZelVisClipGeomLimTetrahedraGenerator::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    EmptyLimitrophTetrahedron();
    EmptyTetrahedron();
    return S_OK;
}

HRESULT ZelVisClipGeomLimTetrahedraGenerator::SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra)
{
    ZelVisHoldAll(m_tetrahedra, tetrahedra);
    EmptyLimitrophTetrahedron();
    return S_OK;
}

HRESULT ZelVisClipGeomLimTetrahedraGenerator::GetLimitrophTetrahedronList(list<ZelVisTetrahedron>& tetrahedra)
{
    // An empty result isn't remembered: with no limitroph cell the computation runs again at the
    // next call.
    const HRESULT result = m_limitroph.Count() ? S_OK : ComputeLimitrophTetrahedronList();
    tetrahedra = m_limitroph;
    // The assignment copied bare pointers, so the caller's references are added here.
    ZelVisShareAll(tetrahedra);
    return result;
}

HRESULT ZelVisClipGeomLimTetrahedraGenerator::ComputeLimitrophTetrahedronList()
{
    if (m_tetrahedra.Count() == 0) return E_FAIL;
    // A pass of its own, since ExamineFace also writes into neighbours further on in the list, and
    // initialising those afterwards could undo the inherited answer.
    for (int i = 0; i < m_tetrahedra.Count(); ++i) m_tetrahedra[i]->InitForFullZoneComputing();

    for (int i = 0; i < m_tetrahedra.Count(); ++i) {
        auto* t = m_tetrahedra[i];
        for (int face = 0; face < 4; ++face) {
            int state = NotExamined;
            t->GetGeomAndSectionNumToFaceAsDone(face, state);
            if (state == NotExamined) ExamineFace(*t, face);
        }
    }
    return S_OK;
}

// A face lies on a section when its corners do and the geometry finds it inside the section's extent.
void ZelVisClipGeomLimTetrahedraGenerator::ExamineFace(ZelVisTetrahedron& t, int face)
{
    const ZelVisPolyhedronVertex* corners[3];
    t.GetOthersVertices(face, corners);
    ZelRawCollint geometries, sections;
    // A face lies on a section only if all three corners do, so the pairs of one corner suffice as
    // candidates.
    for (unsigned int pair : corners[0]->GetPairs()) {
        if (!corners[1]->IsInsideSection(pair) || !corners[2]->IsInsideSection(pair)) continue;
        int g = 0, s = 0;
        corners[0]->ConvertGeomAndSectionNum(pair, g, s);
        // The number after the last geometry stands for the surrounding cube, with sides 0 to 5.
        const bool onCube = g == m_geometries.Count() && s < sidesOfCube;
        const bool onSection = g < m_geometries.Count() &&
                               m_geometries[g]->IsTriangleInsideSection(g, s, corners[0], corners[1], corners[2]);
        if (!onCube && !onSection) continue;

        // By rising numbers, since triangles of a surface merge when their lists are equal.
        int at = 1;
        while (at <= geometries.Size() && (geometries[at] < g || (geometries[at] == g && sections[at] < s))) ++at;
        if (at <= geometries.Size() && geometries[at] == g && sections[at] == s) continue;
        // Positions count from 1, and both lists stay in step. With (0, 2) and (1, 0) present, (0,
        // 5) goes to position 2.
        geometries.InsertAt(at, g);
        sections.InsertAt(at, s);
    }

    // The cell behind the face inherits the answer.
    for (auto* cell : {&t, t.GetAdjacentTetrahedronFromFace(face)}) {
        if (!cell) continue;
        // The face is given by its corners, as its number may differ in the neighbour. An empty
        // answer is written too, so that the face counts as examined.
        cell->SetGeomAndSectionNumToFaceAsDone(corners, geometries, sections);
        if (geometries.Size() && !cell->IsListedAsLimitroph()) {
            cell->SetListedAsLimitroph();
            m_limitroph.Append(cell);
            cell->AddRef();
        }
    }
}
