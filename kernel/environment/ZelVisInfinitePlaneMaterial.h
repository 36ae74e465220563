// What the ground of an environment is made of.
#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/gpu/ZelShaderEffect.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"

class ZelVisPlaneBasicTextureEnvData;
class ZelVisPlaneMultiTextureEnvData;

class ZelVisInfinitePlaneMaterial : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfinitePlaneMaterial, ZelVizBaseIUnknown)
    void SetMaterial(ZelGraphicMaterial* material) { _material = zel::UseRef<ZelGraphicMaterial>::Share(material); }
    ZelGraphicMaterial* GetMaterial() const { return _material.Get(); } // null: it can't be made
    virtual void UpdateForDraw() {}
    // To the effect that draws it, if there is one
    using TextureSetter = std::function<void(const char* name, ZelTexturePixelImage& image)>;
    virtual void GiveParameters(const ZelShaderEffect::Setter&) const {}
    virtual void GiveTextures(const TextureSetter&) const {}

protected:
    zel::UseRef<ZelGraphicMaterial> _material;
};

// One texture, repeated.
class ZelVisInfinitePlaneBasicMaterial : public ZelVisInfinitePlaneMaterial {
public:
    static ZelVisInfinitePlaneBasicMaterial* Create(const ZelVisPlaneBasicTextureEnvData& data);
};

// A map that mixes two textures, drawn by an effect.
class ZelVisInfinitePlaneMultiMaterial : public ZelVisInfinitePlaneMaterial {
public:
    static ZelVisInfinitePlaneMultiMaterial* Create(const ZelVisPlaneMultiTextureEnvData& data, float mirrorCoef);
    void GiveParameters(const ZelShaderEffect::Setter& set) const override;
    void GiveTextures(const TextureSetter& set) const override;

private:
    static constexpr int TextureCount = 3;                   // the map and the two textures
    zel::UseRef<ZelTexturePixelImage> _images[TextureCount]; // null: not found
    float _transforms[TextureCount][4];                      // cosine and sine, both by the scale, and the translation
    float _mirrorCoef = 0, _mirrorRatios[2] = {1, 1};
};
