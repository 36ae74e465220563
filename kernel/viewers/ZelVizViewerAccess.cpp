#include "kernel/viewers/ZelVizViewerAccess.h"

#include <atomic>

namespace {
std::atomic<ZelVizViewerAccessFunc> s_viewerAccess = nullptr;
}

int ZelVizSetViewerAccessFunc(ZelVizViewerAccessFunc function)
{
    s_viewerAccess = function;
    return 0;
}

ZelVizViewer* ZelVizGetVizViewer(ZelViewer* viewer)
{
    const ZelVizViewerAccessFunc access = s_viewerAccess;
    return access ? access(viewer) : nullptr;
}
