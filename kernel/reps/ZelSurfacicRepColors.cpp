// The colours of edges and lines, which have none of their own in most models: they take those of the faces.
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/SurfacicVisit.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"

#include <algorithm>
#include <utility>

using namespace zel;

bool ZelSurfacicRep::IsPartlyTransparent()
{
    SurfacicTransparency& transparency = m_geometry.transparency;
    if (transparency == SurfacicTransparency::Unknown) {
        const auto isTransparent = [](const SurfacicRepFace& face) {
            return face.attributes && face.attributes->IsTransparent();
        };
        const auto count = std::ranges::count_if(m_geometry.faces, isTransparent);
        const bool some = count > 0 && size_t(count) < m_geometry.faces.size();
        transparency = some ? SurfacicTransparency::SomeFaces : SurfacicTransparency::NoFace;
    }
    return transparency == SurfacicTransparency::SomeFaces;
}

// --- The colour that dominates the faces ---

ZelGraphicAttributeSet* ZelSurfacicRep::DominantAttribute() const
{
    const std::vector<SurfacicRepFace>& faces = m_geometry.faces;
    if (faces.empty() || !faces.back().attributes) return nullptr;
    ZelGraphicAttributeSet* last = faces.back().attributes.get();

    // Nearly all reps have one colour.
    const auto looksLikeLast = [last](const SurfacicRepFace& face) {
        return !face.attributes ||
               (face.attributes->GetColor() == last->GetColor() && face.attributes->rgba == last->rgba);
    };
    if (std::all_of(faces.begin(), faces.end(), looksLikeLast)) return last;

    // Others are weighed by the sizes of the faces that have them; of equal ones the first counts.
    struct Part {
        uint64_t color;
        size_t face;
    };
    std::vector<Part> parts;
    parts.reserve(faces.size());
    for (size_t i = 0; i < faces.size(); ++i) {
        const ZelGraphicAttributeSet* set = faces[i].attributes.get();
        if (!set) continue;
        const uint32_t rgba = set->GetColor() == ZelColorTrueColor ? set->rgba : 0;
        parts.push_back({uint64_t(set->GetColor()) << 32 | rgba, i});
    }
    std::sort(parts.begin(), parts.end(),
              [](const Part& a, const Part& b) { return std::pair(a.color, a.face) < std::pair(b.color, b.face); });

    float heaviest = -1;
    size_t winner = 0;
    for (size_t i = 0; i < parts.size();) {
        const Part& first = parts[i];
        float weight = 0;
        for (; i < parts.size() && parts[i].color == first.color; ++i)
            if (const Zel3DFaceGP* face = faces[parts[i].face].face.Get()) weight += face->GetSphereRadius();
        if (weight > heaviest || (weight == heaviest && first.face < winner)) {
            heaviest = weight;
            winner = first.face;
        }
    }
    return faces[winner].attributes.get();
}

void ZelSurfacicRep::MergeColorsInFirst(ZelGraphicAttributeSet* first, ZelGraphicAttributeSet** second) const
{
    if (!first || !second) return;
    if (!*second) *second = DominantAttribute();
    if (!*second) return;
    const ZelGraphicAttributeSet& other = **second;
    first->SetColorRGBA(unsigned(first->GetRed() + other.GetRed()) / 2,
                        unsigned(first->GetGreen() + other.GetGreen()) / 2,
                        unsigned(first->GetBlue() + other.GetBlue()) / 2, 255);
}

// --- What a GP set is drawn with ---

namespace {
ZelGraphicAttributeSet GetBorderEdges()
{
    ZelGraphicAttributeSet border(0xFF014410, 255);
    unsigned int r = 0, g = 0, b = 0;
    ZelGetBorderEdgesRGB(&r, &g, &b);
    border.SetColorRGBA(r, g, b, 255);
    border.SetThickness(unsigned(ZelGetBorderEdgesThickness()));
    return border;
}
}

ZelGraphicAttributeSet ZelSurfacicRep::GeomDrawingEdgeAttribute(ZelRender& render, ZelGeomType type,
                                                                ZelGraphicAttributeSet** dominant) const
{
    if (type == ZelGeomBorderEdges && ZelGetBorderEdgesMode()) return GetBorderEdges();

    ZelGraphicAttributeSet result;
    result.SetColor(ZelColorBlack);
    if (const ZelGraphicAttributeSet* own = FindEltAttribut(type, 0)) {
        result = *own;
    } else {
        const ZelGraphicAttributeSet* line = nullptr; // whose style fits
        if (GeomNumberOfEdges() > 0)
            line = &m_geometry.edgesAttribute;
        else if (GeomNumberOfFaces() == 0)
            line = FindEltAttribut(ZelGeomCurves, 0);
        result.SetLineType(line ? unsigned(line->GetLineType()) : 1);
        result.SetThickness(line ? unsigned(line->GetThickness()) : 2);
    }

    if (result.IsBlack()) {
        const unsigned int viewMode = render.GetViewModeWord();
        const ZelGraphicAttributeSet* color = nullptr;
        if ((viewMode & ZelViewFaces) && !(viewMode & ZelViewAnyHiddenLine)) {
            if (GeomNumberOfEdges() > 0) color = &m_geometry.edgesAttribute;
        } else {
            ZelGraphicAttributeSet* uncached = nullptr;
            if (!dominant) dominant = &uncached;
            if (!*dominant && !render.IsHighlightForced()) *dominant = DominantAttribute();
            color = *dominant;
        }
        result.SetColor(ZelColorBlack);
        result.rgba = 255;
        if (color) result.SetColorOf(*color);
    }

    const bool isPoint = type >= ZelGeomPoints && type < ZelGeomMarkers;
    result.SetGeometryKind(isPoint && GetReplayedLevel() >= 2 ? ZelKindNone : ZelKindEdge);
    return result;
}

