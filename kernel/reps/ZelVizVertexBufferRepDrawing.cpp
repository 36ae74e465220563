#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"

using namespace zel;

namespace {
ZelGraphicAttributeSet AttributesOf(ZelVizPrimitiveSet& set, unsigned int i)
{
    const ZelGraphicAttributeSet* own = set.WithGAS() ? set.GetGraphicAttributeSet(i) : set.GetGraphicAttributeSet();
    return own ? *own : ZelGraphicAttributeSet();
}

// Hands a set to the render: whole when all of it looks alike and nobody asks for numbers, else one by one. getLook(i)
// answers the attributes of primitive i.
template<class GetLook>
void DrawSet(ZelRender& render, ZelVizPrimitiveSet& set, unsigned int first, bool isWholeAllowed, GetLook getLook)
{
    const bool debugs = ZelVisBaseEnv::IsDebugLightSceneGraph();
    const auto look = [&](unsigned int i, ZelVizPrimitive* primitive) {
        const ZelGraphicAttributeSet attributes = getLook(i);
        return debugs ? GetDebugAttribute(attributes, set.GetKind(), primitive) : attributes;
    };
    if (set.GetCount() > 0 && isWholeAllowed && !set.WithGAS() && !render.IsPicking()) {
        if (render.IsDrawable(look(0, nullptr))) render.DrawPrimitiveSet(&set);
        return;
    }
    for (unsigned int i = 0; i < set.GetCount(); ++i) {
        ZelVizPrimitive* primitive = set.GetPrimitive(i);
        if (primitive && render.IsDrawable(look(i, primitive), int(first + i))) primitive->Draw(render);
    }
}

void DrawEntry(ZelRender& render, ZelVizPrimitiveSet& set, unsigned int i)
{
    ZelVizPrimitive* primitive = set.GetPrimitive(i);
    if (primitive && render.IsDrawable(AttributesOf(set, i))) primitive->Draw(render);
}
}

// --- The walk ---

void ZelVizVertexBufferRep::DrawShading(ZelRender& render, int inside)
{
    int insideNow = inside;
    if (!OkToDraw(render, insideNow)) return;
    render.SetInside(inside);
    ActivateRefinement(render, inside);
    render.SetCurrentVertexBuffer(m_buffer.Get());
    if (!insideNow && !IsInBoxOf(render)) return;

    unsigned int index = 0;
    DrawFaces(render, index, 0);
    DrawEdges(render, index, 0, 0);
    DrawPoints(render, index, 0);
    DrawOther(render, index, 0);
    if (RepDrawing(render).IsForEngine() && FindPrimitiveSet(ZelGeomFaces)) {
        ZelGraphicAttributeSet look;
        GetEdgeAttribute(nullptr, ZelGeomRepEdges, render, look);
        if (render.IsDrawable(look)) render.AddInstance(this);
    }
    render.SetInside(insideNow);
}

bool ZelVizVertexBufferRep::IsInBoxOf(ZelRender& render) const
{
    if (!ZelRepRender::GetBoxRender(&render)) return true;
    for (ZelVizPrimitiveSet* set : GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount(); ++i)
            if (ZelVizPrimitive* primitive = set->GetPrimitive(i); primitive && primitive->DetailCulling(&render))
                return true;
    return false;
}

// --- Along a path: the rep, or some of its elements, in lists of their own ---

class ZelVizVertexBufferRep::PathDrawing {
public:
    PathDrawing(ZelVizVertexBufferRep& rep, ZelRender& render, bool isFurtive)
        : m_rep(rep), m_render(render), m_isFurtive(isFurtive), m_isPicking(render.IsPicking()),
          m_coversFaces(RepDrawing(render).FillsHighlights()),
          m_standsInForEdges(!rep.HasFaceEdges() && !m_coversFaces && !m_isPicking)
    {
    }
    void DrawWhole();
    void DrawElement(int number);

private:
    using List = ZelVizElementType;
    HRESULT DrawFaces(List list, bool asLines, unsigned int& index, int pathMode);
    HRESULT DrawEdges(unsigned int& index, int pathMode, int noHiddenEdges);

