#include "kernel/passes/ZelPassAdvancedEffetOnMirroring.h"

#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>

ZelPassAdvancedEffetOnMirroring::ZelPassAdvancedEffetOnMirroring(const char* textureName, ZelSupport* support,
                                                                 const char* name)
    : ZelPassAdvancedEffetOnTexture(textureName, "SmoothTexture.fx", 3, support, name)
{
}

void ZelPassAdvancedEffetOnMirroring::Execute(ZelFrameData* frame)
{
    l_Zel3DMirroring* const mirroring = m_support && frame ? frame->GetMirroring() : nullptr;
    ZelVisuTexture* texture = nullptr;
    if (mirroring) frame->GetVisuTexture(m_textureName, texture);
    if (!texture) return;
    texture->Release(); // the frame has it

    m_passCount = unsigned(mirroring->GetMaxBlurNumPass());
    if (frame->IsDynamicMode())
        m_passCount = std::min<unsigned>(m_passCount, frame->GetDynamicRenderingQuality()._mirror._maxBlurNumPass);
    constexpr int depth = 0x100;
    m_support->Clear(depth);
    m_support->DrawMapToWindow(texture, 0, 0, m_support->GetWidth(), m_support->GetHeight()); // other passes drew there
    mirroring->SetAdvancedMaterial(GetAdvancedMaterial());
    ZelPassAdvancedEffetOnTexture::Execute(frame);
    mirroring->SetAdvancedMaterial(nullptr);
}

ZelDrawRender* ZelPassAdvancedEffetOnMirroring::CreateDrawRender(ZelFrameData* frame)
{
    ZelDrawRender* const render = ZelPassAdvancedEffetOnTexture::CreateDrawRender(frame);
    if (!render || !frame) return render;
    render->SetRenderMode(ZelRenderMirrorSmoothing);
    render->SetMirroring(frame->GetMirroring());
    return render;
}

void ZelPassAdvancedEffetOnMirroring::FillListViewpoint(list<ZelViewpoint>& viewpoints, ZelFrameData* frame)
{
    if (!frame || !frame->GetMirroring()) return;
    const list<Zel3DViewpoint>& effects = frame->Get3DViewpointWithEffectList();
    for (int i = 0; i < effects.Count(); ++i)
        if (Zel3DViewpoint* const surfaces = frame->GetMirroring()->CreateMirrorViewpoint(*effects[i]))
            viewpoints.Append(surfaces);
}

void ZelPassAdvancedEffetOnMirroring::BeginDrawPass(int index, ZelFrameData* frame)
{
    if (index >= 0 && frame && frame->GetMirroring()) frame->GetMirroring()->SetCurrentBlurPass(unsigned(index));
}
