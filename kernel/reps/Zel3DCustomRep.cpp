#include "kernel/reps/Zel3DCustomRep.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/MarkScope.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/settings/ZelVisualizationSettings.h"

#include <vector>

using namespace zel;

Zel3DCustomRep::Zel3DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set)
{
    Zel3DCustomRep::AddGP(gp, set);
}

Zel3DCustomRep::Zel3DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set, ZelModelIdentificator& id,
                               void* controller)
    : CustomRepOf(id, controller)
{
    Zel3DCustomRep::AddGP(gp, set);
}

void Zel3DCustomRep::SetPickMode(unsigned int mode)
{
    Zel3DRep::SetPickMode(mode);
    for (const Entry& entry : m_list) entry.attributes->SetPickMode(mode);
}

void Zel3DCustomRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping) return;
    for (const Entry& entry : m_list) entry.gp->ComputeTextureCoordinates(*mapping);
}

// --- Drawing ---

class Zel3DCustomRep::Drawing : public RepDrawing {
public:
    Drawing(Zel3DCustomRep& rep, ZelRender& render, bool areSymbols = false)
        : RepDrawing(render), m_rep(rep), m_areSymbols(areSymbols)
    {
    }
    bool HasDetailInBox();
    void DrawWhole();
    void DrawForPath(const ZelRepPath& path);

private:
    static ZelGeometryKind KindOf(const Entry& entry) { return entry.attributes->GetGeometryKind(); }
    bool IsFilteredOut(const Entry& entry) const; // reps in the drafting context hide some kinds of primitives
    bool IsDeferrable(const Entry& entry) const;
    bool IsVisible(int index);
    void DrawIfVisible(int index)
    {
        if (IsVisible(index)) m_rep.m_list[index].gp->Draw(m_render);
    }
    void DrawWires(int index)
    {
        ZelGraphicAttributeSet look = *m_rep.m_list[index].attributes;
        if (!m_render.IsPicking()) look.SetGeometryKind(ZelKindEdge); // cuts ask on which side a solid lies
        if (m_render.IsDrawable(look, index) && !(m_render.IsShowSpace() && look.IsHidden()))
            m_rep.m_list[index].gp->Draw(m_render);
    }
    void DrawAroundHiddenLines();
    void DrawForPath(int index, bool isWhole, bool isFurtive);

    Zel3DCustomRep& m_rep;
    const bool m_areSymbols;
};

bool Zel3DCustomRep::Drawing::IsFilteredOut(const Entry& entry) const
{
    constexpr int filteredContext = 2;
    if (m_areSymbols || m_rep.GetNamingContext() != filteredContext) return false;
    return (Shows(ZelViewContextFilter3) && entry.gp->IsAKindOf(Zel3DMarkerGP::MetaObject())) ||
           (Shows(ZelViewContextFilter2) && entry.gp->IsAKindOf(Zel3DFixedPlanGP::MetaObject()));
}

// What a render of hidden lines works out itself, once it has the rep.
bool Zel3DCustomRep::Drawing::IsDeferrable(const Entry& entry) const
{
    return entry.gp->IsAKindOf(Zel3DLineGP::MetaObject()) || entry.gp->IsAKindOf(Zel3DBoundingGP::MetaObject()) ||
           IsFilteredOut(entry);
}

bool Zel3DCustomRep::Drawing::IsVisible(int index)
{
    const ZelGraphicAttributeSet& set = *m_rep.m_list[index].attributes;
    return m_render.IsDrawable(set, index) && !(m_render.IsShowSpace() && set.IsHidden());
}

bool Zel3DCustomRep::Drawing::HasDetailInBox()
{
    for (int i = 0; i < m_rep.GetGPSize(); ++i)
        if (IsVisible(i) && m_rep.m_list[i].gp->DetailCulling(&m_render)) return true;
    return false;
}

void Zel3DCustomRep::Drawing::DrawAroundHiddenLines()
{
    const bool allDeferred = ZelGetAllZBufferElementMode() != 0;
    bool isDeferred = false;
    std::vector<int> solid;
    for (int i = 0; i < m_rep.GetGPSize(); ++i) {
        const Entry& entry = m_rep.m_list[i];
        if (!IsDeferrable(entry))
            DrawIfVisible(i);
        else if (allDeferred || KindOf(entry) != ZelKindNone)
            isDeferred = true;
        else
            solid.push_back(i);
    }
    if (isDeferred) return m_render.AddInstance(&m_rep);
    for (const int i : solid) DrawIfVisible(i);
}

