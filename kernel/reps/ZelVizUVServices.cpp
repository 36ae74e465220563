#include "kernel/reps/ZelVizUVServices.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/ZelVisMeasurableGP.h"
#include "kernel/reps/ZelMeshRefiner.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelRefinementLevel.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/uv/ZelUVCone.h"
#include "kernel/uv/ZelUVCylinder.h"
#include "kernel/uv/ZelUVPlane.h"
#include "kernel/uv/ZelUVSphere.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <unordered_map>
#include <vector>

using namespace zel;

// --- The coarse mesh, and a finer one ---

HRESULT ZelVizCreateMesh0RefinementLevel(ZelVizUV3DRep& rep, ZelVizRefinementLevel& level)
{
    level.SetVertexBuffer(rep.GetVertexBuffer());
    for (const ZelGeomType type : {ZelGeomBorderEdges, ZelGeomInnerEdges, ZelGeomSmoothEdges, ZelGeomCurves,
                                   ZelGeomOthers, ZelGeomFaces, ZelGeomRepEdges})
        if (const ZelVizPrimitiveSet* set = rep.FindPrimitiveSet(type))
            for (unsigned int i = 0; i < set->GetCount(); ++i) level.AddPrimitive(type, set->GetPrimitive(i));
    return S_OK;
}

HRESULT ZelVizCreateMesh0RefinementLevel(ZelVizMonoWireRep& rep, ZelVizRefinementLevel& level)
{
    level.AddPrimitive(ZelGeomCurves, rep.GetWireEdge());
    return S_OK;
}

namespace {
template<class Rep> HRESULT Refine(Rep& rep, ZelVizRefinementLevel& refined)
{
    ZelMeshRefiner* const refiner = ZelMeshRefiner::GetRefiner();
    if (!refiner) return E_FAIL;
    ZelVizRefinementLevel mesh0;
    ZelVizCreateMesh0RefinementLevel(rep, mesh0);
    float quality = 0;
    void* data = nullptr;
    ZelRep* unused = nullptr;
    const HRESULT result = refiner->RefineMesh(0, 7, mesh0, refined, quality, data, unused);
    if (data) refiner->ReleaseRefinementData(data);
    return result;
}
}

HRESULT ZelVizUVRefine(ZelVizUV3DRep& rep, ZelVizRefinementLevel& refined, float& sag)
{
    sag = rep.GetSag();
    return Refine(rep, refined);
}

HRESULT ZelVizUVRefine(ZelVizMonoWireRep& rep, ZelVizRefinementLevel& refined, float& sag)
{
    sag = rep.GetMesh0Quality();
    return Refine(rep, refined);
}

// --- Measurable geometry ---

HRESULT ZelVizUVDecorate(ZelUVGeometry& geometry, ZelGraphicPrimitive& primitive)
{
    ZelVisMeasurableGP measurable(&primitive);
    if (const auto cylinder = ZelRef<ZelUVCylinder>::Take(geometry.GetCylinder()))
        return measurable.SetCylinder(cylinder->GetCenter(), cylinder->GetAxis(), cylinder->GetRadius());
    if (const auto cone = ZelRef<ZelUVCone>::Take(geometry.GetCone()))
        return measurable.SetCone(cone->GetApex(), cone->GetAxis(), cone->GetHalfAngle());
    if (const auto circle = ZelRef<ZelUVCircle>::Take(geometry.GetCircle()))
        return measurable.SetCircle(circle->GetCenter(), circle->GetAxis(), circle->GetRadius());
    ZelMathPoint origin;
    ZelMathDirection u, v, w;
    if (const auto plane = ZelRef<ZelUVPlane>::Take(geometry.GetPlane())) {
        const HRESULT result = plane->GetAxisSystem(origin, u, v, w);
        return result == S_OK ? measurable.SetPlane(ZelMathPlane(origin, w)) : result;
    }
    if (const auto sphere = ZelRef<ZelUVSphere>::Take(geometry.GetSphere()))
        return measurable.SetSphere(sphere->GetCenter(), sphere->GetRadius());
    return E_FAIL;
}

// --- Classic reps ---

