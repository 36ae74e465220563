#include "kernel/render/OpenSphere.h"

#include "kernel/core/Screen.h"
#include "kernel/core/TessFlag.h"
#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/ZelVizVoxelGP.h"
#include "kernel/render/DynamicPrimitives.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

using namespace zel;

namespace {
// Without bounds, or a bag with such a part. What is hidden doesn't count in a bag's bounds.
bool IsOpen(ZelRep& rep, bool showSpace)
{
    if (!showSpace && rep.GetChildren()) return true;
    const ZelBoundingElement& bounds =
        rep.IsA3DRep() ? static_cast<ZelBoundingElement&>(static_cast<Zel3DRep&>(rep).GetBoundingElement())
                       : static_cast<Zel2DRep&>(rep).GetBoundingElement();
    return bounds.IsUnbounded() && (!bounds.IsFinite() || rep.GetChildren());
}

bool HasOpenParts(ZelRep& rep, bool showSpace)
{
    if (!IsOpen(rep, showSpace) || rep.IsAKindOf(Zel3DLightSourceRep::MetaObject())) return false;
    const list<ZelRep>* const children = rep.GetChildren();
    if (!children) return true;
    for (int i = 0; i < children->Count(); ++i)
        if (HasOpenParts(*(*children)[i], showSpace)) return true;
    return false;
}

// Visits what is open. Its views are moved below matrices, and points are carried back from there.
class OpenSphereRender : public ZelRender {
public:
    OpenSphereRender(const ZelSupport& support, const zel::Screen& screen, Zel3DViewpoint& viewpoint)
        : ZelRender(support)
    {
        m_width = screen.width;
        m_height = screen.height;
        m_pixelsPerMillimeter = screen.density;
        m_viewMode = ZelViewDefault; // in others, reps leave what they draw to somebody else
        m_contentLevel = -1;         // nothing is brought in from files
        m_showSpace = viewpoint.IsShowSpace();
        BeginDraw(viewpoint);
    }
    // Empty when there was nothing.
    Zel3DBoundingSphere GetSphere() const
    {
        if (!(m_min.x <= m_max.x)) return {};
        const ZelMathVectorf half = 0.5f * (m_max - m_min);
        const float radius = half.Norm(), pixelSize = radius > 0 ? 0 : 1; // as a point has it
        return {m_min + half, radius, pixelSize};
    }

    using ZelRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int, void*&) override { return IsOpen(rep, m_showSpace); }

