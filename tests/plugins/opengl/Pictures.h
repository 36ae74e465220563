#pragma once

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelRef.h"

#include <epoxy/gl.h>
#include <memory>

// What the driver draws into instead of a window.
inline ZelRef<ZelSupport> CreatePictureSupport(int width, int height)
{
    const auto size = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageRGBA));
    ZelSupport reference(width, height, nullptr);
    return ZelRef<ZelSupport>::Take(createSupport(&reference, size.Get()));
}

// Whether GL keeps the digits of what lies far behind the near plane.
inline bool HasFineDepths(ZelSupport& support)
{
    support.SetContext();
    const bool has = epoxy_has_gl_extension("GL_ARB_clip_control");
    support.UnsetContext();
    return has;
}

// Records what the support shows and draws it, without the passes of a whole frame. The lists stay with the viewpoints.
inline ZelRef<ZelPixelImage> DrawPicture(ZelSupport& support, ZelVisFilter* sections = nullptr)
{
    const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
    if (sections) culling->AddFilterForMainViewpoints(sections);
    support.DrawWithRender(*culling, support.GetViewpoints());
    support.Clear();
    const std::unique_ptr<ZelDrawRender> drawing(support.CreateDrawingRender());
    support.DrawWithRender(*drawing, support.GetViewpoints());
    return ZelRef<ZelPixelImage>::Take(
        support.GrabPixelImage(0, 0, int(support.GetWidth()), int(support.GetHeight()), nullptr, 0));
}
