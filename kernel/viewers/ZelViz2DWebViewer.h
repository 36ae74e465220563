#pragma once

#include "kernel/viewers/ZelViz2DViewer.h"

// A 2D viewer that navigates by itself, for windows inside other programs. Its father gets the keys, too.
class ZelViz2DWebViewer : public ZelViz2DViewer {
    ZEL_CLASS(ZelViz2DWebViewer, ZelViz2DViewer)
    ZelViz2DWebViewer(const ZelString& name, const int width, const int height, const unsigned long style);
    void InterpretKeybdEvent(const char* event, void* data, ZelNotification* key, void* clientData,
                             ZelCallback id) override;
};
