// What lies under a pixel of a window, or along a ray through its scene.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelEPickingAlgo.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingZoneRender.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"

#include <memory>

namespace {

std::unique_ptr<ZelPickingRender> MakeRenderOfStyle(const ZelSupport& support, int style, float x, float y, float dx,
                                                    float dy, ZelPickPathList& list)
{
    switch (style) {
    case ZelPickSimple: return std::make_unique<ZelPickingRender>(support, x, y, dx, dy, list);
    case ZelPickInside: return std::make_unique<ZelPickingInsideRender>(support, x, y, dx, dy, list);
    case ZelPickNoOutside: return std::make_unique<ZelPickingNoOutsideRender>(support, x, y, dx, dy, list);
    case ZelPickOutside: return std::make_unique<ZelPickingOutsideRender>(support, x, y, dx, dy, list);
    case ZelPickNoInside: return std::make_unique<ZelPickingNoInsideRender>(support, x, y, dx, dy, list);
    default: return nullptr;
    }
}

std::unique_ptr<ZelPickingRender> MakeRender(ZelGraphicWindow& window, int style, float x, float y, float dx, float dy,
                                             ZelPickPathList& list, int viewMode)
{
    auto render = MakeRenderOfStyle(window, style, x, y, dx, dy, list);
    if (!render) return nullptr;
    if (viewMode)
        render->SetViewModeWord((render->GetViewModeWord() & ~unsigned(ZelViewRepBits)) |
                                (unsigned(viewMode) & ZelViewRepBits));
    render->SetContentLevel(-1);
    int subSubElements = 0;
    window.GetPickingOptions()->GetSubSubElementsModeForSimplePick(subSubElements);
    render->SetSubSubElementsMode(subSubElements);
    return render;
}

// Viewpoints without a part of the window of their own show everywhere.
bool IsIn(const ZelViewpoint& viewpoint, float x, float y, float windowHeight)
{
    const auto& area = viewpoint.GetStretchRectangle(); // from the bottom
    const float top = windowHeight - (area.y + area.height);
    return !(area.width > 0 && area.height > 0) ||
           (x >= area.x && x <= area.x + area.width && y >= top && y <= top + area.height);
}

} // namespace

int ZelGraphicWindow::GetPickWindowSize() const { return ZelGetPickingWindowSize(); }

void ZelGraphicWindow::Pick(const int style, const float x, const float y, const float dx, const float dy,
                            ZelPickPathList& list, ZelRepPath* path, const float*, const int, const int viewMode)
{
    ZelEPickingAlgo* algorithm = nullptr;
    m_pickOptions.GetPickingAlgo(algorithm);
    if (!algorithm || !algorithm->IsPickingPossible()) return;
    if (const ZelRecord* record = ZelRecord::GetMain(); record && record->IsReplay())
        SetReplayMousePosition(int(x), int(y));

    ::list<ZelViewpoint> viewpoints;
    for (int i = 0; GetWidth() > 0 && GetHeight() > 0 && i < GetViewpoints().Count(); ++i)
        if (IsIn(*GetViewpoints()[i], x, y, GetHeight())) viewpoints.Append(GetViewpoints()[i]);

    float pickX = x, pickY = y;
    algorithm->ComputePickingCoords(x, y, pickX, pickY);
    const auto render = MakeRender(*this, style, pickX, pickY, dx, dy, list, viewMode);
    if (!render) return;
    const bool byNewMode = ZelGetNewFacesSelectionForWireframeMode() == ZelVizFacesSelectedByNewMode;
    if (byNewMode) render->UsePickingWindowSizeForFaces(1);
    algorithm->Picking(pickX, pickY, render.get(), path, viewpoints.Count() ? viewpoints : GetViewpoints());

    if (style != ZelPickSimple) return;
    const bool isWireframe = ViewMode(ZelViewEdges) && !ViewMode(ZelViewFaces);
    if (isWireframe && byNewMode) list.SelectFacesFromConnectedEdges();
    list.SortGraphicAttributeSet(isWireframe ? ZelPickByDimension : ZelPickByDepth);
}

ZelPickPathList& ZelGraphicWindow::Pick(const Zel3DViewpoint& viewpoint, const int style, const ZelMathPointf& origin,
                                        const ZelMathDirectionf& direction, const float nearValue, const float farValue,
                                        const float dx, const float dy, ZelPickPathList& list, ZelRepPath* path,
                                        const int viewMode)
{
    const auto render = MakeRender(*this, style, GetWidth() / 2, GetHeight() / 2, dx, dy, list, viewMode);
    if (!render) return list;

    const auto alongRay = ZelRef<Zel3DViewpoint>::Take(viewpoint.Clone());
    alongRay->SetStretchRectangle({});
    alongRay->ResetProjectionDirection();
    alongRay->SetOrigin(origin);
    alongRay->SetSightDirection(direction);
    alongRay->SetClippingMode(3);
    alongRay->SetClippingValue(nearValue, farValue);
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
    return list;
}
