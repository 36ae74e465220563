#include "kernel/render/ZelRepRender.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "kernel/picking/ZelBoxClash.h"
#include "kernel/render/ZelVisPLMRenderingStyleManager.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/SharedBagWalk.h"
#include "kernel/reps/TextureMark.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <typeinfo>
#include <utility>

using namespace zel;

// The right-angled box of the support.
struct ZelRepRender::Box {
    float centre[3], axes[9], halfSizes[3];
    Zel4x4Matrix fromScene; // into the box
    Zel4x4Matrix way;       // the same from below the matrices in force, when it was asked for
};

// A scene shown half transparent: one bracket around all of its reps.
class ZelRepRender::TransparentScene {
public:
    explicit TransparentScene(ZelRender& render) : m_render(render), m_on(render.ViewMode(ZelViewTransparentScene))
    {
        if (!m_on) return;
        ZelGraphicAttributeSet set;
        set.SetColorRGBA(255, 255, 255, 128);
        set.SetTransparentMode(1);
        m_render.InheritAttributes(&set, ZelInheritTransparency);
    }
    ~TransparentScene()
    {
        if (!m_on) return;
        ZelGraphicAttributeSet set;
        set.SetColorRGBA(255, 255, 255, 0);
        m_render.InheritAttributes(&set, ZelEndTransparency);
    }

private:
    ZelRender& m_render;
    const bool m_on;
};

namespace {
bool IsMain3D(ZelViewpoint& viewpoint)
{
    return viewpoint.Is3D() && static_cast<Zel3DViewpoint&>(viewpoint).IsMainViewpoint();
}
}

// --- Life ---

ZelRepRender::ZelRepRender(const ZelSupport& support) : ZelRender(support)
{
    PrepareBox();
    support.FillRenderWithFilter(*this);
}

ZelRepRender::ZelRepRender(const ZelRepRender& parent)
    : ZelRender(parent), m_2DOrder(parent.m_2DOrder), m_materials(parent.m_materials),
      m_materialLevel(parent.m_materialLevel), m_textureChange(parent.m_textureChange), m_style(parent.m_style),
      m_withoutMainHighlight(parent.m_withoutMainHighlight), m_layerMask(parent.m_layerMask),
      m_filters(parent.m_filters), m_mainViewpointFilters(parent.m_mainViewpointFilters)
{
    for (ZelGraphicMaterial* material : m_materials)
        if (material) material->AddReference();
    m_style.manager = nullptr; // the parent's use covers its children
    PrepareBox();
}

ZelRepRender::~ZelRepRender()
{
    while (!m_materials.empty()) EndMaterial();
    if (m_style.manager) ZelVisPLMRenderingStyleManager::Destroy();
}

// --- The walk ---

namespace {
// The reps of a viewpoint are the children of one of its bags.
ZelRep* FindBag(const list<ZelRep>& reps)
{
    const ZelRep* const first = reps[0];
    for (int i = 0; ZelRep* parent = first ? first->GetRepParents(i) : nullptr; ++i)
        if (parent->GetChildren() == &reps) return parent;
    return nullptr;
}
}

void ZelRepRender::DrawReps(list<ZelRep>* reps)
{
    if (reps && m_multiThreadMode) {
        // Bounds were brought up to date before the threads started.
        if (ZelRep* bag = FindBag(*reps)) return DrawSharedChildren(*bag, *reps, *this, 0, nullptr);
        if (m_sharedWalk.thread != 0) return;
    }
    for (int i = 0; reps && i < reps->Count() && (*reps)[i]; ++i) {
        ZelRep& rep = *(*reps)[i];
        if (rep.IsInvalid()) rep.ComputeBoundingElement(!rep.IsHidden()); // in any space, since they stay
        rep.Draw(*this, 0);
    }
}

