// The walk: display lists, matrices, what is too small or hidden.
#include "kernel/render/ZelCullingRender.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/StereoEyes.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace zel;

using namespace ZelVizElementTypes;
using Opcode = DisplayListOpcode;

ZelCullingRender::ZelCullingRender(const ZelSupport& support)
    : ZelRepRender(support), m_leavesOutPlainReps(support.GetAttributeResetMode() & ZelSupport::LeaveOutPlainReps)
{
    m_defaultMaterial = support.GetGraphicMaterial();
}

ZelCullingRender::~ZelCullingRender() = default;

// --- One viewpoint ---

void ZelCullingRender::BeginDraw(ZelViewpoint& viewpoint, unsigned int content)
{
    if (!m_support) return;
    m_displayList = viewpoint.GetDisplayListToFill();
    if (!m_displayList) {
        m_displayList = viewpoint.GetPooledDisplayList(content == 1 ? 1 : 0);
        viewpoint.SetDisplayListToFill(m_displayList);
    }
    m_displayList->SetClippingPlanes(m_support->GetClippingPlaneCount(), m_support->GetClippingPoints(),
                                     m_support->GetClippingNormals(), m_support->GetClippingMode());
    m_displayList->SetSpritesMode(m_spritesActivated);

    const bool ownSize = viewpoint.GetStretchRectangle().IsSet();
    if (ownSize)
        viewpoint.CreateViewport(m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
    else
        viewpoint.CreateViewportFrom(m_width / 2, m_height / 2, m_width / 2, m_height / 2, m_width, m_height,
                                     m_pixelsPerMillimeter, m_pixelAspect);
    if (m_support->GetStereoMode() && viewpoint.Is3D())
        TakeInBothEyes(static_cast<Zel3DViewpoint&>(viewpoint), m_support->GetStereoValue(),
                       {m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect, {}});
    auto* const page = viewpoint.Is3D() ? nullptr : static_cast<Zel2DViewport*>(viewpoint.GetViewport());
    if (page && m_support->IsAKindOf("ZelPrintSupport")) { // an application's; frames lie on the edge of its pages
        float rounding = 0.001f;
        for (const float edge : {page->xmin, page->xmax, page->ymin, page->ymax})
            rounding = std::max(rounding, 1e-6f * std::abs(edge));
        *page = {page->xmin - rounding, page->xmax + rounding, page->ymin - rounding, page->ymax + rounding};
    }

    SetPart(nullptr);
    m_vertexBuffer = nullptr;
    m_currentMaterial = nullptr;
    m_currentAttribute = {};
    m_list = m_furtive ? int(Furtive) : m_displayList->GetDefaultList(0);
    if (viewpoint.Is3D()) {
        auto& viewpoint3D = static_cast<Zel3DViewpoint&>(viewpoint);
        m_leavesOutHidden = viewpoint3D.IsMainViewpoint() && std::exchange(m_hasOccluders, false);
        if (viewpoint3D.IsMainViewpoint()) {
            m_suppression = 1;
            if (m_support->GetBoxPlaneCount() == 6)
                viewpoint.SetViewport(new Zel3DViewport(6, m_support->GetBoxPoints(), m_support->GetBoxNormals()));
            if (ZelGetAllZBufferElementMode()) {
                m_allElementsInZ = 1;
                m_list = m_furtive ? FurtiveLineic : LineicElements;
            }
        }
        m_near = viewpoint3D.GetNearPlane();
        m_far = viewpoint3D.GetFarPlane();
        if (!m_furtive) {
            m_currentMaterial = m_defaultMaterial;
            m_displayList->InitDLForMaterial(m_defaultMaterial);
        }
    }
    ZelRepRender::BeginDraw(viewpoint);
}

void ZelCullingRender::EndDraw(ZelViewpoint& viewpoint)
{
    if (!m_support) return;
    UseSceneViews();
    m_levels.clear();
    ZelRepRender::EndDraw(viewpoint);
    if (m_displayList) m_displayList->EndState();
    m_currentMaterial = nullptr;
    m_allElementsInZ = m_suppression = 0;
    viewpoint.AddFilledDisplayList(viewpoint.GetDisplayListToFill());
    viewpoint.SetDisplayListToFill(nullptr);
    m_displayList = nullptr;
    // The box stood in for the view during the walk only.
    if (m_support->GetBoxPlaneCount() == 6 && viewpoint.Is3D() &&
        static_cast<Zel3DViewpoint&>(viewpoint).IsMainViewpoint())
        viewpoint.CreateViewportFrom(m_width / 2, m_height / 2, m_width / 2, m_height / 2, m_width, m_height,
                                     m_pixelsPerMillimeter, m_pixelAspect);
}

void ZelCullingRender::DrawDialog(list<ZelViewpoint>& viewpoints, int, float)
{
    for (int i = 0; i < viewpoints.Count() && viewpoints[i]; ++i) {
        ZelViewpoint& viewpoint = *viewpoints[i];
        list<ZelRep>* const reps = viewpoint.GetDialogRepList();
        if (!m_support || !reps || reps->Count() == 0) continue;
        m_showSpace = viewpoint.IsShowSpace();
        const ViewModeScope scope(*this);
        m_viewMode = (m_viewMode | ZelViewMaterials) & ~unsigned(ZelViewEdges);

        BeginDraw(viewpoint, 0);
        constexpr int ofDialog = 2, ofScene = 1;
        m_displayList->AppendToAllLists(ZelDisplayList::FromInt(1), Opcode::DialogSection);
        m_displayList->SetCurrentStamp(ofDialog);
        DrawRepsInFront(reps, viewpoint);
        m_displayList->AppendToAllLists(ZelDisplayList::FromInt(0), Opcode::DialogSection);
        m_displayList->SetCurrentStamp(ofScene);
        EndDraw(viewpoint);
    }
}

// A rep can impose a view mode on what lies below it. The outermost one counts.
int ZelCullingRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    if (!m_support) return 0;
    m_atBag = rep.GetChildren() != nullptr;
    SetPart(&rep);
    if (!rep.KeepsAttributes()) --m_suppression;
    int locked = 0;
    const auto wanted = unsigned(rep.ViewMode(ZelViewRepBits, &locked));
    if (wanted && !m_viewModeRep && (!locked || m_viewMode & ZelViewLockedRepModes)) {
        m_viewModeRep = &rep;
        m_ownViewMode = m_viewMode;
        if (!(m_viewMode & ZelViewRepModesIgnored)) {
            constexpr unsigned int wires = 8, nothing = 4;
            m_viewMode &= ~unsigned(ZelViewRepBits);
            if (wanted == wires) {
                m_viewMode |= ZelViewFaces;
                for (int list = ClosedFaces; m_displayList && list <= TransparentFaces; ++list)
                    m_displayList->Append(list, ZelDisplayList::FromInt(1), Opcode::SetPolygonMode);
                m_wires = true;
            } else if (wanted != nothing) {
                m_viewMode |= wanted;
            }
        }
    }
    return ZelRepRender::DrawRepresentation(rep, inside, cookie);
}

int ZelCullingRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    if (!m_support) return 0;
    SetPart(nullptr);
    const int answer = ZelRepRender::EndDrawRepresentation(rep, cookie);
    if (m_viewModeRep == &rep) {
        m_viewModeRep = nullptr;
        m_viewMode = m_ownViewMode;
        for (int list = ClosedFaces; m_wires && m_displayList && list <= TransparentFaces; ++list)
            m_displayList->Append(list, ZelDisplayList::FromInt(0), Opcode::SetPolygonMode);
        m_wires = false;
    }
    if (!rep.KeepsAttributes()) ++m_suppression;
    return answer;
}

// --- Matrices ---

namespace {
bool IsSimilarity(const Zel4x4Matrix& matrix)
{
    // Axes as long as the isotropic factor says are orthogonal, too.
    const float square = matrix.scaling * matrix.scaling;
    const auto isUsual = [&](const float* axis) {
        return std::abs(axis[0] * axis[0] + axis[1] * axis[1] + axis[2] * axis[2] - square) <= 1e-3f * square;
    };
    return isUsual(matrix.m[0]) && isUsual(matrix.m[1]) && isUsual(matrix.m[2]);
}
}

void ZelCullingRender::PushLevel(const Zel4x4Matrix& matrix)
{
    static constexpr float identity[4][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
    const bool outermost = m_levels.empty();
    Level level{&matrix, nullptr, {}, matrix.scaling, matrix.scaling, 1, ++m_lastPlace};
    if (!IsSimilarity(matrix)) {
        Zel3DBoundingSphere unit(ZelMathPointf(0, 0, 0), 1, 1);
        unit *= matrix;
        level.growth = unit.radius;
        level.screenGrowth = unit.pixelSize;
    }
    const float(*above)[3] = outermost ? identity : m_levels.back().m;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column)
            level.m[row][column] = matrix.m[row][0] * above[0][column] + matrix.m[row][1] * above[1][column] +
                                   matrix.m[row][2] * above[2][column] + (row == 3 ? above[3][column] : 0);
    if (!outermost) {
        level.scaling *= m_levels.back().scaling;
        level.growth *= m_levels.back().growth;
        level.screenGrowth *= m_levels.back().screenGrowth;
    }
    m_levels.push_back(level);
    if (m_displayList) m_displayList->PushMatrix(matrix);
}

