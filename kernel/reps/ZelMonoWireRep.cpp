#include "kernel/reps/ZelMonoWireRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/SurfacicVisit.h"
#include "kernel/reps/ZelRepPath.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <new>

ZelMonoWireRep::ZelMonoWireRep() = default;
ZelMonoWireRep::ZelMonoWireRep(ZelModelIdentificator& id, void* controller) : Zel3DGeomRep(id, controller) {}
ZelMonoWireRep::~ZelMonoWireRep() = default;

void ZelMonoWireRep::EmptyInit()
{
    for (std::vector<Element>* elements : {&m_points, &m_curves}) {
        for (Element& element : *elements) {
            element.gp.Detach();
            element.attributes.release();
        }
        elements->clear();
    }
    m_pointAttributes.release();
}

// --- Elements ---

const std::vector<ZelMonoWireRep::Element>* ZelMonoWireRep::GetElements(ZelGeomType type) const
{
    return type == ZelGeomPoints ? &m_points : type == ZelGeomCurves ? &m_curves : nullptr;
}

ZelMonoWireRep::Element* ZelMonoWireRep::Find(ZelGeomType type, int index) const
{
    const std::vector<Element>* elements = GetElements(type);
    const bool exists = elements && index >= 0 && size_t(index) < elements->size();
    return exists ? const_cast<Element*>(&(*elements)[size_t(index)]) : nullptr;
}

int ZelMonoWireRep::GeomNumberOfElt(const ZelGeomType type) const
{
    const std::vector<Element>* elements = GetElements(type);
    return elements ? int(elements->size()) : 0;
}

ZelGraphicPrimitive* ZelMonoWireRep::GeomElt(const ZelGeomType type, const int index) const
{
    const Element* element = Find(type, index);
    return element ? element->gp.Get() : nullptr;
}

ZelGraphicAttributeSet* ZelMonoWireRep::GeomEltAttribut(const ZelGeomType type, const int index) const
{
    const Element* element = Find(type, index);
    return element && type == ZelGeomPoints ? m_pointAttributes.get() : element ? element->attributes.get() : nullptr;
}

ZelGraphicAttributeSet* ZelMonoWireRep::GeomEltAttribut(const ZelGeomType type) const
{
    return type == ZelGeomPoints ? m_pointAttributes.get() : nullptr;
}

HRESULT ZelMonoWireRep::SetGeomEltAttribut(const ZelGeomType type, const int index, const ZelGraphicAttributeSet& set)
{
    if (type == ZelGeomPoints) return SetGeomEltAttribut(type, set);
    return Zel3DGeomRep::SetGeomEltAttribut(type, index, set);
}

HRESULT ZelMonoWireRep::SetGeomEltAttribut(const ZelGeomType type, const ZelGraphicAttributeSet& set)
{
    if (type != ZelGeomPoints) return E_FAIL;
    if (!m_pointAttributes) m_pointAttributes = std::make_unique<ZelGraphicAttributeSet>();
    *m_pointAttributes = set; // callers may know it
    return S_OK;
}

HRESULT ZelMonoWireRep::AddGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, ZelGraphicAttributeSet* set)
{
    Element added{ZelRef<ZelGraphicPrimitive>::Take(gp), std::unique_ptr<ZelGraphicAttributeSet>(set)};
    if (!gp || !set || !GetElements(type)) return E_FAIL;
    if (type == ZelGeomPoints) added.attributes.reset();
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        (type == ZelGeomPoints ? m_points : m_curves).push_back(std::move(added));
        return S_OK;
    });
}

HRESULT ZelMonoWireRep::ReplaceGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, const int index)
{
    Element* element = Find(type, index);
    if (!gp || !element) return E_FAIL;
    element->gp = ZelRef<ZelGraphicPrimitive>::Take(gp);
    return S_OK;
}

// --- Drawing ---

ZelGraphicAttributeSet ZelMonoWireRep::GetPointLook() const
{
    return m_pointAttributes ? *m_pointAttributes : ZelGraphicAttributeSet();
}

