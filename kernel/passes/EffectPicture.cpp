#include "kernel/passes/EffectPicture.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/gpu/ZelVisuTextureManager.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <memory>

using namespace zel;

OwnViewpoints::~OwnViewpoints()
{
    for (int i = 0; i < Count(); ++i) (*this)[i]->Release();
}

// Passes hear of a lack of memory, and end what they have begun.
void EffectPicture::Draw(ZelRender& render, list<ZelViewpoint>& viewpoints) const
{
    Prepare(render);
    ZelFailWhenMemoryIsShort(false, [&] { return support.DrawWithRender(render, viewpoints), true; });
}

void EffectPicture::Prepare(ZelRender& render) const
{
    if (ZelVisuContext* const context = support.GetVisuContext()) {
        render.SetGPUStorageManager(context->GetGPUStorageManager());
        render.SetTexturesStorageManager(context->GetTexturesStorageManager());
    }
    if (everyDetail) render.ShowEveryDetail();
    constexpr unsigned int passModes = 0xFFFFF; // the bits above stay as they are
    render.SetViewModeWord((render.GetViewModeWord() & ~passModes) | viewMode);
}

void EffectPicture::Walk(list<ZelViewpoint>& viewpoints, ZelCullingRender* render) const
{
    if (!render) return;
    if (onlyFaces) {
        render->DisableDynamicElements();
        render->DisableMarkerElements();
        render->DisableLineicElements();
    }
    if (size > 0) render->SetWidthAndHeight(size, size);
    Draw(*render, viewpoints);
}

void EffectPicture::Replay(list<ZelViewpoint>& viewpoints, ZelDrawRender& render) const
{
    if (size > 0) render.SetWidthAndHeight(size, size);
    Draw(render, viewpoints);
}

void EffectPicture::ReplayScene(const ZelFrameData& frame, ZelDrawRender& render) const
{
    const list<Zel3DViewpoint>& scene = frame.Get3DViewpointWithEffectList();
    list<ZelViewpoint> viewpoints;
    for (int i = 0; i < scene.Count(); ++i) viewpoints.Append(scene[i]);
    Replay(viewpoints, render);
}

void EffectPicture::Draw(list<ZelViewpoint>& viewpoints, const std::function<void(ZelDrawRender&)>& prepare) const
{
    ZelFailWhenMemoryIsShort(false, [&] {
        Walk(viewpoints, std::unique_ptr<ZelCullingRender>(support.CreateCullingRender()).get());
        const std::unique_ptr<ZelDrawRender> render{support.CreateDrawingRender()};
        if (!render) return false;
        prepare(*render);
        Replay(viewpoints, *render);
        return true;
    });
    support.ResetDL(viewpoints);
}

// --- What has been drawn ---

ZelRef<ZelVisuTexture> EffectPicture::Keep(ZelSupport& support, const ZelFrameData& frame, const char* name,
                                           bool depths)
{
    ZelVisuTextureManager* const textures = ZelVisuTextureManager::Get();
    auto texture = ZelRef<ZelVisuTexture>::Take(
        textures ? textures->GenerateTexture(name, reinterpret_cast<void*>(intptr_t(frame.GetFrameID())), {},
                                             unsigned(support.GetWidth()), unsigned(support.GetHeight()),
                                             depths ? ZelTextureDepth : ZelTextureRGBA, 1)
                 : nullptr);
    if (texture) CopyTo(*texture, support);
    return texture;
}

void EffectPicture::CopyTo(ZelVisuTexture& texture, ZelSupport& support)
{
    ZelVisuContext* const context = support.GetVisuContext();
    if (!context) return;
    constexpr unsigned int backBuffer = 0x405;
    if (ZelVisuStateMachine* const states = context->GetVisuStateMachine()) states->ReadBuffer(backBuffer);
    int width, height;
    texture.GetDimension(width, height);
    texture.Bind(context);
    if (texture.GetFormat() == ZelTextureDepth)
        texture.CopyDepthFromFrameBuffer(0, 0, width, height);
    else
        texture.CopyColorFromFrameBuffer(0, 0, width, height);
    texture.UnBind(context);
}