namespace {
void Decorate(ZelVizPrimitive* source, ZelGraphicPrimitive& primitive)
{
    if (const auto geometry = ZelRef<ZelUVGeometry>::Take(source ? source->GetGeometry() : nullptr))
        ZelVizUVDecorate(*geometry, primitive);
}

void CopyLook(ZelRep& from, Zel3DRep& to)
{
    to.SetBoundingElement(static_cast<Zel3DRep&>(from).GetBoundingElement());
    to.SetGraphicAttributes(ZelVisuRepAppearAnimation::GetOwnLook(from).attributes);
    to.SetGqmId(from.GetGqmId());
}

Zel3DLineGP* MakeLine(const ZelViz3DLine& line)
{
    return new Zel3DLineGP(line.GetPoints(), int(line.GetNumberOfPoints()), 1, int(line.GetLineType()));
}

Zel3DMarkerGP* MakeMarker(const ZelViz3DMarker& marker)
{
    return new Zel3DMarkerGP(marker.GetPoints(), marker.GetNumberOfPoints(), marker.GetSymbolType(), 1);
}

// Makes a solid of the refined primitives of a UV rep, each with the look and the geometry of the coarse one.
class SolidMaker {
public:
    SolidMaker(ZelVizUV3DRep& rep, ZelVizRefinementLevel& refined, ZelSurfacicRep& solid)
        : m_rep(rep), m_refined(refined), m_solid(solid)
    {
    }
    void Make()
    {
        m_solid.SetVertexBuffer(m_refined.GetVertexBuffer());
        CopyLook(m_rep, m_solid);
        ForEach(ZelGeomFaces, [this](auto& face, auto* fine, auto look) { AddFace(face, fine, std::move(look)); });
        for (const ZelGeomType type : {ZelGeomBorderEdges, ZelGeomInnerEdges, ZelGeomSmoothEdges})
            ForEach(type, [=, this](auto& edge, auto* fine, auto look) { AddEdge(type, edge, fine, std::move(look)); });
        ForEach(ZelGeomCurves, [this](auto& line, auto* fine, auto look) { AddLine(line, fine, std::move(look)); });
        for (int type = ZelGeomPoints; type <= ZelGeomSinglePoints; ++type)
            ForEach(ZelGeomType(type), [=, this](auto& marker, auto*, auto look) {
                AddMarker(ZelGeomType(type), marker, std::move(look));
            });
    }

private:
    using Look = std::unique_ptr<ZelGraphicAttributeSet>;

    // Calls add(primitive, the refined one or null, look). A level has no empty places.
    template<class Add> void ForEach(ZelGeomType type, Add add)
    {
        ZelVizPrimitiveSet* const set = m_rep.FindPrimitiveSet(type);
        unsigned int place = 0;
        for (unsigned int i = 0; set && i < set->GetCount(); ++i) {
            ZelVizPrimitive* const primitive = set->GetPrimitive(i);
            if (!primitive) continue;
            const ZelGraphicAttributeSet* const look = set->GetGraphicAttributeSet(i);
            add(*primitive, m_refined.GetPrimitive(type, place++),
                look ? std::make_unique<ZelGraphicAttributeSet>(*look) : std::make_unique<ZelGraphicAttributeSet>());
        }
    }

    void AddFace(ZelVizPrimitive& face, ZelVizPrimitive* fine, Look look)
    {
        if (!fine) return;
        ZelVizVertexBuffer* const buffer = m_refined.GetVertexBuffer();
        if (!buffer || static_cast<ZelViz3DFace*>(fine)->GetMaxIndex() >= buffer->GetNumberOfVertices())
            return fine->Destroy(); // damaged
        auto* const gp = new Zel3DFaceGP;
        gp->SetVizPrimitive(fine, 0);
        gp->SetVertexBuffer(m_refined.GetVertexBuffer());
        gp->ComputeBox();
        Decorate(&face, *gp);
        if (m_solid.AddGeomFace(gp, look.release()) != S_OK) throw std::bad_alloc(); // the face has ended
        m_faces[static_cast<ZelViz3DFace*>(fine)] = gp;
    }

