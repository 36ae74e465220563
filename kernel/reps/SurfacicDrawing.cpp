#include "kernel/reps/SurfacicDrawing.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizVertexBufferObjectTools.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelMutex.h"

using namespace zel;

void ZelSurfacicRep::DrawShading(ZelRender& render, int inside) { SurfacicDrawing(*this, render).Draw(inside); }

void SurfacicDrawing::Draw(int inside)
{
    {
        std::scoped_lock lock(GetLock());
        if (!m_rep.OkToDraw(m_render, inside)) return;
        m_inBox = ZelRepRender::GetBoxRender(&m_render) != nullptr;
        if (m_inBox && !inside && !HasDetailInBox()) return;

        DropOutdatedCopies();
        ChooseAttributes();
        if (!m_geometry.edges.empty()) DrawEdges();
        DrawGPSets();
        if (Shows(ZelViewIsoparametrics)) DrawIsoparametrics();
        if (Shows(ZelViewOutlines)) DrawOutlines();
        DrawFaces(inside);
    }
    // Renders that remove hidden lines take the rep as a whole.
    if (Shows(ZelViewHiddenLineRemoval) && !m_geometry.faces.empty() && m_render.IsDrawable(m_edges))
        m_render.AddInstance(&m_rep);
}

bool SurfacicDrawing::HasDetailInBox() const
{
    const int faces = m_rep.GeomNumberOfFaces(), count = faces ? faces : m_rep.GetNumberOfGeomElements();
    for (int i = 0; i < count; ++i)
        if (ZelGraphicPrimitive* gp = m_rep.GetGeomElement(i); gp && gp->DetailCulling(&m_render)) return true;
    return false;
}

void SurfacicDrawing::ChooseAttributes()
{
    const bool hasManager = m_render.GetGPUStorageManager() != nullptr;
    m_buffersFaces = hasManager && GetDriverCapability(ZelDriverKeepsFaces) > 0;
    m_buffersLines = hasManager && GetDriverCapability(ZelDriverKeepsLines) > 0;

    if (Shows(ZelViewAnyEdge)) m_edges = GetEdgeAttributes();
    if (!IsShaded()) GiveDominantColor(m_edges);

    if (GetReplayedLevel() < 9)
        m_smoothEdges = SmoothEdges(ZelGetSharpeSmoothEdgesRatio());
    else if (Shows(ZelViewSmoothEdgesFirst))
        m_smoothEdges = SmoothEdgesFaint;
    else if (Shows(ZelViewSmoothEdgesSecond))
        m_smoothEdges = SmoothEdgesOnlyPicked;
}

// --- Edges ---

void SurfacicDrawing::DrawEdges()
{
    const int count = m_rep.GeomNumberOfEdges(), first = m_rep.GeomNumberOfFaces();
    const auto draw = [&] {
        if (!m_buffersLines || !DrawMergedEdges()) m_render.Draw3DEdges(m_geometry.edges.data(), count, first);
    };
    if (Shows(ZelViewEdgesInFaceColors))
        DrawEdgesInFaceColors();
    else if (Shows(ZelViewEdges) && m_render.IsDrawable(m_edges))
        draw();

    if (!Shows(ZelViewHiddenEdges)) return;
    DrawAsHidden([&] {
        if (m_render.IsDrawable(GetHidden(m_edges))) draw();
    });
}

void SurfacicDrawing::DrawEdgesInFaceColors()
{
    const SurfacicEdgeColors colors(m_geometry, m_render);
    for (int i = m_rep.GeomNumberOfEdges(); --i >= 0;) {
        Zel3DEdgeGP* edge = m_geometry.edges[size_t(i)];
        if (!edge || !m_render.IsDrawable(m_rep.GeomNumberOfFaces() + i)) continue;
        ZelGraphicAttributeSet attributes = m_edges;
        colors.Apply(attributes, *edge, false);
        if (m_render.IsDrawable(attributes)) edge->Draw(m_render);
    }
}

// --- GP sets ---

