#include "kernel/reps/ZelSurfacicRep.h"

#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numeric>
#include <utility>

using namespace zel;

namespace {
template<class T> const T* At(const std::vector<T>& items, int index)
{
    return index >= 0 && size_t(index) < items.size() ? &items[index] : nullptr;
}

// What was to be added is released when memory is short: the change holds it.
template<class Change> HRESULT Try(Change change)
{
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return change(), S_OK; });
}

SurfacicRepFace TakeFace(Zel3DFaceGP* face, ZelGraphicAttributeSet* set)
{
    return {ZelRef<Zel3DFaceGP>::Take(face), std::unique_ptr<ZelGraphicAttributeSet>(set)};
}

ZelGraphicAttributeSet* SetOf(const ZelGeomGPSet& set, int slot)
{
    return set.HasGASPerGP() ? set.GetGAS(slot) : set.GetGAS();
}

// Where a sub-element lies: a slot of the faces, of the edges or of a GP set.
struct Place {
    enum { Outside, Face, Edge, Element } kind = Outside;
    int slot = -1;
    ZelGeomGPSet* set = nullptr;
};

Place FindPlace(const SurfacicRepGeometry& geometry, int index)
{
    if (index < 0) return {};
    const int faces = int(geometry.faces.size()), edges = int(geometry.edges.size());
    if (index < faces) return {Place::Face, index};
    if ((index -= faces) < edges) return {Place::Edge, index};
    index -= edges;
    for (ZelGeomGPSet* set = geometry.gpSets.get(); set; set = set->GetNext()) {
        if (index < set->GetCount()) return {Place::Element, index, set};
        index -= set->GetCount();
    }
    return {};
}
}

// --- Life ---

ZelSurfacicRep::ZelSurfacicRep() { m_bounds.SetInvalid(1); }
ZelSurfacicRep::ZelSurfacicRep(ZelModelIdentificator& id, void* controller) : Zel3DGeomRep(id, controller)
{
    m_bounds.SetInvalid(1);
}
ZelSurfacicRep::~ZelSurfacicRep() = default;

void ZelSurfacicRep::EmptyInit()
{
    Changed();
    const auto forget = [](SurfacicRepFace& face) {
        face.face.Detach();
        face.attributes.release();
    };
    std::for_each(m_geometry.faces.begin(), m_geometry.faces.end(), forget);
    m_geometry.faces.clear();
    m_geometry.edges.clear();
    m_geometry.gpSets.release();
    m_geometry.vertexBuffer = nullptr;
    if (m_geometry.extras) {
        std::for_each(m_geometry.extras->lods.begin(), m_geometry.extras->lods.end(), forget);
        for (SurfacicRepIsos& isos : m_geometry.extras->isos) {
            isos.lines = nullptr;
            isos.lineCount = 0;
            isos.attributes.release();
        }
        m_geometry.extras.reset();
    }
    m_geometry.merged.reset();
    m_geometry.transparency = SurfacicTransparency::Unknown;
    GeometryChanged();
}

// Callers may write through what they are given.
ZelGraphicAttributeSet* ZelSurfacicRep::LetEdit(const ZelGraphicAttributeSet* held) const
{
    if (!held) return nullptr;
    auto& changed = const_cast<ZelSurfacicRep&>(*this);
    changed.Changed();
    changed.m_geometry.edgeColorsChanged = true;
    changed.m_geometry.transparency = SurfacicTransparency::Unknown;
    return const_cast<ZelGraphicAttributeSet*>(held);
}

SurfacicRepExtras& ZelSurfacicRep::MakeExtras()
{
    if (!m_geometry.extras) m_geometry.extras = std::make_unique<SurfacicRepExtras>();
    return *m_geometry.extras;
}

// --- What is made from faces and edges ---

void ZelSurfacicRep::DropMergedFaces()
{
    Changed();
    if (!m_geometry.merged) return;
    m_geometry.merged->faces.clear();
    m_geometry.merged->facesTried = false;
}

void ZelSurfacicRep::DropMergedEdge()
{
    Changed();
    if (!m_geometry.merged) return;
    m_geometry.merged->outlineBuilder.reset(); // it knows which edges are drawn
    m_geometry.merged->edge = {};
    m_geometry.merged->edgeTried = false;
}

