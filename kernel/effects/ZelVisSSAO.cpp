#include "kernel/effects/ZelVisSSAO.h"

#include "kernel/core/ZelVisDynamicRenderingQualityData.h"
#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace zel;

ZelVisSSAO::ZelVisSSAO(const ZelVisSSAOGIEnvData& data) : m_settings(data), m_data(data)
{
    ZelVisInfiniteEnvMaterialsManager::Instanciate();
    ZelVisInfiniteEnvMaterialsManager& materials = *ZelVisInfiniteEnvMaterialsManager::Get();
    m_material = UseRef<ZelGraphicMaterial>::Take(materials.GetShaderMaterial("SSAO.fx", 0));
    m_smoothing = UseRef<ZelGraphicMaterial>::Take(materials.GetShaderMaterial("SSAOSmooth.fx", 0));
}

ZelVisSSAO::~ZelVisSSAO()
{
    m_material = m_smoothing = {};
    ZelVisInfiniteEnvMaterialsManager::Release();
}

bool ZelVisSSAO::Start(const ZelVisSSAOQualityData* limits)
{
    m_data = m_settings;
    m_step = 0;
    CleanAfterDraw();
    if (limits) {
        if (limits->_deactivated) return false;
        const unsigned int wanted = m_data._samplingQuality, quality = limits->_maxSamplingQuality;
        if (wanted > quality) { // fewer samples stay closer together
            m_data._samplingQuality = quality;
            m_data._radius *= 1 - 0.25f * float(wanted - quality) / float(wanted);
        }
        m_data._blurLevel = std::min<unsigned int>(m_data._blurLevel, limits->_maxBlurLevel);
        if (limits->_noBlur) m_data._blur = 0;
    }
    return m_material && m_smoothing && GetRadius() > 0;
}

float ZelVisSSAO::GetRadius() const
{
    return m_data._radiusType == ZelVisSSAOGIEnvData::FixedRadius ? m_data._radius
                                                                  : m_data._radius * 0.01f * m_sceneSize;
}

const ZelShaderEffect* ZelVisSSAO::GetEffect() const
{
    if (!m_depths || (m_step > 0 && !m_occlusion)) return nullptr;
    const ZelGraphicMaterial* const material = m_step > 0 ? m_smoothing.Get() : m_material.Get();
    return material ? material->GetShaderEffect() : nullptr;
}

void ZelVisSSAO::GiveParameters(const ZelShaderEffect::Setter& set) const
{
    const ZelVisColorf color(m_data._shadowsColor);
    set("shadowColor", {color.red, color.green, color.blue});
    set("isLast", {float(IsLastStep())});
    set("radius", {GetRadius()});
    if (m_step > 0) {
        set("direction", {float(m_step == 1), float(m_step == 2)});
        set("level", {float(m_data._blurLevel)});
        set("edges", {m_data._blurEdgeDetectionFromZ, m_data._blurEdgeDetectionFromNormal});
        set("strength", {m_data._blurEdgeDetectionFromZStrength});
        return;
    }
    if (m_data._adaptativeRadius)
        set("radiusOnScreen", {m_data._adaptativeMinRadius, m_data._adaptativeMaxRadius});
    else
        set("radiusOnScreen", {0, 1e30f});
    set("directions", {float(8u << m_data._samplingQuality)});
    set("hasRandomRadius", {float(m_data._randomQuality == 1)});
    set("attenuation", {m_data._attenuation});
    set("contrast", {m_data._contrast});
    set("slot", {m_data._slotAngle > 0 ? std::sin(m_data._slotAngle * std::numbers::pi_v<float> / 180) : -2});
}
