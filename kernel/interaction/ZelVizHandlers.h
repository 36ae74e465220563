// What an application derives from to show what its viewers have to say, and gives to them.
#pragma once

#include "platform/framework/ZelUnicodeString.h"

class ZelDevice;
class ZelManipulator;
class ZelNotification;

class ZelVizCursor {
public:
    enum ZelVizStyle : int {
        Default = 1,
        Hand = 3, // something can be taken here
        Pan = 6,
        Zoom = 7,
        Target = 8, // a point or a part of the picture is chosen
        Fly = 9,
        FlyBackwards = 10,
        Rotate = 11,
        Drag = 13
    };
    virtual ~ZelVizCursor() = default;
    virtual ZelVizStyle ChangeCursor(ZelVizStyle style) { return style; } // answers the one before, if it knows it
};

class ZelVizStatusBarHandler {
public:
    virtual ~ZelVizStatusBarHandler() = default;
    virtual void ShowTemporaryText(ZelUnicodeString) {}
};

// Viewers leave it to the application which button opens a menu: as that one is pressed (see DEVICE_ACTION of
// ZelGraphicWindow), it gives the event to InterpretContextEvent of the viewer's ZelMouseDevice with ContextOpens, and
// again with 0 once the menu has closed. The viewer then says here what the menu is for.
class ZelVizContextualMenuHandler {
public:
    virtual ~ZelVizContextualMenuHandler() = default;
    virtual void SendContext(ZelManipulator* manipulator, ZelNotification* notification) = 0;
    virtual void Context(ZelManipulator* manipulator, ZelDevice* device) = 0;
    virtual void EndContext(ZelManipulator* manipulator, ZelDevice* device) = 0;
};
