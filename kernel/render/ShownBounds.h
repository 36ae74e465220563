// Around what to look at, to see all of a scene.
#pragma once

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"

class Zel2DBagRep;
class Zel3DViewpoint;
class ZelSupport;

// The sphere around all that a viewpoint shows in a support, wherever it looks: without what filters hide or cut
// away, and what lives in the other space. Of what is cut in part, the whole. Empty when nothing is shown.
Zel3DBoundingSphere ComputeShownSphere(Zel3DViewpoint& viewpoint, const ZelSupport& support);
// The sphere around all that a viewpoint draws of the space of hidden parts, which it shows; cuts take nothing away.
Zel3DBoundingSphere ComputeHiddenSphere(Zel3DViewpoint& viewpoint, const ZelSupport& support);
// The box around what scissors leave of a drawing, in the space of shown or of hidden parts. Its bounds are up to date.
Zel2DBoundingBox ComputeShownBox(Zel2DBagRep& bag, bool showSpace);
// The smallest sphere known around what the support's clipping planes leave of this one.
Zel3DBoundingSphere ClipSphere(const Zel3DBoundingSphere& sphere, const ZelSupport& support);
