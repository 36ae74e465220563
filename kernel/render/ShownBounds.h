// Around what to look at, to see all of a scene.
#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"

class Zel3DViewpoint;
class ZelSupport;

// The sphere around all that a viewpoint shows in a support, wherever it looks: without what filters hide, and what
// lives in the other space. Empty when nothing is shown.
Zel3DBoundingSphere ComputeShownSphere(Zel3DViewpoint& viewpoint, const ZelSupport& support);
// The smallest sphere known around what the support's clipping planes leave of this one.
Zel3DBoundingSphere ClipSphere(const Zel3DBoundingSphere& sphere, const ZelSupport& support);
