// What the walk records: attributes and materials, which choose the list of an element, and the elements.
#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "kernel/viewpoints/ZelViewport.h"

#include <algorithm>
#include <limits>
#include <utility>

using namespace zel;

using namespace ZelVizElementTypes;
using Opcode = DisplayListOpcode;

// --- What is forced from above ---

void ZelCullingRender::InheritAttributes(ZelGraphicAttributeSet* set, int mode)
{
    if (!set || !m_displayList) return;
    if (mode & ZelInheritSuppression) ++m_suppression;
    if (mode & ZelEndSuppression) --m_suppression;
    ZelRepRender::InheritAttributes(set, mode);
}

void ZelCullingRender::ApplyAttributes()
{
    if (!m_displayList) return;
    m_displayList->SetForcedAttributes(m_forced);
    m_currentAttribute = {0, 255}; // the next one counts, even if it is the same
}

// --- The list of an element ---

bool ZelCullingRender::In2DMode() const { return m_support && (m_twoDMode == 2 || m_twoDMode == 4); }

bool ZelCullingRender::ShowsOpaque() const { return m_viewMode & ZelViewHiddenLineCulling && ZelGetOpaqueFaces(); }

// Through a window one sees the backs of a solid, whose faces come as those of a skin then. Its cuts are filled still.
int ZelCullingRender::ChooseFaceList(const ZelGraphicAttributeSet& set)
{
    const bool isSolid = set.GetGeometryKind() == ZelKindVolume || (HasCuts() && IsCut() && IsSeenInto());
    const int opaque = isSolid ? ClosedFaces : OpenFaces;
    const bool materials = ViewMode(ZelViewMaterials);
    if (materials && IsMaterialInDLTranspart(m_currentMaterial)) return TransparentFaces;
    if (materials && m_currentMaterial && m_currentMaterial->GetMaterialPropertiesActivation()) return opaque;
    const ZelGraphicAttributeSet* const forced = m_forced.Find(ZelInheritTransparency);
    if (forced && !forced->IsTransparent()) return opaque;
    if (set.IsTransparent() && (materials || !ShowsOpaque())) return TransparentFaces;
    return forced && !ShowsOpaque() ? TransparentFaces : opaque;
}

int ZelCullingRender::ChooseList(const ZelGraphicAttributeSet& set)
{
    const bool in2DMode = In2DMode();
    const int defaultList = m_displayList->GetDefaultList(in2DMode);
    if (m_forcedList == ByOrder) {
        if (in2DMode && m_twoDModeState != 1) return defaultList;
        const int order = set.GetPriority();
        // The default list lies between the two of order 8.
        return Level0 + 2 * order + (order > 8) + (m_twoDIn3D ? (order == 8 ? 2 : 1) : 0);
    }
    if (m_forcedList == Forced) return m_list;

    const ZelGeometryKind kind = set.GetGeometryKind();
    if (in2DMode && m_twoDModeState == 1 && kind <= ZelKindEdge) return Default;
    if (m_displayList->GetType() == ZelDisplayList2D) return m_furtive ? int(Furtive) : defaultList;
    if (kind >= ZelKindSkin) return ChooseFaceList(set);
    if (kind == ZelKindEdge || m_allElementsInZ) return m_furtive ? FurtiveLineic : LineicElements;
    return m_furtive ? int(Furtive) : defaultList;
}

void ZelCullingRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    if (!m_displayList || set == m_currentAttribute) return;
    m_list = ChooseList(set);
    TakeAttribute(set);
}

void ZelCullingRender::TakeAttribute(const ZelGraphicAttributeSet& set)
{
    m_displayList->SetAttribute(m_list, set);
    // A material may still move faces between the opaque and the transparent list.
    if (m_list == TransparentFaces && set.GetGeometryKind() >= ZelKindSkin)
        m_displayList->SetAttribute(set.GetGeometryKind() == ZelKindVolume ? ClosedFaces : OpenFaces, set);
    else if (m_list == ClosedFaces || m_list == OpenFaces)
        m_displayList->SetAttribute(TransparentFaces, set);
    if (m_list == Furtive && m_displayList->GetType() == ZelDisplayList3D)
        m_displayList->SetAttribute(FurtiveLineic, set);
    m_2DOrder = set.GetPriority();
    m_currentAttribute = set;
    if (ShowsOpaque()) m_currentAttribute.SetTransparentMode(0);
}

