#pragma once

#include "kernel/frames/ZelERunGraphics.h"

class Zel2DViewpoint;
class Zel3DViewpoint;

// For display walls: the slaves show copies of what their master's main viewpoints show, and run one item a turn
// whatever the others do.
class ZelEMPKRunGraphics : public ZelERunGraphics {
public:
    list<ZelGraphicWindow> RunGraphics(list<ZelGWFrames>& windows, ZelPassLauncher* launcher) override;

    void SetListOfViewpointToDraw(ZelGraphicWindow* slave); // and its settings
    // The copy belongs to the slave; null when an argument is.
    Zel3DViewpoint* Duplicate3DViewpointToSlaveGW(Zel3DViewpoint* source, ZelGraphicWindow* slave);
    Zel2DViewpoint* Duplicate2DViewpointToSlaveGW(Zel2DViewpoint* source, ZelGraphicWindow* slave);
};
