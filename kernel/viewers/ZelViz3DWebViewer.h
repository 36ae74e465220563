#pragma once

#include "kernel/viewers/ZelViz3DViewer.h"

// A 3D viewer that navigates by itself, for windows inside other programs. Its father gets the keys, too.
class ZelViz3DWebViewer : public ZelViz3DViewer {
    ZEL_CLASS(ZelViz3DWebViewer, ZelViz3DViewer)
    ZelViz3DWebViewer(const ZelString& name, const int width, const int height, const unsigned long style);
    void InterpretKeybdEvent(const char* event, void* data, ZelNotification* key, void* clientData,
                             ZelCallback id) override;
};

ZelVizViewer* ZelGetWebViewerByName(ZelString name); // a viewer of any kind; null when none has that name