void ZelCullingRender::InheritElementType(int type, int mode)
{
    if (!m_displayList) return;
    m_forcedList = ForcedList(mode);
    if (mode) {
        if (type == NoList || type == Highlight) {
            const bool highlighted = type == Highlight || (IsHighlightForced() && !m_allElementsInZ);
            if (m_furtive)
                m_list = m_allElementsInZ ? FurtiveLineic : Furtive;
            else if (highlighted && m_displayList->GetType() == ZelDisplayList3D)
                m_list = Highlight;
            else
                m_list = m_allElementsInZ ? int(LineicElements) : m_displayList->GetDefaultList(0);
        } else {
            m_list = type;
        }
    }
    // The attributes in force go to the new list.
    const ZelGraphicAttributeSet current = std::exchange(m_currentAttribute, ZelGraphicAttributeSet(0, 0));
    SetCurrentAttribute(current);
}

ZelCullingRender::OutlineScope::OutlineScope(ZelRender& render, bool leadsThrough)
    : m_render(render.IsAKindOf(MetaObject()) ? static_cast<ZelCullingRender*>(&render) : nullptr),
      m_outer(m_render && m_render->m_leavesOutBorders)
{
    if (m_render) m_render->m_leavesOutBorders = leadsThrough;
}
ZelCullingRender::OutlineScope::~OutlineScope()
{
    if (m_render) m_render->m_leavesOutBorders = m_outer;
}

void ZelCullingRender::Dispose(ZelRender& render, ZelGraphicPrimitive* primitive)
{
    ZelDisplayList* const lists =
        render.IsAKindOf(MetaObject()) ? static_cast<ZelCullingRender&>(render).m_displayList : nullptr;
    lists ? lists->Adopt(primitive) : ZelGraphicPrimitive::Destroy(primitive);
}

ZelCullingRender::ForcedListScope::ForcedListScope(ZelRender& render)
    : m_render(render.IsAKindOf(MetaObject()) ? static_cast<ZelCullingRender*>(&render) : nullptr),
      m_list(m_render ? m_render->m_list : 0), m_forced(m_render ? m_render->m_forcedList : Free)
{
}
ZelCullingRender::ForcedListScope::~ForcedListScope()
{
    if (!m_render || !m_render->m_displayList) return;
    m_render->m_forcedList = ForcedList(m_forced);
    m_render->m_list = m_list;
    m_render->m_currentAttribute = {0, 255}; // the next one counts, even if it is the same
}

int ZelCullingRender::IsMaterialInDLTranspart(ZelGraphicMaterial* material)
{
    return material && material->GetCover() == ZelGraphicMaterial::Cover::Glass;
}

void ZelCullingRender::SetCurrentMaterial(ZelGraphicMaterial* material)
{
    if (!m_displayList) return;
    m_currentMaterial = material;
    if (m_displayList->GetType() == ZelDisplayList2D) return m_displayList->SetCurrentMaterial(Default2D, material);
    if (m_furtive) return;
    if (m_list >= Level0 && m_list <= Level15Alt && m_list != Default)
        return m_displayList->SetCurrentMaterial(m_list, material);
    for (int list = ClosedFaces; list <= TransparentFaces; ++list) m_displayList->SetCurrentMaterial(list, material);
    if (m_forcedList == Free && m_currentAttribute.GetGeometryKind() >= ZelKindSkin)
        m_list = ChooseFaceList(m_currentAttribute);
}

ZelVizVertexBuffer* ZelCullingRender::SetCurrentVertexBuffer(ZelVizVertexBuffer* buffer)
{
    if (m_displayList) m_displayList->SetVertexBuffer(buffer);
    return ZelRepRender::SetCurrentVertexBuffer(buffer);
}