void ZelRepRender::DrawRepsInFront(list<ZelRep>* reps, ZelViewpoint& viewpoint)
{
    if (viewpoint.Is3D()) return DrawReps(reps);
    constexpr int inFront = 1 << 20;
    m_references.push_back(inFront);
    ReferenceChanged();
    DrawReps(reps);
    m_references.pop_back();
    ReferenceChanged();
}

void ZelRepRender::DrawViewpoint(ZelViewpoint* viewpoint)
{
    if (!viewpoint || !m_support) return;
    m_showSpace = viewpoint->IsShowSpace();
    BeginDraw(*viewpoint, 0);
    {
        const TransparentScene scene(*this);
        DrawReps(viewpoint->GetRepList());
        if (!(m_withoutMainHighlight && IsMain3D(*viewpoint)))
            DrawRepsInFront(viewpoint->GetHighlightRepList(), *viewpoint);
    }
    EndDraw(*viewpoint);
}

void ZelRepRender::DrawFurtiveViewpoint(ZelViewpoint* viewpoint)
{
    if (viewpoint) DrawFurtiveReps(*viewpoint, viewpoint->GetFurtiveRepList());
}

void ZelRepRender::DrawFurtiveReps(ZelViewpoint& viewpoint, list<ZelRep>* reps)
{
    if (!m_support) return;
    m_showSpace = viewpoint.IsShowSpace();
    SetFurtive(1);
    BeginDraw(viewpoint, 1);
    {
        const TransparentScene scene(*this);
        DrawReps(reps);
    }
    EndDraw(viewpoint);
    SetFurtive(0);
}

void ZelRepRender::Draw(list<ZelViewpoint>& viewpoints, int, float)
{
    for (int i = 0; i < viewpoints.Count() && viewpoints[i]; ++i) DrawViewpoint(viewpoints[i]);
}

void ZelRepRender::DrawFurtive(list<ZelViewpoint>& viewpoints, int, float)
{
    for (int i = 0; i < viewpoints.Count() && viewpoints[i]; ++i) DrawFurtiveViewpoint(viewpoints[i]);
}

void ZelRepRender::DrawDialog(list<ZelViewpoint>& viewpoints, int, float)
{
    for (int i = 0; i < viewpoints.Count() && viewpoints[i]; ++i) {
        m_showSpace = viewpoints[i]->IsShowSpace();
        BeginDraw(*viewpoints[i], 2);
        DrawRepsInFront(viewpoints[i]->GetDialogRepList(), *viewpoints[i]);
        EndDraw(*viewpoints[i]);
    }
}

void ZelRepRender::BeginDraw(ZelViewpoint& viewpoint, unsigned int) { BeginDraw(viewpoint); }

void ZelRepRender::BeginDraw(ZelViewpoint& viewpoint)
{
    ZelRender::BeginDraw(viewpoint);
    if (IsMain3D(viewpoint))
        for (const auto& filter : m_mainViewpointFilters) PushFilter(filter.Get());
}

void ZelRepRender::EndDraw(ZelViewpoint& viewpoint)
{
    if (IsMain3D(viewpoint))
        for (auto filter = m_mainViewpointFilters.rbegin(); filter != m_mainViewpointFilters.rend(); ++filter)
            PopFilter(filter->Get());
    ZelRender::EndDraw(viewpoint);
}

// --- Around each rep ---

namespace {
// Most reps are of classes that ask this themselves when they draw.
bool AsksLater(const ZelRep& rep)
{
    const std::type_info* const type = &typeid(rep);
    return type == &typeid(ZelSurfacicRep) || type == &typeid(Zel3DBagRep);
}
}

int ZelRepRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    Cookie opened{};
    opened.draws = 1;
    if (FilterRepresentation(rep)) {
        opened.filtered = 1;
        cookie = std::bit_cast<void*>(opened);
        return 0;
    }
    if (rep.IsAScissorRep())
        if (float* polygon = rep.GetScissorPolygon()) {
            ZelGraphicAttributeSet set = rep.GetGraphicAttributes();
            DrawScissor(polygon, set);
        }

    if (ViewMode(ZelViewMaterials)) {
        ZelGraphicMaterial* const material = rep.GetGraphicMaterial();
        opened.draws = (!material && AsksLater(rep)) || rep.IsOkToDraw(*this, inside);
        if (opened.draws) {
            if (m_renderingStyle >= 0) BeginStyle(rep);
            const int level = material && m_style.nesting == 0 ? rep.GetMaterialInheritance() : 0;
            if (level == 2 || (level == 1 && m_materialLevel == 0)) {
                opened.hasMaterial = 1;
                opened.materialLevel = unsigned(m_materialLevel) & 3;
                m_materialLevel = level;
                BeginMaterial(material);
            }
            if (TextureMark* const mark = m_isAlongPath ? nullptr : rep.GetTextureMark()) {
                if (mark->GetChange() > m_textureChange) {
                    opened.hasChange = 1;
                    opened.textureChange = std::exchange(m_textureChange, mark->GetChange());
                }
                if (m_currentMaterial) UpdateTextures(rep, *mark);
            }
        }
    }

    if (opened.draws) {
        opened.brackets = rep.GetBracketsToOpen();
        if (opened.brackets) {
            ZelGraphicAttributeSet set = rep.GetGraphicAttributes();
            InheritAttributes(&set, int(opened.brackets));
        }
    }
    cookie = std::bit_cast<void*>(opened);
    return opened.draws;
}

int ZelRepRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const auto opened = std::bit_cast<Cookie>(cookie);
    if (opened.filtered) return 1;
    if (opened.brackets) {
        ZelGraphicAttributeSet set = rep.GetGraphicAttributes();
        InheritAttributes(&set, int(ZelInheritanceEnd(opened.brackets)));
    }
    if (opened.hasChange) m_textureChange = opened.textureChange;
    if (opened.hasMaterial) {
        m_materialLevel = int(opened.materialLevel);
        EndMaterial();
    }
    if (opened.draws && ViewMode(ZelViewMaterials) && m_style.nesting > 0) EndStyle();
    if (rep.IsAScissorRep() && rep.GetScissorPolygon()) EndDrawScissor();
    EndFilterRepresentation(rep);
    return 1;
}

void ZelRepRender::BeginMaterial(ZelGraphicMaterial* material)
{
    if (m_currentMaterial) m_currentMaterial->AddReference();
    m_materials.push_back(m_currentMaterial);
    SetCurrentMaterial(material);
}

void ZelRepRender::EndMaterial()
{
    ZelGraphicMaterial* const material = m_materials.back();
    m_materials.pop_back();
    SetCurrentMaterial(material);
    if (!material) return;
    material->SubReference();
    material->Destroy();
}

unsigned int ZelRepRender::GetTextureChange() const
{
    if (!m_currentMaterial || !m_currentMaterial->FindMapping()) return 0;
    return std::max(m_textureChange, m_currentMaterial->GetMappingChange());
}

void ZelRepRender::UpdateTextures(ZelRep& rep, TextureMark& mark)
{
    const unsigned int change = GetTextureChange();
    if (mark.IsMadeFor(change)) return;
    const std::scoped_lock lock(ZelGraphicMaterial::GetMappingLock());
    if (mark.IsMadeFor(change)) return; // another thread walks the rep, too
    const std::scoped_lock drawing(RepDrawing::GetLock(rep));
    rep.UpdateTextureCoordinates(m_currentMaterial->GetMappingOperator());
    mark.SetMade(change);
}

