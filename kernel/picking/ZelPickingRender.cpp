#include "kernel/picking/ZelPickingRender.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingNormalRender.h"
#include "kernel/render/WalkVolume.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <typeinfo>

using namespace zel;

namespace {
constexpr int zonePlanes = 6; // those behind them are the support's clipping planes, which cut whole reps away, too

// How much longer a vector gets, at most; exact for those that treat all directions alike.
float GetLargestGrowth(const Zel4x4Matrix& matrix)
{
    float largest = 0;
    for (const auto& row : {matrix.m[0], matrix.m[1], matrix.m[2]}) {
        float sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += std::abs(row[0] * matrix.m[i][0] + row[1] * matrix.m[i][1] + row[2] * matrix.m[i][2]);
        largest = std::max(largest, sum);
    }
    constexpr float rounding = 1.0001f;
    return rounding * std::sqrt(largest);
}

// The caller's viewpoint gets its own view back, whatever happens.
class OwnView {
public:
    explicit OwnView(ZelViewpoint& viewpoint)
        : m_viewpoint(viewpoint), m_view(viewpoint.GetViewport() ? viewpoint.GetViewport()->Clone() : nullptr)
    {
    }
    ~OwnView()
    {
        if (m_view) m_viewpoint.SetViewport(m_view);
    }
    OwnView(const OwnView&) = delete;
    OwnView& operator=(const OwnView&) = delete;

private:
    ZelViewpoint& m_viewpoint;
    ZelViewport* const m_view;
};
}

ZelPickingRender::ZelPickingRender(const ZelSupport& support, float x, float y, float dx, float dy,
                                   ZelPickPathList& list)
    : ZelRepRender(support), m_x(x), m_y(y), m_dx(dx), m_dy(dy), m_path(ZelRef<ZelPickPath>::Take(new ZelPickPath)),
      m_list(list)
{
    m_picking = 1;
    m_viewMode = (m_viewMode | ZelViewFaces | ZelViewEdges) & ~unsigned(ZelViewOutlines | ZelViewMaterials);
}

ZelPickingRender::ZelPickingRender(const ZelPickingRender& parent)
    : ZelRepRender(parent), m_x(parent.m_x), m_y(parent.m_y), m_dx(parent.m_dx), m_dy(parent.m_dy),
      m_seen(parent.m_seen), m_path(ZelRef<ZelPickPath>::Take(new ZelPickPath(*parent.m_path))), m_list(parent.m_list),
      m_ray(parent.m_ray), m_rayInScene(parent.m_rayInScene), m_thickness(parent.m_thickness),
      m_slackAtNear(parent.m_slackAtNear), m_sceneViewpoint(parent.m_sceneViewpoint),
      m_stopAfterFirst(parent.m_stopAfterFirst), m_zoneForFaces(parent.m_zoneForFaces),
      m_givesNormals(parent.m_givesNormals), m_subSubElements(parent.m_subSubElements),
      m_unpickable(parent.m_unpickable), m_boost(parent.m_boost), m_inheritedType(parent.m_inheritedType),
      m_areFacesLines(parent.m_areFacesLines), m_box(parent.m_box), m_faces(parent.m_faces)
{
    m_picking = 1;
}

ZelPickingRender::~ZelPickingRender() = default;

// --- The walk ---

// Each viewpoint is walked several times, for its scene, for furtive reps and for dialogs.
int ZelPickingRender::FindSheet(ZelViewpoint& viewpoint)
{
    const auto known = std::ranges::find(m_sheets, &viewpoint, &Sheet::viewpoint);
    if (known != m_sheets.end()) return known->number;
    m_sheets.push_back({&viewpoint, int(m_sheets.size())}); // each lies over those before it
    return m_sheets.back().number;
}

