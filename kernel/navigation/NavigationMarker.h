#pragma once

#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelRef.h"

class Zel3DRep;

namespace zel {
// Something that a navigation shows in the scene for as long as it lasts. One rep at a time; it is taken out and
// destroyed when another one comes, or with the marker.
class NavigationMarker {
public:
    NavigationMarker() = default;
    NavigationMarker(const NavigationMarker&) = delete;
    NavigationMarker& operator=(const NavigationMarker&) = delete;
    ~NavigationMarker() { Hide(); }

    void Show(Zel3DRep* rep, Zel3DViewpoint& viewpoint, bool furtive); // furtive: over all others
    void Hide();
    Zel3DRep* GetRep() const { return m_rep; }

private:
    void Place(bool in);

    Zel3DRep* m_rep = nullptr;
    ZelRef<Zel3DViewpoint> m_viewpoint;
    bool m_furtive = false;
};
}