ZelRender* ZelCullingRender::PushMatrix(Zel4x4Matrix& matrix)
{
    PushLevel(matrix);
    return this;
}

ZelRender* ZelCullingRender::PushMatrix(Zel3x3Matrix& matrix)
{
    if (m_2DViewport) {
        Level level{nullptr, &matrix, {}, 1, 1, 1, ++m_lastPlace};
        m_levels.push_back(level);
        if (m_displayList) m_displayList->PushMatrix(matrix);
        return this;
    }
    // A drawing in space
    ZelMathVector2Df u, v;
    ZelMathPoint2Df origin;
    matrix.GetComponents(u, v, origin);
    const Zel4x4Matrix inSpace({u.x, u.y, 0}, {v.x, v.y, 0}, {0, 0, std::hypot(u.x, u.y)}, {origin.x, origin.y, 0});
    if (!m_displayList) return nullptr;
    PushLevel(m_displayList->Keep(inSpace));
    return this;
}

void ZelCullingRender::PopMatrix(ZelRender*)
{
    if (m_levels.empty()) return;
    m_levels.pop_back();
    if (m_displayList) m_displayList->PopMatrix();
}

int ZelCullingRender::GetCurrentMatrix(Zel4x4Matrix& matrix)
{
    matrix = {};
    if (m_levels.empty() || !m_levels.back().matrix) return 0;
    const auto& m = m_levels.back().m;
    matrix.SetComponents({m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]},
                         {m[3][0], m[3][1], m[3][2]});
    return 0;
}

void ZelCullingRender::ReferenceChanged()
{
    if (m_displayList && m_displayList->GetType() == ZelDisplayList2D) m_displayList->SetReference(m_references.back());
}

void ZelCullingRender::UseSceneViews()
{
    if (m_viewsPlace == 0) return;
    m_viewsPlace = 0;
    m_viewpoint = std::move(m_sceneViewpoint);
    m_viewport = std::move(m_sceneViewport);
    SetCurrentViews();
}

void ZelCullingRender::UpdateViews()
{
    const unsigned int place = m_levels.empty() ? 0 : m_levels.back().place;
    if (place == m_viewsPlace) return;
    UseSceneViews();
    if (place == 0 || !m_viewpoint || !m_viewport) return;
    ZelViewpoint* copy = nullptr;
    m_sceneViewpoint = std::exchange(m_viewpoint, ZelRef<ZelViewpoint>::Take(m_viewpoint->Clone(&copy)));
    m_sceneViewport = std::exchange(m_viewport, ZelRef<ZelViewport>::Take(m_viewport->Clone()));
    m_viewsPlace = place;
    SetCurrentViews();
    if (m_levels.back().matrix) {
        Zel4x4Matrix matrix;
        GetCurrentMatrix(matrix);
        *this *= matrix;
    } else {
        for (const Level& level : m_levels) *this *= *level.matrix2D;
    }
}

// --- Culling ---

Zel3DBoundingSphere ZelCullingRender::Level::InScene(const Zel3DBoundingSphere& sphere) const
{
    const float* const c = sphere.center.Data();
    Zel3DBoundingSphere moved = sphere;
    for (int i = 0; i < 3; ++i) moved.center.Data()[i] = c[0] * m[0][i] + c[1] * m[1][i] + c[2] * m[2][i] + m[3][i];
    moved.radius *= growth;
    moved.pixelSize *= screenGrowth;
    return moved;
}

Zel3DBoundingSphere ZelCullingRender::InScene(const Zel3DBoundingSphere& sphere)
{
    UseSceneViews();
    return m_levels.empty() ? sphere : m_levels.back().InScene(sphere);
}

int ZelCullingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere,
                                 const ZelRep& rep, ZelGraphicMaterial* material)
{
    return ZelRender::IsDrawable(set, InScene(sphere), rep, material);
}

int ZelCullingRender::IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int)
{
    if (TestsFaces()) {
        const Zel3DBoundingSphere sphere = InScene({ZelMathPointf(center[0], center[1], center[2]), radius, 0});
        if (!m_3DViewport || ZelRender::IsOutside(sphere.center.Data(), sphere.radius)) return 0;
    }
    SetCurrentAttribute(set);
    return 1;
}

int ZelCullingRender::IsInside(const Zel3DBoundingSphere& sphere) { return ZelRender::IsInside(InScene(sphere)); }