void SurfacicDrawing::DrawGPSets()
{
    if (m_geometry.edgeColorsChanged && Shows(ZelViewEdgesInFaceColors)) {
        m_geometry.edgeColorsChanged = false;
        m_rep.DowngradeGeomGPSets();
    }
    if (Shows(ZelViewContextFilter1) && m_rep.GeomNumberOfElt(ZelGeomCurves) > 0) return;

    int first = m_rep.GeomNumberOfFaces() + m_rep.GeomNumberOfEdges();
    ZelGeomGPSet* previous = nullptr;
    for (ZelGeomGPSet* set = m_geometry.gpSets.get(); set; previous = set, set = set->GetNext()) {
        const ZelGeomType type = set->GetType();
        if (set->GetCount() == 0) continue;
        if (type <= ZelGeomSmoothEdges && Shows(ZelViewEdges)) {
            set = m_rep.UpgradeGeomGPSet(&m_render, set, previous);
            DrawLineSet(*set, first);
        } else if (type >= ZelGeomPoints && type <= ZelGeomMarkers) {
            if (Shows(ZelViewEdges | ZelViewHiddenLineRemoval) && !Shows(ZelViewNoPoints)) DrawPointSet(*set, first);
        } else if (type >= ZelGeomSinglePoints && type <= ZelGeomOthers) {
            if (type != ZelGeomSinglePoints || !Shows(ZelViewContextFilter3)) DrawSingleElements(*set, first);
        }
        first += set->GetCount();
    }
}

void SurfacicDrawing::DrawLineSet(ZelGeomGPSet& set, int first)
{
    const bool isSmooth = set.GetType() == ZelGeomSmoothEdges;
    if (isSmooth && m_smoothEdges == SmoothEdgesOnlyPicked && !m_render.IsPicking()) return;
    ZelGraphicAttributeSet attributes = m_rep.GeomDrawingEdgeAttribute(m_render, set.GetType(), &m_dominant);
    if (!isSmooth || m_smoothEdges != SmoothEdgesFaint) return DrawLines(set, first, attributes);

    // Halfway to the colour of the faces, or to the one forced from above, which is suspended for these lines.
    const ForcedAttributes forced = m_render.GetForcedAttributes();
    if (!forced.HasColor()) {
        m_rep.MergeColorsInFirst(&attributes, &m_dominant);
        return DrawLines(set, first, attributes);
    }
    ZelGraphicAttributeSet color = *forced.FindColor(), *second = &color;
    m_rep.MergeColorsInFirst(&attributes, &second);
    ForcedAttributes others = forced;
    others.Release(ZelInheritColor | ZelInheritSeparateColor);
    m_render.SetForcedAttributes(others);
    DrawLines(set, first, attributes);
    m_render.SetForcedAttributes(forced);
}

void SurfacicDrawing::DrawLines(ZelGeomGPSet& set, int first, const ZelGraphicAttributeSet& attributes)
{
    const bool inFaceColors = Shows(ZelViewEdgesInFaceColors);
    const bool inOwnAttributes = set.HasGASPerGP() || (inFaceColors && set.IsNotStreamedGAS());
    const auto draw = [&](const ZelGraphicAttributeSet& shared) {
        if (!inOwnAttributes && !m_render.IsDrawable(shared)) return false;
        const bool merges = m_buffersLines && !inFaceColors && !inOwnAttributes;
        if (!merges || !DrawMergedLines(set)) DrawElements(set, first, inOwnAttributes);
        return true;
    };
    if (!draw(attributes) || !Shows(ZelViewHiddenEdges)) return;
    if (set.GetType() == ZelGeomBorderEdges && Shows(ZelViewOutlines)) return; // the outline covers them
    DrawAsHidden([&] { draw(GetHidden(attributes)); });
}

void SurfacicDrawing::DrawPointSet(ZelGeomGPSet& set, int first)
{
    const bool picking = m_render.IsPicking();
    if (set.GetType() == ZelGeomMarkers && !picking &&
        (GetReplayedLevel() >= 8 || m_smoothEdges == SmoothEdgesOnlyPicked))
        return;
    ZelGraphicAttributeSet attributes = m_rep.GeomDrawingEdgeAttribute(m_render, set.GetType(), &m_dominant);
    if (m_smoothEdges == SmoothEdgesFaint) m_rep.MergeColorsInFirst(&attributes, &m_dominant);

    const bool asHidden = picking && Shows(ZelViewHiddenEdges);
    if (asHidden) {
        if (GetReplayedLevel() >= 14) attributes.SetGeometryKind(ZelKindNone);
        Enter(ZelVizElementType::RepEdges);
    }
    if (m_render.IsDrawable(attributes)) DrawElements(set, first, false);
    if (asHidden) Leave(ZelVizElementType::RepEdges);
}

