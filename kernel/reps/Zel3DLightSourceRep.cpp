#include "kernel/reps/Zel3DLightSourceRep.h"

#include "kernel/images/ZelTexturePixelImage.h"

#include <algorithm>
#include <utility>

namespace {
bool IsSpotAngle(float angle) { return (angle >= 0 && angle <= 90) || angle == 360; }
}

Zel3DLightSourceGP::Light Zel3DLightSourceRep::GetDefaults()
{
    const auto none = ZelMathDirectionf::Raw(0, 0, 0);
    return {.type = {}, .position = {}, .direction = none, .up = none, .right = none, .attenuation = {1, 0, 0}};
}

// --- Life ---

Zel3DLightSourceRep::Zel3DLightSourceRep()
{
    m_bounds.SetState(ZelBoundingElement::Unbounded); // it reaches what is seen, wherever its bag is
    EditAttributes().SetShowFreeMode(1);
    Build();
}

Zel3DLightSourceRep::Zel3DLightSourceRep(const ZelLightSourceType type, const ZelLightSourceMode mode,
                                         const ZelMathPointf& position, const ZelMathDirectionf& direction,
                                         const float spotAngle)
    : Zel3DLightSourceRep()
{
    m_light.type = type;
    m_light.mode = mode;
    m_light.position = position;
    m_light.direction = direction;
    m_light.cutOff = spotAngle;
    Build();
}

Zel3DLightSourceRep::Zel3DLightSourceRep(const ZelLightSourceType type, const ZelLightSourceMode mode,
                                         const ZelMathPointf& position, const ZelMathDirectionf& direction,
                                         const ZelMathDirectionf& up, const ZelMathDirectionf& right,
                                         const float* color1, const float* color2, const float* color3,
                                         const float spotAngle, const float spotParameter, const float innerSpotAngle,
                                         const float attenuation1, const float attenuation2, const float attenuation3,
                                         const float falloff1, const float falloff2, const float area1,
                                         const float area2, const float* areaPair)
    : Zel3DLightSourceRep()
{
    m_light = Zel3DLightSourceGP(type, mode, position, direction, up, right, color1, color2, color3, spotAngle,
                                 spotParameter, innerSpotAngle, attenuation1, attenuation2, attenuation3, falloff1,
                                 falloff2, area1, area2, areaPair)
                  .GetLight();
    Build();
}

Zel3DLightSourceRep::Zel3DLightSourceRep(const Zel3DLightSourceRep& light) : Zel3DLightSourceRep() { *this = light; }

Zel3DLightSourceRep& Zel3DLightSourceRep::operator=(const Zel3DLightSourceRep& light)
{
    m_light = light.m_light;
    SetShadowTexture(light.m_shadowTexture ? new ZelTexturePixelImage(*light.m_shadowTexture) : nullptr);
    m_refreshShadowMap = 1;
    m_applicativeMode = light.m_applicativeMode;
    EditAttributes() = light.GetGraphicAttributes(); // it may be switched off
    EditAttributes().SetShowFreeMode(1);
    SetFiltered(light.IsFiltered());
    Build();
    return *this;
}

Zel3DLightSourceRep::~Zel3DLightSourceRep() { SetShadowTexture(nullptr); }

void Zel3DLightSourceRep::Build()
{
    const Zel3DLightSourceGP::Light& l = m_light;
    m_primitive.reset(new Zel3DLightSourceGP(l.type, l.mode, l.position, l.direction, l.up, l.right, l.ambient,
                                             l.diffuse, l.specular, l.cutOff, l.exponent, l.innerAngle,
                                             l.attenuation[0], l.attenuation[1], l.attenuation[2], l.falloff[0],
                                             l.falloff[1], l.area[0], l.area[1], l.areaArray));
    m_primitive->SetApplicativeMode(m_applicativeMode);
}

void Zel3DLightSourceRep::DrawShading(ZelRender& render, int) { m_primitive->Draw(render); }

// --- Parameters ---

void Zel3DLightSourceRep::SetLight(const Zel3DLightSourceGP::Light& light)
{
    m_light = light;
    m_refreshShadowMap = 1;
    Build();
}

void Zel3DLightSourceRep::SetType(const ZelLightSourceType type)
{
    if (m_light.type == type) return;
    m_light.type = type;
    Build();
}

