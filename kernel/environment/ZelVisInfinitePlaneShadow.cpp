/*
 * Holds the shadow settings of one light and the picture for them. Create copies the settings, so
 * that IsOf can tell later whether the shadow still fits a light. Update makes the picture when
 * first called and afterwards only marks its pixels as changed, which keeps the material.
 */
#include "kernel/environment/ZelVisInfinitePlaneShadow.h"

#include "kernel/environment/ZelVisInfiniteLight.h"
#include "kernel/images/ZelTexturePixelImage.h"

#include <bit>

using namespace zel;

ZelVisInfinitePlaneShadow* ZelVisInfinitePlaneShadow::Create(const ZelVisInfiniteLight& light)
{
    auto* const shadow = new ZelVisInfinitePlaneShadow;
    shadow->_direction = light._direction;
    shadow->_blurType = light._shadowBlurType;
    shadow->_blurSize = light._shadowBlurSize;
    shadow->_mapSize = light._shadowMapSize;
    shadow->_color = light._shadowColor;
    return shadow;
}

bool ZelVisInfinitePlaneShadow::IsOf(const ZelVisInfiniteLight& light) const
{
    // The colour is compared as one number of 32 bits, so a difference in alpha counts as well.
    return _direction == light._direction && _blurType == light._shadowBlurType && _blurSize == light._shadowBlurSize &&
           _mapSize == light._shadowMapSize &&
           std::bit_cast<uint32_t>(_color) == std::bit_cast<uint32_t>(light._shadowColor);
}

void ZelVisInfinitePlaneShadow::Update()
{
    _inUse = true;
    if (_material) return _material->GetTextureImage()->SetImagePixelsModification();
    constexpr int size = 512; // until it is drawn
    auto* const picture = new ZelTexturePixelImage(size, size, ZelPixelImageRGBA);
    // Clamped, because a projected picture would otherwise repeat beyond its edges.
    _material = UseRef<ZelGraphicMaterial>::Share(
        new ZelGraphicMaterial(picture, ZelTextureModulate, ZelTextureLinear, ZelTextureLinearMipmapLinear,
                               ZelMappingProjected, ZelTextureClamp, ZelTextureClamp, nullptr, nullptr));
}