// The copies that the walk works on see the zone only.
void ZelPickingRender::BeginDraw(ZelViewpoint& viewpoint)
{
    {
        const OwnView own(viewpoint);
        viewpoint.CreateViewportFrom(m_x, m_y, m_dx, m_dy, m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
        CutAsSupport(viewpoint); // outside the cuts of filters, which the next call opens
        ZelRepRender::BeginDraw(viewpoint);
    }
    m_sceneViewpoint = &viewpoint;
    m_path->SetSheet(FindSheet(viewpoint));
    m_ray = m_rayInScene = GetRay(m_x, m_y);
    m_thickness = {};
    for (const float side : {-1.f, 1.f})
        for (const float up : {-1.f, 1.f}) {
            const Ray corner = GetRay(m_x + side * m_dx, m_y + up * m_dy);
            const ZelMathVectorf atNear = corner.nearPoint - m_ray.nearPoint;
            m_thickness.atNear = std::max(m_thickness.atNear, atNear.Norm());
            m_thickness.atFar = std::max(m_thickness.atFar, (atNear + corner.direction - m_ray.direction).Norm());
        }
    m_slackAtNear = ZelEpsilon;
    if (m_3DViewpoint && m_3DViewpoint->IsPerspective()) { // never beyond the eye
        const double distance = m_3DViewpoint->GetNearPlane();
        m_slackAtNear = std::min(m_slackAtNear, distance / (m_3DViewpoint->GetFarPlane() - distance));
    }
    SetAllElementInZMode(viewpoint.Is3D() && ZelGetAllZBufferElementMode());
}

void ZelPickingRender::EndDraw(ZelViewpoint& viewpoint)
{
    PickCutSurface();
    ZelRepRender::EndDraw(viewpoint);
    m_sceneViewpoint = nullptr;
    m_seen = m_box = {};
}

int ZelPickingRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    constexpr int all = 0xFF, nothing = 4;
    if (const int mode = rep.GetRepPickMode(all)) {
        m_viewModes.push_back(m_viewMode);
        if (!(m_viewMode & ZelViewRepModesIgnored))
            m_viewMode = (m_viewMode & ~unsigned(ZelViewRepBits)) | (mode == nothing ? 0 : unsigned(mode));
    }
    if (rep.GetInheritanceMode() & ZelInheritPickPriority) ++m_boost;
    return ZelRepRender::DrawRepresentation(rep, inside, cookie);
}

int ZelPickingRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const int result = ZelRepRender::EndDrawRepresentation(rep, cookie);
    if (rep.GetInheritanceMode() & ZelInheritPickPriority) --m_boost;
    if (m_edgesOfSolid.rep) m_edgesOfSolid = {}; // it may end now
    if (rep.GetRepPickMode(0xFF) && !m_viewModes.empty()) {
        m_viewMode = (m_viewMode & ~unsigned(ZelViewRepBits)) | (m_viewModes.back() & ZelViewRepBits);
        m_viewModes.pop_back();
    }
    return result;
}

// Children are walked with the same render, which moves into the frame below the matrix and comes back.
ZelRender* ZelPickingRender::PushMatrix(Zel4x4Matrix& matrix)
{
    OpenLevel();
    *this *= matrix;
    m_path->SetMatrix(matrix * m_path->GetMatrix());
    return this;
}

ZelRender* ZelPickingRender::PushMatrix(Zel3x3Matrix& matrix)
{
    if (!m_2DViewpoint) return ZelRepRender::PushMatrix(matrix); // a drawing in space
    OpenLevel();
    *this *= matrix;
    m_path->SetMatrix(matrix * m_path->Get2DMatrix());
    return this;
}

void ZelPickingRender::OpenLevel()
{
    Level& level = m_levels.emplace_back();
    if (m_3DViewpoint) level.view = m_3DViewpoint->GetView();
    if (m_3DViewport) level.zone = *m_3DViewport;
    if (m_2DViewpoint) level.plane = m_2DViewpoint->GetMatrix();
    if (m_2DViewport) level.rectangle = *m_2DViewport;
    level.toScene = m_path->GetMatrix(), level.toDrawing = m_path->Get2DMatrix();
    level.ray = m_ray, level.thickness = m_thickness;
    level.rep = std::exchange(m_rep, Tested);
}

void ZelPickingRender::PopMatrix(ZelRender*)
{
    if (m_levels.empty()) return;
    const Level& level = m_levels.back();
    if (m_3DViewpoint) m_3DViewpoint->PutBack(level.view);
    if (m_3DViewport) *m_3DViewport = level.zone;
    if (m_2DViewpoint) m_2DViewpoint->PutBack(level.plane);
    if (m_2DViewport) *m_2DViewport = level.rectangle;
    m_path->SetMatrix(level.toScene), m_path->SetMatrix(level.toDrawing);
    m_ray = level.ray, m_thickness = level.thickness;
    m_rep = level.rep;
    m_levels.pop_back();
}

