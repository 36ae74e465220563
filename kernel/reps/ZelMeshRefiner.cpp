#include "kernel/reps/ZelMeshRefiner.h"

#include "kernel/core/ZelOwned.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/ZelRefinementLevel.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/vertexbuffers/VertexCopier.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "platform/framework/ZelLibraries.h"

#include <unordered_map>

using namespace zel;

// --- Without a library: the mesh goes on as it is ---

namespace {
constexpr ZelGeomType edgeTypes[] = {ZelGeomBorderEdges, ZelGeomInnerEdges, ZelGeomSmoothEdges};

class PlainRefiner : public ZelMeshRefiner {
public:
    using ZelMeshRefiner::RefineMesh;
    HRESULT RefineMesh(unsigned int, unsigned int, const ZelVizRefinementLevel& mesh, ZelVizRefinementLevel& refined,
                       float&, void*&, ZelRep*&) override;
    void ReleaseRefinementData(void*) override {}
};

HRESULT PlainRefiner::RefineMesh(unsigned int, unsigned int, const ZelVizRefinementLevel& mesh,
                                 ZelVizRefinementLevel& refined, float&, void*&, ZelRep*&)
{
    if (ZelVizVertexBuffer* const from = mesh.GetVertexBuffer()) {
        const auto to = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer);
        const unsigned int count = from->GetNumberOfVertices();
        const HRESULT result = to->Allocate(count, from->GetNumberOfNormals(), from->HasTextures(), 3, from->HasUV(),
                                            from->HasTangents() && from->HasBinormals(), 0);
        if (result != S_OK) return result;
        VertexCopier(*from, *to).Copy(0, count, 0);
        refined.SetVertexBuffer(to.Get());
    }
    std::unordered_map<const ZelViz3DFace*, ZelVizUV3DFace*> faces;
    for (unsigned int i = 0; i < mesh.GetNbFaces(); ++i)
        refined.AddFace(faces[mesh.GetFace(i)] = new ZelVizUV3DFace(*mesh.GetFace(i)));
    for (const ZelGeomType type : edgeTypes)
        for (unsigned int i = 0; i < mesh.GetNbPrimitives(type); ++i) {
            auto& edge = static_cast<ZelViz3DEdge&>(*mesh.GetPrimitive(type, i));
            auto* const copy = new ZelVizUV3DEdge(edge);
            ZelViz3DFace *first = nullptr, *second = nullptr;
            edge.GetAdjacentFaces(first, second);
            copy->SetAdjacentFaces(first ? faces[first] : nullptr, second ? faces[second] : nullptr);
            refined.AddPrimitive(type, copy);
        }
    return S_OK;
}
}

// --- The refiner or fitter in use ---

ZelMeshRefiner* ZelMeshRefiner::sRefiner = nullptr;

void ZelMeshRefiner::SetRefiner(ZelMeshRefiner* refiner)
{
    if (refiner == sRefiner) return;
    delete sRefiner;
    sRefiner = refiner;
}

void ZelMeshRefiner::InitRefiner()
{
    if (!sRefiner) return;
    sRefiner->ActivateQualityCriterion(1);
    sRefiner->SelectQualityCriterion(3);
    sRefiner->SetRefOption_MemOptim_VizVertexBuffer(1);
    sRefiner->SetOutputTraces(0);
    sRefiner->SetRefOption_UnflipControlPoints(0);
    if (!sRefiner->CastToFitter()) sRefiner->SetRefOption_MemOptim_NONUniformTess(1);
}

ZelMeshRefiner* ZelMeshRefiner::GetRefiner()
{
    if (sRefiner && sRefiner->CastToFitter()) SetRefiner(nullptr);
    if (sRefiner) return sRefiner;
    const auto create =
        reinterpret_cast<ZelMeshRefiner* (*)()>(ZelGetEntryPoint("libZelGqmRefinerImpl.so", "CreateRefiner"));
    SetRefiner(create ? create() : new PlainRefiner);
    InitRefiner();
    return sRefiner;
}

ZelMeshFitter* ZelMeshFitter::GetFitter()
{
    if (sRefiner && !sRefiner->CastToFitter()) SetRefiner(nullptr);
    if (!sRefiner) {
        const auto create =
            reinterpret_cast<ZelMeshFitter* (*)()>(ZelGetEntryPoint("libZelGqmRefExactTools.so", "CreateFitter"));
        if (create) SetRefiner(create());
        InitRefiner();
    }
    return sRefiner ? sRefiner->CastToFitter() : nullptr;
}

// --- From classic primitives to viz primitives ---

HRESULT ZelMeshRefiner::RefineMesh(unsigned int first, unsigned int last, const ZelVizRefinementLevel& mesh,
                                   ZelVizRefinementLevel& refined, float& quality, void*& data, ZelRep*& rep)
{
    ZelRefinementLevel classic;
    const HRESULT result = RefineMesh(first, last, mesh, classic, quality, data, rep);
    if (result < 0) return result;

    // A rep brings all vertices into one buffer.
    const ZelOwned<ZelSurfacicRep> solid(new ZelSurfacicRep);
    const auto share = [](auto* primitive) {
        primitive->AddRef();
        return primitive;
    };
    for (unsigned int i = 0; i < classic.GetNbFaces(); ++i)
        solid->AddGeomFace(share(classic.GetFace(i)), new ZelGraphicAttributeSet);
    for (unsigned int i = 0; i < classic.GetNbEdges(); ++i) solid->AddGeomEdge(share(classic.GetEdge(i)));
    for (const ZelGeomType type : edgeTypes)
        for (unsigned int i = 0; i < classic.GetNbPrimitives(type); ++i)
            solid->AddGeomElt(type, share(classic.GetPrimitive(type, i)), nullptr);
    solid->SetEditMode(0);
    refined.SetVertexBuffer(solid->GetVertexBuffer());

    std::unordered_map<const Zel3DBoundingGP*, ZelVizUV3DFace*> faces;
    for (int i = 0; i < solid->GeomNumberOfFaces(); ++i) {
        const Zel3DFaceGP* const face = solid->GeomFace(i);
        if (!face || !face->GetVizFace()) continue;
        refined.AddFace(faces[face] = new ZelVizUV3DFace(*face->GetVizFace()));
    }
    const auto addEdge = [&](ZelGeomType type, ZelGraphicPrimitive* primitive) {
        if (!primitive || !primitive->IsAKindOf(Zel3DEdgeGP::MetaObject())) return;
        const auto& edge = static_cast<const Zel3DEdgeGP&>(*primitive);
        if (!edge.GetVizEdge()) return;
        const auto copyOf = [&](const Zel3DBoundingGP* face) {
            const auto found = faces.find(face);
            return found == faces.end() ? nullptr : found->second;
        };
        auto* const copy = new ZelVizUV3DEdge(*edge.GetVizEdge());
        copy->SetAdjacentFaces(copyOf(edge.GetFirstFace()), copyOf(edge.GetSecondFace()));
        refined.AddPrimitive(type, copy);
    };
    for (int i = 0; i < solid->GeomNumberOfEdges(); ++i) addEdge(ZelGeomRepEdges, solid->GeomEdge(i));
    for (const ZelGeomType type : edgeTypes)
        for (int i = 0; i < solid->GeomNumberOfElt(type); ++i) addEdge(type, solid->GeomElt(type, i));
    for (unsigned int i = 0; i < classic.GetNbPrimitives(ZelGeomCurves); ++i) {
        int allocated = 0;
        refined.AddPrimitive(ZelGeomCurves, classic.GetPrimitive(ZelGeomCurves, i)->GetVizPrimitive(allocated));
    }
    return S_OK;
}
