// Backgrounds as frames draw them: a shape in a cube from -1 to 1 around the eye, with its materials.
#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/gpu/ZelShaderEffect.h"
#include "platform/framework/ZelRef.h"

class ZelVisInfinitePlane;

class ZelVisInfiniteBackground : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfiniteBackground, ZelVizBaseIUnknown)
    enum Kind : unsigned int {
        Nothing = 0,
        CubeMap = 1,  // six faces of four vertices, each with its own material
        Shader = 2,   // drawn by the effect of the first material
        Colored = 3,  // in the colours of the vertices
        OneColor = 4, // in the colour of the first material
        Picture = 5   // over the whole window, with the texture of the first material
    };

    void SetPriority(unsigned int priority) { _priority = priority; }       // lower ones are drawn first
    static ZelGraphicMaterial* CreateMaterial(ZelTexturePixelImage* image); // without references yet
    void SetMaterial(unsigned int slot, ZelGraphicMaterial* material);      // shared
    // Arrays that live as long as this object; null: consecutive vertices, no colours, no texture
    void SetData(unsigned int count, unsigned int* indices, float* vertices, float* colors, float* textureCoords);

    virtual void UpdateForDraw() {}
    virtual ZelVisInfiniteBackground* GetGlowBackground() { return nullptr; } // what glows of it; not for the caller
    virtual void GiveParameters(const ZelShaderEffect::Setter&) const {}      // to the effect

    static constexpr unsigned int FaceCount = 6;
    unsigned int _kind = Nothing;
    unsigned int _priority = 0;
    zel::UseRef<ZelGraphicMaterial> _materials[FaceCount];
    unsigned int _count = 18; // of the indices, else of the vertices; a strip of triangles
    unsigned int* _indices = _defaultIndex;
    float* _vertices = _defaultVertices;
    float* _colors = nullptr; // four floats
    float* _textureCoords = nullptr;

    static unsigned int _defaultIndex[18]; // a cube
    static float _defaultVertices[8 * 3];
};

// Each Create answers an object for the caller, or null when the record is of another kind.
class ZelVisInfiniteBgBasic : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgBasic* Create(const ZelVisBackgroundEnvExtendedData& data);
    ZelVisInfiniteBackground* GetGlowBackground() override;

private:
    ZelRef<ZelVisInfiniteBackground> _glowBackground; // made when it is asked for
};

class ZelVisInfiniteBgWithShaderForSky : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithShaderForSky* Create(const ZelVisBackgroundEnvExtendedData& data);
    ZelVisInfiniteBackground* GetGlowBackground() override;
    void GiveParameters(const ZelShaderEffect::Setter& set) const override;

    ZelMathDirectionf _direction; // down
    float _invSkyLineRatio = 1;
    ZelVisColor _skyColor{255, 255, 255, 255}, _skyLineColor{255, 255, 255, 255};
    float _skyIntensity = 1;

private:
    ZelRef<ZelVisInfiniteBackground> _glowBackground;
};

class ZelVisInfiniteBgWithTextures : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithTextures* Create(const ZelVisBackgroundEnvExtendedData& data);

private:
    void Build(const ZelVisCubeMapEnvData& images);

    float _cubeTextureCoords[24 * 2] = {};
};

// Gives the shader its parameters as they are when it draws, and the background's "direction".
class ZelVisInfiniteBgWithCustomShader : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithCustomShader* Create(const ZelVisBackgroundEnvExtendedData& data);
    void GiveParameters(const ZelShaderEffect::Setter& set) const override;

private:
    explicit ZelVisInfiniteBgWithCustomShader(const ZelVisShaderBackgroundFullEnvData& shader) : m_shader(shader) {}

    const ZelVisShaderBackgroundFullEnvData m_shader;
    ZelMathDirectionf m_direction;
};

class ZelVisInfiniteBg2DTexture : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBg2DTexture* Create(const ZelVisBackgroundEnvExtendedData& data);
};

// The disc and the halo, hidden by the ground when the light is.
class ZelVisInfiniteBgWithShaderForSun : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithShaderForSun* Create(const ZelVisLightEnvExtendedData& light,
                                                    const ZelVisPlaneEnvData& plane);
    ZelVisInfiniteBackground* GetGlowBackground() override { return this; }
    void GiveParameters(const ZelShaderEffect::Setter& set) const override;

    ZelMathDirectionf _planeNormal, _lightDirection;
    float _cosAngle = 1, _cosAngleHalo = 1;
    ZelVisColorf _sunColor{1, 1, 1, 1}, _haloColor{1, 1, 1, 1};
    unsigned int _withPlane = 0;
};

// The ground's colour from its rim up to the horizon.
class ZelVisInfiniteBgForPlane : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgForPlane* Create(const ZelVisInfinitePlane& plane, const ZelVisPlaneEnvData& data);

private:
    float _planeVertices[36 * 3];
    float _planeColors[36 * 4];
};