void ZelPickingRender::operator*=(const Zel4x4Matrix& matrix)
{
    ZelRepRender::operator*=(matrix);
    const float growth = matrix.scaling > 0 ? GetLargestGrowth(m_inverseMatrix) : FLT_MAX;
    m_thickness = {growth * m_thickness.atNear, growth * m_thickness.atFar};
    const ZelMathPointf farPoint = m_inverseMatrix * (m_ray.nearPoint + m_ray.direction);
    m_ray.nearPoint = m_inverseMatrix * m_ray.nearPoint;
    m_ray.direction = farPoint - m_ray.nearPoint;
}

void ZelPickingRender::operator*=(const Zel3x3Matrix& matrix)
{
    ZelRepRender::operator*=(matrix);
    m_ray = GetRay(m_x, m_y);
}

void ZelPickingRender::PushReference()
{
    ZelRepRender::PushReference();
    m_path->Push();
}

void ZelPickingRender::PopReference()
{
    PickCutSurface();
    ZelRepRender::PopReference();
    m_path->Pop();
    m_path->Load(-1);
}

int ZelPickingRender::GetCurrentMatrix(Zel4x4Matrix& matrix)
{
    matrix = m_path->GetMatrix();
    return 1;
}

void ZelPickingRender::SetFurtive(int furtive)
{
    ZelRepRender::SetFurtive(furtive);
    m_path->SetFurtive(furtive);
}

// --- Attributes ---

void ZelPickingRender::InheritAttributes(ZelGraphicAttributeSet* set, int mode)
{
    if (mode & ZelInheritSuppression) ++m_unpickable;
    if (mode & ZelEndSuppression) --m_unpickable;
    ZelRepRender::InheritAttributes(set, mode);
}

void ZelPickingRender::InheritElementType(int, int mode) { m_inheritedType = mode; }

// The front of a solid hides its back, unless they are lines.
int ZelPickingRender::IsSeen(const float* point, const float* normal)
{
    return !m_areFacesLines || !m_seen.IsWhole() || ZelRepRender::IsSeen(point, normal);
}

void ZelPickingRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    m_2DOrder = set.GetPriority();
    ZelRepRender::SetCurrentAttribute(set);
}

// Ordered drawings in space are drawn without depths, as all drawings of a window are.
void ZelPickingRender::Note(const ZelGraphicAttributeSet& set)
{
    SetCurrentAttribute(set);
    m_path->SetZBuffer(IsSolid() && !IsIn2D() && m_inheritedType != 2);
}

void ZelPickingRender::Enter(const ZelGraphicAttributeSet& set, const ZelRep& rep)
{
    PickCutSurface();
    Note(set);
    m_path->Load(&rep);
    m_path->Load(-1); // those of the rep before
    m_path->SetViewpoint(m_sceneViewpoint);
    m_rep = Tested;
    m_mayShowInside = m_seen.HasSurfaces() && m_support->ViewMode(ZelViewFaces) && !m_lightingDisabled;
    m_hidesBacks = m_mayHoldEye = false;
    m_isVolume = set.GetGeometryKind() == ZelKindVolume;
    m_hasWindow = false;
    if (m_seen.IsWhole()) return;
    if (m_edgesOfSolid.rep) m_edgesOfSolid = {};
    auto& part = const_cast<ZelRep&>(rep);
    if (rep.IsAKindOf(ZelSurfacicRep::MetaObject())) {
        auto& solid = static_cast<ZelSurfacicRep&>(part);
        const std::scoped_lock lock(RepDrawing::GetLock(rep)); // it notes whether one sees through a part of it
        m_isVolume = solid.IsSolid();
        m_hasWindow = solid.IsPartlyTransparent();
        m_edgesOfSolid.rep = &solid;
    } else if (part.IsA3DRep()) {
        m_hasWindow = static_cast<Zel3DRep&>(part).IsPartlyTransparent();
    }
}