void ZelCullingRender::SetFurtive(int furtive)
{
    const int before = std::exchange(m_furtive, furtive);
    if (!m_displayList) return;
    if (furtive)
        m_list = m_allElementsInZ ? FurtiveLineic : Furtive;
    else
        m_list = m_allElementsInZ ? int(LineicElements) : m_displayList->GetDefaultList(0);
    constexpr int mixedColors = 2;
    if ((before == mixedColors) != (furtive == mixedColors))
        m_displayList->AppendToAllLists(ZelDisplayList::FromInt(furtive), Opcode::FurtiveMode);
}

// --- Modes ---

void ZelCullingRender::SetPolygonOffset(int units)
{
    if (m_displayList) m_displayList->AppendToAllLists(ZelDisplayList::FromInt(units), Opcode::SetPolygonOffset);
}
void ZelCullingRender::SetClippingMode(int on)
{
    if (m_displayList) m_displayList->AppendToAllLists(ZelDisplayList::FromInt(on), Opcode::SetClippingMode);
}
void ZelCullingRender::SetPolygonMode(int mode)
{
    if (m_displayList) m_displayList->Append(m_list, ZelDisplayList::FromInt(mode), Opcode::SetPolygonMode);
}
void ZelCullingRender::SetColorMask(int mask)
{
    if (m_displayList) m_displayList->Append(m_list, ZelDisplayList::FromInt(mask), Opcode::SetColorMask);
}

void ZelCullingRender::SetAllElementInZMode(int on)
{
    if (!m_displayList) return;
    m_allElementsInZ = on;
    m_displayList->Append(Default, ZelDisplayList::FromInt(on), Opcode::SetAllElementInZMode);
}

void ZelCullingRender::PushToleranceScale(float scale)
{
    m_toleranceScale = scale;
    if (m_displayList) m_displayList->SetToleranceScale(scale);
}
void ZelCullingRender::PopToleranceScale(float scale) { ZelCullingRender::PushToleranceScale(scale); }

void ZelCullingRender::ActivateRefinement(unsigned int on)
{
    ZelRepRender::ActivateRefinement(on);
    if (m_displayList) m_displayList->SetRefinement(m_refinement, m_quality);
}

void ZelCullingRender::SetQuality(float quality)
{
    ZelRepRender::SetQuality(quality);
    if (m_displayList) m_displayList->SetRefinement(m_refinement, m_quality);
}

void ZelCullingRender::SetMultiThreadMode(int count) { m_multiThreadMode = short(count < 1 ? 0 : count); }

// --- Scissors and planes: brackets around what lies below ---

template<class Append> void ZelCullingRender::ForBracketLists(Append append)
{
    const int first = m_forcedList == ByOrder ? int(Level0) : m_displayList->GetFirstList();
    const int last = m_forcedList == ByOrder ? int(Furtive) : m_displayList->GetLastList();
    for (int list = first; list <= last; ++list) append(list);
}

// A polygon with a border has a positive number of corners. The border is a line like others, and seen once.
void ZelCullingRender::DrawScissor(float* polygon, ZelGraphicAttributeSet& set)
{
    if (!m_displayList) return;
    m_scissorBorders.push_back({nullptr, set});
    if (polygon[0] >= 1) {
        const int count = int(polygon[0]);
        const bool isForHidden = !m_showSpace && !m_drawBoth && !set.IsHidden(); // only for what is hidden below it
        if (!isForHidden && !m_leavesOutBorders) {
            constexpr int copied = 1, closed = 2;
            auto* const border = new Zel2DLineGP(polygon + 1, count, copied, closed);
            m_displayList->Adopt(border);
            m_scissorBorders.back().line = border;
        }
        polygon = static_cast<float*>(m_displayList->DuplicateElem(polygon, int(sizeof(float)) * (2 * count + 1)));
        polygon[0] = -polygon[0];
    }
    ForBracketLists([&](int list) { m_displayList->AppendToList(list, polygon, Opcode::DrawScissor); });
}

