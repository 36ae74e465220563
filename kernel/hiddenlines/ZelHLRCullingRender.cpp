#include "kernel/hiddenlines/ZelHLRCullingRender.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelModelIdentificator.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolumeBy2DProfile.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolumeByPlanes.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr unsigned int keptModes = ZelViewNoPoints | ZelViewAnyFilter;

ZelBaseUnknown* GetModelObject(ZelRep& rep)
{
    const ZelModelIdentificator* const id = rep.GetIdentificator();
    return id ? id->GetObject() : nullptr;
}

bool IsViewBackground(ZelRep& rep)
{
    const ZelBaseUnknown* const object = GetModelObject(rep);
    return object && object->IsAKindOf("Zel2DLayoutViewBackground");
}
}

ZelHLRCullingRender::ZelHLRCullingRender(const ZelSupport& support) : ZelCullingRender(support)
{
    m_viewMode = ZelViewHiddenLineRemoval | (unsigned(support.GetViewMode()) & keptModes);
}

int ZelHLRCullingRender::ClearDLs()
{
    m_instances.Clear();
    m_places.clear();
    return 0;
}

// --- The walk ---

void ZelHLRCullingRender::BeginDraw(ZelViewpoint& viewpoint, unsigned int content)
{
    ZelRef<ZelVisHLRClippingVolume> volume;
    if (!m_furtive && viewpoint.Is3D() && m_clippingPlaneCount > 0) {
        std::vector<ZelMathPlane> planes;
        for (int i = 0; i < m_clippingPlaneCount; ++i) {
            const float *const p = m_clippingPoints + 3 * i, *const n = m_clippingNormals + 3 * i;
            planes.emplace_back(ZelMathPoint(p[0], p[1], p[2]), ZelMathVector(n[0], n[1], n[2]));
        }
        const Zel3DBoundingSphere sphere = static_cast<Zel3DViewpoint&>(viewpoint).GetMainBag()->GetBoundingElement();
        volume = ZelRef<ZelVisHLRClippingVolume>::Take(new ZelVisHLRClippingVolumeByPlanes(planes, sphere));
    }
    m_instances.BeginVolume(volume);
    ZelCullingRender::BeginDraw(viewpoint, content);
}

void ZelHLRCullingRender::EndDraw(ZelViewpoint& viewpoint)
{
    ZelCullingRender::EndDraw(viewpoint);
    m_instances.EndVolume();
}

int ZelHLRCullingRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    if (IsViewBackground(rep) && m_backgrounds++ == 0) {
        m_view = ++m_viewCount;
        m_instancesInView = 0;
    }
    if (rep.IsA3DRep()) {
        Zel4x4Matrix matrix;
        GetCurrentMatrix(matrix);
        m_sphere = static_cast<Zel3DRep&>(rep).GetBoundingElement();
        m_sphere *= matrix;
    }
    if (rep.IsAKindOf(Zel3DSemanticBagRep::MetaObject()) && GetModelObject(rep) &&
        static_cast<Zel3DSemanticBagRep&>(rep).GetType() == ReportedAsOne) {
        m_group = rep.GetIdentificator();
        m_groupRep = &rep;
    }
    return ZelCullingRender::DrawRepresentation(rep, inside, cookie);
}

int ZelHLRCullingRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const int answer = ZelCullingRender::EndDrawRepresentation(rep, cookie);
    if (&rep == m_groupRep) {
        m_group = nullptr;
        m_groupRep = nullptr;
        m_groupReported = false;
    }
    if (IsViewBackground(rep) && m_backgrounds > 0 && --m_backgrounds == 0) {
        if (m_instancesInView == 0) --m_viewCount;
        m_view = 0;
    }
    return answer;
}

void ZelHLRCullingRender::AddInstance(ZelRep* rep)
{
    if (!rep || m_groupReported) return;
    Zel4x4Matrix matrix;
    GetCurrentMatrix(matrix);
    if (SearchAndAddInDittoList(rep, matrix)) return;

    constexpr int mostLineTypes = 55, plain = 1;
    unsigned int flags = 0;
    if (const ZelGraphicAttributeSet* const forced = m_forced.Find(ZelInheritLineType)) {
        flags |= ZelHLRInstance::LineTypeFromAbove;
        m_attributes.SetLineType(unsigned(forced->GetLineType() > mostLineTypes ? plain : forced->GetLineType()));
    }
    if (const ZelGraphicAttributeSet* const forced = m_forced.Find(ZelInheritThickness)) {
        flags |= ZelHLRInstance::ThicknessFromAbove;
        m_attributes.SetRawThickness(unsigned(forced->GetThickness())); // which may be a fixed one
    }
    const bool reportsGroup = m_group && GetModelObject(*rep);
    m_instances.AddInstance(rep, matrix, m_attributes, flags, reportsGroup ? m_group : nullptr, m_view);
    if (reportsGroup) {
        m_groupReported = true;
        m_group = nullptr;
    }
    ++m_instancesInView;
}