// --- The zone ---

ZelPickingRender::Ray ZelPickingRender::GetRay(float x, float y) const
{
    ZelMathPointf nearPoint, farPoint;
    m_viewpoint->ComputeModelFromPixel(x, y, nearPoint, farPoint, m_width, m_height, m_pixelsPerMillimeter,
                                       m_pixelAspect);
    return {nearPoint, farPoint - nearPoint};
}

ZelMathPoint2Df ZelPickingRender::ToPixel(const ZelMathPointf& point) const
{
    ZelMathPoint2Df pixel;
    m_viewpoint->ComputePixelFromModel(point, pixel, m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
    return pixel;
}

bool ZelPickingRender::IsOutsideZone(const float* center, float radius) const
{
    for (int i = m_3DViewport ? std::min(m_3DViewport->GetPlaneCount(), zonePlanes) : 0; --i >= 0;)
        if (m_3DViewport->DistanceTo(i, center) > radius) return true;
    return !m_3DViewport;
}

bool ZelPickingRender::IsInsideZone(const float* center, float radius) const
{
    return m_3DViewport && m_3DViewport->IsInside(center, radius);
}

// The box of the support and what planes cut away are left to the reps.
bool ZelPickingRender::GetWalkVolume(WalkVolume& volume)
{
    const std::type_info& type = typeid(*this); // others may want more
    return (type == typeid(ZelPickingRender) || type == typeid(ZelPickingNormalRender)) && MakeWalkVolume(volume);
}

bool ZelPickingRender::MakeWalkVolume(WalkVolume& volume)
{
    if (!m_3DViewport) return false;
    volume.outer = volume.count = std::min(m_3DViewport->GetPlaneCount(), zonePlanes);
    for (int i = 0; i < volume.count; ++i) {
        const int plane = (i + 2) % volume.count; // the sides leave out more than the ends
        const ZelMathVectorf normal = m_3DViewport->GetNormal(plane);
        volume.a[i] = normal.x, volume.b[i] = normal.y, volume.c[i] = normal.z;
        volume.d[i] = m_3DViewport->GetConstant(plane);
    }
    constexpr float narrow = 0.01f; // in lengths of the ray
    volume.isNarrow = std::max(m_thickness.atNear, m_thickness.atFar) < narrow * m_ray.direction.Norm();
    std::copy_n(m_ray.nearPoint.Data(), 3, volume.from);
    std::copy_n(m_ray.direction.Data(), 3, volume.along);
    constexpr float rounding = 1.01f; // sizes on the screen grow evenly with the distance
    volume.millimetre =
        rounding * std::max(GetMillimetre(m_ray.nearPoint), GetMillimetre(m_ray.nearPoint + m_ray.direction));
    volume.thickness[0] = m_thickness.atNear, volume.thickness[1] = m_thickness.atFar;
    return true;
}

// In a part that is stretched along its axes, a millimetre of the screen has another length in each direction: at most
// this one.
float ZelPickingRender::GetMillimetre(const ZelMathPointf& point)
{
    const Zel4x4Matrix& toScene = m_path->GetMatrix();
    const auto [shortest, longest] =
        std::minmax({(toScene * ZelMathVectorf(1, 0, 0)).Norm(), (toScene * ZelMathVectorf(0, 1, 0)).Norm(),
                     (toScene * ZelMathVectorf(0, 0, 1)).Norm()});
    return GetMMFromModelRatio(point) * (shortest > 0 ? longest / shortest : 1);
}

float ZelPickingRender::GetRadius(const Zel3DBoundingSphere& sphere)
{
    return sphere.pixelSize > 0 ? sphere.radius + sphere.pixelSize * GetMillimetre(sphere.center) : sphere.radius;
}

// --- Culling questions ---

void ZelPickingRender::AddMiddle(const ZelMathPointf& center)
{
    float depth = 0;
    GetDepth(center, depth);
    if (SetPickPath(center, ZelMathDirectionf(center - m_ray.nearPoint), depth, 0, 0)) AddPickPath();
}

int ZelPickingRender::TakeSmallRep()
{
    if (std::exchange(m_rep, Taken) == Taken) return 0;
    m_path->Load(-1);
    AddMiddle(m_smallCenter);
    return 0;
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere,
                                 const ZelRep& rep, ZelGraphicMaterial*)
{
    if (!set.IsPickable() || sphere.GetState() == ZelBoundingElement::Empty) return 0;
    const float* const center = sphere.center.Data();
    const float radius = GetRadius(sphere);
    if (!sphere.IsUnbounded() && (IsOutsideZone(center, radius) || IsHidden(center, radius))) return 0;
    Enter(set, rep);
    const bool isLeaf = !const_cast<ZelRep&>(rep).GetChildren();
    const bool isWhole = !sphere.IsUnbounded() && IsShownWhole(center, radius);
    if (isWhole) m_mayShowInside = false;
    m_hidesBacks = isWhole || (m_seen.IsWhole() && m_box.IsWhole() && m_faces.IsWhole());
    m_mayHoldEye = isWhole && sphere.center.SquareDistanceTo(m_ray.nearPoint) < radius * radius;
    if (isLeaf && isWhole && IsInsideZone(center, radius)) {
        m_rep = Small;
        m_smallCenter = sphere.center;
    }
    return 1;
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element)
{
    if (!set.IsPickable() || IsOutsideZone(center, radius)) return 0;
    Note(set);
    m_path->Load(element);
    if (m_rep != Tested || m_mayShowInside || !IsInsideZone(center, radius) || !IsShownWhole(center, radius))
        return m_rep != Taken;
    AddMiddle({center[0], center[1], center[2]});
    return 0;
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep)
{
    if (!set.IsPickable()) return 0;
    if (IsIn2D()) {
        if (m_2DViewport->IsOutside(box, GetMMFromModelRatio())) return 0;
    } else {
        const Zel3DBoundingSphere sphere(box);
        if (!sphere.IsUnbounded() && IsOutsideZone(sphere.center.Data(), GetRadius(sphere))) return 0;
    }
    Enter(set, rep);
    return 1;
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, int element)
{
    if (IsIn2D() && m_2DViewport->IsOutside(box, GetMMFromModelRatio())) return 0;
    if (!set.IsPickable()) return 0;
    Note(set);
    m_path->Load(element);
    return 1;
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, int element)
{
    if (!set.IsPickable()) return 0;
    Note(set);
    return IsDrawable(element);
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements)
{
    if (!set.IsPickable()) return 0;
    Note(set);
    return IsDrawable(elements);
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, int element, int)
{
    return IsDrawable(set, element);
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements, int)
{
    return IsDrawable(set, elements);
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial*)
{
    if (!set.IsPickable()) return 0;
    Enter(set, rep);
    return 1;
}

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set, ZelGraphicMaterial*) { return IsDrawable(set); }