void Zel3DLightSourceRep::SetMode(const ZelLightSourceMode mode)
{
    if (m_light.mode == mode) return;
    m_light.mode = mode;
    Build();
}

void Zel3DLightSourceRep::GetLocationParameters(ZelMathPointf& position, ZelMathDirectionf& direction) const
{
    position = m_light.position;
    direction = m_light.direction;
}

void Zel3DLightSourceRep::SetLocationParameters(const ZelMathPointf& position, const ZelMathDirectionf& direction)
{
    m_light.position = position;
    m_light.direction = direction;
    m_refreshShadowMap = 1;
    Build();
}

void Zel3DLightSourceRep::GetUpAndRightParameters(ZelMathDirectionf& up, ZelMathDirectionf& right) const
{
    up = m_light.up;
    right = m_light.right;
}

void Zel3DLightSourceRep::SetUpAndRightParameters(const ZelMathDirectionf& up, const ZelMathDirectionf& right)
{
    m_light.up = up;
    m_light.right = right;
    Build();
}

void Zel3DLightSourceRep::GetColorParameters(const float** color1, const float** color2, const float** color3) const
{
    if (color1) *color1 = m_light.ambient;
    if (color2) *color2 = m_light.diffuse;
    if (color3) *color3 = m_light.specular;
}

void Zel3DLightSourceRep::SetColorParameters(const float* color1, const float* color2, const float* color3)
{
    if (color1) std::copy_n(color1, 4, m_light.ambient);
    if (color2) std::copy_n(color2, 4, m_light.diffuse);
    if (color3) std::copy_n(color3, 4, m_light.specular);
    Build();
}

void Zel3DLightSourceRep::GetSpotLightParameters(float& angle, float& parameter) const
{
    angle = m_light.cutOff;
    parameter = m_light.exponent;
}

void Zel3DLightSourceRep::SetSpotLightParameters(const float angle, const float parameter)
{
    if (IsSpotAngle(angle)) m_light.cutOff = angle;
    if (parameter >= 0) m_light.exponent = parameter;
    Build();
}

void Zel3DLightSourceRep::SetSpotLightInnerParameters(const float angle)
{
    if (IsSpotAngle(angle)) m_light.innerAngle = angle;
    Build();
}

void Zel3DLightSourceRep::GetFalloffParameters(float& first, float& second) const
{
    first = m_light.falloff[0];
    second = m_light.falloff[1];
}

void Zel3DLightSourceRep::SetFalloffParameters(const float first, const float second)
{
    m_light.falloff[0] = first;
    m_light.falloff[1] = second;
    Build();
}

void Zel3DLightSourceRep::GetAttenuationParameters(float& first, float& second, float& third) const
{
    first = m_light.attenuation[0];
    second = m_light.attenuation[1];
    third = m_light.attenuation[2];
}

void Zel3DLightSourceRep::SetAttenuationParameters(const float first, const float second, const float third)
{
    m_light.attenuation[0] = first;
    m_light.attenuation[1] = second;
    m_light.attenuation[2] = third;
    Build();
}

void Zel3DLightSourceRep::GetAreaParameters(float& first, float& second, float** pair) const
{
    first = m_light.area[0];
    second = m_light.area[1];
    *pair[0] = m_light.areaArray[0];
    *pair[1] = m_light.areaArray[1];
}

void Zel3DLightSourceRep::SetAreaParameters(const float first, float second, float* pair)
{
    m_light.area[0] = first;
    m_light.area[1] = second;
    std::copy_n(pair, 2, m_light.areaArray);
    Build();
}

void Zel3DLightSourceRep::SetApplicativeMode(unsigned int mode)
{
    m_applicativeMode = mode;
    m_primitive->SetApplicativeMode(mode);
}

void Zel3DLightSourceRep::SetShadowTexture(ZelTexturePixelImage* texture)
{
    if (texture) texture->AddReference();
    ZelTexturePixelImage* old = std::exchange(m_shadowTexture, texture);
    if (!old) return;
    old->SubReference();
    old->Destroy();
}

void Zel3DSlaveLightSourceRep::RemoveParent(ZelRep& parent)
{
    const int parents = GetNbParents();
    Zel3DLightSourceRep::RemoveParent(parent);
    if (parents > 0 && GetNbParents() == 0) Destroy();
}
