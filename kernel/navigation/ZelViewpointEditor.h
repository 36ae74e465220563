#pragma once

#include "platform/commands/ZelCommand.h"

class ZelViewpoint;
class ZelVizViewer;

// Moves a viewpoint as the user wants it. What a drag or a key does is up to the derived editors.
class ZelViewpointEditor : public ZelCommand {
    ZEL_CLASS(ZelViewpointEditor, ZelCommand)
    ZelViewpointEditor(const ZelString& name, ZelViewpoint* viewpoint);
    ~ZelViewpointEditor() override;

    virtual void Activate(ZelNotification* event); // a ZelViewerEvent brings the viewer
    virtual void BeginManipulate(ZelNotification*) {} // device events, as the next two
    virtual void Manipulate(ZelNotification*) {}
    virtual void EndManipulate(ZelNotification*) {}
    virtual void EndActivate(ZelNotification*) {}

    ZelViewpoint* GetViewpoint() const { return _viewpoint.Get(); }
    ZelVizViewer* GetViewer() const { return _viewer; }
    void SetViewer(ZelVizViewer* viewer) { _viewer = viewer; }

protected:
    const ZelRef<ZelViewpoint> _viewpoint;
    ZelVizViewer* _viewer = nullptr; // not owned; it takes itself away when it ends
};