    ZelVizVertexBufferRep& m_rep;
    ZelRender& m_render;
    const bool m_isFurtive, m_isPicking, m_coversFaces;
    const bool m_standsInForEdges; // the outlines of triangles
};

HRESULT ZelVizVertexBufferRep::PathDrawing::DrawFaces(List list, bool asLines, unsigned int& index, int pathMode)
{
    m_render.InheritElementType(list, 1);
    if (asLines) m_render.SetPolygonMode(1);
    const HRESULT result = m_rep.DrawFaces(m_render, index, pathMode);
    if (asLines) m_render.SetPolygonMode(0);
    return result;
}

HRESULT ZelVizVertexBufferRep::PathDrawing::DrawEdges(unsigned int& index, int pathMode, int noHiddenEdges)
{
    const ViewModeScope scope(m_render);
    m_render.SetViewModeWord(m_render.GetViewModeWord() | ZelViewEdges);
    return m_rep.DrawEdges(m_render, index, pathMode, noHiddenEdges);
}

void ZelVizVertexBufferRep::PathDrawing::DrawWhole()
{
    unsigned int index = 0;
    bool edgesToo = true;
    if (!m_isFurtive && m_standsInForEdges) {
        DrawFaces(List::LineicElements, true, index, 0);
    } else if (!m_isFurtive && (m_coversFaces || m_isPicking)) {
        DrawFaces(List::OpenFaces, false, index, 0);
        m_render.InheritElementType(List::OpenFaces, 0);
        const bool showsFaces = m_render.ViewMode(ZelViewFaces) && !m_render.ViewMode(ZelViewHiddenLineCulling);
        edgesToo = !m_render.ViewMode(ZelViewEdges) || (!showsFaces && !m_isPicking);
    } else if (const ZelVizPrimitiveSet* faces = m_rep.FindPrimitiveSet(ZelGeomFaces)) {
        index = faces->GetCount();
    }
    m_render.InheritElementType(m_isFurtive ? List::FurtiveLineic : List::HighlightPath, 1);
    if (edgesToo) DrawEdges(index, 0, m_isFurtive);
    m_render.InheritElementType(List::NoList, 1);
}

void ZelVizVertexBufferRep::PathDrawing::DrawElement(int number)
{
    if (m_isPicking) m_render.IsDrawable(number); // tells which one comes
    unsigned int index = m_rep.GetPlaceInDrawing(unsigned(number));
    List facesList = List::Highlight;
    if (m_isFurtive)
        facesList = m_isPicking ? List::ClosedFaces : List::FurtiveLineic;
    else if (m_standsInForEdges)
        facesList = List::LineicElements;
    else if (m_coversFaces || m_isPicking)
        facesList = List::OpenFaces;
    const HRESULT result = DrawFaces(facesList, m_isFurtive || facesList != List::OpenFaces, index, 1);
    m_render.InheritElementType(facesList, 0);
    if (result >= 0) return;

    const List edgesList = m_isPicking ? List::LineicElements : m_isFurtive ? List::FurtiveLineic : List::HighlightPath;
    m_render.InheritElementType(edgesList, 1);
    const HRESULT edgesResult = DrawEdges(index, 1, 0);
    if (!m_isFurtive) m_render.InheritElementType(List::NoList, !m_isPicking);
    if (edgesResult < 0 && m_rep.DrawPoints(m_render, index, 1) < 0) m_rep.DrawOther(m_render, index, 1);
}

void ZelVizVertexBufferRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (!IsVisitedBy(render)) return;
    PathDrawing drawing(*this, render, path.GetFurtive() != 0);
    ActivateRefinement(render, inside);
    render.SetCurrentVertexBuffer(m_buffer.Get());
    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) {
        const list<int>& elements = path.GetSubElementList();
        if (elements.Count() == 0) drawing.DrawWhole();
        for (int i = elements.Count() - 1; i >= 0; --i) drawing.DrawElement(*elements[i]);
    }
    render.EndDrawRepresentation(*this, cookie);
}

bool ZelVizVertexBufferRep::HasFaceEdges() const
{
    return FindPrimitiveSet(ZelGeomBorderEdges) || FindPrimitiveSet(ZelGeomInnerEdges) ||
           FindPrimitiveSet(ZelGeomSmoothEdges) || FindPrimitiveSet(ZelGeomRepEdges);
}

