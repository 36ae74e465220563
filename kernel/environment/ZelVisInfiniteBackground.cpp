#include "kernel/environment/ZelVisInfiniteBackground.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/environment/ZelVisInfinitePlane.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace zel;

// --- What all have ---

unsigned int ZelVisInfiniteBackground::_defaultIndex[18] = {1, 0, 2, 3, 3, 7, 2, 6, 1, 5, 0, 4, 3, 7, 7, 4, 6, 5};
float ZelVisInfiniteBackground::_defaultVertices[8 * 3] = {-1, -1, -1, -1, 1, -1, 1, 1, -1, 1, -1, -1,
                                                           -1, -1, 1,  -1, 1, 1,  1, 1, 1,  1, -1, 1};

ZelGraphicMaterial* ZelVisInfiniteBackground::CreateMaterial(ZelTexturePixelImage* image)
{
    auto* const material =
        new ZelGraphicMaterial(image, ZelTextureReplace, ZelTextureLinear, ZelTextureLinearMipmapLinear, ZelMappingOwn,
                               ZelTextureClamp, ZelTextureClamp, nullptr, nullptr);
    material->SetMaterialPropertiesActivation(1);
    return material;
}

void ZelVisInfiniteBackground::SetMaterial(unsigned int slot, ZelGraphicMaterial* material)
{
    if (slot < FaceCount) _materials[slot] = UseRef<ZelGraphicMaterial>::Share(material);
}

void ZelVisInfiniteBackground::SetData(unsigned int count, unsigned int* indices, float* vertices, float* colors,
                                       float* textureCoords)
{
    _count = count;
    _indices = indices;
    _vertices = vertices;
    _colors = colors;
    _textureCoords = textureCoords;
}

namespace {
UseRef<ZelGraphicMaterial> FindEffect(const char* name)
{
    auto* const manager = ZelVisInfiniteEnvMaterialsManager::Get();
    return UseRef<ZelGraphicMaterial>::Take(manager ? manager->GetShaderMaterial(name, 0) : nullptr);
}

UseRef<ZelTexturePixelImage> FindTexture(const ZelString& name)
{
    auto* const manager = ZelVisInfiniteEnvMaterialsManager::Get();
    return UseRef<ZelTexturePixelImage>::Take(manager && !name.IsEmpty() ? manager->GetTexture(name) : nullptr);
}

// What glows of a colour is a faint layer of it.
constexpr float glowing = 0.2f;
}

// --- One colour ---

ZelVisInfiniteBgBasic* ZelVisInfiniteBgBasic::Create(const ZelVisBackgroundEnvExtendedData& data)
{
    auto background = ZelRef<ZelVisInfiniteBgBasic>::Take(new ZelVisInfiniteBgBasic);
    background->_kind = OneColor;
    background->SetMaterial(0, CreateMaterial(nullptr));
    const ZelVisColorf color(data._color);
    background->_materials[0]->SetColor(ZelColorDiffuse, color.red, color.green, color.blue);
    background->_materials[0]->SetCoefficient(ZelCoefficientTransparency, 1 - color.alpha);
    return background.Detach();
}

ZelVisInfiniteBackground* ZelVisInfiniteBgBasic::GetGlowBackground()
{
    if (!_glowBackground) {
        ZelVisBackgroundEnvData data;
        if (const ZelGraphicMaterial* const material = _materials[0].Get()) {
            float r = 0, g = 0, b = 0;
            material->GetColor(ZelColorDiffuse, r, g, b);
            const float alpha = 1 - material->GetCoefficient(ZelCoefficientTransparency);
            data._color = ZelVisColorf(r, g, b, alpha * glowing);
        }
        _glowBackground = ZelRef<ZelVisInfiniteBackground>::Take(Create(ZelVisBackgroundEnvExtendedData(data)));
    }
    return _glowBackground.Get();
}

// --- A sky ---

ZelVisInfiniteBgWithShaderForSky* ZelVisInfiniteBgWithShaderForSky::Create(const ZelVisBackgroundEnvExtendedData& data)
{
    const ZelVisSkyEnvData* const sky = data.GetSkyData();
    if (!sky) return nullptr;
    auto background = ZelRef<ZelVisInfiniteBgWithShaderForSky>::Take(new ZelVisInfiniteBgWithShaderForSky);
    background->_kind = Shader;
    background->_direction = data._direction;
    background->_invSkyLineRatio = 1 / std::max(sky->_skyLineRatio * 0.01f, 0.01f);
    background->_skyColor = sky->_color;
    background->_skyLineColor = sky->_skyLineCol;
    background->_skyIntensity = sky->_skyIntensity;
    background->_materials[0] = FindEffect(sky->_skyLineType == 2   ? "shaderInfinite2Env.fx"
                                           : sky->_skyLineType == 3 ? "shaderInfinite3Env.fx"
                                                                    : "shaderInfiniteEnv.fx");
    return background.Detach();
}