// The border lies over what it surrounds.
void ZelCullingRender::EndDrawScissor()
{
    if (!m_displayList || m_scissorBorders.empty()) return;
    ForBracketLists([&](int list) { m_displayList->Append(list, nullptr, Opcode::EndDrawScissor); });
    ScissorBorder border = m_scissorBorders.back();
    m_scissorBorders.pop_back();
    if (!border.line) return;
    SetCurrentAttribute(border.look);
    Draw2DLine(*border.line);
}

namespace {
bool Spares(int count, const float* points, const float* normals, const Zel3DBoundingSphere& sphere)
{
    for (int i = 0; i < count; ++i) {
        const float *const p = points + 3 * i, *const n = normals + 3 * i;
        const ZelMathVectorf normal(n[0], n[1], n[2]);
        if (!((sphere.center - ZelMathPointf(p[0], p[1], p[2])) * normal >= sphere.radius * normal.Norm()))
            return false;
    }
    return true;
}
}

bool ZelCullingRender::Cut::Spares(const Zel3DBoundingSphere& sphere) const
{
    if (sections) return sections->ContainsSphere(ZelMathPoint(sphere.center), sphere.radius);
    if (!planes) return false;
    const int count = std::clamp(int(planes->count), 0, ZelClippingPlaneRecord::Capacity);
    return ::Spares(count, planes->points[0], planes->normals[0], sphere);
}

bool ZelCullingRender::Cut::Removes(const Zel3DBoundingSphere& sphere) const
{
    return sections && !sections->MeetsSphere(ZelMathPoint(sphere.center), sphere.radius);
}

bool ZelCullingRender::GetPartSphere(Zel3DBoundingSphere& sphere) const
{
    if (!m_part) return false;
    sphere = m_part->GetBoundingElement();
    return sphere.IsFinite() && !sphere.IsUnbounded() && sphere.pixelSize == 0;
}

// Where that cannot be told it is hollow.
ZelCullingRender::Opening ZelCullingRender::FindOpening() const
{
    Zel3DBoundingSphere sphere;
    if (!GetPartSphere(sphere)) return Opening::Hollow;
    size_t level = m_partLevel;
    const auto leave = [&](size_t outer) {
        if (outer > level) return false;
        for (; level > outer; --level) {
            if (!m_levels[level - 1].matrix) return false;
            sphere *= *m_levels[level - 1].matrix;
        }
        return true;
    };
    Opening opening = Opening::Whole;
    for (auto cut = m_cuts.rbegin(); cut != m_cuts.rend(); ++cut) {
        const bool isPlaced = leave(cut->level);
        if (isPlaced && cut->Spares(sphere)) continue;
        if (isPlaced && cut->Removes(sphere)) return Opening::Gone;
        if (!cut->sections) return Opening::Hollow;
        opening = Opening::Filled;
    }
    if (m_clippingPlaneCount > 0 &&
        !(leave(0) && ::Spares(m_clippingPlaneCount, m_clippingPoints, m_clippingNormals, sphere)))
        return Opening::Hollow;
    return opening;
}

ZelCullingRender::Opening ZelCullingRender::GetOpening()
{
    if (!HasCuts()) return Opening::Whole;
    if (!m_opening) m_opening = FindOpening();
    return *m_opening;
}

bool ZelCullingRender::IsAlongPath() const { return m_isAlongPath || (m_support && m_support->IsDrawingRepPath()); }

void ZelCullingRender::SetPart(ZelRep* part)
{
    m_part = part && part->IsA3DRep() ? static_cast<Zel3DRep*>(part) : nullptr;
    m_partLevel = m_levels.size();
    m_opening.reset();
    m_isSeenInto.reset();
    m_isNewSolid = true;
    if (!HasCuts()) return;
    m_currentAttribute = {0, 255}; // the list of the same one may be another
    if (!m_part || !IsCut()) return;
    m_part->FindOutside(IsAlongPath()); // elsewhere edges come merged
}

void ZelCullingRender::BeginCut(Cut cut)
{
    m_cuts.push_back(std::move(cut));
    m_opening.reset();
    m_isNewSolid = true;
}

