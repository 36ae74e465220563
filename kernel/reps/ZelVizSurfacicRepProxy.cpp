#include "kernel/reps/ZelVizSurfacicRepProxy.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DGeomRep.h"
#include "kernel/reps/ZelLightSolids.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdlib>

ZelVizSurfacicRepProxy::ZelVizSurfacicRepProxy() = default;

ZelVizSurfacicRepProxy::~ZelVizSurfacicRepProxy()
{
    for (ZelVizPrimitive* primitive : m_made) primitive->Destroy();
}

class ZelVizSurfacicRepProxy::Builder {
public:
    Builder(ZelVizSurfacicRepProxy& proxy, const Zel3DGeomRep& source, bool copies)
        : m_proxy(proxy), m_source(source), m_copies(copies)
    {
    }
    void BuildLODs();
    void BuildSets();

private:
    ZelVizPrimitive* Take(ZelGraphicPrimitive* gp);
    template<class GetGP> ZelVizPrimitive** TakeAll(int count, GetGP getGP)
    {
        auto** primitives = new ZelVizPrimitive*[size_t(count)];
        for (int i = 0; i < count; ++i) primitives[i] = Take(getGP(i));
        return primitives;
    }
    template<class GetSet> static ZelGraphicAttributeSet* CopyAll(int count, GetSet getSet, ZelGraphicAttributeSet none)
    {
        auto* attributes = new ZelGraphicAttributeSet[size_t(count)];
        for (int i = 0; i < count; ++i) {
            const ZelGraphicAttributeSet* own = getSet(i);
            attributes[i] = own ? *own : none;
        }
        return attributes;
    }
    void Add(ZelVizPrimitiveSet* set)
    {
        set->SetOwnsPrimitives(m_copies);
        m_sets.push_back(set);
    }

    ZelVizSurfacicRepProxy& m_proxy;
    const Zel3DGeomRep& m_source;
    const bool m_copies;
    std::vector<ZelVizPrimitiveSet*> m_sets;
};

// Some primitives keep their compact form, others make a new one for each caller.
ZelVizPrimitive* ZelVizSurfacicRepProxy::Builder::Take(ZelGraphicPrimitive* gp)
{
    int isNew = 0;
    ZelVizPrimitive* primitive = gp ? gp->GetVizPrimitive(isNew) : nullptr;
    if (!primitive) return nullptr;
    if (m_copies) return isNew ? primitive : primitive->Duplicate();
    if (isNew)
        m_proxy.m_made.push_back(primitive);
    else
        m_proxy.m_held.push_back(ZelRef<ZelGraphicPrimitive>::Share(gp));
    return primitive;
}

void ZelVizSurfacicRepProxy::CopyRep(Zel3DRep& from, Zel3DRep& to)
{
    to.SetBoundingElement(from.GetBoundingElement());
    const auto look = ZelVisuRepAppearAnimation::GetOwnLook(from);
    to.SetGraphicAttributes(look.attributes);
    to.SetGraphicMaterial(from.GetGraphicMaterial());
    to.SetInheritanceMode(look.inheritance);
    to.SetLayerNumber(from.GetLayerNumber());
    to.SetMaterialInheritance(from.GetMaterialInheritance());
    to.SetNamingContext(from.GetNamingContext());
    to.SetGqmId(from.GetGqmId());
    to.SetIsValidTC(from.GetIsValidTC());
    int isForced = 0;
    const int viewMode = from.ViewMode(~0, &isForced);
    to.SetViewMode(viewMode, 1, isForced);
    to.SetRepPickMode(from.GetRepPickMode(~0), 1);
    to.SetFiltered(from.IsFiltered());
    to.SetKeepAttributes(from.KeepsAttributes());
    to.SetCollectPath(from.CollectsPath());
}

void ZelVizSurfacicRepProxy::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (mapping && GetVertexBuffer() && Explode() == S_OK) UpdateTexturesOfFaces(*mapping);
}

void ZelVizSurfacicRepProxy::Builder::BuildLODs()
{
    std::vector<LevelOfDetail> levels;
    for (int i = 0; i < m_source.NumberOfLODs(); ++i) {
        const ZelGraphicAttributeSet* attributes = m_source.LODFaceAttribut(i);
        levels.push_back(
            {Take(m_source.LODFace(i)), attributes ? *attributes : ZelGraphicAttributeSet(), m_source.LODSag(i)});
    }
    if (!levels.empty()) m_proxy.SetLODs(levels, m_copies);
}

void ZelVizSurfacicRepProxy::Builder::BuildSets()
{
    if (const int count = m_source.GeomNumberOfFaces(); count > 0)
        Add(new ZelVizExtendedPrimitiveSet(unsigned(count), TakeAll(count, [&](int i) { return m_source.GeomFace(i); }),
                                           CopyAll(count, [&](int i) { return m_source.GeomFaceAttribut(i); }, {}),
                                           ZelGeomFaces, 0));
    if (const int count = m_source.GeomNumberOfEdges(); count > 0)
        Add(new ZelVizSimplePrimitiveSet(unsigned(count), TakeAll(count, [&](int i) { return m_source.GeomEdge(i); }),
                                         m_source.GeomEdgeAttributes(), ZelGeomRepEdges, 0));
    for (int t = ZelGeomBorderEdges; t <= ZelGeomOthers; ++t) {
        const auto type = ZelGeomType(t);
        const int count = m_source.GeomNumberOfElt(type);
        if (count <= 0) continue;
        ZelVizPrimitive** primitives = TakeAll(count, [&](int i) { return m_source.GeomElt(type, i); });
        if (type < ZelGeomSinglePoints) {
            Add(new ZelVizSimplePrimitiveSet(unsigned(count), primitives, m_source.GeomEltAttribut(type), type, 0));
        } else {
            constexpr ZelGraphicAttributeSet black(0, 255);
            const auto attributesOf = [&](int i) { return m_source.GeomEltAttribut(type, i); };
            Add(new ZelVizExtendedPrimitiveSet(unsigned(count), primitives, CopyAll(count, attributesOf, black), type,
                                               0));
        }
    }
    if (m_sets.empty()) return;
    auto** sets = static_cast<ZelVizPrimitiveSet**>(std::malloc(m_sets.size() * sizeof(ZelVizPrimitiveSet*)));
    if (!sets) throw std::bad_alloc();
    std::copy(m_sets.begin(), m_sets.end(), sets);
    m_proxy.SetPrimitiveSets(unsigned(m_sets.size()), sets);
}

void ZelVizSurfacicRepProxy::BuildFrom(Zel3DGeomRep* source, int copies)
{
    if (!source || !GetPrimitiveSets().empty()) return;
    Builder builder(*this, *source, copies & 1);
    SetVertexBuffer(source->GetVertexBuffer());
    CopyRep(*source, *this);
    SetSag(source->GetGeomSag());
    m_angle = source->GetGeomAngle();
    m_step = source->GetGeomStep();
    builder.BuildLODs();
    builder.BuildSets();
}

ZelRep* ZelVizSurfacicRepProxy::SwitchToFull()
{
    ZelRep* const parent = GetRepParents(0);
    if (!parent) return nullptr;
    ZelRep* above = parent;
    while (above && !above->IsAKindOf(ZelWQSRep::MetaObject())) above = above->GetRepParents(0);
    const ZelRep_WR own(this);
    if (above) static_cast<ZelWQSRep*>(above)->SwitchToFull();
    if (own == this) // it has come from another scene
        ZelFailWhenMemoryIsShort(0, [&] { return ZelBringInSolids(*parent).count; });
    return own.GiveRep();
}