// --- Edges in the colours of their faces ---

SurfacicEdgeColors::SurfacicEdgeColors(const SurfacicRepGeometry& geometry, const ZelRender& render)
    : m_geometry(geometry), m_map(render.GetSupport() ? render.GetSupport()->GetColorMap() : nullptr)
{
    m_numbers.reserve(geometry.faces.size());
    for (const SurfacicRepFace& face : geometry.faces) m_numbers.emplace_back(face.face.Get(), int(m_numbers.size()));
    std::sort(m_numbers.begin(), m_numbers.end());
}

// The last place of a face in the rep, or -1.
int SurfacicEdgeColors::Find(const Zel3DBoundingGP* face) const
{
    const auto after = std::upper_bound(m_numbers.begin(), m_numbers.end(), std::pair(face, int(m_numbers.size())));
    return after != m_numbers.begin() && after[-1].first == face ? after[-1].second : -1;
}

uint32_t SurfacicEdgeColors::GetFaceColor(int face) const
{
    if (m_geometry.faces.empty()) return 0;
    const ZelGraphicAttributeSet* set = m_geometry.faces[size_t(std::max(face, 0))].attributes.get();
    if (!set) return 0;
    if (set->GetColor() == ZelColorTrueColor) return set->rgba;
    int r = 0, g = 0, b = 0;
    if (m_map) m_map->GetColor(set->GetColor(), &r, &g, &b);
    ZelGraphicAttributeSet color;
    color.SetColorRGBA(unsigned(r), unsigned(g), unsigned(b), 255);
    return color.rgba;
}

uint32_t SurfacicEdgeColors::Get(const Zel3DEdgeGP& edge, bool isBorder) const
{
    const Zel3DBoundingGP *first = edge.GetFirstFace(), *second = edge.GetSecondFace();
    if (!first && !second) return 0;
    const int firstFace = first ? Find(first) : -1, secondFace = second ? Find(second) : -1;
    if (isBorder || firstFace < 0 || secondFace < 0) return GetFaceColor(std::max(firstFace, secondFace));
    // Between two colours the smaller face shows its own.
    return GetFaceColor(first->GetSphereRadius() < second->GetSphereRadius() ? firstFace : secondFace);
}

void SurfacicEdgeColors::Apply(ZelGraphicAttributeSet& set, const Zel3DEdgeGP& edge, bool isBorder) const
{
    constexpr uint32_t black = 255; // and not the transparent black of a missing colour
    const uint32_t color = Get(edge, isBorder);
    set.SetTrueColor(color ? color : black);
}

uint32_t ZelSurfacicRep::ComputeEdgeColor(Zel3DEdgeGP* edge, ZelRender* render, int firstFaceOnly) const
{
    return edge && render ? SurfacicEdgeColors(m_geometry, *render).Get(*edge, firstFaceOnly != 0) : 0;
}

ZelGeomGPSet* ZelSurfacicRep::UpgradeGeomGPSet(ZelRender* render, ZelGeomGPSet* set, ZelGeomGPSet* previous)
{
    if (!render || !(render->GetViewModeWord() & ZelViewEdgesInFaceColors)) return set;
    if (!set || set->IsNotStreamedGAS() || set->HasGASPerGP()) return set;
    const ZelGraphicPrimitive* first = set->GetGP(0);
    if (!first || !first->IsAKindOf(Zel3DEdgeGP::MetaObject())) return set;

    if (!previous) m_geometry.gpSets.release(); // its replacement deletes it
    auto* upgraded = new ZelGeomGPSetWithNotStreamedGAS(static_cast<ZelGeomGPSetWithoutGAS&>(*set), previous);
    if (!previous) m_geometry.gpSets.reset(upgraded);

    const SurfacicEdgeColors colors(m_geometry, *render);
    const ZelGraphicAttributeSet shared = upgraded->GetGAS() ? *upgraded->GetGAS() : ZelGraphicAttributeSet();
    for (int i = 0; i < upgraded->GetCount(); ++i) {
        ZelGraphicAttributeSet own = shared;
        const ZelGraphicPrimitive* gp = upgraded->GetGP(i);
        if (gp && gp->IsAKindOf(Zel3DEdgeGP::MetaObject()))
            colors.Apply(own, static_cast<const Zel3DEdgeGP&>(*gp), upgraded->GetType() == ZelGeomBorderEdges);
        upgraded->SetGAS(i, &own);
    }
    return upgraded;
}

void ZelSurfacicRep::DowngradeGeomGPSets()
{
    ZelGeomGPSet* previous = nullptr;
    for (ZelGeomGPSet* set = m_geometry.gpSets.get(); set; previous = set, set = set->GetNext()) {
        if (!set->IsNotStreamedGAS()) continue;
        if (!previous) m_geometry.gpSets.release(); // its replacement deletes it
        set = new ZelGeomGPSetWithoutGAS(static_cast<ZelGeomGPSetWithNotStreamedGAS&>(*set), previous);
        if (!previous) m_geometry.gpSets.reset(set);
    }
}