void ZelSurfacicRep::MarkCopied()
{
    m_geometry.copiedChange = ZelVizVertexBuffer::GetLastChange();
    for (const SurfacicRepFace& face : m_geometry.faces)
        if (ZelVizVertexBuffer* const buffer = face.face ? face.face->GetVertexBuffer() : nullptr) buffer->MarkCopied();
}

void ZelSurfacicRep::DropOutdatedCopies()
{
    const auto isNew = [this](unsigned int change) { return int(change - m_geometry.copiedChange) > 0; };
    if (!m_geometry.copiedChange || !isNew(ZelVizVertexBuffer::GetLastChangeOfCopied())) return;
    const bool isOutdated = std::ranges::any_of(m_geometry.faces, [&](const SurfacicRepFace& face) {
        ZelVizVertexBuffer* const buffer = face.face ? face.face->GetVertexBuffer() : nullptr;
        return face.face && (!buffer || isNew(buffer->GetChange()));
    });
    m_geometry.copiedChange = ZelVizVertexBuffer::GetLastChange();
    if (!isOutdated) return;
    DropMergedFaces();
    DropMergedEdge();
    for (ZelGeomGPSet* set = m_geometry.gpSets.get(); set; set = set->GetNext()) set->SetRegroupedLine(nullptr);
}

void ZelSurfacicRep::GeometryChanged()
{
    m_geometry.edgeColorsChanged = true;
    if (MeasuresItself())
        SetInvalid();
    else
        CoverChanged();
}

void ZelSurfacicRep::FacesChanged()
{
    GeometryChanged();
    DropMergedFaces();
    m_geometry.transparency = SurfacicTransparency::Unknown;
    if (m_geometry.merged) m_geometry.merged->outlineBuilder.reset();
}

// --- Faces ---

Zel3DFaceGP* ZelSurfacicRep::GeomFace(const int index) const
{
    const SurfacicRepFace* face = At(m_geometry.faces, index);
    return face ? face->face.Get() : nullptr;
}

const ZelGraphicAttributeSet* ZelSurfacicRep::FindFaceAttribut(int index) const
{
    const SurfacicRepFace* face = At(m_geometry.faces, index);
    return face ? face->attributes.get() : nullptr;
}

ZelGraphicAttributeSet* ZelSurfacicRep::GeomFaceAttribut(const int index) const
{
    return LetEdit(FindFaceAttribut(index));
}

HRESULT ZelSurfacicRep::SetGeomFaceAttribut(const int index, const ZelGraphicAttributeSet& set)
{
    ZelGraphicAttributeSet* held = GeomFaceAttribut(index);
    if (!held) return E_FAIL;
    if (!std::exchange(*held, set).HidesAs(set)) CoverChanged();
    DropMergedFaces();
    m_geometry.edgeColorsChanged = true;
    m_geometry.transparency = SurfacicTransparency::Unknown;
    return S_OK;
}

HRESULT ZelSurfacicRep::AddGeomFace(Zel3DFaceGP* face, ZelGraphicAttributeSet* set)
{
    SurfacicRepFace added = TakeFace(face, set);
    if (!face || !set) return E_FAIL;
    const bool isOfOthers = m_geometry.vertexBuffer && face->GetVertexBuffer() != m_geometry.vertexBuffer;
    if (isOfOthers && ExplodeGeometry() == E_OUTOFMEMORY) return E_OUTOFMEMORY;
    const HRESULT result = Try([&] { m_geometry.faces.push_back(std::move(added)); });
    if (result != S_OK) return result;
    FacesChanged();
    SetIsValidTC(0);
    return S_OK;
}

// --- Edges ---

Zel3DEdgeGP* ZelSurfacicRep::GeomEdge(const int index) const
{
    Zel3DEdgeGP* const* edge = At(m_geometry.edges, index);
    return edge ? *edge : nullptr;
}

HRESULT ZelSurfacicRep::SetGeomEdgesAttribut(const ZelGraphicAttributeSet& set)
{
    Changed();
    m_geometry.edgesAttribute = set;
    return S_OK;
}

