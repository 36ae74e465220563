// The windows of the monkey, each with a viewer over the common scene, and what its application hears from them.
#pragma once

#include "kernel/viewers/ZelViz3DViewer.h"
#include "platform/framework/ZelSubscription.h"
#include "tests/support/User.h"

#include <memory>
#include <vector>

class Zel3DViewpoint;
class ZelIndicator;
class ZelRepPath;

struct View : ZelEventSubscriber {
    Widget shell = nullptr, area = nullptr;
    ZelRef<ZelViz3DViewer> viewer;
    ZelRef<Zel3DViewpoint> extra; // a second viewpoint
    std::vector<ZelSubscription> subscriptions;
    std::vector<ZelRef<ZelRepPath>> drawn; // by hand
    std::unique_ptr<User> user;
    ZelIndicator* indicator = nullptr; // for selections

    ~View() override;
    void EndIndicator();
    void Pick();
    void Act(); // of the user
    void OnFrame(const char*, void*, ZelNotification*, void*, ZelCallback);
    void OnChange(const char*, void*, ZelNotification*, void*, ZelCallback);
    void OnDelay(void*);
};
inline std::vector<ZelRef<View>> views;
View* AnyView();
void OpenView(Desktop& desktop);
void CloseView(View* view, bool shellFirst);

// For operations on a window: it, its viewer and its view, which live on while the operation runs.
#define WITH_VIEW                                                                                                      \
    View* const v = AnyView();                                                                                         \
    if (!v || !v->viewer || !v->viewer->GetSupport()) return;                                                          \
    const ZelRef<View> keepView = ZelRef<View>::Share(v);                                                              \
    const ZelRef<ZelViz3DViewer> viewer = v->viewer;                                                                   \
    ZelGraphicWindow& w = *viewer->GetSupport();                                                                       \
    (void)w;

void Meddle(); // what an application does inside a callback; defined beside the operations

struct Counts {
    int frames, picks, hits, notifications, meddlings, windows, opened;
};
inline Counts counts;
