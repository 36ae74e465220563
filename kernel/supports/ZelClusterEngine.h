#pragma once

#include "platform/commands/ZelCommand.h"

class ZelGraphicWindow;
class ZelSupport;

// A display of many screens with a computer each. The graphics driver makes the engine, when it knows such a display.
class ZelClusterEngine : public ZelCommand {
public:
    using ZelCommand::ZelCommand;
    static ZelClusterEngine* GetClusterEngine(); // the process's, or null. Asked at every frame

    virtual int IsGLClusterWindow(ZelSupport* support) = 0; // one of the cluster's own windows
};