void ZelCullingRender::EndCut()
{
    if (!m_cuts.empty()) m_cuts.pop_back();
    m_opening.reset();
    m_isNewSolid = true;
    if (!m_displayList || HasCuts()) return;
    m_displayList->SetBacks(ClosedFaces, SolidBacks::Hidden);
    m_displayList->BeginSolid(ClosedFaces, nullptr);
}

void ZelCullingRender::AddClippingPlanes(float* record)
{
    if (!m_displayList) return;
    void* const copy = m_displayList->DuplicateElem(record, sizeof(ZelClippingPlaneRecord));
    BeginCut({m_levels.size(), static_cast<const ZelClippingPlaneRecord*>(copy), nullptr});
    ForBracketLists([&](int list) {
        m_displayList->AppendToList(list, copy, Opcode::BeginClippingPlanes);
        m_displayList->ForgetWrittenState(list);
    });
}

void ZelCullingRender::RemoveClippingPlanes(float* record)
{
    if (!m_displayList || m_cuts.empty()) return;
    EndCut();
    void* const copy = m_displayList->DuplicateElem(record, sizeof(ZelClippingPlaneRecord));
    ForBracketLists([&](int list) { m_displayList->AppendToList(list, copy, Opcode::EndClippingPlanes); });
}

void ZelCullingRender::WriteSections(l_ZelVisClippingSectionsFilter* filter, Opcode opcode)
{
    if (m_displayList && filter) ForBracketLists([&](int list) { m_displayList->AppendToList(list, filter, opcode); });
}

void ZelCullingRender::AddClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    BeginCut({m_levels.size(), nullptr, filter ? filter->GetKeptSpace() : nullptr});
    WriteSections(filter, Opcode::BeginClippingSections);
}

void ZelCullingRender::RemoveClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    EndCut();
    WriteSections(filter, Opcode::EndClippingSections);
}

// --- Elements ---

namespace {
bool HaveSameColor(const ZelGraphicAttributeSet& a, const ZelGraphicAttributeSet& b)
{
    return a.GetShownColor() == b.GetShownColor() && (a.rgba == b.rgba || a.GetShownColor() != ZelColorTrueColor);
}
}

bool ZelCullingRender::IsSeenInto()
{
    if (m_isSeenInto) return *m_isSeenInto;
    const bool isPartlyTransparent = m_part && m_part->IsPartlyTransparent();
    const ZelGraphicAttributeSet* const look = isPartlyTransparent ? m_part->FindLookOfFaces() : nullptr;
    m_isSeenInto = look && look->GetGeometryKind() == ZelKindVolume; // sheets enclose nothing
    return *m_isSeenInto;
}

CutSolid ZelCullingRender::DescribeSolid() const
{
    CutSolid solid{m_currentAttribute, {}, std::numeric_limits<float>::infinity()};
    Zel3DBoundingSphere sphere;
    if (!GetPartSphere(sphere)) return solid;
    if (m_partLevel > 0) {
        if (m_partLevel > m_levels.size() || !m_levels[m_partLevel - 1].matrix) return solid;
        sphere = m_levels[m_partLevel - 1].InScene(sphere);
    }
    std::copy_n(sphere.center.Data(), 3, solid.center);
    solid.radius = sphere.radius;
    return solid;
}

// Tells of the part before its first face is recorded below cuts. They have one look, whatever that of the faces is.
void ZelCullingRender::RecordSolid()
{
    if (std::exchange(m_isNewSolid, false)) {
        const Opening opening = GetOpening();
        const bool hasSurfaces = opening != Opening::Whole &&
                                 std::ranges::any_of(m_cuts, [](const Cut& cut) { return cut.sections != nullptr; });
        const CutSolid solid = hasSurfaces ? DescribeSolid() : CutSolid();
        m_solid = hasSurfaces ? static_cast<CutSolid*>(m_displayList->DuplicateElem(&solid, sizeof solid)) : nullptr;
        m_displayList->SetBacks(m_list, IsSeenInto()                 ? SolidBacks::Shown
                                        : opening == Opening::Hollow ? SolidBacks::BehindCuts
                                                                     : SolidBacks::Hidden);
        m_displayList->BeginSolid(m_list, m_solid);
    } else if (m_solid && !HaveSameColor(m_solid->look, m_currentAttribute)) {
        ZelGraphicAttributeSet& look = m_solid->look;
        const ZelGraphicAttributeSet* const ofFaces = m_part ? m_part->FindLookOfFaces() : nullptr;
        if (ofFaces) look.SetColorOf(*ofFaces);
        look.SetHighlightMode(look.IsHighlighted() && m_currentAttribute.IsHighlighted());
        m_solid = nullptr;
    }
}