// The outermost style covers everything below: what reps above force makes room for it.
void ZelRepRender::BeginStyle(ZelRep& rep)
{
    if (m_style.nesting > 0) {
        ++m_style.nesting;
        return;
    }
    const unsigned int id = rep.GetPLMRenderingStyle(unsigned(m_renderingStyle));
    if (id == 0) return;
    m_style.nesting = 1;
    m_style.manager = ZelVisPLMRenderingStyleManager::GetManager();
    const auto* data = m_style.manager ? m_style.manager->GetRenderingStyle(unsigned(m_renderingStyle), id) : nullptr;
    m_viewMode = data && data->GetEdgeVisibility() ? m_viewMode | ZelViewEdges : m_viewMode & ~unsigned(ZelViewEdges);

    m_style.forced = m_forced;
    ForcedAttributes forced = m_forced;
    constexpr unsigned int kinds = ZelInheritColor | ZelInheritThickness | ZelInheritLineType;
    forced.Release(kinds | ZelInheritSeparateColor);
    forced.Change(data ? data->GetEdgeAtt() : ZelGraphicAttributeSet(), kinds);
    SetForcedAttributes(forced);

    m_style.hasMaterial = data && data->GetMeshMaterial();
    if (m_style.hasMaterial) BeginMaterial(data->GetMeshMaterial());
}

void ZelRepRender::EndStyle()
{
    if (--m_style.nesting > 0) return;
    if (m_style.hasMaterial) EndMaterial();
    SetForcedAttributes(m_style.forced);
    m_viewMode &= ~unsigned(ZelViewEdges);
    if (std::exchange(m_style.manager, nullptr)) ZelVisPLMRenderingStyleManager::Destroy();
}

// --- Filters ---

void ZelRepRender::SetLayersFilter(const unsigned char* mask)
{
    auto copy = std::make_shared<LayerMask>();
    std::copy_n(mask, copy->size(), copy->begin());
    const bool hides = std::any_of(copy->begin(), copy->end(), [](unsigned char byte) { return byte != 0; });
    m_layerMask = hides ? std::move(copy) : nullptr;
}

bool ZelRepRender::TreatsAllAlike() const
{
    return !m_layerMask && !(m_filters && m_filters->HasLetters()) && m_renderingStyle < 0;
}

int ZelRepRender::FilterRepresentation(ZelRep& rep)
{
    constexpr int filteredLayers = 1000;
    const int layer = rep.GetLayerNumber();
    if (layer >= 0 && layer < filteredLayers && m_layerMask && (*m_layerMask)[size_t(layer)]) return 1;
    if (!m_filters || !m_filters->HasLetters()) return 0;
    if (m_filters->IsFiltered(rep, *this)) return 1;
    m_filters->FilterRepresentation(rep, *this);
    return 0;
}

int ZelRepRender::EndFilterRepresentation(ZelRep& rep)
{
    if (m_filters && m_filters->HasLetters()) m_filters->EndFilterRepresentation(rep, *this);
    return 1;
}

void ZelRepRender::PushFilter(ZelVisFilter* filter)
{
    if (!filter) return;
    if (!m_filters) m_filters = ZelRef<ZelVisFiltersStack>::Take(ZelVisFiltersStack::Create());
    filter->Push(*this, *m_filters);
}

void ZelRepRender::PopFilter(ZelVisFilter* filter)
{
    if (filter && m_filters) filter->Pop(*this, *m_filters);
}

void ZelRepRender::AddFilterForMainViewpoints(ZelVisFilter* filter)
{
    const auto same = [filter](const auto& held) { return held.Get() == filter; };
    if (filter && std::none_of(m_mainViewpointFilters.begin(), m_mainViewpointFilters.end(), same))
        m_mainViewpointFilters.push_back(ZelRef<ZelVisFilter>::Share(filter));
}

// --- References ---

void ZelRepRender::PushReference()
{
    constexpr int neutralOrder = 4;
    m_references.push_back(m_references.back() + m_2DOrder - neutralOrder);
    ReferenceChanged();
}

void ZelRepRender::PopReference()
{
    if (m_references.size() > 1) m_references.pop_back();
    ReferenceChanged();
}

// --- Details ---