    void AddEdge(ZelGeomType type, ZelVizPrimitive& edge, ZelVizPrimitive* fine, Look look)
    {
        if (!fine) return;
        auto& fineEdge = static_cast<ZelViz3DEdge&>(*fine);
        ZelViz3DFace* sides[2] = {};
        const auto faceOf = [this](ZelViz3DFace* side) {
            const auto found = m_faces.find(side);
            return found == m_faces.end() ? nullptr : found->second;
        };
        fineEdge.GetAdjacentFaces(sides[0], sides[1]);
        Zel3DFaceGP *first = faceOf(sides[0]), *second = faceOf(sides[1]);
        if (!first) std::swap(first, second); // whose vertices the edge refers to
        if (first) {
            auto* const gp = new Zel3DEdgeGP(first, second, nullptr, 0);
            gp->SetVizPrimitive(fine, 0);
            Decorate(&edge, *gp);
            m_solid.AddGeomElt(type, gp, look.release());
            return;
        }
        AddLoose(type, edge, fineEdge.GetIndices(), std::move(look));
        fine->Destroy();
    }

    // An edge without faces is a line.
    void AddLoose(ZelGeomType type, ZelVizPrimitive& edge, const IndexList& indices, Look look)
    {
        ZelVizVertexBuffer* const buffer = m_refined.GetVertexBuffer();
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        std::vector<float> points;
        for (unsigned int i = 0; vertices && i < indices.count; ++i)
            if (indices.Vertex(i) < buffer->GetNumberOfVertices())
                points.insert(points.end(), vertices + indices.Offset(i), vertices + indices.Offset(i) + 3);
        if (points.empty()) return;
        auto* const line = new Zel3DLineGP(points.data(), int(points.size() / 3), 1, ZelLineOpen);
        Decorate(&edge, *line);
        m_solid.AddGeomElt(type, line, look.release());
    }

    void AddLine(ZelVizPrimitive& line, ZelVizPrimitive* fine, Look look)
    {
        Zel3DLineGP* const gp = MakeLine(static_cast<ZelViz3DLine&>(fine ? *fine : line));
        Decorate(&line, *gp);
        m_solid.AddGeomElt(ZelGeomCurves, gp, look.release());
        if (fine && fine != &line) fine->Destroy();
    }

    void AddMarker(ZelGeomType type, ZelVizPrimitive& marker, Look look)
    {
        Zel3DMarkerGP* gp = nullptr;
        if (const auto* indexed = dynamic_cast<ZelVizIndexed3DMarker*>(&marker)) {
            ZelVizVertexBuffer* const buffer = m_rep.GetVertexBuffer();
            if (!buffer || !buffer->GetVertices() || indexed->GetVertex() >= buffer->GetNumberOfVertices()) return;
            gp = new Zel3DMarkerGP(buffer->GetVertices() + 3 * size_t(indexed->GetVertex()), 1,
                                   indexed->GetSymbolType(), 1);
        } else {
            gp = MakeMarker(static_cast<ZelViz3DMarker&>(marker));
        }
        m_solid.AddGeomElt(type, gp, look.release());
    }

    ZelVizUV3DRep& m_rep;
    ZelVizRefinementLevel& m_refined;
    ZelSurfacicRep& m_solid;
    std::unordered_map<const ZelViz3DFace*, Zel3DFaceGP*> m_faces; // by their refined ones
};
}

HRESULT ZelVizCreateSurfacicRepFromRefinedUVRep(ZelVizUV3DRep& rep, ZelVizRefinementLevel& refined,
                                                ZelSurfacicRep*& created)
{
    created = new ZelSurfacicRep;
    SolidMaker(rep, refined, *created).Make();
    return S_OK;
}