int ZelCullingRender::IsToSmall(const Zel3DBoundingSphere& sphere)
{
    if (!m_support) return 0;
    const Zel3DBoundingSphere inScene = InScene(sphere);
    if (ZelRender::IsToSmall(inScene)) return 1;

    const int occlusion = m_leavesOutHidden ? m_support->GetOcclusionMode() : 0;
    const ZelMathPlane* const plane = m_support->GetSeeThruMode() ? m_support->GetSeeThruPlane() : nullptr;
    if (plane && m_3DViewpoint && m_3DViewpoint->IsMainViewpoint()) {
        const double distance = (ZelMathPoint(inScene.center) - plane->GetOrigin()) * plane->GetNormal();
        if (distance < -double(inScene.radius)) return 1; // wholly behind it
    }
    constexpr int showResult = 2;
    if (occlusion == 0) return 0;
    if (occlusion == showResult && m_list == TransparentFaces) return 1;
    if (!sphere.IsFinite() || sphere.IsUnbounded() || (m_list != ClosedFaces && m_list != OpenFaces)) return 0;
    const int hidden = ComputeOcclusion(inScene);
    if (occlusion != showResult) return hidden;
    if (m_atBag) return 0;
    if (hidden) ShowOcclusion(sphere);
    return !hidden;
}

// Whether the square around the sphere lies behind what the pyramid of depths holds, from coarse to fine.
int ZelCullingRender::ComputeOcclusion(const Zel3DBoundingSphere& sphere)
{
    if (!m_support || m_support->GetOcclusionMode() == 0 || !m_3DViewpoint) return 0;
    Zel3DViewpoint& view = *m_3DViewpoint;
    const ZelMathVectorf sight = view.GetSightDirection(), up = view.GetUpDirection(), right = view.GetRightDirection();
    const ZelMathPointf nearest = sphere.center - sight * sphere.radius;
    const float distance = (nearest - view.GetOrigin()) * sight;
    if (!(distance > 0) || m_far <= m_near) return 0;
    const float depth = view.IsPerspective() ? 1 - m_near * (m_far / distance - 1) / (m_far - m_near)
                                             : (distance - m_near) / (m_far - m_near);
    const ZelMathPointf corners[] = {nearest - right * sphere.radius + up * sphere.radius,
                                     nearest + right * sphere.radius - up * sphere.radius};

    constexpr float rounding = 3e-7f, nothingDrawn = 0.99999988f; // of depths, which crowd at the far end
    for (int level = ZelSupport::OcclusionLevelCount - 1; level > 0; --level) {
        const int size = ZelSupport::GetOcclusionMapSize(level);
        const float* const depths = m_support->GetOcclusionMap(level);
        int x[2], y[2];
        for (int i = 0; i < 2; ++i) {
            ZelMathPoint2Df pixel;
            view.ComputePixelFromModel(corners[i], pixel, float(size), float(size), m_pixelsPerMillimeter,
                                       m_pixelAspect * m_width / m_height);
            x[i] = int(std::clamp(pixel.x, -1.f, float(size)));
            y[i] = int(std::clamp(pixel.y, -1.f, float(size)));
        }
        if (std::max(x[0], x[1]) < 0 || std::min(x[0], x[1]) >= size || std::max(y[0], y[1]) < 0 ||
            std::min(y[0], y[1]) >= size)
            return 0;
        const int left = std::max(std::min(x[0], x[1]), 0), end = std::min(std::max(x[0], x[1]), size - 1);
        const int top = std::max(std::min(y[0], y[1]), 0), bottom = std::min(std::max(y[0], y[1]), size - 1);
        bool decided = true;
        for (int row = size - 1 - bottom; decided && row <= size - 1 - top; ++row)
            for (int column = left; decided && column <= end; ++column) {
                const float drawn = depths[row * size + column];
                if (depth > drawn + rounding) continue;
                if (drawn < nothingDrawn) return 0;
                decided = false; // a hole: a finer level tells more
            }
        if (decided) return 1;
    }
    return 0;
}

// A square in place of a rep that would be left out.
void ZelCullingRender::ShowOcclusion(const Zel3DBoundingSphere& sphere)
{
    UpdateViews();
    if (!m_3DViewpoint || !m_displayList) return;
    const ZelMathVectorf up = m_3DViewpoint->GetUpDirection() * sphere.radius,
                         right = m_3DViewpoint->GetRightDirection() * sphere.radius;
    const ZelMathPointf square[] = {sphere.center + up + right, sphere.center - up + right, sphere.center - up - right,
                                    sphere.center + up - right};
    constexpr int copied = 1, closed = 2;
    auto* const line = new Zel3DLineGP(square[0].Data(), 4, copied, closed);
    m_displayList->Adopt(line);
    line->Draw(*this);
}