ZelRepRender* ZelRepRender::GetBoxRender(ZelRender* render)
{
    const ZelSupport* support = render ? render->GetSupport() : nullptr;
    const bool hasBox = support && support->GetBoxPlaneCount() == 6;
    auto* const box = hasBox && render->IsAKindOf(MetaObject()) ? static_cast<ZelRepRender*>(render) : nullptr;
    // The box stands in the scene, not in what other views show before or behind it.
    return box && box->m_3DViewpoint && !box->m_3DViewpoint->IsMainViewpoint() ? nullptr : box;
}

int ZelRepRender::IsOutside(float x, float y, float z)
{
    const Zel3DViewport* const viewport = GetCurrent3DViewport();
    const float point[] = {x, y, z};
    for (int i = viewport ? std::min(viewport->GetPlaneCount(), 6) : 0; --i >= 0;)
        if (viewport->DistanceTo(i, point) > 0) return 1;
    return 0;
}

int ZelRepRender::IsAnyDrawable(const float* points, int count)
{
    for (const float* point = points; count > 0; --count, point += 3)
        if (IsDrawable(point[0], point[1], point[2])) return 1;
    return 0;
}

void ZelRepRender::PrepareBox()
{
    if (!m_support || m_support->GetBoxPlaneCount() != 6) return;
    float points[18], normals[18];
    for (int i = 0; i < 6; ++i) {
        std::copy_n(m_support->GetBoxPoints()[i].Data(), 3, points + 3 * i);
        std::copy_n(m_support->GetBoxNormals()[i].Data(), 3, normals + 3 * i);
    }
    auto box = std::make_unique<Box>();
    if (!ZelBoxClash::CheckParallelepiped(points, normals, 0, box->centre, box->axes, box->halfSizes, nullptr, 1,
                                          0.001f, 0.001f))
        return;
    const auto triple = [](const float* xyz) { return ZelMathVectorf(xyz[0], xyz[1], xyz[2]); };
    Zel4x4Matrix(triple(box->axes), triple(box->axes + 3), triple(box->axes + 6), triple(box->centre))
        .GetInvertedMatrix(box->fromScene);
    m_box = std::move(box);
}

Zel4x4Matrix* ZelRepRender::GetWayIntoBox()
{
    if (!m_box) return nullptr;
    m_box->way = {};
    GetCurrentMatrix(m_box->way);
    return m_box->way.IsIdentity() ? nullptr : &(m_box->way *= m_box->fromScene);
}

int ZelRepRender::CheckTriangleVersusBox(const float* triangle, Zel4x4Matrix* matrix, float tolerance)
{
    return m_box ? ZelBoxClash::CheckSingleTriangle(m_box->centre, m_box->axes, m_box->halfSizes, triangle, matrix,
                                                    tolerance)
                 : 0;
}

int ZelRepRender::CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices, int width,
                                              Zel4x4Matrix* matrix, float tolerance)
{
    return m_box ? ZelBoxClash::CheckTriangleStrip(m_box->centre, m_box->axes, m_box->halfSizes, vertices, count,
                                                   indices, width, matrix, tolerance)
                 : 0;
}

int ZelRepRender::CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices, int width,
                                            Zel4x4Matrix* matrix, float tolerance)
{
    return m_box ? ZelBoxClash::CheckTriangleFan(m_box->centre, m_box->axes, m_box->halfSizes, vertices, count, indices,
                                                 width, matrix, tolerance)
                 : 0;
}

int ZelRepRender::CheckPolylineVersusBox(const float* vertices, int count, int open, const void* indices, int width,
                                         int indexFactor, Zel4x4Matrix* matrix, float tolerance)
{
    return m_box ? ZelBoxClash::CheckPolyline(m_box->centre, m_box->axes, m_box->halfSizes, vertices, count, open,
                                              indices, width, indexFactor, matrix, tolerance)
                 : 0;
}