HRESULT ZelSurfacicRep::AddGeomEdge(Zel3DEdgeGP* edge)
{
    if (!edge) return E_FAIL;
    const HRESULT result = Try([&] { m_geometry.edges.push_back(edge); });
    if (result == S_OK)
        DropMergedEdge();
    else
        edge->Release();
    return result;
}

// --- Isoparametric lines ---

int ZelSurfacicRep::GeomNumberOfIsos() const { return m_geometry.extras ? int(m_geometry.extras->isos.size()) : 0; }

Zel3DLineGP** ZelSurfacicRep::GeomIso(const int index, int* lineCount) const
{
    const SurfacicRepIsos* isos = m_geometry.extras ? At(m_geometry.extras->isos, index) : nullptr;
    if (lineCount) *lineCount = isos ? isos->lineCount : 0;
    return isos ? isos->lines : nullptr;
}

const ZelGraphicAttributeSet* ZelSurfacicRep::FindIsoAttribut(int index) const
{
    const SurfacicRepIsos* isos = m_geometry.extras ? At(m_geometry.extras->isos, index) : nullptr;
    return isos ? isos->attributes.get() : nullptr;
}

ZelGraphicAttributeSet* ZelSurfacicRep::GeomIsoAttribut(const int index) const
{
    return LetEdit(FindIsoAttribut(index));
}

HRESULT ZelSurfacicRep::AddGeomIso(Zel3DLineGP** lines, ZelGraphicAttributeSet* set, int lineCount)
{
    Changed();
    SurfacicRepIsos added(lines, lineCount, set);
    if (!set || added.lineCount < lineCount) return E_FAIL;
    if (std::find(lines, lines + added.lineCount, nullptr) != lines + added.lineCount) return E_FAIL;
    return Try([&] { MakeExtras().isos.push_back(std::move(added)); });
}

// --- Elements by type ---

ZelGeomGPSet* ZelSurfacicRep::FindGPSet(ZelGeomType type) const
{
    ZelGeomGPSet* set = m_geometry.gpSets.get();
    while (set && set->GetType() != type) set = set->GetNext();
    return set;
}

int ZelSurfacicRep::GeomNumberOfElt(const ZelGeomType type) const
{
    const ZelGeomGPSet* set = FindGPSet(type);
    return set ? set->GetCount() : 0;
}

ZelGraphicPrimitive* ZelSurfacicRep::GeomElt(const ZelGeomType type, const int index) const
{
    const ZelGeomGPSet* set = FindGPSet(type);
    return set ? set->GetGP(index) : nullptr;
}

ZelGraphicAttributeSet* ZelSurfacicRep::GeomEltAttribut(const ZelGeomType type, const int index) const
{
    return LetEdit(FindEltAttribut(type, index));
}

const ZelGraphicAttributeSet* ZelSurfacicRep::FindEltAttribut(ZelGeomType type, int index) const
{
    const ZelGeomGPSet* set = FindGPSet(type);
    return set ? SetOf(*set, index) : nullptr;
}

ZelGraphicAttributeSet* ZelSurfacicRep::GeomEltAttribut(const ZelGeomType type) const
{
    const ZelGeomGPSet* set = FindGPSet(type);
    return LetEdit(set ? set->GetGAS() : nullptr);
}

HRESULT ZelSurfacicRep::SetGeomEltAttribut(const ZelGeomType type, const ZelGraphicAttributeSet& set)
{
    Changed();
    ZelGeomGPSet* holder = FindGPSet(type);
    if (!holder || holder->HasGASPerGP()) return E_FAIL;
    m_geometry.edgeColorsChanged = true;
    return holder->SetGAS(new ZelGraphicAttributeSet(set));
}

HRESULT ZelSurfacicRep::AddGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, ZelGraphicAttributeSet* set)
{
    Changed();
    if (!gp) return E_FAIL;
    ZelGeomGPSet *before = nullptr, *holder = m_geometry.gpSets.get();
    for (; holder && holder->GetType() < type; holder = holder->GetNext()) before = holder;

    if (holder && holder->GetType() == type) {
        const HRESULT result = holder->Reallocate(holder->GetCount() + 1);
        if (result != S_OK) return result;
    } else {
        ZelGeomGPSet* made = ZelGeomGPSet::Allocate(1, type);
        if (!made) return E_OUTOFMEMORY;
        made->SetNext(holder);
        if (before)
            before->SetNext(made);
        else
            SetGeomGPSet(made);
        holder = made;
    }

    const int slot = holder->GetCount() - 1;
    holder->SetGP(slot, gp);
    GeometryChanged();
    if (!set) return S_OK;
    return holder->HasGASPerGP() ? holder->SetGAS(slot, set) : holder->SetGAS(set);
}