void ZelCullingRender::RecordBesideCuts(const void* element, Opcode opcode)
{
    if (m_list == ClosedFaces) RecordSolid();
    if (m_list != TransparentFaces) return;
    ZelGraphicAttributeSet ofOthers = m_currentAttribute;
    ofOthers.SetTransparentMode(0);
    if (!m_currentAttribute.IsTransparent() || !IsCut() || !IsSeenInto() || ChooseFaceList(ofOthers) != ClosedFaces)
        return;
    const int list = std::exchange(m_list, int(ClosedFaces));
    RecordSolid();
    m_displayList->SetBacks(m_list, SolidBacks::OnlyCounted);
    m_displayList->WriteViews(m_list); // that exact faces are refined for
    m_displayList->AppendStamped(m_list, element, opcode);
    m_displayList->SetBacks(m_list, SolidBacks::Shown);
    m_list = list;
}

void ZelCullingRender::Record(const void* element, Opcode opcode)
{
    // Thousands of solids over each other would be asked for their cuts at each pixel. What else is there may lie in a
    // cut, for all that rounding tells.
    if (HasCuts() && m_list == ClosedFaces && GetOpening() == Opening::Gone) return;
    if (HasCuts()) RecordBesideCuts(element, opcode);
    m_displayList->AppendStamped(m_list, element, opcode);
}

bool ZelCullingRender::OnlyHidesLines() const
{
    return m_viewMode & ZelViewHiddenLineCulling && m_forcedList == Free && m_list >= ClosedFaces &&
           m_list <= TransparentFaces;
}

ZelCullingRender::AmongLines::AmongLines(ZelCullingRender& render, Switch leftOutBy)
    : m_render(render), m_list(render.m_list)
{
    const bool isLine = leftOutBy & (Lines | Markers);
    const bool isOfDrawing = leftOutBy == Dynamics && !render.m_part; // others may fill areas, and come as wires, too
    if (!(isLine || isOfDrawing) || !render.OnlyHidesLines()) return;
    render.m_list = LineicElements;
    render.m_displayList->SetAttribute(LineicElements, render.m_currentAttribute);
}

void ZelCullingRender::RecordViewed(const void* element, Opcode opcode)
{
    if (!m_displayList->HasViews()) {
        UpdateViews();
        ZelViewpoint* copy = nullptr;
        if (m_viewpoint && m_viewport)
            m_displayList->SetViews(ZelRef<ZelViewpoint>::Take(m_viewpoint->Clone(&copy)),
                                    ZelRef<ZelViewport>::Take(m_viewport->Clone()));
    }
    m_displayList->WriteViews(m_list);
    Record(element, opcode);
}

// The plain opcode of a face is followed by those with a texture of one and of two dimensions.
Opcode ZelCullingRender::WithTexture(Opcode plain, bool hasCoordinates)
{
    if (!hasCoordinates || !m_currentMaterial || m_currentMaterial->GetMappingFunction()) return plain;
    return Opcode(int(plain) + m_currentMaterial->GetDimTextureImage());
}

Opcode ZelCullingRender::WithTexture(Opcode plain, Zel3DBoundingGP& face)
{
    float* coordinates = nullptr;
    if (m_currentMaterial && m_currentMaterial->GetTextureImage()) face.GetTextureCoordinates(&coordinates);
    return WithTexture(plain, coordinates != nullptr);
}

