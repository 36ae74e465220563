// What lies under a pixel of a window, or along a ray through its scene.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/picking/ZelDecodeFacesInSelectionTrapRender.h"
#include "kernel/picking/ZelEPickingAlgo.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingNormalRender.h"
#include "kernel/picking/ZelPickingZoneRender.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"

#include <memory>

using namespace zel;

namespace {

std::unique_ptr<ZelPickingRender> MakeRenderOfStyle(const ZelSupport& support, int style, float x, float y, float dx,
                                                    float dy, ZelPickPathList& list)
{
    switch (style) {
    case ZelPickSimple: return std::make_unique<ZelPickingRender>(support, x, y, dx, dy, list);
    case ZelPickSimpleWithNormal: return std::make_unique<ZelPickingNormalRender>(support, x, y, dx, dy, list);
    case ZelPickInside: return std::make_unique<ZelPickingInsideRender>(support, x, y, dx, dy, list);
    case ZelPickNoOutside: return std::make_unique<ZelPickingNoOutsideRender>(support, x, y, dx, dy, list);
    case ZelPickOutside: return std::make_unique<ZelPickingOutsideRender>(support, x, y, dx, dy, list);
    case ZelPickNoInside: return std::make_unique<ZelPickingNoInsideRender>(support, x, y, dx, dy, list);
    case ZelPickFacesInTrap: return std::make_unique<ZelDecodeFacesInSelectionTrapRender>(support, x, y, dx, dy, list);
    default: return nullptr;
    }
}

void Prepare(ZelPickingRender& render, ZelPickOptions& options, int viewMode)
{
    if (viewMode)
        render.SetViewModeWord((render.GetViewModeWord() & ~unsigned(ZelViewRepBits)) |
                               (unsigned(viewMode) & ZelViewRepBits));
    render.SetContentLevel(-1);
    int subSubElements = 0;
    options.GetSubSubElementsModeForSimplePick(subSubElements);
    render.SetSubSubElementsMode(subSubElements);
}

// Outlines stand for the faces that one doesn't see, and half their pixels lie beside these.
bool ShowsOutlinesAlone(const ZelSupport& support)
{
    const bool showsFaces = support.ViewMode(ZelViewFaces) && !support.ViewMode(ZelViewHiddenLineCulling);
    return support.ViewMode(ZelViewOutlines | ZelViewHiddenLineRemoval) && !showsFaces;
}

} // namespace

int ZelGraphicWindow::GetPickWindowSize() const { return ZelGetPickingWindowSize(); }

void ZelGraphicWindow::Pick(const int style, const float x, const float y, const float dx, const float dy,
                            ZelPickPathList& list, ZelRepPath* path, const float* polygon, const int pointCount,
                            const int viewMode)
{
    ZelFindAllOrNothing(list, [&] {
        const DeferredDestructions deferred; // others may bring in solids
        ZelEPickingAlgo* algorithm = nullptr;
        m_pickOptions.GetPickingAlgo(algorithm);
        if (!algorithm || !algorithm->IsPickingPossible()) return;
        if (const ZelRecord* record = ZelRecord::GetMain(); record && record->IsReplay())
            SetReplayMousePosition(int(x), int(y));

        const bool isPolygon = style == ZelPickInsidePolygon && polygon && pointCount > 0; // y upwards
        const ZelMathPoint2Df where(isPolygon ? polygon[0] : x, isPolygon ? GetHeight() - polygon[1] : y);
        ::list<ZelViewpoint> viewpoints;
        for (int i = 0; GetWidth() > 0 && GetHeight() > 0 && i < GetViewpoints().Count(); ++i)
            if (GetViewpoints()[i]->GetScreen(GetScreen()).Clamp(where) == where) // it is shown there
                viewpoints.Append(GetViewpoints()[i]);

        float pickX = x, pickY = y;
        algorithm->ComputePickingCoords(x, y, pickX, pickY);
        auto render = MakeRenderOfStyle(*this, style, pickX, pickY, dx, dy, list);
        if (isPolygon) {
            const float middleX = GetWidth() / 2, middleY = GetHeight() / 2;
            render = std::make_unique<ZelPickingInsidePolygonRender>(*this, middleX, middleY, middleX, middleY, polygon,
                                                                     pointCount, list);
        }
        if (!render) return;
        Prepare(*render, m_pickOptions, viewMode);
        const bool byNewMode = ZelGetNewFacesSelectionForWireframeMode() == ZelVizFacesSelectedByNewMode;
        if (byNewMode || ShowsOutlinesAlone(*this)) render->UsePickingWindowSizeForFaces(1);
        algorithm->Picking(pickX, pickY, render.get(), path, viewpoints.Count() ? viewpoints : GetViewpoints());

        if (style != ZelPickSimple && style != ZelPickSimpleWithNormal) return;
        const bool isWireframe = ViewMode(ZelViewEdges) && !ViewMode(ZelViewFaces);
        if (isWireframe && byNewMode) list.SelectFacesFromConnectedEdges();
        list.SortGraphicAttributeSet(isWireframe ? ZelPickByDimension : ZelPickByDepth);
    });
}

ZelPickPathList& ZelGraphicWindow::Pick(const Zel3DViewpoint& viewpoint, const int style, const ZelMathPointf& origin,
                                        const ZelMathDirectionf& direction, const float nearValue, const float farValue,
                                        const float dx, const float dy, ZelPickPathList& list, ZelRepPath* path,
                                        const int viewMode)
{
    if (style == ZelPickFacesInTrap) return list; // traps are drawn in windows
    ZelFindAllOrNothing(list, [&] {
        const DeferredDestructions deferred; // others may bring in solids
        const auto render = MakeRenderOfStyle(*this, style, GetWidth() / 2, GetHeight() / 2, dx, dy, list);
        if (!render) return;
        Prepare(*render, m_pickOptions, viewMode);

        const auto alongRay = ZelRef<Zel3DViewpoint>::Take(viewpoint.Clone());
        alongRay->SetStretchRectangle({});
        alongRay->ResetProjectionDirection();
        alongRay->SetOrigin(origin);
        alongRay->SetSightDirection(direction);
        alongRay->SetClippingMode(3);
        alongRay->SetClippingValue(nearValue, farValue);
        constexpr float smallestPart = 1e-6f; // of the way: views want more, for the sake of their depth buffers
        alongRay->SetMinimumNear(farValue * smallestPart);
        const ::list<ZelRep>* const reps = viewpoint.GetRepList();
        for (int i = 0; reps && i < reps->Count(); ++i) alongRay->AddRep(static_cast<Zel3DRep*>((*reps)[i]));

        const int before = list.GetPathCount();
        if (path) {
            render->DrawPath(*path, *alongRay, 0);
        } else {
            ::list<ZelViewpoint> viewpoints;
            viewpoints.Append(alongRay.Get());
            DrawWithRender(*render, viewpoints);
        }
        for (int i = before; i < list.GetPathCount(); ++i) list.GetPickPathList()[i]->SetViewpoint(nullptr);
    });
    return list;
}