    // --- Whatever the view sees of it ---
    using ZelRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, const ZelRep&) override { return 1; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, int) override { return 1; }
    int IsDrawable(const ZelGraphicAttributeSet&, const float*, float, int) override { return 1; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere&, const ZelRep&,
                   ZelGraphicMaterial*) override
    {
        return 1;
    }
    int IsSeen(const float*, const float*) override { return 1; }
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    int IsToSmall(const Zel2DBoundingBox&) override { return 0; }
    int IsInside(const Zel3DBoundingSphere&) override { return 0; }
    int IsInside(const Zel2DBoundingBox&) override { return 0; }

    // --- Matrices ---
    using ZelRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_levels.push_back({m_toScene, m_viewpoint, m_viewport});
        ZelViewpoint* copy = nullptr;
        m_viewpoint = ZelRef<ZelViewpoint>::Take(m_viewpoint->Clone(&copy));
        m_viewport = ZelRef<ZelViewport>::Take(m_viewport->Clone());
        SetCurrentViews();
        *this *= matrix;
        m_toScene = matrix * m_toScene;
        return this;
    }
    void PopMatrix(ZelRender*) override
    {
        m_toScene = m_levels.back().toScene;
        m_viewpoint = m_levels.back().viewpoint;
        m_viewport = m_levels.back().viewport;
        m_levels.pop_back();
        SetCurrentViews();
    }

    // --- Primitives ---
    void DrawSurface(Zel3DBoundingGP& surface) override { AddBox(surface.GetBoxCenter(), surface.GetHalfExtents()); }
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override
    {
        float* vertices = nullptr;
        unsigned int count = 0;
        line.GetVertices(vertices, count);
        Add(vertices, int(count));
    }
    void Draw3DEdge(Zel3DEdgeGP& edge) override // lies on its faces
    {
        if (Zel3DBoundingGP* const face = edge.GetFirstFace()) DrawSurface(*face);
    }
    void Draw3DEdges(Zel3DEdgeGP**, int, int) override {} // of a solid, whose faces come, too
    void DrawDynamicGP(ZelDynamicGP& primitive) override
    {
        const auto lock = LockDynamicPrimitives();
        primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get());
    }
    void ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType) override { Add(xyz, count); }
    void ImmediateDraw3DLine(const float* xyz, int count, int, TessFlag flag) override
    {
        if (flag != ZelTessEndless) Add(xyz, count);
    }
    void ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString&, ZelAnchorPoint, float, int) override
    {
        Add(xyz, 1);
    }
    void ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage*, int, int, int) override { Add(xyz, 1); }
    void ImmediateDrawVoxelTree(ZelVizVoxelGP* voxels, int, int, float) override
    {
        const float size = voxels->GetSize(), half[] = {size, size, size};
        AddBox(voxels->GetOrigin().Data(), half);
    }

    // --- In drawings ---
    void ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType) override { Add2D(xy, count); }
    void ImmediateDraw2DLine(const float* xy, int count, int, TessFlag flag) override
    {
        if (flag != ZelTessEndless) Add2D(xy, count);
    }
    void ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString&, ZelAnchorPoint, float, int,
                                       const ZelGraphicAttributeSet*, const ZelGraphicAttributeSet*) override
    {
        Add2D(xy, 1);
    }
    void ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage*, int, int, int) override { Add2D(xy, 1); }
    void ImmediateDraw2DPolygon(const float* xy, int count, int, int primitives, const int*, const int* sizes,
                                const int* indices, TessFlag) override
    {
        if (primitives == 0) return Add2D(xy, count);
        for (int i = 0; xy && i < primitives; ++i)
            for (const int* const end = indices + sizes[i]; indices != end; ++indices) // from 1 on
                Add2D(xy + 2 * std::max(*indices - 1, 0), 1);
    }
    void ImmediateDraw2DQuadStrip(const float* xy, int count, const float*, const unsigned char&) override
    {
        Add2D(xy, count);
    }

private:
    struct Level {
        Zel4x4Matrix toScene;
        ZelRef<ZelViewpoint> viewpoint;
        ZelRef<ZelViewport> viewport;
    };
    void Add(const ZelMathPointf& point)
    {
        const ZelMathPointf placed = m_toScene * point;
        if (!std::isfinite(placed.x + placed.y + placed.z)) return;
        for (int i = 0; i < 3; ++i) {
            m_min.Data()[i] = std::min(m_min.Data()[i], placed.Data()[i]);
            m_max.Data()[i] = std::max(m_max.Data()[i], placed.Data()[i]);
        }
    }
    void Add(const float* xyz, int count)
    {
        for (; xyz && count > 0; --count, xyz += 3) Add({xyz[0], xyz[1], xyz[2]});
    }
    void Add2D(const float* xy, int count)
    {
        for (; xy && count > 0; --count, xy += 2) Add({xy[0], xy[1], 0});
    }
    void AddBox(const float* center, const float* half)
    {
        for (int corner = 0; corner < 8; ++corner)
            Add({center[0] + (corner & 1 ? half[0] : -half[0]), center[1] + (corner & 2 ? half[1] : -half[1]),
                 center[2] + (corner & 4 ? half[2] : -half[2])});
    }

    ZelMathPointf m_min{FLT_MAX, FLT_MAX, FLT_MAX}, m_max{-FLT_MAX, -FLT_MAX, -FLT_MAX};
    Zel4x4Matrix m_toScene;
    std::vector<Level> m_levels;
};
}

Zel3DBoundingSphere ComputeOpenSphere(Zel3DViewpoint& viewpoint, const zel::Screen& screen)
{
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // asking for children brings nothing in
    const DeferredDestructions deferred;                             // but other threads may
    Zel3DBoundingSphere sphere;
    for (Zel3DBagRep* bag : {viewpoint.GetMainBag(), viewpoint.GetFurtiveBag(), viewpoint.GetDialogBag()}) {
        if (!HasOpenParts(*bag, viewpoint.IsShowSpace())) continue;
        const ZelGraphicWindow* const window =
            viewpoint.GetVizViewer() ? viewpoint.GetVizViewer()->GetSupport() : nullptr;
        OpenSphereRender render(window ? *window : ZelSupport::GetPlain(), screen, viewpoint);
        bag->Draw(render, 0);
        sphere += render.GetSphere();
    }
    return sphere;
}
