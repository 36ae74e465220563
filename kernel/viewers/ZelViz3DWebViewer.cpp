#include "kernel/viewers/ZelViz3DWebViewer.h"

ZelViz3DWebViewer::ZelViz3DWebViewer(const ZelString& name, const int width, const int height,
                                     const unsigned long style)
    : ZelViz3DViewer(name, width, height, style)
{
    SetLocalTransformation(1);
}

void ZelViz3DWebViewer::InterpretKeybdEvent(const char* event, void* data, ZelNotification* key, void* clientData,
                                            ZelCallback id)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelViz3DViewer::InterpretKeybdEvent(event, data, key, clientData, id);
    SendNotification(GetFather(), key);
}

ZelVizViewer* ZelGetWebViewerByName(ZelString name)
{
    ZelVizViewer::InitViewerClassList();
    while (ZelVizViewer* viewer = ZelVizViewer::GetNextClassElement())
        if (viewer->GetName().Compare(name) == 0) return viewer;
    return nullptr;
}
