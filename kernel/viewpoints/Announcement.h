#pragma once

#include "kernel/viewpoints/View3D.h"

class ZelViewpoint;

namespace zel {
// A VIEWPOINT_MODIFIED on its way to its listeners. Those who give the view on to another viewpoint may get it back
// from there: as long as that changes nothing, it is no news. Two viewpoints that follow each other come to rest so.
class Announcement {
public:
    explicit Announcement(ZelViewpoint& viewpoint);
    ~Announcement();
    Announcement(const Announcement&) = delete;
    Announcement& operator=(const Announcement&) = delete;

    static bool IsNews(ZelViewpoint& viewpoint);           // to those who are just hearing of its last change
    static void ExpectNews(const ZelViewpoint& viewpoint); // whatever its view is

private:
    struct View {
        View3D in3D;
        float in2D[6] = {};
    };
    static View GetView(ZelViewpoint& viewpoint);
    static Announcement* Find(const ZelViewpoint& viewpoint);

    static thread_local Announcement* s_last;
    const ZelViewpoint& m_viewpoint;
    View m_view; // that they were told last
    bool m_isKnown = true;
    Announcement* const m_outer;
};
}
