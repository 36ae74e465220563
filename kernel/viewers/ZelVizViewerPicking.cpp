#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"

#include <algorithm>

namespace {

bool HasOnlyVisibleFaces(const ZelPickPathList& list)
{
    constexpr float face = 2;
    for (int i = 0; i < list.GetPathCount(); ++i) {
        const ZelPickPath& path = *list.GetPickPathList()[i];
        if (!path.GetZBuffer() || path.GetDimension() != face) return false;
    }
    return true;
}

// The same rep by the same way up, and the same part of it; the second may go on further up.
bool IsSameElement(ZelPickPath& path, ZelPickPath& other)
{
    path.InitToLeafRep();
    other.InitToLeafRep();
    while (const ZelRep* rep = path.NextFatherRep())
        if (other.NextFatherRep() != rep) return false;
    return path.GetCurrentSubElement() == other.GetCurrentSubElement();
}

} // namespace

int ZelVizViewer::GetPickWindowSize() const { return _window ? _window->GetPickWindowSize() : 0; }

void ZelVizViewer::ModifyAccuratePickingWithStandardPicking(ZelPickPathList& accurate, ZelPickPathList& standard)
{
    if (!accurate.GetPathCount() || !standard.GetPathCount() || HasOnlyVisibleFaces(standard)) return;
    ZelPickPathList both;
    both.SetMaxPickLimit(accurate.GetMaxPickLimit());
    for (int i = 0; i < accurate.GetPathCount(); ++i) {
        ZelPickPath& path = *accurate.GetPickPathList()[i];
        for (int j = 0; j < standard.GetPathCount(); ++j) {
            if (!IsSameElement(path, *standard.GetPickPathList()[j])) continue;
            path.AddRef();
            both += path;
            break;
        }
    }
    accurate = both.GetPathCount() ? both : standard;
}

// Users may want simple picks to look closely first, and around only when nothing is there. Recorded sessions don't,
// but for picks at a pixel of a wireframe picture.
template<class Run>
void ZelVizViewer::PickAsSet(int style, bool atPixel, float dx, float dy, ZelPickPathList& list, Run run)
{
    const bool isCorrected = ViewMode(ZelViewEdges) && !ViewMode(ZelViewFaces) &&
                             ZelGetNewFacesSelectionForWireframeMode() == ZelVizFacesSelectedByNewMode;
    const bool isRecorded = ZelRecord::IsRecording() && !(isCorrected && atPixel);
    if (style != ZelPickSimple || !ZelGetAccuratePickingMode() || isRecorded) return run(dx, dy, list);

    const auto close = float(ZelGetAccuratePickingWindowSize());
    run(close, close, list);
    if (!list.GetPathCount()) return run(dx, dy, list);
    if (!isCorrected || !HasOnlyVisibleFaces(list)) return;
    ZelPickPathList standard;
    run(dx, dy, standard);
    ModifyAccuratePickingWithStandardPicking(list, standard);
}

void ZelVizViewer::Pick(const int style, const ZelMathPointf& origin, const ZelMathDirectionf& direction,
                        const float nearValue, const float farValue, const float dx, const float dy,
                        ZelPickPathList& list, ZelRepPath* path, const int viewMode)
{
    const Zel3DViewpoint* const viewpoint = GetMain3DViewpoint();
    if (!_window || !viewpoint) return;
    list.Reset();
    ZelFindAllOrNothing(list, [&] {
        PickAsSet(style, false, dx, dy, list, [&](float halfWidth, float halfHeight, ZelPickPathList& found) {
            _window->Pick(*viewpoint, style, origin, direction, nearValue, farValue, halfWidth, halfHeight, found, path,
                          viewMode);
        });
    });
}

void ZelVizViewer::Pick(const int style, const float x, const float y, const float dx, const float dy,
                        ZelPickPathList& list, ZelRepPath* path, const float* polygon, const int pointCount,
                        const int viewMode)
{
    list.Reset();
    ZelFindAllOrNothing(list, [&] {
        if (path && !path->GetViewpoint()) path->SetViewpoint(GetViewpointOfPaths());
        const int asked = style == ZelPickSimplePlain ? int(ZelPickSimple) : style;
        if (_window)
            PickAsSet(asked, true, dx, dy, list, [&](float halfWidth, float halfHeight, ZelPickPathList& found) {
                _window->Pick(asked, x, y, halfWidth, halfHeight, found, path, polygon, pointCount, viewMode);
            });
        if (style == ZelPickSimplePlain || list.GetPathCount() >= list.GetMaxPickLimit()) return;
        auto nothing = ZelRef<ZelPickPath>::Take(new ZelPickPath);
        list += *nothing;
        nothing.Detach();
    });
}

int ZelVizViewer::PickPoint(const ZelViewpoint& viewpoint, const float x, const float y, ZelMathPointf& point)
{
    ZelPickPathList list;
    const auto size = float(GetPickWindowSize());
    Pick(ZelPickSimple, x, y, size, size, list, nullptr, nullptr, 0, 0);
    for (int i = 0; const ZelPickPath* path = list.GetPickPathList()[i]; ++i) {
        if (path->GetViewpoint() != &viewpoint) continue;
        point = path->GetGlobalIntersection();
        return 1;
    }
    return 0;
}
