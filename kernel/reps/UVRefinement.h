#pragma once

#include "platform/framework/ZelResult.h"

class Zel3DBoundingSphere;
class ZelRender;

// Tells a render, before it meets the primitives of a UV rep, whether it has to refine them: only when their coarse
// mesh, which is off by up to the quality, would show it in this view. E_FAIL outside of 3D viewpoints.
HRESULT ActivateUVRefinement(ZelRender& render, int inside, const Zel3DBoundingSphere& sphere, float quality);
