// The values that materials are described with.
#pragma once

#include <cstdint>

enum ZelColorType : int32_t {
    ZelColorAmbient = 0,
    ZelColorDiffuse = 1,
    ZelColorSpecular = 2,
    ZelColorTexture = 3 // what ZelTextureBlend blends towards
};

enum ZelCoefficientType : int32_t {
    ZelCoefficientAmbient = 0,
    ZelCoefficientDiffuse = 1,
    ZelCoefficientSpecular = 2,
    ZelCoefficientTransparency = 3,
    ZelCoefficientShininess = 4,
    ZelCoefficientReflection = 5 // only kept
};

enum ZelTextureFunction : int32_t {
    ZelTextureDecal = 0,
    ZelTextureModulate = 1,
    ZelTextureBlend = 2,
    ZelTextureReplace = 3 // unlit
};

// The first filter of a material knows the first two only.
enum ZelTextureFilter : int32_t {
    ZelTextureNearest = 0,
    ZelTextureLinear = 1,
    ZelTextureNearestMipmapNearest = 2,
    ZelTextureLinearMipmapNearest = 3,
    ZelTextureNearestMipmapLinear = 4,
    ZelTextureLinearMipmapLinear = 5
};

enum ZelTextureWrapping : int32_t {
    ZelTextureClamp = 0,
    ZelTextureRepeat = 1,
    ZelTextureMirroredRepeat = 2,
    ZelTextureBorder = 3
};

enum ZelMappingFunction : int32_t { // where texture coordinates come from
    ZelMappingOwn = 0,              // the primitive has them
    ZelMappingPlanar = 1,           // the material's planes, in the frame of the rep
    ZelMappingProjected = 2,        // the same in the scene
    ZelMappingEnvironment = 3       // the reflected eye ray
};

enum ZelComposanteName : int32_t { ZelTextureS = 0, ZelTextureT = 1, ZelTextureR = 2, ZelTextureQ = 3 };
