/*
 * Turns the texture settings of a ground into materials: a single texture becomes a planar mapped
 * graphic material, a mix becomes an effect material with three images. Both look up their images
 * by name in the shared manager and use the same transform. The first writes it into its material
 * once, while the second keeps it until GiveParameters and GiveTextures pass everything to the
 * effect. Create answers an object even when the image or the manager is missing, so callers have
 * to check its material for null.
 */
#include "kernel/environment/ZelVisInfinitePlaneMaterial.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/environment/ZelVisPlaneEnvData.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>

using namespace zel;

namespace {
// Where the texture lies on the plane: turned, and repeated at every scale.
void GetTransform(const ZelVisPlaneBasicTextureEnvData& data, float (&transform)[4])
{
    // The scale is a divisor, so zero and less become 0.01. A scale of 2 without a turn gives 0.5
    // and 0, which stretches the texture to double size.
    const double scale = data._scale > 0 ? data._scale : 0.01, angle = data._rotate * ZelDegreeToRadian;
    transform[0] = float(std::cos(angle) / scale);
    transform[1] = float(std::sin(angle) / scale);
    transform[2] = data._translateU;
    transform[3] = data._translateV;
}

UseRef<ZelTexturePixelImage> FindTexture(const ZelString& name)
{
    auto* const manager = ZelVisInfiniteEnvMaterialsManager::Get();
    return UseRef<ZelTexturePixelImage>::Take(manager && !name.IsEmpty() ? manager->GetTexture(name) : nullptr);
}
}

ZelVisInfinitePlaneBasicMaterial* ZelVisInfinitePlaneBasicMaterial::Create(const ZelVisPlaneBasicTextureEnvData& data)
{
    auto* const result = new ZelVisInfinitePlaneBasicMaterial;
    const auto image = FindTexture(data._texture);
    if (!image) return result;
    result->SetMaterial(new ZelGraphicMaterial(image.Get(), ZelTextureModulate, ZelTextureLinear,
                                               ZelTextureLinearMipmapLinear, ZelMappingPlanar, ZelTextureRepeat,
                                               ZelTextureRepeat, nullptr, nullptr));
    float t[4];
    GetTransform(data, t);
    // The row for T is that for S turned by a right angle, which keeps the texture undistorted. Z
    // has no part in it, as the plane lies at z = 0 in its own frame.
    result->_material->SetPlanar(ZelTextureS, t[0], t[1], 0, t[2]);
    result->_material->SetPlanar(ZelTextureT, -t[1], t[0], 0, t[3]);
    return result;
}

ZelVisInfinitePlaneMultiMaterial* ZelVisInfinitePlaneMultiMaterial::Create(const ZelVisPlaneMultiTextureEnvData& data,
                                                                           float mirrorCoef)
{
    auto* const result = new ZelVisInfinitePlaneMultiMaterial;
    if (auto* const manager = ZelVisInfiniteEnvMaterialsManager::Get())
        result->_material =
            UseRef<ZelGraphicMaterial>::Take(manager->GetShaderMaterial("shaderMultiTextureInfinitePlaneEnv.fx", 0));
    result->_mirrorCoef = mirrorCoef;
    // The order has to match the names in GiveParameters and GiveTextures, which use the same
    // index.
    const ZelVisPlaneBasicTextureEnvData* const textures[] = {&data._map, &data._textures[0], &data._textures[1]};
    for (int i = 0; i < TextureCount; ++i) {
        result->_images[i] = FindTexture(textures[i]->_texture);
        GetTransform(*textures[i], result->_transforms[i]);
    }
    // Each is multiplied by the mirror coefficient later: 0.5 with a coefficient of 0.4 reaches
    // the effect as 0.2.
    for (int i = 0; i < 2; ++i) result->_mirrorRatios[i] = data._mirrorRatio[i];
    return result;
}

void ZelVisInfinitePlaneMultiMaterial::GiveParameters(const ZelShaderEffect::Setter& set) const
{
    static constexpr const char* names[TextureCount] = {"mapTransform", "transform0", "transform1"};
    for (int i = 0; i < TextureCount; ++i) {
        const float* const t = _transforms[i];
        set(names[i], {t[0], t[1], t[2], t[3]});
    }
    set("mirrorRatios", {_mirrorCoef * _mirrorRatios[0], _mirrorCoef * _mirrorRatios[1]});
}

void ZelVisInfinitePlaneMultiMaterial::GiveTextures(const TextureSetter& set) const
{
    static constexpr const char* names[TextureCount] = {"mapTexture", "texture0", "texture1"};
    // An image that wasn't found is left out, since the setter takes a reference.
    for (int i = 0; i < TextureCount; ++i)
        if (_images[i]) set(names[i], *_images[i]);
}
