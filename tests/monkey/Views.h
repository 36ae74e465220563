// The windows of the monkey, each with a viewer over the common scene, and what its application hears from them.
#pragma once

#include "kernel/viewers/ZelViz3DViewer.h"
#include "platform/framework/ZelSubscription.h"
#include "tests/support/User.h"

#include <memory>
#include <vector>

class Zel3DViewpoint;
class ZelRepPath;

struct View : ZelEventSubscriber {
    Widget shell = nullptr, area = nullptr;
    ZelRef<ZelViz3DViewer> viewer;
    ZelRef<Zel3DViewpoint> extra; // a second viewpoint
    std::vector<ZelSubscription> subscriptions;
    std::vector<ZelRef<ZelRepPath>> drawn; // by hand
    std::unique_ptr<User> user;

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

void Meddle(); // what an application does inside a callback; defined beside the operations

struct Counts {
    int frames, picks, hits, notifications, meddlings, windows;
};
inline Counts counts;