int ZelPickingRender::IsDrawable(const ZelGraphicAttributeSet& set)
{
    if (!set.IsPickable()) return 0;
    Note(set);
    return 1;
}

int ZelPickingRender::IsDrawable(int element)
{
    m_path->Load(element);
    return 1;
}

int ZelPickingRender::IsDrawable(const list<int>& elements)
{
    m_path->Load(elements);
    return 1;
}

// --- Hits ---

int ZelPickingRender::SetPickPath(const ZelMathPointf& point, const ZelMathDirectionf& direction, float depth,
                                  float dimension, int id)
{
    if (m_unpickable > 0 || depth > m_path->GetDeep()) return 0;
    m_path->SetIntersection(point);
    m_path->SetNormal(direction);
    m_path->SetTangent(direction);
    m_path->SetDeep(depth);
    m_path->SetDimension(dimension);
    m_path->SetId(id);
    return 1;
}

int ZelPickingRender::SetPickPath(const ZelMathPointf& point, float dimension)
{
    m_path->SetDeep(1);
    return SetPickPath(point, ZelMathDirectionf(0, 0, 1), 0, dimension, 0);
}

void ZelPickingRender::AddWhole(const ZelMathPointf& center)
{
    m_path->SetDeep(HUGE_VALF); // wherever it lies
    if (!IsIn2D())
        AddMiddle(center);
    else if (SetPickPath(center, 0))
        AddPickPath();
}