ZelVisInfiniteBackground* ZelVisInfiniteBgWithShaderForSky::GetGlowBackground()
{
    if (!_glowBackground) {
        ZelVisBackgroundEnvData data;
        data._direction = _direction;
        const auto fade = [](ZelVisColor color) {
            color.alpha = uint8_t(float(color.alpha) * glowing);
            return color;
        };
        ZelVisSkyEnvData sky;
        sky._color = fade(_skyColor);
        sky._skyLineCol = fade(_skyLineColor);
        _glowBackground = ZelRef<ZelVisInfiniteBackground>::Take(Create(ZelVisBackgroundEnvExtendedData(data, sky)));
    }
    return _glowBackground.Get();
}

void ZelVisInfiniteBgWithShaderForSky::GiveParameters(const ZelShaderEffect::Setter& set) const
{
    const ZelVisColorf sky(_skyColor), line(_skyLineColor);
    set("direction", {_direction.x, _direction.y, _direction.z});
    set("invSkyLineRatio", {_invSkyLineRatio});
    set("skyColor", {sky.red, sky.green, sky.blue, sky.alpha});
    set("skyLineColor", {line.red, line.green, line.blue, line.alpha});
    set("skyIntensity", {_skyIntensity});
}

// --- Pictures ---

namespace {
// Four vertices a face: top, bottom, front, back, right, left.
float cubeVertices[24 * 3] = {-1, -1, 1,  -1, 1, 1,  1,  -1, 1, 1,  1, 1, -1, -1, -1, 1,  -1, -1, -1, 1,  -1, 1, 1,  -1,
                              -1, -1, -1, -1, 1, -1, -1, -1, 1, -1, 1, 1, 1,  -1, -1, 1,  -1, 1,  1,  1,  -1, 1, 1,  1,
                              -1, 1,  -1, 1,  1, -1, -1, 1,  1, 1,  1, 1, -1, -1, -1, -1, -1, 1,  1,  -1, -1, 1, -1, 1};
float windowVertices[4 * 3] = {-1, -1, 0, -1, 1, 0, 1, -1, 0, 1, 1, 0};
float windowCoords[4 * 2] = {0, 0, 0, 1, 1, 0, 1, 1};
}

ZelVisInfiniteBgWithTextures* ZelVisInfiniteBgWithTextures::Create(const ZelVisBackgroundEnvExtendedData& data)
{
    const ZelVisCubeMapEnvData* const images = data.GetCubeMapData();
    const ZelVisTexturedBackgroundEnvData* const files = data.GetTexturedData();
    if (!images && !files) return nullptr;
    auto background = ZelRef<ZelVisInfiniteBgWithTextures>::Take(new ZelVisInfiniteBgWithTextures);
    if (images) {
        background->Build(*images);
    } else if (ZelVisInfiniteEnvMaterialsManager::Get()) {
        UseRef<ZelTexturePixelImage> found[FaceCount];
        ZelTexturePixelImage* read[FaceCount];
        for (unsigned int i = 0; i < FaceCount; ++i) {
            found[i] = FindTexture(files->_textureFiles[i]);
            read[i] = found[i].Get();
        }
        background->Build(ZelVisCubeMapEnvData(read));
    }
    return background.Detach();
}

void ZelVisInfiniteBgWithTextures::Build(const ZelVisCubeMapEnvData& images)
{
    _kind = CubeMap;
    int width = 0, height = 0;
    for (unsigned int i = 0; i < FaceCount; ++i) {
        ZelTexturePixelImage* const image = images._images[i].Get();
        if (image && (width <= 0 || height <= 0)) image->GetSize(width, height);
        SetMaterial(i, CreateMaterial(image));
    }
    if (width <= 0 || height <= 0) return;

    // One texel less at each side, so that the borders of two faces can't be told.
    const float e = 1 / float(width);
    const float upright[] = {e, e, 1 - e, e, e, 1 - e, 1 - e, 1 - e},
                turned[] = {1 - e, e, 1 - e, 1 - e, e, e, e, 1 - e};
    for (unsigned int i = 0; i < FaceCount; ++i)
        std::copy_n(i == 3 || i == 5 ? turned : upright, 8, _cubeTextureCoords + 8 * i);
    SetData(24, nullptr, cubeVertices, nullptr, _cubeTextureCoords);
}

ZelVisInfiniteBg2DTexture* ZelVisInfiniteBg2DTexture::Create(const ZelVisBackgroundEnvExtendedData& data)
{
    const ZelVisTextured2DBackgroundEnvData* const picture = data.GetTextured2DData();
    if (!picture) return nullptr;
    auto background = ZelRef<ZelVisInfiniteBg2DTexture>::Take(new ZelVisInfiniteBg2DTexture);
    if (const auto image = FindTexture(picture->_textureFile)) {
        background->_kind = Picture;
        background->SetMaterial(0, CreateMaterial(image.Get()));
        background->SetData(4, nullptr, windowVertices, nullptr, windowCoords);
    }
    return background.Detach();
}

// --- Effects of applications ---

