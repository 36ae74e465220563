#pragma once

#include "kernel/interaction/ZelIndicator.h"

class ZelViewpointEditor;

// Lets the manipulators' dialogue drive an editor: while it is the indicator in the foreground of a viewer, button 1
// moves the viewpoint.
class ZelViewpointIndicator : public ZelIndicator {
    ZEL_CLASS(ZelViewpointIndicator, ZelIndicator)
    ZelViewpointIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint,
                          ZelViewpointEditor& editor);
    ~ZelViewpointIndicator() override;

    int Preactivate(ZelNotification* event, ZelManipulator* manipulator) override;
    int EndPreactivate(ZelNotification* event, ZelManipulator* manipulator) override;
    int BeginManipulate(ZelNotification* event, ZelManipulator* manipulator) override;
    int Manipulate(ZelNotification* event, ZelManipulator* manipulator) override;
    int EndManipulate(ZelNotification* event, ZelManipulator* manipulator) override;

private:
    const ZelRef<ZelViewpointEditor> m_editor;
};