// What stands in front gets the smaller number. Each kind has a band of 16, one for each order of drawings; what lies
// in a drawing that is placed in space has bands of its own between them.
int ZelPickingRender::GetPriority(int kind) const
{
    if (m_inheritedType == 2) {
        const int order = m_2DOrder - (m_twoDIn3D ? 0 : 1);
        return (15 - m_2DOrder) * 2 + (order < 8 ? 64 : order < 10 ? 48 : 32) + (m_twoDIn3D ? 0 : 1);
    }
    const int order = std::clamp(m_2DOrder + m_references.back(), 0, 15);
    if (!m_3DViewpoint) return 15 - order;
    constexpr int raised = 31, points = 58, lines = 78, others = 111; // the last numbers of their bands
    if (m_boost > 0) return raised - order;
    if (m_path->GetZBuffer() || IsSolid() || kind == 0) return others - order;
    return (kind == 1 ? points : lines) - order;
}

// The layer of a drawing, or for one that is placed in space the list that its elements are drawn with. With depths it
// tells what lies over what in one place.
int ZelPickingRender::GetLayer(int kind) const
{
    using namespace ZelVizElementTypes;
    if (m_3DViewpoint && m_path->GetZBuffer()) {
        constexpr int edge = 4;
        if (kind > 0) return edge - kind;
        if (m_path->GetSolidEnd() > 0) return 0; // a cut, whatever its solid has drawn last
        return IsTransparent() ? 2 : m_currentAttribute.GetGeometryKind() != ZelKindVolume;
    }
    if (m_path->GetFurtive()) return Furtive;
    if (!m_3DViewpoint) return ZelDisplayList::GetLayer(m_2DOrder, m_references.back());
    if (m_inheritedType != 2) return Default;
    return Level0 + 2 * m_2DOrder + (m_2DOrder > 8) + (m_twoDIn3D ? (m_2DOrder == 8 ? 2 : 1) : 0);
}

// What has the highest one is the first that a full list can do without.
ZelPickingRender::Rank ZelPickingRender::GetRank(const ZelPickPath& path) const
{
    const bool edgesFirst = m_support->ViewMode(ZelViewEdges) && !m_support->ViewMode(ZelViewFaces);
    return {edgesFirst ? path.GetDimension() : 0, path.GetDeep()};
}

// The place for the current hit; -1 when the list is full of nearer ones. It loses only what lies behind something.
int ZelPickingRender::FindPlace()
{
    const int count = m_list.GetPathCount();
    if (count < m_list.GetMaxPickLimit()) return count;
    if (!m_path->GetZBuffer()) {
        m_list.SetMaxPickLimit(count + 1);
        return count;
    }
    if (m_replaceable.empty())
        for (int i = 0; i < count; ++i)
            if (const ZelPickPath& path = *m_list.GetPickPathList()[i]; path.GetZBuffer())
                m_replaceable.emplace(GetRank(path), i);
    const Rank rank = GetRank(*m_path);
    if (m_replaceable.empty() || !(rank < m_replaceable.top().first)) return -1;
    const int farthest = m_replaceable.top().second;
    m_replaceable.pop();
    m_replaceable.emplace(rank, farthest);
    return farthest;
}

void ZelPickingRender::AddPickPath(int kind)
{
    if (m_unpickable > 0 || !m_sceneViewpoint) return;
    if (m_allElementsInZ) m_path->SetZBuffer(1);
    const int place = FindPlace();
    if (place < 0) {
        m_path->SetDeep(1); // the next hit doesn't compete with it
        m_path->SetCovering(false);
        m_path->SetUnseen(false);
        return;
    }
    m_path->SetPriority(GetPriority(kind));
    m_path->SetLayer(GetLayer(kind));
    m_path->SetRaised(m_boost > 0 && m_3DViewpoint);
    auto next = ZelRef<ZelPickPath>::Take(new ZelPickPath(*m_path));
    next->SetDeep(1);
    next->SetCovering(false);
    next->SetUnseen(false);
    if (place < m_list.GetPathCount())
        m_list.Replace(place, *m_path);
    else
        m_list += *m_path;
    m_path.Detach(); // only now: the list may have found no memory
    m_path = std::move(next);
}
