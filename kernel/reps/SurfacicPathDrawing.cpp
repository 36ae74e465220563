// Draws what a path means of a surfacic rep: all of it, or the sub-elements that the path names. Each part goes into
// the element list that the render keeps for such feedback.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/SurfacicVisit.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/threads/ZelMutex.h"

using namespace zel;

ZelGraphicPrimitive* ZelSurfacicRep::_tmpArrowGP = nullptr;

void ZelSurfacicRep::setArrowGP(ZelGraphicPrimitive* arrow)
{
    if (_tmpArrowGP && _tmpArrowGP != arrow) ZelGraphicPrimitive::Destroy(_tmpArrowGP);
    _tmpArrowGP = arrow;
}

namespace {
constexpr int ArrowElement = 0x7FFFFFFF;

class SurfacicPathDrawing : SurfacicVisit {
public:
    SurfacicPathDrawing(ZelSurfacicRep& rep, ZelRender& render, const ZelRepPath& path);
    void Draw(ZelGraphicPrimitive* arrow);

private:
    // While it lives, faces are shown whatever the view mode says, and without outlines.
    class FacesShown : ViewModeScope {
    public:
        explicit FacesShown(ZelRender& render) : ViewModeScope(render)
        {
            render.SetViewModeWord((render.GetViewModeWord() & ~unsigned(ZelViewOutlines)) | ZelViewFaces);
        }
    };
    void EnterDefaultList() { Enter(ZelVizElementType::NoList); }
    SurfacicRepFace* GetLevel() const { return m_level ? &m_geometry.extras->lods[size_t(m_level - 1)] : nullptr; }

    // Edges of a part that is meant whole come anyway, but for views that fill it.
    bool DrawsEdges() const { return Shows(ZelViewEdges) || m_furtive || !m_facesInDepth; }
    void ComputeOutlines();
    bool DrawOutlines(const Zel3DFaceGP* face, bool alsoHidden); // of one face, or of all; false: there are none

    void DrawAll();
    void DrawFaces(bool inPlaceOfLines);
    void DrawFace(const SurfacicRepFace& face, bool inPlaceOfLines);
    void DrawEdges();
    void DrawLinesAndPoints();
    void DrawSingleElements(ZelGeomType type);
    void DrawElements(const ZelGeomGPSet& set);

    void DrawElement(int index);
    void DrawArrow(ZelGraphicPrimitive& arrow);
    void DrawOneFace(int index);
    void DrawOneEdge(Zel3DEdgeGP* edge);
    void DrawOneOfSet(const ZelGeomGPSet& set, int index);