HRESULT ZelSurfacicRep::ReplaceGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, const int index)
{
    Changed();
    ZelGeomGPSet* set = FindGPSet(type);
    const HRESULT result = gp && set ? set->SetGP(index, gp) : E_FAIL;
    if (result == S_OK) GeometryChanged();
    return result;
}

ZelGeomGPSet* ZelSurfacicRep::GetGeomGPSet()
{
    Changed();
    return m_geometry.gpSets.get();
}

HRESULT ZelSurfacicRep::SetGeomGPSet(ZelGeomGPSet* head)
{
    Changed();
    m_geometry.gpSets.release();
    m_geometry.gpSets.reset(head);
    GeometryChanged();
    return S_OK;
}

// --- Levels of detail ---

int ZelSurfacicRep::NumberOfLODs() const { return m_geometry.extras ? int(m_geometry.extras->lods.size()) : 0; }

Zel3DFaceGP* ZelSurfacicRep::LODFace(const int index) const
{
    const SurfacicRepLOD* lod = m_geometry.extras ? At(m_geometry.extras->lods, index) : nullptr;
    return lod ? lod->face.Get() : nullptr;
}

const ZelGraphicAttributeSet* ZelSurfacicRep::FindLODFaceAttribut(int index) const
{
    const SurfacicRepLOD* lod = m_geometry.extras ? At(m_geometry.extras->lods, index) : nullptr;
    return lod ? lod->attributes.get() : nullptr;
}

ZelGraphicAttributeSet* ZelSurfacicRep::LODFaceAttribut(const int index) const
{
    return LetEdit(FindLODFaceAttribut(index));
}

float ZelSurfacicRep::LODSag(const int index) const
{
    const SurfacicRepLOD* lod = m_geometry.extras ? At(m_geometry.extras->lods, index) : nullptr;
    return lod ? lod->sag : 0;
}

HRESULT ZelSurfacicRep::AddLOD(Zel3DFaceGP* face, ZelGraphicAttributeSet* set, const float sag)
{
    Changed();
    SurfacicRepLOD added{TakeFace(face, set), sag};
    if (!face || !set || sag < 0) return E_FAIL;
    const bool isOfOthers = m_geometry.vertexBuffer && face->GetVertexBuffer() != m_geometry.vertexBuffer;
    if (isOfOthers && ExplodeGeometry() == E_OUTOFMEMORY) return E_OUTOFMEMORY;
    SetIsValidTC(0);
    return Try([&] { MakeExtras().lods.push_back(std::move(added)); });
}

void ZelSurfacicRep::CleanLODs()
{
    Changed();
    if (m_geometry.extras) m_geometry.extras->lods.clear();
}

int LOD_Field(int level) { return level >= 0 && level < 8 ? 4 << level : 0; }

// --- By sub-element number ---

int ZelSurfacicRep::GetNumberOfGeomElements() const
{
    size_t count = m_geometry.faces.size() + m_geometry.edges.size();
    for (const ZelGeomGPSet* set = m_geometry.gpSets.get(); set; set = set->GetNext()) count += set->GetCount();
    return int(count);
}

ZelGraphicPrimitive* ZelSurfacicRep::GetGeomElement(int index)
{
    const Place place = FindPlace(m_geometry, index);
    switch (place.kind) {
    case Place::Face: return m_geometry.faces[place.slot].face.Get();
    case Place::Edge: return m_geometry.edges[place.slot];
    case Place::Element: return place.set->GetGP(place.slot);
    case Place::Outside: break;
    }
    return nullptr;
}