void Zel3DCustomRep::Drawing::DrawWhole()
{
    const int count = m_rep.GetGPSize();
    const bool hasFaces = Shows(ZelViewFaces), hidesLines = Shows(ZelViewAnyHiddenLine);
    const bool hasWires = Shows(ZelViewEdges) && (!hasFaces || hidesLines);
    if (Shows(ZelViewOutlines)) {
        {
            const ViewModeScope scope(m_render);
            m_render.SetViewModeWord(m_render.GetViewModeWord() & ~unsigned(ZelViewFaces));
            for (int i = 0; i < count; ++i)
                if (!IsFilteredOut(m_rep.m_list[i])) DrawIfVisible(i);
        }
        if (!m_areSymbols && m_render.IsDrawable(m_rep.GetGraphicAttributes())) m_render.AddInstance(&m_rep);
    } else if (!m_areSymbols && !m_render.IsPicking() && Shows(ZelViewHiddenLineRemoval) &&
               m_render.IsDrawable(ZelGraphicAttributeSet())) {
        return DrawAroundHiddenLines();
    }

    const ViewModeScope scope(m_render);
    m_render.SetViewModeWord(m_render.GetViewModeWord() & ~unsigned(ZelViewOutlines));
    for (int i = 0; i < count; ++i) {
        const Entry& entry = m_rep.m_list[i];
        if (IsFilteredOut(entry)) continue;
        const bool isFace = KindOf(entry) >= ZelKindSkin;
        if (isFace && hasWires) DrawAsLines([&] { DrawWires(i); });
        if (!isFace || hasFaces || !hasWires) DrawIfVisible(i);
    }
}

void Zel3DCustomRep::DrawShading(ZelRender& render, int inside) { DrawGPs(render, inside, false); }

void Zel3DCustomRep::DrawGPs(ZelRender& render, int inside, bool areSymbols)
{
    if (!OkToDraw(render, inside)) return;
    Drawing drawing(*this, render, areSymbols);
    if (ZelRepRender::GetBoxRender(&render) && !inside && !drawing.HasDetailInBox()) return;
    constexpr unsigned int allModes = 0xFFFFF;
    if (areSymbols || drawing.Shows(allModes)) drawing.DrawWhole();
}

// --- Drawing along a path ---

void Zel3DCustomRep::Drawing::DrawForPath(int index, bool isWhole, bool isFurtive)
{
    using List = ZelVizElementType;
    const Entry& entry = m_rep.m_list[index];
    const ZelGeometryKind kind = KindOf(entry);
    // What is hidden stays so, unless the path names it.
    if (!(isWhole ? IsVisible(index) : m_render.IsDrawable(*entry.attributes, index)) || IsFilteredOut(entry)) return;
    if (kind < ZelKindSkin) {
        const List lines = isFurtive ? List::FurtiveLineic : List::LineicElements;
        m_render.InheritElementType(kind == ZelKindEdge ? lines : List::NoList, 1);
        entry.gp->Draw(m_render);
        return;
    }
    if (isFurtive) return;

    // Picking takes faces as they are shown, but for those of a skin in a rep that is meant as a whole.
    const bool isPicked = m_render.IsPicking() && Shows(ZelViewFaces) && !(isWhole && kind == ZelKindSkin);
    if (FillsHighlights() || isPicked) {
        const bool isOnItself = kind != ZelKindVolume || !m_render.IsPicking();
        m_render.InheritElementType(isOnItself ? List::OpenFaces : List::ClosedFaces, 1);
        entry.gp->Draw(m_render);
    } else {
        m_render.InheritElementType(List::LineicElements, 1);
        m_render.SetPolygonMode(1);
        entry.gp->Draw(m_render);
        m_render.SetPolygonMode(0);
    }
}

void Zel3DCustomRep::Drawing::DrawForPath(const ZelRepPath& path)
{
    const list<int>& elements = path.GetSubElementList();
    const int count = m_rep.GetGPSize();
    const bool isWhole = elements.Count() == 0, isFurtive = path.GetFurtive() != 0;
    for (int i = 0; isWhole && i < count; ++i) DrawForPath(i, true, isFurtive);
    for (int e = 0; e < elements.Count(); ++e)
        if (const int i = *elements[e]; i >= 0 && i < count) DrawForPath(i, false, isFurtive);
    m_render.InheritElementType(ZelVizElementType::NoList, 1);
}

void Zel3DCustomRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (!IsVisitedBy(render) || render.FilterRepresentation(*this)) return;
    if (OkToDraw(render, inside)) {
        const MarkScope mark(render, *this);
        const unsigned int brackets = GetBracketsToOpen();
        ZelGraphicAttributeSet attributes = GetGraphicAttributes();
        render.InheritAttributes(&attributes, int(brackets));
        Drawing(*this, render).DrawForPath(path);
        if (brackets) render.InheritAttributes(&attributes, int(ZelInheritanceEnd(brackets)));
    }
    render.EndFilterRepresentation(*this);
}