    const ZelRepPath& m_path;
    const bool m_furtive, m_facesInDepth; // all selected faces are drawn solid
    const int m_level;
    bool m_faceMet = false; // edges beside a selected face aren't emphasised
    ZelGraphicAttributeSet m_edges, m_outlines;
    ZelOutlineBuilder::Outline m_outline;
};

SurfacicPathDrawing::SurfacicPathDrawing(ZelSurfacicRep& rep, ZelRender& render, const ZelRepPath& path)
    : SurfacicVisit(rep, render), m_path(path), m_furtive(path.GetFurtive() != 0), m_facesInDepth(FillsHighlights()),
      m_level(ChooseLevelOfDetail()), m_edges(GetEdgeAttributes())
{
    if (!IsShaded() && !render.IsHighlightForced()) GiveDominantColor(m_edges);
}

void SurfacicPathDrawing::Draw(ZelGraphicPrimitive* arrow)
{
    std::scoped_lock lock(GetLock());
    if (Shows(ZelViewOutlines)) ComputeOutlines();

    const list<int>& elements = m_path.GetSubElementList();
    if (elements.Count() == 0) DrawAll();
    for (int i = elements.Count(); --i >= 0;) {
        const int element = *elements[i];
        m_render.IsDrawable(element); // tells the render which one comes; it is meant whatever the answer
        if (element == ArrowElement && arrow)
            DrawArrow(*arrow);
        else
            DrawElement(element);
    }
}

// --- Silhouette ---

void SurfacicPathDrawing::ComputeOutlines()
{
    const auto* viewpoint = static_cast<Zel3DViewpoint*>(m_render.Get3DViewpoint());
    const ZelOutlineBuilder* const builder = m_rep.GetOutlineBuilder();
    if (!viewpoint || !builder) return;
    const bool alsoEdges = m_path.HasSubElement() || !DrawsEdges();
    m_outline = builder->ComputeOutlines(ZelOutlineBuilder::Eye(*viewpoint), alsoEdges);
    if (m_outline.GetCount() > 0) m_outlines = GetOutlineAttributes(m_edges);
}

bool SurfacicPathDrawing::DrawOutlines(const Zel3DFaceGP* face, bool alsoHidden)
{
    const int count = m_outline.GetCount();
    if (count == 0 || !m_render.IsDrawable(m_outlines)) return false;

    const float* points = m_outline.points.data();
    const void* const* owners = m_outline.owners.data();
    std::vector<float> segments;
    for (int i = 0; i < count; ++i)
        if (!face || owners[2 * i] == face || owners[2 * i + 1] == face)
            segments.insert(segments.end(), points + 6 * i, points + 6 * i + 6);
    if (segments.empty()) return false;

    ZelPrimitivePtr<> line(new Zel3DLineGP(segments.data(), int(segments.size() / 3), 1, 0));
    line->Draw(m_render);
    if (alsoHidden) {
        DrawAsHidden([&] {
            m_render.SetCurrentAttribute(GetHidden(m_edges));
            line->Draw(m_render);
        });
    }
    ZelCullingRender::Dispose(m_render, line.release());
    return true;
}

// --- The whole rep ---

void SurfacicPathDrawing::DrawAll()
{
    const bool hiddenToo = Shows(ZelViewHiddenEdges) && !m_furtive;
    if (hiddenToo) {
        DrawAsHidden([&] {
            if (m_render.IsDrawable(GetHidden(m_edges))) DrawEdges();
        });
    }

    const bool inPlaceOfLines = !m_facesInDepth && !HasLines() && !Shows(ZelViewOutlines);
    if ((m_facesInDepth || inPlaceOfLines) && !Shows(ZelViewHiddenLineRemoval) && !m_furtive) DrawFaces(inPlaceOfLines);

    if (m_render.IsPicking())
        Leave(ZelVizElementType::NoList);
    else
        Enter(m_furtive ? ZelVizElementType::FurtiveLineic : ZelVizElementType::HighlightPath);
    if (DrawsEdges()) {
        if (m_render.IsDrawable(m_edges)) DrawEdges();
        DrawLinesAndPoints();
    }
    DrawOutlines(nullptr, hiddenToo);

    EnterDefaultList();
    if (!Shows(ZelViewContextFilter1)) DrawSingleElements(ZelGeomCurves);
    if (!Shows(ZelViewNoPoints)) DrawSingleElements(ZelGeomSinglePoints);
    DrawSingleElements(ZelGeomOthers);
    EnterDefaultList();
}

void SurfacicPathDrawing::DrawFaces(bool inPlaceOfLines)
{
    FacesShown shown(m_render);
    if (const SurfacicRepFace* level = GetLevel()) {
        DrawFace(*level, inPlaceOfLines);
    } else {
        for (int i = m_rep.GeomNumberOfFaces(); --i >= 0;) DrawFace(m_geometry.faces[size_t(i)], inPlaceOfLines);
    }
    EnterDefaultList();
}

void SurfacicPathDrawing::DrawFace(const SurfacicRepFace& face, bool inPlaceOfLines)
{
    if (!face.face || !face.attributes || !m_render.IsDrawable(*face.attributes)) return;
    if (inPlaceOfLines) {
        Enter(ZelVizElementType::LineicElements);
        m_render.SetPolygonMode(1);
        face.face->Draw(m_render);
        m_render.SetPolygonMode(0);
        return;
    }
    // As surfaces, which are seen before the solid that they lie on
    Enter(face.attributes->IsTransparent() ? ZelVizElementType::TransparentFaces : ZelVizElementType::OpenFaces);
    face.face->Draw(m_render);
}

void SurfacicPathDrawing::DrawEdges()
{
    if (m_geometry.edges.empty()) return;
    m_render.Draw3DEdges(m_geometry.edges.data(), m_rep.GeomNumberOfEdges(), m_rep.GeomNumberOfFaces());
}

void SurfacicPathDrawing::DrawElements(const ZelGeomGPSet& set)
{
    for (int i = set.GetCount(); --i >= 0;)
        if (ZelGraphicPrimitive* gp = set.GetGP(i)) gp->Draw(m_render);
}

void SurfacicPathDrawing::DrawLinesAndPoints()
{
    // The filter hides the lines of a rep that has curves, but not their hidden parts.
    const bool filtered = Shows(ZelViewContextFilter1) && m_rep.GeomNumberOfElt(ZelGeomCurves) > 0;
    for (ZelGeomGPSet* set = m_geometry.gpSets.get(); set && set->GetType() <= ZelGeomMarkers; set = set->GetNext()) {
        const ZelGraphicAttributeSet attributes = m_rep.GeomDrawingEdgeAttribute(m_render, set->GetType(), &m_dominant);
        if (m_render.IsDrawable(attributes) && !filtered) DrawElements(*set);

        if (set->GetType() > ZelGeomSmoothEdges || m_furtive || !Shows(ZelViewHiddenEdges)) continue;
        Enter(ZelVizElementType::RepEdges);
        if (m_render.IsDrawable(GetHidden(attributes))) DrawElements(*set);
        Leave(ZelVizElementType::RepEdges);
    }
}

void SurfacicPathDrawing::DrawSingleElements(ZelGeomType type)
{
    for (int i = m_rep.GeomNumberOfElt(type); --i >= 0;) {
        ZelGraphicPrimitive* gp = m_rep.GeomElt(type, i);
        const ZelGraphicAttributeSet* attributes = m_rep.FindEltAttribut(type, i);
        if (gp && attributes && m_render.IsDrawable(*attributes)) gp->Draw(m_render);
    }
}

// --- Single elements ---

void SurfacicPathDrawing::DrawArrow(ZelGraphicPrimitive& arrow)
{
    // The line type that is forced on the path doesn't suit an arrow: it is suspended.
    const ForcedAttributes forced = m_render.GetForcedAttributes();
    ForcedAttributes others = forced;
    others.Release(ZelInheritLineType);
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorBlack);
    attributes.SetThickness(1);
    Enter(ZelVizElementType::Furtive);
    m_render.SetForcedAttributes(others);
    m_render.SetCurrentAttribute(attributes);
    arrow.Draw(m_render);
    m_render.SetForcedAttributes(forced);
}

