#include "kernel/frames/ZelEffectPicture.h"

#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"

#include <memory>

void ZelEffectPicture::ReplaceViewMode(ZelRender& render, unsigned int mode)
{
    render.SetViewModeWord((render.GetViewModeWord() & ~PassModes) | mode);
}

void ZelEffectPicture::Draw(list<ZelViewpoint>& viewpoints,
                            const std::function<void(ZelDrawRender&)>& prepare) const
{
    ZelVisuContext* const context = support.GetVisuContext();
    const auto draw = [&](auto& render) {
        if (context) {
            render.SetGPUStorageManager(context->GetGPUStorageManager());
            render.SetTexturesStorageManager(context->GetTexturesStorageManager());
        }
        if (size > 0) render.SetWidthAndHeight(size, size);
        ReplaceViewMode(render, viewMode);
        support.DrawWithRender(render, viewpoints);
    };
    if (const std::unique_ptr<ZelCullingRender> render{support.CreateCullingRender()}) {
        if (onlyFaces) {
            render->DisableDynamicElements();
            render->DisableMarkerElements();
            render->DisableLineicElements();
        }
        draw(*render);
    }
    if (const std::unique_ptr<ZelDrawRender> render{support.CreateDrawingRender()}) {
        prepare(*render);
        draw(*render);
    }
    support.ResetDL(viewpoints);
}
