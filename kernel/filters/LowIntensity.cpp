#include "kernel/filters/LowIntensity.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"

using namespace zel;

void LowIntensity::Inherit(ZelRender& render, unsigned int brackets)
{
    ZelGraphicAttributeSet set;
    set.SetLowlightMode(1);
    render.InheritAttributes(&set, int(brackets));
}

void LowIntensity::HideMaterials(ZelRender& render)
{
    m_viewMode = render.GetViewModeWord() & ZelViewMaterials;
    m_material = render.GetCurrentMaterial();
    render.SetViewModeWord(render.GetViewModeWord() & ~ZelViewMaterials);
    if (m_material) render.SetCurrentMaterial(nullptr);
}

void LowIntensity::ShowMaterials(ZelRender& render)
{
    render.SetViewModeWord(render.GetViewModeWord() | m_viewMode);
    if (m_material) render.SetCurrentMaterial(m_material);
}
