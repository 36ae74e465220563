#include "kernel/effects/ZelVisAdvancedHighlight.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/effects/l_ZelVisAdvancedHighlight.h"

using namespace zel;

ZelVisAdvancedHighlight::ZelVisAdvancedHighlight(const ZelVisAdvancedHighlightData& data) : m_data(data) {}
ZelVisAdvancedHighlight::~ZelVisAdvancedHighlight() = default;

ZelVisAdvancedHighlight* ZelVisAdvancedHighlight::Create(const ZelVisAdvancedHighlightData& data)
{
    return new ZelVisAdvancedHighlight(data);
}

void ZelVisAdvancedHighlight::SetData(const ZelVisAdvancedHighlightData& data)
{
    m_data = data;
    m_letter = {};
}

l_ZelVisAdvancedHighlight* ZelVisAdvancedHighlight::GenerateLetter()
{
    if (!m_letter) m_letter = ZelRef<l_ZelVisAdvancedHighlight>::Take(l_ZelVisAdvancedHighlight::Create(m_data));
    return m_letter.Get();
}

// --- The letter ---

l_ZelVisAdvancedHighlight::l_ZelVisAdvancedHighlight(const ZelVisAdvancedHighlightData& data) : m_data(data)
{
    ZelVisInfiniteEnvMaterialsManager::Instanciate();
    m_material = UseRef<ZelGraphicMaterial>::Take(
        ZelVisInfiniteEnvMaterialsManager::Get()->GetShaderMaterial("AdvancedHighlight.fx", 0));
}

l_ZelVisAdvancedHighlight::~l_ZelVisAdvancedHighlight()
{
    m_material = {};
    ZelVisInfiniteEnvMaterialsManager::Release();
}

void l_ZelVisAdvancedHighlight::GiveParameters(const ZelShaderEffect::Setter& set) const
{
    const auto setColor = [&set](const char* name, const ZelVisColorf& color) {
        set(name, {color.red, color.green, color.blue, color.alpha});
    };
    setColor("firstColor", m_data._firstColor);
    setColor("secondColor", m_data._secondColor);
    setColor("thirdColor", m_data._thirdColor);
    set("widths", {m_data._firstWidth, m_data._secondWidth, m_data._thirdWidth});
}
