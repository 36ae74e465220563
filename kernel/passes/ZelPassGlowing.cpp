#include "kernel/passes/ZelPassGlowing.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/effects/ZelVisGlowing.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/passes/EffectPicture.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <memory>

using namespace zel;

ZelPassGlowing::ZelPassGlowing(ZelSupport* support, const char* name)
    : ZelPassAdvancedEffetOnTexture("GlowingTexture", "Glow.fx", 1, support, name)
{
}

void ZelPassGlowing::Execute(ZelFrameData* frame)
{
    const l_ZelVisInfiniteEnvironment* const environment =
        m_support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    ZelVisGlowing* const glowing = environment ? environment->GetGlowing() : nullptr;
    if (!glowing || !frame->Get3DViewpointWithEffectList().Count() || !GetAdvancedMaterial()) return;
    if (!m_support->GetVisuContext() || !m_support->SetContext()) return;
    for (const unsigned int layer : {0u, 1u}) DrawLayer(*frame, *glowing, layer);
    m_support->UnsetContext();
}

void ZelPassGlowing::DrawLayer(ZelFrameData& frame, ZelVisGlowing& glowing, unsigned int layer)
{
    unsigned int limit = 100;
    if (frame.IsDynamicMode()) {
        const ZelVisDynamicRenderingQualityData& quality = frame.GetDynamicRenderingQuality();
        const ZelVisGlowQualityData& own = layer ? quality._glowOnBackground : quality._glowOnScene;
        limit = own._deactivated ? 0 : own._maxNumPass;
    }
    const unsigned int passes = glowing.LimitPasses(layer, limit);
    glowing.SetVisuTexture(nullptr, layer);
    if (passes == 0) return;

    // Faces that only hide lines cover no light.
    const unsigned int faces = ZelViewFaces | ZelViewMaterials | (m_support->GetViewMode() & ZelViewHiddenLineCulling);
    m_support->Clear(ZelSupport::ClearColorsAndDepths, ZelVisColorf(0, 0, 0, 0));
    if (const std::unique_ptr<ZelDrawRender> render{m_support->CreateDrawingRender()}) {
        render->SetRenderMode(layer ? ZelRenderBackgroundGlow : ZelRenderSceneGlow);
        render->SetInfiniteEnvironment(frame.GetInfiniteEnvironment());
        EffectPicture{*m_support, faces}.ReplayScene(frame, *render);
    }
    const ZelRef<ZelVisuTexture> texture =
        EffectPicture::Keep(*m_support, frame, layer ? "EnvironmentGlowMap" : "SpecularGlowMap");
    glowing.SetVisuTexture(texture.Get(), layer);
    m_passCount = passes - 1; // the last one is that of the drawing
    if (!texture || m_passCount == 0) return;
    frame.AddVisuTexture(m_textureName, texture.Get());
    ZelPassAdvancedEffetOnTexture::Execute(&frame);
}