void SurfacicDrawing::DrawElements(ZelGeomGPSet& set, int first, bool inOwnAttributes)
{
    for (int i = set.GetCount(); --i >= 0;) {
        ZelGraphicPrimitive* gp = set.GetGP(i);
        if (!gp || !m_render.IsDrawable(first + i)) continue;
        const ZelGraphicAttributeSet* own = inOwnAttributes ? set.GetGAS(i) : nullptr;
        if (!own || m_render.IsDrawable(*own)) gp->Draw(m_render);
    }
}

void SurfacicDrawing::DrawSingleElements(ZelGeomGPSet& set, int first)
{
    for (int i = set.GetCount(); --i >= 0;) {
        ZelGraphicPrimitive* gp = set.GetGP(i);
        const ZelGraphicAttributeSet* attributes = set.HasGASPerGP() ? set.GetGAS(i) : set.GetGAS();
        if (gp && attributes && m_render.IsDrawable(*attributes, first + i)) gp->Draw(m_render);
    }
}

// --- Isoparametric lines and outlines ---

void SurfacicDrawing::DrawIsoparametrics()
{
    const int first = m_rep.GetNumberOfGeomElements();
    for (int group = m_rep.GeomNumberOfIsos(); --group >= 0;) {
        int count = 0;
        Zel3DLineGP** lines = m_rep.GeomIso(group, &count);
        const ZelGraphicAttributeSet* attributes = m_geometry.extras->isos[size_t(group)].attributes.get();
        if (!lines || !attributes || !m_render.IsDrawable(*attributes, first + group)) continue;
        while (--count >= 0)
            if (lines[count]) lines[count]->Draw(m_render);
    }
}

// Renders that make silhouettes take the faces for that, and then the rep.
void SurfacicDrawing::DrawOutlines()
{
    const ZelGraphicAttributeSet attributes = GetOutlineAttributes(m_edges);
    ViewModeScope scope(m_render);
    m_render.SetViewModeWord(m_render.GetViewModeWord() & ~unsigned(ZelViewFaces));
    if (m_render.IsDrawable(attributes)) {
        for (int i = m_rep.GeomNumberOfFaces(); --i >= 0;)
            if (Zel3DFaceGP* face = m_rep.GeomFace(i)) face->Draw(m_render);
        m_render.AddInstance(&m_rep);
    }
    if (!Shows(ZelViewHiddenEdges)) return;
    DrawAsHidden([&] {
        m_render.IsDrawable(GetHidden(attributes));
        m_render.AddInstance(&m_rep);
    });
}

// --- Edges and lines merged for the GPU ---

namespace {
bool HasArrays(const Zel3DIndexedLineGPVBO& line) // the driver may have given them up once the GPU had them
{
    float* vertices = nullptr;
    unsigned int count = 0;
    line.GetVertices(vertices, count);
    return vertices && line.GetIndices().count > 0;
}
}

// What the GPU has lost is stored anew from the arrays, or shared with another window that still has it.
bool SurfacicDrawing::IsUsable(const Zel3DIndexedLineGPVBO* line) const
{
    ZelVisGPUStorageManager* manager = m_render.GetGPUStorageManager();
    return line && manager && manager->GetStatus() == 0 && (HasArrays(*line) || !DoUpdateMergeEdge(*manager, *line));
}

bool SurfacicDrawing::DrawMergedEdges()
{
    SurfacicRepMerged& merged = m_geometry.GetMerged();
    if (merged.edge ? !IsUsable(merged.edge.Get()) : !merged.edgeTried) {
        if (merged.edge) m_rep.Changed(); // walks may repeat the former copy
        const ShortMemoryWatch watch;
        MarkCopied();
        merged.edge = ZelRef<Zel3DIndexedLineGPVBO>::Take(ZelVizVertexBufferObjectTools::RegroupLines(&m_geometry));
        merged.edgeTried = !watch.HasSeenAny();
    }
    if (merged.edge) merged.edge->Draw(m_render);
    return bool(merged.edge);
}

bool SurfacicDrawing::DrawMergedLines(ZelGeomGPSet& set)
{
    if (!IsUsable(set.GetRegroupedLine())) {
        if (set.GetRegroupedLine()) m_rep.Changed();
        const unsigned int count = ZelVizVertexBufferObjectTools::AllowEdgesToRegroup(&set, 0);
        if (count > 0) MarkCopied();
        set.SetRegroupedLine(count ? ZelVizVertexBufferObjectTools::RegroupLines(&set, count, m_geometry.IsSolid())
                                   : nullptr);
    }
    if (!set.GetRegroupedLine()) return false;
    set.GetRegroupedLine()->Draw(m_render);
    return true;
}