void SurfacicPathDrawing::DrawElement(int index)
{
    EnterDefaultList();
    const int faces = m_rep.GeomNumberOfFaces(), edges = m_rep.GeomNumberOfEdges();
    if (index >= 0 && index < faces) {
        DrawOneFace(index);
    } else if (index >= faces && index - faces < edges) {
        DrawOneEdge(m_geometry.edges[size_t(index - faces)]);
    } else if (index >= faces) {
        index -= faces + edges;
        const ZelGeomGPSet* set = m_geometry.gpSets.get();
        for (; set && index >= set->GetCount(); set = set->GetNext()) index -= set->GetCount();
        if (set) DrawOneOfSet(*set, index);
    }
    EnterDefaultList();
}

void SurfacicPathDrawing::DrawOneFace(int index)
{
    const SurfacicRepFace& face = m_geometry.faces[size_t(index)];
    const bool isOutlined = face.face && DrawOutlines(face.face.Get(), false);

    const bool picking = m_render.IsPicking();
    const bool solid = (m_facesInDepth && !m_furtive) || m_path.GetPSOFaceZ() || (picking && !m_furtive);
    if (!solid && picking) return;
    if (picking && face.face && face.attributes && // small ones may be picked already
        !m_render.IsDrawable(*face.attributes, face.face->GetSphereCenter(), face.face->GetSphereRadius(), index))
        return;
    m_faceMet = true;
    if (!solid && (m_path.HasSubElement() > 1 || isOutlined)) return;

    FacesShown shown(m_render);
    if (solid) {
        const bool transparent = face.attributes && face.attributes->IsTransparent();
        Enter(transparent ? ZelVizElementType::TransparentFaces : ZelVizElementType::OpenFaces);
        if (face.attributes) m_render.SetCurrentAttribute(*face.attributes);
        if (face.face) face.face->Draw(m_render);
    } else {
        Enter(m_furtive ? ZelVizElementType::FurtiveLineic : ZelVizElementType::Highlight);
        const SurfacicRepFace& drawn = m_level ? *GetLevel() : face;
        if (drawn.face && drawn.attributes && m_render.IsDrawable(*drawn.attributes)) {
            m_render.SetPolygonMode(1);
            drawn.face->Draw(m_render);
            m_render.SetPolygonMode(0);
        }
    }
    EnterDefaultList();
}

void SurfacicPathDrawing::DrawOneEdge(Zel3DEdgeGP* edge)
{
    if (!m_furtive && !m_faceMet && !m_render.IsPicking()) {
        Enter(ZelVizElementType::Highlight);
        m_edges.SetColor(ZelColorEdgeHighlight);
    }
    m_render.SetCurrentAttribute(m_edges);
    if (edge) edge->Draw(m_render);
}

void SurfacicPathDrawing::DrawOneOfSet(const ZelGeomGPSet& set, int index)
{
    ZelGraphicPrimitive* gp = set.GetGP(index);
    const ZelGeomType type = set.GetType();
    if (type >= ZelGeomSinglePoints) {
        const ZelGraphicAttributeSet* own = set.HasGASPerGP() ? set.GetGAS(index) : set.GetGAS();
        if (!gp || !own || type > ZelGeomOthers) return;
        m_render.SetCurrentAttribute(*own);
        return gp->Draw(m_render);
    }

    ZelGraphicAttributeSet attributes = m_rep.GeomDrawingEdgeAttribute(m_render, type, &m_dominant);
    if (m_render.IsPicking()) {
        Leave(ZelVizElementType::NoList);
    } else if (type <= ZelGeomSmoothEdges && !m_furtive && !m_faceMet) {
        Enter(ZelVizElementType::Highlight);
        attributes.SetColor(ZelColorEdgeHighlight);
    } else if (!m_faceMet) {
        EnterDefaultList();
    }
    if (!gp) return;
    m_render.SetCurrentAttribute(attributes);
    gp->Draw(m_render);
}
}

void ZelSurfacicRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (!IsVisitedBy(render)) return;
    if (render.AreSpritesActivated()) return DrawShading(render, inside);

    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) SurfacicPathDrawing(*this, render, path).Draw(_tmpArrowGP);
    render.EndDrawRepresentation(*this, cookie);
}
