#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"

class Zel3DViewpoint;
namespace zel {
struct Screen;
}

// The sphere around what a viewpoint shows without knowing its bounds: custom reps of which nobody has set them. Lights
// and endless lines don't count. Empty when there is nothing.
Zel3DBoundingSphere ComputeOpenSphere(Zel3DViewpoint& viewpoint, const zel::Screen& screen);