ZelVisInfiniteBgWithCustomShader* ZelVisInfiniteBgWithCustomShader::Create(const ZelVisBackgroundEnvExtendedData& data)
{
    const ZelVisShaderBackgroundFullEnvData* const shader = data.GetShaderData();
    if (!shader) return nullptr;
    auto background = ZelRef<ZelVisInfiniteBgWithCustomShader>::Take(new ZelVisInfiniteBgWithCustomShader(*shader));
    background->_kind = Shader;
    background->m_direction = data._direction;
    if (shader->_material) background->SetMaterial(0, new ZelGraphicMaterial(*shader->_material));
    return background.Detach();
}

void ZelVisInfiniteBgWithCustomShader::GiveParameters(const ZelShaderEffect::Setter& set) const
{
    set("direction", {m_direction.x, m_direction.y, m_direction.z});
    for (const auto& [name, value] : *m_shader._params) {
        if (const float* const number = std::get_if<float>(&value)) set(name, {*number});
        if (const ZelVisColorf* const color = std::get_if<ZelVisColorf>(&value))
            set(name, {color->red, color->green, color->blue, color->alpha});
    }
}

// --- The sun ---

ZelVisInfiniteBgWithShaderForSun* ZelVisInfiniteBgWithShaderForSun::Create(const ZelVisLightEnvExtendedData& light,
                                                                           const ZelVisPlaneEnvData& plane)
{
    const ZelVisSunEnvData* const sun = light.GetSunData();
    if (!sun || !sun->_visuActivation) return nullptr;
    auto background = ZelRef<ZelVisInfiniteBgWithShaderForSun>::Take(new ZelVisInfiniteBgWithShaderForSun);
    background->_kind = Shader;
    background->_withPlane = plane._activation && light._influencedByPlane;
    background->_materials[0] =
        FindEffect(background->_withPlane ? "shaderInfiniteLightWithPlaneEnv.fx" : "shaderInfiniteLightEnv.fx");
    if (plane._activation) background->_planeNormal = plane._normal;
    background->_lightDirection = light._direction;
    const auto cosineOfHalf = [](float degrees) { return float(std::cos(degrees * std::numbers::pi / 360)); };
    background->_cosAngle = cosineOfHalf(sun->_angle);
    background->_cosAngleHalo = cosineOfHalf(sun->_angleHalo);
    background->_sunColor = light._color;
    background->_haloColor = sun->_colHalo;
    return background.Detach();
}

void ZelVisInfiniteBgWithShaderForSun::GiveParameters(const ZelShaderEffect::Setter& set) const
{
    set("planeNormal", {_planeNormal.x, _planeNormal.y, _planeNormal.z});
    set("lightDirection", {_lightDirection.x, _lightDirection.y, _lightDirection.z});
    set("cosAngle", {_cosAngle});
    set("cosAngleHalo", {_cosAngleHalo});
    set("sunColor", {_sunColor.red, _sunColor.green, _sunColor.blue, _sunColor.alpha});
    set("haloColor", {_haloColor.red, _haloColor.green, _haloColor.blue, _haloColor.alpha});
}

// --- The ground up to the horizon ---

namespace {
// The square below, its four sides up to the horizon, and the band above.
unsigned int bandIndices[52] = {0,  1,  3,  2,  2,  12, 3,  16, 0,  4,  1,  8,  2, 12, 12, 28, 13, 29,
                                14, 30, 15, 31, 16, 32, 17, 33, 18, 34, 19, 35, 4, 20, 5,  21, 6,  22,
                                7,  23, 8,  24, 9,  25, 10, 26, 11, 27, 12, 28, 0, 0,  0,  0};
}

ZelVisInfiniteBgForPlane* ZelVisInfiniteBgForPlane::Create(const ZelVisInfinitePlane& plane,
                                                           const ZelVisPlaneEnvData& data)
{
    auto background = ZelRef<ZelVisInfiniteBgForPlane>::Take(new ZelVisInfiniteBgForPlane);
    float* vertex = background->_planeVertices;
    const auto add = [&vertex](float x, float y, float z) { *vertex++ = x, *vertex++ = y, *vertex++ = z; };
    constexpr float corners[4][2] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};
    for (const auto& corner : corners) add(corner[0], corner[1], -1);

    const auto addRing = [&](float height) {
        constexpr float rise[] = {1, 0.790569f, 0.707f, 0.790569f}; // as high over the horizon at all places
        for (int side = 0; side < 4; ++side)
            for (int step = 0; step < 4; ++step) {
                const float* const from = corners[side];
                const float* const to = corners[(side + 1) % 4];
                const float part = float(step) / 4;
                add(from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part, height * rise[step]);
            }
    };
    addRing(0);
    addRing(float(data._skyLineFading) * 0.0005f);

    const ZelVisColorf& color = plane._horizonColor;
    for (int i = 0; i < 36; ++i) {
        const float values[] = {color.red, color.green, color.blue, i < 20 ? color.alpha : 0};
        std::copy_n(values, 4, background->_planeColors + 4 * i);
    }
    background->_kind = Colored;
    background->SetData(52, bandIndices, background->_planeVertices, background->_planeColors, nullptr);
    return background.Detach();
}
