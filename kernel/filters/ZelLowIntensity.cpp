#include "kernel/filters/ZelLowIntensity.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"

void ZelLowIntensity::Inherit(ZelRender& render, unsigned int brackets)
{
    ZelGraphicAttributeSet set;
    set.SetLowlightMode(1);
    render.InheritAttributes(&set, int(brackets));
}

void ZelLowIntensity::HideMaterials(ZelRender& render)
{
    m_viewMode = render.GetViewModeWord() & ZelViewMaterials;
    m_material = render.GetCurrentMaterial();
    render.SetViewModeWord(render.GetViewModeWord() & ~ZelViewMaterials);
    if (m_material) render.SetCurrentMaterial(nullptr);
}

void ZelLowIntensity::ShowMaterials(ZelRender& render)
{
    render.SetViewModeWord(render.GetViewModeWord() | m_viewMode);
    if (m_material) render.SetCurrentMaterial(m_material);
}
