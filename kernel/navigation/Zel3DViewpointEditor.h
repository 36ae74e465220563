#pragma once

#include "kernel/navigation/ZelViewpointEditor.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel3DViewpoint;

// Moves a camera.
class Zel3DViewpointEditor : public ZelViewpointEditor {
    ZEL_CLASS(Zel3DViewpointEditor, ZelViewpointEditor)
    using ZelViewpointEditor::ZelViewpointEditor;

    // The speed of flights; 0 takes one that suits the size of the scene.
    void ChangeSpeed(float speed) { _speed = speed; }
    float GetSpeed();

    // While the horizon is locked, up is what it was at that moment.
    void LockHorizontal();
    void UnlockHorizontal();
    int IsHorizontalLocked() const { return _horizonLocked; }
    ZelMathDirectionf GetLastGravity() const { return _lastGravity; } // before the lock

private:
    Zel3DViewpoint* Get3DViewpoint() const; // null for another kind

    float _speed = 1;
    int _horizonLocked = 0;
    ZelMathDirectionf _lastGravity{0, 0, 1};
};
