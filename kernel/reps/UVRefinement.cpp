#include "kernel/reps/UVRefinement.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/refinement/ZelVizUVQuality.h"
#include "kernel/render/ZelRender.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"

namespace {
// From the eye to the nearest point of the sphere; parallel views have one distance for everything.
float GetDistance(const Zel3DViewpoint& view, const Zel3DBoundingSphere& sphere)
{
    if (!view.IsPerspective()) return view.GetFocus() * view.GetEyeToModelMatrix().scaling;
    return (sphere.center - view.GetOrigin()) * view.GetSightDirection() - sphere.radius;
}

bool NeedsRefinement(ZelRender& render, Zel3DViewpoint& view, const Zel3DBoundingSphere& sphere, float quality)
{
    if (quality == 0) return false;
    const float distance = GetDistance(view, sphere);
    if (distance <= 1) return true;
    if (!render.GetSupport()) return false;
    const float pixel = distance * view.GetScaleFactor(render.GetWidth(), render.GetHeight(),
                                                       render.GetPixelsPerMillimeter(), render.GetPixelAspect());
    const float leniency = view.IsAnimated() ? 3 : 1;
    return quality / (ZelVizGetUVQuality() * leniency * pixel) >= 1;
}
}

HRESULT ActivateUVRefinement(ZelRender& render, int inside, const Zel3DBoundingSphere& sphere, float quality)
{
    static const bool isOff = ZelGetEnv("UVNoDirectDraw") != nullptr;
    if (isOff) return S_OK;
    auto* const view = static_cast<Zel3DViewpoint*>(render.Get3DViewpoint());
    if (!view) return E_FAIL;
    if (NeedsRefinement(render, *view, sphere, quality)) {
        render.ActivateRefinement(inside ? 1 : 2);
        render.SetQuality(quality);
    } else {
        render.ActivateRefinement(0);
    }
    return S_OK;
}