int ZelHLRCullingRender::SearchAndAddInDittoList(ZelRep* rep, const Zel4x4Matrix& matrix)
{
    if (!rep) return 0;
    const double tolerance = ZelEpsilon * m_toleranceScale;
    const auto isSame = [&](const Zel4x4Matrix& other) {
        for (int row = 0; row < 4; ++row)
            for (int i = 0; i < 4; ++i)
                if (!(std::abs(matrix.m[row][i] - other.m[row][i]) <= tolerance)) return false;
        return true;
    };
    std::vector<Zel4x4Matrix>& places = m_places[rep];
    if (std::any_of(places.begin(), places.end(), isSame)) return 1;
    places.push_back(matrix);
    return 0;
}

// A colour that a rep above forces holds with all that stands beside it.
void ZelHLRCullingRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    const ZelGraphicAttributeSet* const forced = m_forced.FindColor();
    m_attributes = forced ? *forced : set;
    ZelCullingRender::SetCurrentAttribute(set);
}

// --- What cuts the reps below ---

void ZelHLRCullingRender::AddClippingPlanes(float* record)
{
    const auto* const given = reinterpret_cast<const ZelClippingPlaneRecord*>(record);
    Zel4x4Matrix matrix;
    GetCurrentMatrix(matrix);
    Zel4x4Matrix back; // a normal stays upright on its plane, however that is stretched
    matrix.GetInvertedMatrix(back);
    const ZelMathVectorf x = back * ZelMathVectorf(1, 0, 0), y = back * ZelMathVectorf(0, 1, 0),
                         z = back * ZelMathVectorf(0, 0, 1);
    std::vector<ZelMathPlane> planes;
    std::vector<int> values;
    for (int i = 0; given && i < std::min(given->count, ZelClippingPlaneRecord::Capacity); ++i) {
        const float *const p = given->points[i], *const n = given->normals[i];
        const ZelMathVectorf normal(n[0], n[1], n[2]);
        const ZelMathPlane plane(matrix * ZelMathPointf(p[0], p[1], p[2]),
                                 ZelMathVectorf(normal * x, normal * y, normal * z));
        if ((ZelMathPoint(m_sphere.center) - plane.GetOrigin()) * plane.GetNormal() >= m_sphere.radius) continue;
        planes.push_back(plane);
        values.push_back(given->values[i]);
    }
    ZelRef<ZelVisHLRClippingVolume> volume;
    if (!planes.empty())
        volume = ZelRef<ZelVisHLRClippingVolume>::Take(new ZelVisHLRClippingVolumeByPlanes(planes, m_sphere, values));
    m_instances.BeginVolume(volume);
    ZelCullingRender::AddClippingPlanes(record);
}

void ZelHLRCullingRender::RemoveClippingPlanes(float* record)
{
    m_instances.EndVolume();
    ZelCullingRender::RemoveClippingPlanes(record);
}

void ZelHLRCullingRender::DrawScissor(float* polygon, ZelGraphicAttributeSet& set)
{
    Zel4x4Matrix matrix;
    GetCurrentMatrix(matrix);
    const auto* const current = static_cast<Zel3DViewpoint*>(Get3DViewpoint());
    const auto viewpoint =
        ZelRef<Zel3DViewpoint>::Take(current ? new Zel3DViewpoint(*current) : new Zel3DViewpoint); // of the part,
    *viewpoint *= matrix;                                                                          // then of the scene
    m_instances.BeginVolume(ZelRef<ZelVisHLRClippingVolume>::Take(new ZelVisHLRClippingVolumeBy2DProfile(
        unsigned(std::abs(polygon[0])), polygon + 1, matrix, m_sphere, *viewpoint)));
    ZelCullingRender::DrawScissor(polygon, set);
}

void ZelHLRCullingRender::EndDrawScissor()
{
    m_instances.EndVolume();
    ZelCullingRender::EndDrawScissor();
}