ZelGraphicAttributeSet ZelMonoWireRep::GeomDrawingEdgeAttribute(ZelRender&, ZelGeomType type) const
{
    const bool isPoint = type == ZelGeomPoints;
    ZelGraphicAttributeSet look;
    if (isPoint) {
        look = GetPointLook();
    } else {
        const ZelGraphicAttributeSet* first = GeomEltAttribut(ZelGeomCurves, 0);
        look.SetLineType(first ? unsigned(first->GetLineType()) : 1);
        look.SetThickness(first ? unsigned(first->GetThickness()) : 2);
    }
    if (!isPoint || look.IsBlack()) {
        look.SetColor(ZelColorBlack);
        look.rgba = 255;
    }
    look.SetGeometryKind(isPoint && GetReplayedLevel() >= 2 ? ZelKindNone : ZelKindEdge);
    return look;
}

void ZelMonoWireRep::DrawShading(ZelRender& render, int inside)
{
    if (!OkToDraw(render, inside)) return;
    if (ZelRepRender::GetBoxRender(&render) && !inside &&
        std::none_of(m_curves.begin(), m_curves.end(),
                     [&](const Element& curve) { return curve.gp->DetailCulling(&render) != 0; }))
        return;

    const auto shows = [&](unsigned int bits) { return (render.GetViewModeWord() & bits) != 0; };
    if (shows(ZelViewContextFilter1)) return;
    if (shows(ZelViewEdges | ZelViewHiddenLineRemoval) && !shows(ZelViewNoPoints))
        for (int i = int(m_points.size()); --i >= 0;)
            if (render.IsDrawable(GetPointLook(), i)) m_points[size_t(i)].gp->Draw(render);
    for (int i = int(m_curves.size()); --i >= 0;) {
        const Element& curve = m_curves[size_t(i)];
        if (render.IsDrawable(*curve.attributes, int(m_points.size()) + i)) curve.gp->Draw(render);
    }
}

void ZelMonoWireRep::DrawSubElement(ZelRender& render, int index, bool isFurtive)
{
    constexpr unsigned int selectedColor = 239;
    render.InheritElementType(ZelVizElementType::NoList, 1);
    if (render.IsPicking()) render.IsDrawable(index); // tells which one comes
    if (const Element* point = Find(ZelGeomPoints, index)) {
        ZelGraphicAttributeSet look = GeomDrawingEdgeAttribute(render, ZelGeomPoints);
        if (!isFurtive) {
            render.InheritElementType(ZelVizElementType::HighlightPath, 1);
            look.SetColor(selectedColor);
        }
        render.SetCurrentAttribute(look);
        point->gp->Draw(render);
    } else if (const Element* curve = Find(ZelGeomCurves, index - int(m_points.size()))) {
        render.SetCurrentAttribute(*curve->attributes);
        curve->gp->Draw(render);
    }
}

void ZelMonoWireRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (!IsVisitedBy(render)) return;
    void* cookie = nullptr;
    const bool isDrawn = render.DrawRepresentation(*this, inside, cookie) != 0;
    const list<int>& elements = path.GetSubElementList();
    const bool isFilteredOut = !isDrawn || (render.GetViewModeWord() & ZelViewContextFilter1) != 0;
    for (int i = elements.Count(); --i >= 0 && !isFilteredOut;)
        DrawSubElement(render, *elements[i], path.GetFurtive() != 0);
    if (elements.Count() == 0) {
        render.InheritElementType(ZelVizElementType::NoList, 1);
        for (int i = int(m_curves.size()); --i >= 0;) {
            const Element& curve = m_curves[size_t(i)];
            if (render.IsDrawable(*curve.attributes) && !isFilteredOut) curve.gp->Draw(render);
        }
        render.InheritElementType(ZelVizElementType::NoList, 1);
    }
    render.EndDrawRepresentation(*this, cookie);
}