HRESULT ZelVizCreateMonoWireRepFromRefinedUVRep(ZelVizMonoWireRep& rep, ZelVizRefinementLevel& refined,
                                                ZelMonoWireRep*& created)
{
    created = new ZelMonoWireRep;
    CopyLook(rep, *created);
    const ZelGraphicAttributeSet &edgeLook = *rep.GetWireEdgeAttributes(), &pointLook = *rep.GetWirePointsAttributes();
    auto* const fine = static_cast<ZelViz3DLine*>(refined.GetPrimitive(ZelGeomCurves, 0));
    if (const ZelViz3DLine* const line = fine ? fine : rep.GetWireEdge()) {
        Zel3DLineGP* const gp = MakeLine(*line);
        Decorate(rep.GetWireEdge(), *gp);
        created->AddGeomElt(ZelGeomCurves, gp, new ZelGraphicAttributeSet(edgeLook));
        if (fine && fine != rep.GetWireEdge()) fine->Destroy();
    }
    for (const ZelViz3DMarker* marker : {rep.GetFirstPoint(), rep.GetLastPoint()})
        if (marker) created->AddGeomElt(ZelGeomPoints, MakeMarker(*marker), new ZelGraphicAttributeSet(pointLook));
    created->SetGeomEltAttribut(ZelGeomPoints, pointLook);
    return S_OK;
}

namespace {
// Edges of no type, which classic reps don't take
template<class Rep> void EndLeftEdges(Rep& rep, ZelVizRefinementLevel& refined)
{
    ZelVizRefinementLevel coarse;
    ZelVizCreateMesh0RefinementLevel(rep, coarse);
    for (unsigned int i = 0; i < refined.GetNbEdges(); ++i)
        if (refined.GetEdge(i) != coarse.GetEdge(i)) refined.GetEdge(i)->Destroy();
}

template<class Rep, class Result>
ZelRep* Convert(Rep& rep, float& sag, HRESULT (*create)(Rep&, ZelVizRefinementLevel&, Result*&))
{
    ZelVizRefinementLevel refined;
    Result* created = nullptr;
    if (ZelVizUVRefine(rep, refined, sag) < 0 || create(rep, refined, created) < 0) return nullptr;
    EndLeftEdges(rep, refined);
    created->SetGeomSag(sag);
    return created;
}
}

ZelRep* ZelVizConvertUVRepToStdRep(ZelRep& rep, float& sag)
{
    if (rep.IsAKindOf(ZelVizUV3DRep::MetaObject()))
        return Convert(static_cast<ZelVizUV3DRep&>(rep), sag, ZelVizCreateSurfacicRepFromRefinedUVRep);
    if (rep.IsAKindOf(ZelVizMonoWireRep::MetaObject()))
        return Convert(static_cast<ZelVizMonoWireRep&>(rep), sag, ZelVizCreateMonoWireRepFromRefinedUVRep);
    return nullptr;
}

// --- What a rep holds ---

HRESULT ZelVizIsABody(ZelRep& rep)
{
    const bool isBody = rep.IsAKindOf(ZelVizUV3DRep::MetaObject()) || rep.IsAKindOf(ZelVizMonoWireRep::MetaObject());
    return isBody ? S_OK : E_FAIL;
}

HRESULT ZelVizGetRepInfo(ZelRep& rep, ZelVizRepInfo& info)
{
    info = {};
    if (ZelVizIsABody(rep) != S_OK) return E_FAIL;
    if (rep.IsAKindOf(ZelVizMonoWireRep::MetaObject())) {
        info.curves = 1;
        info.points[0] = 2;
        return S_OK;
    }
    const auto& solid = static_cast<ZelVizUV3DRep&>(rep);
    const auto count = [&solid](int type) {
        const ZelVizPrimitiveSet* const set = solid.FindPrimitiveSet(ZelGeomType(type));
        return set ? set->GetCount() : 0;
    };
    const ZelVizPrimitiveSet* const faces = solid.FindPrimitiveSet(ZelGeomFaces);
    for (unsigned int i = 0; faces && i < faces->GetCount(); ++i) {
        const ZelViz3DFace* const face = ZelViz3DFace::From(faces->GetPrimitive(i));
        ++(face && face->GetParts().normal ? info.planarFaces : info.curvedFaces);
    }
    info.repEdges = count(ZelGeomRepEdges);
    info.borderEdges = count(ZelGeomBorderEdges);
    info.innerEdges = count(ZelGeomInnerEdges);
    info.smoothEdges = count(ZelGeomSmoothEdges);
    info.curves = count(ZelGeomCurves);
    for (int i = 0; i < 5; ++i) info.points[i] = count(ZelGeomPoints + i);
    info.others = count(ZelGeomOthers);
    return S_OK;
}