int ZelSurfacicRep::GetGeomIndex(const ZelGraphicPrimitive* gp)
{
    int index = 0;
    for (const SurfacicRepFace& face : m_geometry.faces) {
        if (face.face.Get() == gp) return index;
        ++index;
    }
    for (const Zel3DEdgeGP* edge : m_geometry.edges) {
        if (edge == gp) return index;
        ++index;
    }
    for (const ZelGeomGPSet* set = m_geometry.gpSets.get(); set; set = set->GetNext())
        for (int i = 0; i < set->GetCount(); ++i, ++index)
            if (set->GetGP(i) == gp) return index;
    return -1;
}

void ZelSurfacicRep::SetGeomElement(int index, ZelGraphicPrimitive* gp)
{
    Changed();
    const Place place = FindPlace(m_geometry, index);
    switch (place.kind) {
    case Place::Face:
        m_geometry.faces[place.slot].face = ZelRef<Zel3DFaceGP>::Take(static_cast<Zel3DFaceGP*>(gp));
        FacesChanged();
        SetIsValidTC(0);
        break;
    case Place::Edge:
        if (Zel3DEdgeGP* former = std::exchange(m_geometry.edges[place.slot], static_cast<Zel3DEdgeGP*>(gp)))
            former->Release();
        DropMergedEdge();
        break;
    case Place::Element:
        place.set->SetGP(place.slot, gp);
        GeometryChanged();
        break;
    case Place::Outside: break;
    }
}

ZelGraphicAttributeSet* ZelSurfacicRep::GetGraphicAttribut(int index)
{
    Changed();
    const Place place = FindPlace(m_geometry, index);
    switch (place.kind) {
    case Place::Face: return m_geometry.faces[place.slot].attributes.get();
    case Place::Edge: return &m_geometry.edgesAttribute;
    case Place::Element: return SetOf(*place.set, place.slot);
    case Place::Outside: break;
    }
    return nullptr;
}

HRESULT ZelSurfacicRep::GetGraphicAttribut(int index, ZelGraphicAttributeSet& set)
{
    const ZelGraphicAttributeSet* held = GetGraphicAttribut(index);
    if (!held) return E_FAIL;
    set = *held;
    return S_OK;
}

HRESULT ZelSurfacicRep::SetGraphicAttribut(int index, const ZelGraphicAttributeSet& set)
{
    Changed();
    if (index < GeomNumberOfFaces()) return SetGeomFaceAttribut(index, set);
    ZelGraphicAttributeSet* held = GetGraphicAttribut(index);
    if (!held) return E_FAIL;
    *held = set;
    m_geometry.edgeColorsChanged = true;
    return S_OK;
}

int ZelSurfacicRep::GetGPDimension(int index) const
{
    const Place place = FindPlace(m_geometry, index);
    if (place.kind == Place::Outside) return -1;
    if (place.kind != Place::Element) return place.kind == Place::Face ? 2 : 1;
    const ZelGeomType type = place.set->GetType();
    if (type == ZelGeomOthers) return 2;
    return type <= ZelGeomSmoothEdges || type == ZelGeomCurves ? 1 : 0;
}

// --- Bounds ---

namespace {
// How far a part of a solid reaches: not beyond its box, nor beyond its sphere.
struct Extent {
    ZelMathPointf low, high, center;
    float radius;
    Zel3DBoundingGP* face = nullptr; // null: a point

