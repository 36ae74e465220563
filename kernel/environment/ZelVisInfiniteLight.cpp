#include "kernel/environment/ZelVisInfiniteLight.h"

#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"

#include <algorithm>
#include <cmath>

ZelVisInfiniteLight* ZelVisInfiniteLight::Create(const ZelVisLightEnvExtendedData& data,
                                                 const ZelVisPlaneEnvData& plane, Zel3DBagRep& bag, int inScene)
{
    auto light = ZelRef<ZelVisInfiniteLight>::Take(new ZelVisInfiniteLight);
    light->_direction = data._direction;
    if (plane._activation && data._influencedByPlane) light->SetBehindPlane(plane._normal, data.GetSunData());
    if (!(light->_planeInfluence > 0)) {
        light->_planeInfluence = 0;
        return light.Detach();
    }

    light->_intensity = data._intensity;
    const float strength = data._kDiff * data._intensity * light->_planeInfluence;
    light->_color = ZelVisColorf(data._color) * strength;
    if (data._geometryActivation && data._intensity > 0) light->AddLightRep(data, bag, inScene);

    light->_shadowActivation = data._shadowActivation;
    light->_shadowBlurType = data._shadowBlurType;
    light->_shadowBlurSize = data._shadowBlurSize;
    light->_shadowColor = data._shadowColor;
    if (data._shadowMapSize <= 4) light->_shadowMapSize = 64u << data._shadowMapSize;
    return light.Detach();
}

ZelVisInfiniteLight::~ZelVisInfiniteLight() = default;

// A light goes out when it would shine from below. A sun does so bit by bit over the width of its halo, and meanwhile
// shines almost along the ground.
void ZelVisInfiniteLight::SetBehindPlane(const ZelMathDirectionf& normal, const ZelVisSunEnvData* sun)
{
    const ZelMathVectorf n = normal, v = _direction;
    const double d = n * v;
    if (!sun) {
        _planeInfluence = d >= 0 ? 0 : 1;
        return;
    }
    const double halo = sun->_angleHalo * 0.5 * ZelDegreeToRadian;
    const double limit = std::sin(halo);
    if (d <= -limit) return;
    if (d > limit) {
        _planeInfluence = 0;
        return;
    }
    const ZelMathVectorf along = ZelMathDirectionf(v - float(d) * n);
    const ZelMathVectorf across = float(d) * along - float(std::sqrt(std::max(1 - d * d, 0.0))) * n;
    const ZelMathVectorf edge = ZelMathDirectionf(float(std::cos(halo)) * v + float(std::sin(halo)) * across);
    _direction = ZelMathDirectionf(0.5f * along + 0.5f * edge);
    const double whole = 1 - std::cos(halo);
    const double hidden = _direction * along - std::cos(halo);
    _planeInfluence = whole > 0 ? float(1 - hidden / whole) : 0;
}

void ZelVisInfiniteLight::AddLightRep(const ZelVisLightEnvExtendedData& data, Zel3DBagRep& bag, int inScene)
{
    _lightRep.reset(new Zel3DLightSourceRep(ZelDirectionalLight, inScene ? ZelLightInScene : ZelLightAtEye, ZelMathOf,
                                            -_direction, 180));
    _lightRep->SetApplicativeMode(2);
    _lightRep->SetShowMode(0, 0);
    _lightRep->SetShowFreeMode(1);

    const ZelVisColorf color(_color);
    const float glance = data._kSpec * data._intensity * _planeInfluence;
    const float ambient[] = {0, 0, 0, 1}, diffuse[] = {color.red, color.green, color.blue, 1},
                specular[] = {glance, glance, glance, 1};
    _lightRep->SetColorParameters(ambient, diffuse, specular);
    bag.AddChild(*_lightRep);
}

ZelVisInfiniteLight::Diffuse ZelVisInfiniteLight::ComputeDiffuseLight(const ZelMathDirectionf& direction) const
{
    const float side = 1 + _direction * direction;
    const float strength = _planeInfluence * (1 - side * side);
    const ZelVisColorf color(_color);
    return {color.red * strength, color.green * strength, color.blue * strength, color.alpha * strength};
}
