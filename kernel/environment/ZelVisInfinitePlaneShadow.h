#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/reps/ZelGraphicMaterial.h"

class ZelVisInfiniteLight;

// What one light leaves in the dark on the ground: a picture that frames draw anew when the scene has changed.
class ZelVisInfinitePlaneShadow : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfinitePlaneShadow, ZelVizBaseIUnknown)
    static ZelVisInfinitePlaneShadow* Create(const ZelVisInfiniteLight& light);
    bool IsOf(const ZelVisInfiniteLight& light) const; // the same direction and look

    void Update(); // gets the picture ready to be drawn anew
    void SetMatrix(const Zel4x4Matrix& matrix) { _matrix = matrix; }

    zel::UseRef<ZelGraphicMaterial> _material; // with the picture; null before the first update
    ZelMathDirectionf _direction;
    Zel4x4Matrix _matrix; // from the scene into the picture, whose middle is 0
    unsigned int _blurType = 0, _blurSize = 0, _mapSize = 0;
    ZelVisColor _color{0, 0, 0, 0};
    bool _inUse = true; // not while it waits for the view to come to rest, nor without a scene
};
