#pragma once

#include "kernel/viewpoints/Zel3DViewpoint.h"

namespace zel {
// Keeps the eye of a view in one horizontal plane. While it is on, views without a gravity mode take what is up at that
// moment for their vertical.
class HorizonLock {
public:
    bool IsOn() const { return m_on; }
    void Set(Zel3DViewpoint& viewpoint); // again: the plane through the eye of today
    void Release(Zel3DViewpoint& viewpoint);
    void Level(View3D& view) const;                                      // puts the eye back into the plane
    void Follow(const View3D& view) { m_origin = view.eye; }             // the plane moves with the eye
    ZelMathDirectionf GetGravity(const Zel3DViewpoint& viewpoint) const; // without the lock

private:
    bool m_on = false;
    ZelMathDirectionf m_up, m_gravityBefore{0, 0, 1};
    ZelMathPointf m_origin;
};
}