    explicit Extent(const float* point) : low(point[0], point[1], point[2]), high(low), center(low), radius(0) {}
    explicit Extent(Zel3DBoundingGP& face) : Extent(face.GetSphereCenter())
    {
        this->face = &face;
        radius = face.GetSphereRadius();
        const float *const middle = face.GetBoxCenter(), *const half = face.GetHalfExtents();
        const bool hasBox = half[0] > 0 || half[1] > 0 || half[2] > 0;
        const ZelMathVectorf reach =
            hasBox ? ZelMathVectorf(half[0], half[1], half[2]) : ZelMathVectorf(radius, radius, radius);
        const ZelMathPointf box = hasBox ? ZelMathPointf(middle[0], middle[1], middle[2]) : center;
        low = box - reach;
        high = box + reach;
    }
    float GetReach(const ZelMathPointf& from) const
    {
        const float x = std::max(high.x - from.x, from.x - low.x), y = std::max(high.y - from.y, from.y - low.y),
                    z = std::max(high.z - from.z, from.z - low.z);
        return std::min(std::hypot(x, y, z), center.DistanceTo(from) + radius);
    }
    // Round faces reach less far than their box and their sphere: then the corners of triangles decide.
    bool LiesWithin(float distance, const ZelMathPointf& from) const
    {
        if (GetReach(from) <= distance) return true;
        if (!face) return false;
        const Mesh mesh(*face);
        bool isWithin = mesh.GetVertices() != nullptr;
        mesh.ForEachTriangle([&](auto... corners) {
            isWithin = isWithin && ((from.DistanceTo(mesh.Point(corners)) <= distance) && ...);
        });
        return isWithin;
    }
};

template<class Visit> void ForEachExtent(const SurfacicRepGeometry& geometry, Visit visit) // edges lie on faces
{
    const auto visitPoints = [&](const float* points, int count) {
        for (int i = 0; points && i < count; ++i) visit(Extent(points + 3 * size_t(i)));
    };
    for (const SurfacicRepFace& face : geometry.faces)
        if (face.face && face.face->GetSphereRadius() > 0) visit(Extent(*face.face)); // else it is empty
    for (const ZelGeomGPSet* set = geometry.gpSets.get(); set; set = set->GetNext())
        for (int i = 0; i < set->GetCount(); ++i) {
            const ZelGraphicPrimitive* gp = set->GetGP(i);
            if (const auto* line = dynamic_cast<const Zel3DLineGP*>(gp))
                visitPoints(line->GetPoints(), line->GetNumberOfPoints());
            else if (const auto* marker = dynamic_cast<const Zel3DMarkerGP*>(gp))
                visitPoints(marker->GetPoints(), marker->GetNumberOfPoints());
        }
}
}

bool ZelSurfacicRep::MeasuresItself() const
{
    return m_bounds.GetState() == ZelBoundingElement::Empty ||
           (m_bounds.radius == m_geometry.measuredRadius && m_bounds.center == m_geometry.measuredCenter);
}

void ZelSurfacicRep::GoOnMeasuring()
{
    if (!m_bounds.IsFinite()) return;
    const Zel3DBoundingSphere stored = std::exchange(m_bounds, {});
    ComputeBoundingElement(0);
    if (stored.radius > 2 * m_bounds.radius) { // given: releases have measured in different ways, but none that far off
        m_bounds = stored;
        return;
    }
    // Older releases have kept the bounds of solids that grew, or have taken small faces for points.
    bool holdsAll = true;
    constexpr float rounding = 1.001f;
    ForEachExtent(m_geometry, [&](const Extent& part) {
        holdsAll = holdsAll && part.LiesWithin(rounding * stored.radius, stored.center);
    });
    if (!holdsAll) return;
    m_bounds = stored;
    m_geometry.measuredCenter = stored.center;
    m_geometry.measuredRadius = stored.radius;
}

void ZelSurfacicRep::ComputeBoundingElement(int)
{
    if (!MeasuresItself()) return m_bounds.SetInvalid(0);
    ZelMathPointf low, high;
    bool isEmpty = true;
    ForEachExtent(m_geometry, [&](const Extent& part) {
        if (std::exchange(isEmpty, false)) low = part.low, high = part.high;
        low = {std::min(low.x, part.low.x), std::min(low.y, part.low.y), std::min(low.z, part.low.z)};
        high = {std::max(high.x, part.high.x), std::max(high.y, part.high.y), std::max(high.z, part.high.z)};
    });
    Zel3DBoundingSphere total;
    if (!isEmpty) {
        total = {low + 0.5f * (high - low), 0, 0};
        ForEachExtent(m_geometry,
                      [&](const Extent& part) { total.radius = std::max(total.radius, part.GetReach(total.center)); });
    }
    m_geometry.measuredCenter = total.center;
    m_geometry.measuredRadius = total.radius;
    total.SetInvalid(0);
    m_bounds = total;
}

// --- Vertex buffer ---

void ZelSurfacicRep::SetVertexBuffer(ZelVizVertexBuffer* buffer)
{
    Changed();
    if (buffer == m_geometry.vertexBuffer) return;
    if (buffer) buffer->AddRef();
    if (m_geometry.vertexBuffer) m_geometry.vertexBuffer->Release();
    m_geometry.vertexBuffer = buffer;
}

