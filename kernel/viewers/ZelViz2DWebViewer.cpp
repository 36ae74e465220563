#include "kernel/viewers/ZelViz2DWebViewer.h"

ZelViz2DWebViewer::ZelViz2DWebViewer(const ZelString& name, const int width, const int height,
                                     const unsigned long style)
    : ZelViz2DViewer(name, width, height, style)
{
    SetLocalTransformation(1);
}

void ZelViz2DWebViewer::InterpretKeybdEvent(const char* event, void* data, ZelNotification* key, void* clientData,
                                            ZelCallback id)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelViz2DViewer::InterpretKeybdEvent(event, data, key, clientData, id);
    SendNotification(GetFather(), key);
}
