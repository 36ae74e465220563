#include "kernel/drawing2d/Zel2DTo3DRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

using namespace zel;

namespace {
constexpr float straight = 1e-4f; // the sine between two directions that are one

Zel3DViewpoint* GetViewpoint(ZelRender& render) { return dynamic_cast<Zel3DViewpoint*>(render.Get3DViewpoint()); }

// Of the wall that the window is a part of; null without one.
Zel3DViewpoint* GetViewpointOfWall(const ZelRender& render)
{
    const auto* const window = dynamic_cast<const ZelGraphicWindow*>(render.GetSupport());
    return window && window->GetVirtualWindow() ? window->GetVirtualWindow()->GetMain3DViewpoint() : nullptr;
}
}

Zel2DTo3DRep::Zel2DTo3DRep(Zel2DBagRep* bag, const ZelMathPointf& origin, const ZelMathDirectionf& xAxis,
                           const ZelMathDirectionf& yAxis, const int mode)
    : m_mode(mode), m_origin(origin)
{
    if (!bag) return;
    SetMatrix(Zel4x4Matrix(xAxis, yAxis, xAxis ^ yAxis, {origin.x, origin.y, origin.z}));
    Zel2DTo3DRep::AddChild(*bag);
}

void Zel2DTo3DRep::SetPlane(const ZelMathPointf& origin, int mode)
{
    m_origin = origin;
    m_mode = mode;
    SetInvalid();
}

HRESULT Zel2DTo3DRep::AddChild(ZelRep& child) { return AddChildOfAnyDimension(child); }

// --- Bounds ---

template<class Get2D, class Get3D>
Zel3DBoundingSphere& Zel2DTo3DRep::Unite(bool shownOnly, const Get2D& get2D, const Get3D& get3D)
{
    Zel3DBoundingSphere total;
    for (int i = 0; i < m_children.Count(); ++i) {
        ZelRep& child = *m_children[i];
        if (shownOnly && child.IsHidden()) continue;
        total += child.IsA3DRep() ? get3D(static_cast<Zel3DRep&>(child))
                                  : Zel3DBoundingSphere(get2D(static_cast<Zel2DRep&>(child)));
    }
    PlaceBounds(total);
    total.SetInvalid(0);
    return m_bounds = total;
}

void Zel2DTo3DRep::ComputeBoundingElement(int shownOnly)
{
    const auto get = [&](auto& child) {
        const bool isMeasured = child.IsInvalid() != 0;
        if (isMeasured) child.ComputeBoundingElement(shownOnly);
        const auto bounds = child.GetBoundingElement();
        // What counts hidden parts isn't kept below, as in other bags.
        if (isMeasured && !shownOnly && child.GetChildren()) child.GetBoundingElement().SetInvalid(1);
        return bounds;
    };
    Unite(shownOnly != 0, get, get);
}

Zel3DBoundingSphere& Zel2DTo3DRep::GetShowBoundingElement()
{
    const auto get = [](auto& child) { return child.GetShowBoundingElement(); };
    return Unite(true, get, get);
}

Zel3DBoundingSphere& Zel2DTo3DRep::GetNoshowBoundingElement(int& hidden)
{
    if (IsHidden()) hidden = 1;
    const auto get = [&](auto& child) { return child.GetNoshowBoundingElement(hidden); };
    return Unite(false, get, get);
}

void Zel2DTo3DRep::PlaceBounds(Zel3DBoundingSphere& bounds) const
{
    if (!FacesViewer()) return Zel3DBagRep::PlaceBounds(bounds);
    bounds.radius += (bounds.center - ZelMathPointf()).Norm();
    bounds.center = m_origin;
}

// --- Orientation ---

int Zel2DTo3DRep::ComputeSphericalMatrix(Zel4x4Matrix* matrix, Zel3DViewpoint* viewpoint,
                                         const ZelMathPointf& centre) const
{
    if (!matrix || !viewpoint) return 0;
    const ZelMathVectorf toEye = viewpoint->GetOrigin() - centre;
    if (!(toEye.Norm() > 0)) return 0;
    const ZelMathVectorf normal = toEye / toEye.Norm();
    ZelMathVectorf x = viewpoint->GetUpDirection() ^ normal;
    if (!(x.Norm() > straight)) return 0;
    x = x / x.Norm();
    const ZelMathVectorf y = normal ^ x;
    if (x * viewpoint->GetRightDirection() < 0) x = -x; // below a mirroring matrix
    matrix->SetComponents(x, y, normal, centre);
    return 1;
}

bool Zel2DTo3DRep::FacesAway(ZelRender& render) const
{
    const Zel3DViewpoint* const viewpoint = GetViewpoint(render);
    if (!viewpoint || !m_matrix) return true;
    ZelMathVectorf x, y, normal;
    ZelMathPointf origin;
    m_matrix->GetComponents(x, y, normal, origin);
    const ZelMathVectorf sight =
        viewpoint->IsPerspective() ? origin - viewpoint->GetOrigin() : ZelMathVectorf(viewpoint->GetSightDirection());
    return sight * normal >= 0;
}

// Made for each walk: several windows may show the drawing at the same time.
Zel4x4Matrix* Zel2DTo3DRep::GetPlacement(ZelRender& render, std::unique_ptr<Zel4x4Matrix>& turned) const
{
    Zel3DViewpoint* const viewpoint = GetViewpoint(render);
    if (!FacesViewer() || !viewpoint) return Zel3DBagRep::GetPlacement(render, turned);
    turned = std::make_unique<Zel4x4Matrix>();
    // All windows of a wall turn the plane to the same eye, so that its parts fit together.
    ZelRef<Zel3DViewpoint> ofWall;
    if (const Zel3DViewpoint* const inScene = GetViewpointOfWall(render)) {
        Zel4x4Matrix toScene, toRep;
        render.GetCurrentMatrix(toScene);
        toScene.GetInvertedMatrix(toRep);
        ofWall = ZelRef<Zel3DViewpoint>::Take(inScene->Clone());
        *ofWall *= toRep;
    }
    if (!(m_spherical || ofWall) ||
        !ComputeSphericalMatrix(turned.get(), ofWall ? ofWall.Get() : viewpoint, m_origin)) {
        const ZelMathDirectionf &right = viewpoint->GetRightDirection(), &up = viewpoint->GetUpDirection();
        turned->SetComponents(right, up, right ^ up, m_origin);
    }
    return turned.get();
}

// --- Drawing ---

void Zel2DTo3DRep::DrawShading(ZelRender& render, int inside)
{
    constexpr unsigned int allModes = 0xFFFFF;
    if (!(render.GetViewModeWord() & allModes) || (m_mode == FixedFront && FacesAway(render))) return;
    const ViewModeScope scope(render);
    render.SetViewModeWord(render.GetViewModeWord() | ZelViewMaterials);
    if (!m_ordered || FacesViewer()) return Zel3DBagRep::DrawShading(render, inside);
    constexpr int anyList = ZelVizElementType::RepEdges, byOrder = 2;
    render.Set2DIn3D(m_inFront != 0);
    render.InheritElementType(anyList, byOrder);
    Zel3DBagRep::DrawShading(render, inside);
    render.InheritElementType(anyList, 0);
    render.Set2DIn3D(0);
}

void Zel2DTo3DRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (m_mode != FixedFront || !FacesAway(render)) Zel3DBagRep::DrawPath(render, inside, path);
}