Opcode ZelCullingRender::WithTexture(Opcode plain, ZelViz3DFace*)
{
    return WithTexture(plain, m_vertexBuffer && m_vertexBuffer->HasTextures());
}

void ZelCullingRender::RecordSurface(Zel3DBoundingGP& surface, const void* element, Opcode opcode)
{
    if (Records(Nothing)) Record(element, opcode == Opcode::DrawSurface ? opcode : WithTexture(opcode, surface));
}

void ZelCullingRender::RecordFace(ZelViz3DFace* face, const void* element, Opcode opcode)
{
    if (Records(Nothing)) Record(element, WithTexture(opcode, face));
}

#define ELEMENT(operation, argument, leftOutBy)                                                                        \
    void ZelCullingRender::operation(argument element)                                                                 \
    {                                                                                                                  \
        if (!Records(leftOutBy)) return;                                                                               \
        const AmongLines scope(*this, leftOutBy);                                                                      \
        Record(ZelDisplayList::FromElement<argument>(element), Opcode::operation);                                     \
    }
#define FACE(operation, argument)                                                                                      \
    void ZelCullingRender::operation(argument face)                                                                    \
    {                                                                                                                  \
        RecordFace(face, ZelDisplayList::FromElement<argument>(face), Opcode::operation);                              \
    }
#define VIEWED(operation, argument, leftOutBy)                                                                         \
    void ZelCullingRender::operation(argument element)                                                                 \
    {                                                                                                                  \
        if (!Records(leftOutBy)) return;                                                                               \
        const AmongLines scope(*this, leftOutBy);                                                                      \
        RecordViewed(ZelDisplayList::FromElement<argument>(element), Opcode::operation);                               \
    }
#define VIEWED_IN_3D VIEWED
#include "kernel/render/ZelElementTable.inl"

void ZelCullingRender::DrawSurface(Zel3DBoundingGP& surface)
{
    RecordSurface(surface, ZelDisplayList::FromElement<Zel3DBoundingGP&>(surface), Opcode::DrawSurface);
}
void ZelCullingRender::Draw3DMirror(Zel3DMirrorGP& mirror)
{
    if (!Records(Nothing)) return;
    Record(ZelDisplayList::FromElement<Zel3DMirrorGP&>(mirror), WithTexture(Opcode::Draw3DMirror, mirror));
}
void ZelCullingRender::Draw3DCylinder(Zel3DCylinderGP& cylinder, int)
{
    RecordSurface(cylinder, ZelDisplayList::FromElement<Zel3DCylinderGP&>(cylinder), Opcode::Draw3DCylinder);
}
void ZelCullingRender::Draw3DBufferedFace(Zel3DFaceGP& face, int reload)
{
    if (!Records(Nothing)) return;
    m_displayList->Append(m_list, ZelDisplayList::FromInt(reload), Opcode::BufferedFaceValue);
    Record(ZelDisplayList::FromElement<Zel3DFaceGP&>(face), WithTexture(Opcode::Draw3DBufferedFace, face));
}
void ZelCullingRender::Draw3DEdges(Zel3DEdgeGP** edges, int count, int)
{
    for (int i = 0; i < count; ++i)
        if (edges[i]) Draw3DEdge(*edges[i]);
}
// Highlights and single elements are lit by the scene, which has the lights along their paths already.
void ZelCullingRender::DrawLightSource(Zel3DLightSourceGP& light)
{
    if (m_forcedList == Forced || IsAlongPath()) return;
    if (m_displayList && m_displayList->GetType() == ZelDisplayList3D)
        m_displayList->AppendLight(ZelDisplayList::FromElement<Zel3DLightSourceGP&>(light));
}
void ZelCullingRender::Draw2DGeometricText(Zel2DGeometricTextGP& text)
{
    if (!Records(Dynamics)) return;
    const AmongLines scope(*this, Dynamics);
    m_displayList->CountText(text.GetLength());
    RecordViewed(ZelDisplayList::FromElement<ZelDynamicGP&>(text), Opcode::Draw2DGeometricText);
}