int ZelSurfacicRep::GetNumberOfVertices() const
{
    return m_geometry.vertexBuffer ? int(3 * m_geometry.vertexBuffer->GetNumberOfVertices()) : 0;
}

int ZelSurfacicRep::GetNumberOfNormals() const
{
    return m_geometry.vertexBuffer ? int(3 * m_geometry.vertexBuffer->GetNumberOfNormals()) : 0;
}

float* ZelSurfacicRep::GetVertices() const
{
    return m_geometry.vertexBuffer ? m_geometry.vertexBuffer->GetVertices() : nullptr;
}

float* ZelSurfacicRep::GetNormals() const
{
    return m_geometry.vertexBuffer ? m_geometry.vertexBuffer->GetNormals() : nullptr;
}

// --- Texture coordinates and silhouette ---

int ZelSurfacicRep::IsUVMeshToCompute() const
{
    for (const SurfacicRepFace& face : m_geometry.faces) {
        if (!face.face) continue;
        int allocated = 0, uvFloats = 0;
        float* uv = nullptr;
        face.face->GetUV(&allocated, &uv, &uvFloats);
        const bool missing = !uv;
        face.face->ClearUV(&allocated, &uv, &uvFloats);
        if (missing) return 1;
    }
    return 0;
}

void ZelSurfacicRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (mapping) UpdateTexturesAs(*this, *mapping);
}

void ZelSurfacicRep::UpdateTexturesAs(const ZelSurfacicRep& original, ZelMappingOperator& mapping)
{
    const bool stripped = m_geometry.vertexBuffer != nullptr;
    // A shared buffer can't tell which faces its vertices belong to.
    if (stripped && Explode(false) == E_OUTOFMEMORY) return;
    for (int i = 0; i < NumberOfLODs(); ++i) LODFace(i)->ComputeTextureCoordinates(mapping);
    for (int i = 0; i < GeomNumberOfFaces(); ++i)
        if (Zel3DFaceGP* face = GeomFace(i)) face->ComputeTextureCoordinates(&mapping, original.GetFaceObject(i));
    DropMergedFaces();
    if (stripped && !m_geometry.vertexBuffer) StripGeometry();
}

std::vector<const Zel3DEdgeGP*> ZelSurfacicRep::FindEdges() const
{
    std::vector<const Zel3DEdgeGP*> edges(m_geometry.edges.begin(), m_geometry.edges.end());
    for (const ZelGeomGPSet* set = FindFirstGPSet(); set; set = set->GetNext())
        for (int i = 0; i < set->GetCount(); ++i) edges.push_back(dynamic_cast<const Zel3DEdgeGP*>(set->GetGP(i)));
    return edges;
}

void ZelSurfacicRep::FindOutside(bool forSingleEdges)
{
    if (!forSingleEdges) return;
    const std::scoped_lock lock(RepDrawing::GetLock(*this));
    const std::vector<const Zel3DEdgeGP*> edges = FindEdges();
    const bool isSolid = m_geometry.IsSolid();
    const std::vector<ZelMathVectorf> outwards =
        isSolid ? Zel3DEdgeGP::GetOutwards(edges) : std::vector<ZelMathVectorf>();
    auto outward = outwards.begin();
    for (const Zel3DEdgeGP* edge : edges) {
        if (!edge || !edge->GetVizEdge()) continue;
        const auto end = outward + (isSolid ? edge->GetSize() : 0);
        edge->GetVizEdge()->SetOutward(MakeOutward(std::accumulate(outward, end, ZelMathVectorf())));
        outward = end;
    }
}

const ZelOutlineBuilder* ZelSurfacicRep::GetOutlineBuilder()
{
    const std::scoped_lock lock(RepDrawing::GetLock(*this));
    SurfacicRepMerged& merged = m_geometry.GetMerged();
    if (!merged.outlineBuilder) {
        std::vector<Zel3DBoundingGP*> faces;
        for (const SurfacicRepFace& face : m_geometry.faces)
            if (face.face) faces.push_back(face.face.Get());
        DropOutdatedCopies();
        MarkCopied();
        merged.outlineBuilder.reset(new ZelOutlineBuilder(faces, m_geometry.edges, {}, IsSolid()));
    }
    return merged.outlineBuilder.get();
}
