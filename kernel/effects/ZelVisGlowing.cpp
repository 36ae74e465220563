#include "kernel/effects/ZelVisGlowing.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"

#include <algorithm>

using namespace zel;

ZelVisGlowing::ZelVisGlowing(const ZelVisGlowingData& data)
    : m_data(data), m_scene{data._effectSizeOnScene, {}}, m_background{data._effectSizeOnBackground, {}}
{
    ZelVisInfiniteEnvMaterialsManager::Instanciate();
    m_material =
        UseRef<ZelGraphicMaterial>::Take(ZelVisInfiniteEnvMaterialsManager::Get()->GetShaderMaterial("Glow.fx", 0));
}

ZelVisGlowing::~ZelVisGlowing()
{
    m_material = {};
    ZelVisInfiniteEnvMaterialsManager::Release();
}

unsigned int ZelVisGlowing::LimitPasses(unsigned int layer, unsigned int limit)
{
    if (!IsActivated(layer) || limit == 0) return 0;
    constexpr unsigned int most = 100;
    const unsigned int wanted = std::clamp(layer ? m_data._numPassOnBackground : m_data._numPassOnScene, 1u, most);
    const unsigned int passes = std::min(wanted, limit);
    const float size = layer ? m_data._effectSizeOnBackground : m_data._effectSizeOnScene;
    Get(layer).size = size * (0.5f + float(wanted) * 0.5f / float(passes));
    return passes;
}

void ZelVisGlowing::SetVisuTexture(ZelVisuTexture* texture, unsigned int layer)
{
    Get(layer).texture = ZelRef<ZelVisuTexture>::Share(texture);
}

int ZelVisGlowing::Bind(ZelVisuContext*, unsigned int layer)
{
    return m_material && Get(layer).texture && IsActivated(layer);
}

void ZelVisGlowing::CleanAfterDraw() { m_scene.texture = m_background.texture = {}; }
