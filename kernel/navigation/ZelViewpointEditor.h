#pragma once

#include "platform/commands/ZelCommand.h"
#include "platform/framework/ZelSubscription.h"

class ZelViewpoint;
class ZelVizViewer;

// Moves a viewpoint as the user wants it. What a drag or a key does is up to the derived editors.
class ZelViewpointEditor : public ZelCommand {
    ZEL_CLASS(ZelViewpointEditor, ZelCommand)
    ZelViewpointEditor(const ZelString& name, ZelViewpoint* viewpoint);
    ~ZelViewpointEditor() override;

    virtual void Activate(ZelNotification* event);    // a ZelViewerEvent brings the viewer
    virtual void BeginManipulate(ZelNotification*) {} // device events, as the next two
    virtual void Manipulate(ZelNotification*) {}
    virtual void EndManipulate(ZelNotification*) {}
    virtual void EndActivate(ZelNotification*) {}
    virtual void HandleKeyboardEvent(const ZelNotification* /*key*/, ZelVizViewer*) {} // struck in that viewer's window

    ZelViewpoint* GetViewpoint() const { return _viewpoint.Get(); }
    ZelVizViewer* GetViewer() const { return _viewer; }
    void SetVizViewer(ZelVizViewer* viewer);

protected:
    const ZelRef<ZelViewpoint> _viewpoint;
    ZelVizViewer* _viewer = nullptr; // not owned; null again once it has ended

private:
    void ViewerEnds(const char*, void*, ZelNotification*, void*, ZelCallback) { SetVizViewer(nullptr); }

    ZelSubscription m_viewerEnds;
};