// --- Faces ---

HRESULT ZelVizVertexBufferRep::DrawFaces(ZelRender& render, unsigned int& index, int pathMode)
{
    // Faces without edges stand in for them.
    const bool showsFaces = render.ViewMode(ZelViewFaces);
    const bool standsIn = !showsFaces && render.ViewMode(ZelViewEdges) && !HasFaceEdges();

    if (pathMode) {
        ZelVizPrimitiveSet* faces = FindSubElement(Faces, index);
        if (!faces) return E_FAIL;
        const ViewModeScope scope(render); // whoever names a face wants to see it
        render.SetViewModeWord((render.GetViewModeWord() & ~unsigned(ZelViewOutlines)) | ZelViewFaces);
        DrawFaceOfPath(render, *faces, index);
        return S_OK;
    }

    ZelVizPrimitiveSet* faces = FindPrimitiveSet(ZelGeomFaces);
    if (!faces) return E_FAIL;
    const unsigned int first = GetFirstNumber(*faces, index);
    index += faces->GetCount();
    if (!showsFaces && !standsIn) return S_OK;

    const ViewModeScope scope(render);
    render.SetViewModeWord(render.GetViewModeWord() & ~ZelViewOutlines);
    if (standsIn) {
        render.InheritElementType(ZelVizElementType::LineicElements, 1);
        render.SetPolygonMode(1);
    }
    if (!DrawLOD(render)) DrawFaceSet(render, *faces, first);
    if (standsIn) {
        render.SetPolygonMode(0);
        render.InheritElementType(ZelVizElementType::NoList, 0);
    }
    return S_OK;
}

// Faces that know their edges are shown by them, and picked where they are.
void ZelVizVertexBufferRep::DrawFaceOfPath(ZelRender& render, ZelVizPrimitiveSet& faces, unsigned int i)
{
    unsigned int count = 0;
    ZelViz3DEdge** edges = nullptr;
    auto* face = ZelViz3DFace::From(faces.GetPrimitive(i));
    if (render.IsPicking() || !face || face->GetBorderEdges(count, edges) < 0 || count == 0 || !edges)
        return DrawEntry(render, faces, i);

    ZelGraphicAttributeSet look;
    look.SetThickness(2);
    look.SetGeometryKind(ZelKindEdge);
    if (!render.IsDrawable(look)) return;
    for (unsigned int e = 0; e < count; ++e)
        if (edges[e]) edges[e]->Draw(render);
}

// False while the view asks for the faces themselves.
bool ZelVizVertexBufferRep::DrawLOD(ZelRender& render)
{
    if (!m_lods) return false;
    const unsigned int count = NumberOfLODs();
    const int level = render.Get3DLODNumber(GetBoundingElement(), int(count + 1), m_lods->sags.data());
    if (level == 0) return false;
    const auto i = unsigned(level - 1);
    if (i >= count || !m_lods->faces[i]) return true;
    ZelGraphicAttributeSet look = RepDrawing(render).GetFaceLook(m_lods->attributes[i]);
    if (ZelVisBaseEnv::IsDebugLightSceneGraph()) look = GetDebugAttribute(look, ZelGeomFaces, m_lods->faces[i]);
    if (render.IsDrawable(look)) m_lods->faces[i]->Draw(render);
    return true;
}

// The others then show their backs, as those of a skin do.
bool ZelVizVertexBufferRep::IsPartlyTransparent()
{
    ZelVizPrimitiveSet* const faces = FindPrimitiveSet(ZelGeomFaces);
    unsigned int count = 0;
    for (unsigned int i = 0; faces && faces->WithGAS() && i < faces->GetCount(); ++i)
        count += AttributesOf(*faces, i).IsTransparent();
    return count > 0 && count < faces->GetCount();
}

void ZelVizVertexBufferRep::DrawFaceSet(ZelRender& render, ZelVizPrimitiveSet& faces, unsigned int first)
{
    const bool isPartlyTransparent = IsPartlyTransparent();
    DrawSet(render, faces, first, true, [&](unsigned int i) {
        ZelGraphicAttributeSet look = RepDrawing(render).GetFaceLook(AttributesOf(faces, i));
        if (isPartlyTransparent && !look.IsTransparent() && look.GetGeometryKind() == ZelKindVolume)
            look.SetGeometryKind(ZelKindSkin);
        return look;
    });
}

// --- Edges ---

HRESULT ZelVizVertexBufferRep::DrawEdges(ZelRender& render, unsigned int& index, int pathMode, int noHiddenEdges)
{
    if (pathMode) {
        ZelVizPrimitiveSet* edges = FindSubElement(Edges, index);
        if (!edges) return E_FAIL;
        const bool isShown = edges->GetKind() == ZelGeomCurves || render.ViewMode(ZelViewEdges | ZelViewHiddenEdges);
        if (isShown) DrawEntry(render, *edges, index);
        return S_OK;
    }

    const bool skipsSmoothEdges =
        render.ViewMode(ZelViewSmoothEdgesSecond) && !render.ViewMode(ZelViewSmoothEdgesFirst);
    for (ZelVizPrimitiveSet* edges : GetPrimitiveSets()) {
        if (!IsOf(Edges, edges)) continue;
        const unsigned int first = GetFirstNumber(*edges, index);
        index += edges->GetCount();
        const ZelVizGeomType kind = edges->GetKind();
        if ((kind == ZelGeomSmoothEdges && skipsSmoothEdges) || !Shows(render, kind)) continue;

        // Neighbours mostly share their attributes.
        ZelGraphicAttributeSet look;
        const ZelGraphicAttributeSet* last = nullptr;
        bool isFirst = true;
        const auto getLook = [&](unsigned int i) {
            const ZelGraphicAttributeSet* own =
                edges->WithGAS() ? edges->GetGraphicAttributeSet(i) : edges->GetGraphicAttributeSet();
            if (isFirst || own != last) GetEdgeAttribute(own, kind, render, look);
            isFirst = false;
            last = own;
            return look;
        };
        if (kind == ZelGeomCurves || render.ViewMode(ZelViewEdges)) DrawSet(render, *edges, first, true, getLook);

        if (!render.ViewMode(ZelViewHiddenEdges) || noHiddenEdges) continue;
        render.InheritElementType(ZelVizElementType::RepEdges, 1);
        DrawSet(render, *edges, first, false, [&](unsigned int i) {
            ZelGraphicAttributeSet dotted = getLook(i);
            dotted.SetLineType(2);
            dotted.SetThickness(1);
            dotted.SetGeometryKind(ZelKindNone); // picks find them, too
            return dotted;
        });
        render.InheritElementType(ZelVizElementType::RepEdges, 0);
    }
    return S_OK;
}

void ZelVizVertexBufferRep::GetEdgeAttribute(const ZelGraphicAttributeSet* own, ZelVizGeomType kind, ZelRender& render,
                                             ZelGraphicAttributeSet& look)
{
    if (own) look = *own;
    const bool isBlack = look.GetColor() == ZelColorTrueColor && (look.rgba & ~0xFFu) == 0;
    if (!own || look.GetColor() == ZelColorBlack || isBlack) {
        // The colour follows the edges of the rep while faces are shaded, and else the faces.
        ZelVizPrimitiveSet* repEdges = FindPrimitiveSet(ZelGeomRepEdges);
        const ZelGraphicAttributeSet* common = repEdges ? repEdges->GetGraphicAttributeSet() : nullptr;
        const bool isShaded = render.ViewMode(ZelViewFaces) && !render.ViewMode(ZelViewAnyHiddenLine);
        const ZelGraphicAttributeSet* source = isShaded ? common : DominantAttribute();
        look.SetColor(source ? unsigned(source->GetColor()) : unsigned(ZelColorBlack));
        look.rgba = source ? source->rgba : 255;
        if (!own) {
            look.SetLineType(common ? unsigned(common->GetLineType()) : 1);
            look.SetThickness(common ? unsigned(common->GetThickness()) : 2);
        }
    }

    const auto mix = [&look](float own, float other, const ZelGraphicAttributeSet& with) {
        const auto component = [=](int a, int b) { return unsigned(float(a) * own + float(b) * other); };
        look.SetColorRGBA(component(look.GetRed(), with.GetRed()), component(look.GetGreen(), with.GetGreen()),
                          component(look.GetBlue(), with.GetBlue()), 255);
    };
    if (kind == ZelGeomBorderEdges && ZelGetBorderEdgesMode()) {
        unsigned int red, green, blue;
        ZelGetBorderEdgesRGB(&red, &green, &blue);
        look.SetColorRGBA(red, green, blue, 255);
        look.SetThickness(unsigned(ZelGetBorderEdgesThickness()));
    } else if (kind == ZelGeomInnerEdges) {
        mix(0.5f, 0, look);
    } else if (kind == ZelGeomSmoothEdges && render.ViewMode(ZelViewSmoothEdgesFirst)) {
        if (const ZelGraphicAttributeSet* dominant = DominantAttribute()) mix(0.5f, 0.5f, *dominant);
    }
}

// --- Points and others ---

// What a solid of this view leaves out. A filter takes away the lines and points of a rep that has curves.
bool ZelVizVertexBufferRep::Shows(const ZelRender& render, ZelVizGeomType kind) const
{
    const unsigned int mode = render.GetViewModeWord();
    if (mode & ZelViewContextFilter1 && kind != ZelGeomRepEdges && FindPrimitiveSet(ZelGeomCurves)) return false;
    if (kind == ZelGeomSinglePoints) return !(mode & ZelViewContextFilter3);
    if (kind < ZelGeomPoints || kind > ZelGeomMarkers) return true;
    if (kind == ZelGeomMarkers && !render.IsPicking()) return false; // they are there to be picked
    return mode & (ZelViewEdges | ZelViewHiddenLineRemoval) && !(mode & ZelViewNoPoints);
}

HRESULT ZelVizVertexBufferRep::DrawPoints(ZelRender& render, unsigned int& index, int pathMode)
{
    if (pathMode) {
        ZelVizPrimitiveSet* points = FindSubElement(Points, index);
        if (points) DrawEntry(render, *points, index);
        return points ? S_OK : E_FAIL;
    }
    for (ZelVizPrimitiveSet* points : GetPrimitiveSets()) {
        if (!IsOf(Points, points)) continue;
        const unsigned int first = GetFirstNumber(*points, index);
        index += points->GetCount();
        if (Shows(render, points->GetKind()))
            DrawSet(render, *points, first, true, [points](unsigned int i) { return AttributesOf(*points, i); });
    }
    return S_OK;
}

HRESULT ZelVizVertexBufferRep::DrawOther(ZelRender& render, unsigned int& index, int pathMode)
{
    if (pathMode) {
        ZelVizPrimitiveSet* others = FindSubElement(Others, index);
        if (others) DrawEntry(render, *others, index);
        return others ? S_OK : E_FAIL;
    }
    ZelVizPrimitiveSet* others = FindPrimitiveSet(ZelGeomOthers);
    if (!others) return E_FAIL;
    if (Shows(render, ZelGeomOthers))
        DrawSet(render, *others, GetFirstNumber(*others, index), false,
                [others](unsigned int i) { return AttributesOf(*others, i); });
    index += others->GetCount();
    return S_OK;
}

ZelGraphicAttributeSet GetDebugAttribute(const ZelGraphicAttributeSet& set, ZelVizGeomType kind,
                                         ZelVizPrimitive* primitive)
{
    static constexpr unsigned char colors[] = {ZelColorYellow, ZelColorBlue,    ZelColorMagenta, ZelColorYellow,
                                               ZelColorBlue,   ZelColorMagenta, ZelColorGreen,   ZelColorWhite,
                                               ZelColorGreen,  ZelColorCyan,    ZelColorRed,     ZelColorWhite};
    ZelGraphicAttributeSet result = set;
    if (kind >= 0 && kind < int(std::size(colors))) result.SetColor(colors[kind]);
    if (ZelViz3DFace* face = ZelViz3DFace::From(primitive); kind == ZelGeomFaces && face && face->GetNormal())
        result.SetColor(ZelColorBlack);
    return result;
}
