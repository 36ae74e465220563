// The values of the records of an environment, each with its key in the settings and its member: one table for whoever
// reads or writes them. `values` is called for each value in turn. Keys are paths; "/" ends a group that the first
// version of the settings didn't have.
#pragma once

#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"

#include <string>

#define ZEL_VALUE(key, member) values(key, #member, record.member)

template<class Values> void ZelVisit(ZelVisGlobalIlluminationEnvData& record, Values&& values)
{
    ZEL_VALUE("Activation", _activation);
    ZEL_VALUE("Coef", _coef);
    ZEL_VALUE("Color", _color);
    ZEL_VALUE("AutomaticColor", _automaticColor);
}

template<class Values> void ZelVisit(ZelVisUniformGIEnvData&, Values&&) {}

template<class Values> void ZelVisit(ZelVisFacticeLightsGIEnvData& record, Values&& values)
{
    ZEL_VALUE("AmbientCoef", _kAmb);
    ZEL_VALUE("AmbientEyeCoef", _kAmbEye);
    ZEL_VALUE("ActivationLightCoef", _kAmbLight);
}

template<class Values> void ZelVisit(ZelVisSSAOGIEnvData& record, Values&& values)
{
    ZEL_VALUE("ShadowsColor", _shadowsColor);
    ZEL_VALUE("RadiusType", _radiusType);
    ZEL_VALUE("Radius", _radius);
    ZEL_VALUE("AdaptativeRadius.Activation", _adaptativeRadius);
    ZEL_VALUE("AdaptativeRadius.Max", _adaptativeMaxRadius);
    ZEL_VALUE("AdaptativeRadius.Min", _adaptativeMinRadius);
    ZEL_VALUE("Attenuation", _attenuation);
    ZEL_VALUE("Contrast", _contrast);
    ZEL_VALUE("SamplingQuality", _samplingQuality);
    ZEL_VALUE("SlotAngle", _slotAngle);
    ZEL_VALUE("Blur.Activation", _blur);
    ZEL_VALUE("Blur.Level", _blurLevel);
    ZEL_VALUE("Blur.EdgeDetection.Z.Ratio", _blurEdgeDetectionFromZ);
    ZEL_VALUE("Blur.EdgeDetection.Z.Strength", _blurEdgeDetectionFromZStrength);
    ZEL_VALUE("Blur.EdgeDetection.Normal.Ratio", _blurEdgeDetectionFromNormal);
    ZEL_VALUE("RandomQuality", _randomQuality);
    ZEL_VALUE("UsePlane", _usePlane);
}

template<class Values> void ZelVisit(ZelVisGlowingData& record, Values&& values)
{
    ZEL_VALUE("Background.Activation", _activationOnBackground);
    ZEL_VALUE("Background.Coef", _effectCoefOnBackground);
    ZEL_VALUE("Background.NumPass", _numPassOnBackground);
    ZEL_VALUE("Background.Size", _effectSizeOnBackground);
    ZEL_VALUE("Scene.Activation", _activationOnScene);
    ZEL_VALUE("Scene.Coef", _effectCoefOnScene);
    ZEL_VALUE("Scene.NumPass", _numPassOnScene);
    ZEL_VALUE("Scene.Size", _effectSizeOnScene);
    ZEL_VALUE("Scene.BasicSpecularCoef", _basicSpecularCoef);
    ZEL_VALUE("Scene.GlowObjectCoef", _glowObjectsCoef);
}

template<class Values> void ZelVisit(ZelVisLightEnvData& record, Values&& values)
{
    ZEL_VALUE("Direction", _direction);
    ZEL_VALUE("Color", _color);
    ZEL_VALUE("Intensity", _intensity);
    ZEL_VALUE("DiffuseCoef", _kDiff);
    ZEL_VALUE("SpecularCoef", _kSpec);
    ZEL_VALUE("Shadow.Activation", _shadowActivation);
    ZEL_VALUE("Shadow.BlurType", _shadowBlurType);
    ZEL_VALUE("Shadow.BlurSize", _shadowBlurSize);
    ZEL_VALUE("Shadow.MapSize", _shadowMapSize);
    ZEL_VALUE("Shadow.Color", _shadowColor);
    ZEL_VALUE("GeometryActivation", _geometryActivation);
    ZEL_VALUE("InfluencedByPlane", _influencedByPlane);
}

template<class Values> void ZelVisit(ZelVisSunEnvData& record, Values&& values)
{
    ZEL_VALUE("VisuActivation", _visuActivation);
    ZEL_VALUE("Angle", _angle);
    ZEL_VALUE("AngleHalo", _angleHalo);
    ZEL_VALUE("ColorHalo", _colHalo);
}

template<class Values> void ZelVisit(ZelVisBackgroundEnvData& record, Values&& values)
{
    ZEL_VALUE("Direction", _direction);
    ZEL_VALUE("Color", _color);
}

template<class Values> void ZelVisit(ZelVisSkyEnvData& record, Values&& values)
{
    ZEL_VALUE("SkyLineType", _skyLineType);
    ZEL_VALUE("SkyLineRatio", _skyLineRatio);
    ZEL_VALUE("Color", _color);
    ZEL_VALUE("SkyLineColor", _skyLineCol);
    ZEL_VALUE("SkyIntensity", _skyIntensity);
}

template<class Values> void ZelVisit(ZelVisTexturedBackgroundEnvData& record, Values&& values)
{
    ZEL_VALUE("Top", _textureFiles[0]);
    ZEL_VALUE("Bottom", _textureFiles[1]);
    ZEL_VALUE("Front", _textureFiles[2]);
    ZEL_VALUE("Back", _textureFiles[3]);
    ZEL_VALUE("Right", _textureFiles[4]);
    ZEL_VALUE("Left", _textureFiles[5]);
}

template<class Values> void ZelVisit(ZelVisShaderBackgroundEnvData& record, Values&& values)
{
    ZEL_VALUE("ShaderFile", _shaderFile);
}

template<class Values> void ZelVisit(ZelVisTextured2DBackgroundEnvData& record, Values&& values)
{
    ZEL_VALUE("File", _textureFile);
}

template<class Values> void ZelVisit(ZelVisPlaneEnvData& record, Values&& values)
{
    ZEL_VALUE("Activation", _activation);
    ZEL_VALUE("Normal", _normal);
    ZEL_VALUE("Direction", _direction);
    ZEL_VALUE("PositionMode", _positionMode);
    ZEL_VALUE("Position", _origin);
    ZEL_VALUE("AltitudeRatio", _altitudeRatio);
    ZEL_VALUE("BackFaceActivation", _backFaceActivation);
    ZEL_VALUE("ColorAutomatic", _colorMode);
    ZEL_VALUE("FadingStrenght", _fadingStrength);
    ZEL_VALUE("RadialRatioFading", _radialRatioFading);
    ZEL_VALUE("Radius", _radius);
    ZEL_VALUE("RadiusRatio", _radiusRatio);
    ZEL_VALUE("Background/BackgroundGeneration", _backgroundGeneration);
    ZEL_VALUE("Background/SkyLineFading", _skyLineFading);
    ZEL_VALUE("Background/ColorBackground", _colorBackgound);
    ZEL_VALUE("Ground.Activation", _groundActivation);
    ZEL_VALUE("Ground/Color", _color);
    ZEL_VALUE("Ground/DiffuseCoef", _kDiff);
    ZEL_VALUE("Ground/AmbientCoef", _kAmb);
    ZEL_VALUE("Ground/LightActivation", _lightColorActivation);
    ZEL_VALUE("Ground/Mirror.Coef", _mirrorCoef);
    ZEL_VALUE("Ground/Mirror.Blurring.Distance", _mirrorBlur);
    ZEL_VALUE("Ground/Mirror.Blurring.Level", _mirrorBlurNum);
    ZEL_VALUE("Grid.Activation", _gridActivation);
    ZEL_VALUE("Grid.MainGrid/Num", _gridNum);
    ZEL_VALUE("Grid.MainGrid/Color", _gridCol);
    ZEL_VALUE("Grid/SubGrid.Num", _subGridNum);
    ZEL_VALUE("Grid/SubGrid.Color", _subGridCol);
}

template<class Values> void ZelVisit(ZelVisPlaneBasicTextureEnvData& record, Values&& values)
{
    ZEL_VALUE("Path", _texture);
    ZEL_VALUE("Rotate", _rotate);
    ZEL_VALUE("Scale", _scale);
    ZEL_VALUE("TranslateU", _translateU);
    ZEL_VALUE("TranslateV", _translateV);
}

template<class Values> void ZelVisit(ZelVisPlaneMultiTextureEnvData& record, Values&& values)
{
    ZEL_VALUE("Map.Path", _map._texture);
    ZEL_VALUE("Map.Rotate", _map._rotate);
    ZEL_VALUE("Map.Scale", _map._scale);
    ZEL_VALUE("Map.TranslateU", _map._translateU);
    ZEL_VALUE("Map.TranslateV", _map._translateV);
    ZEL_VALUE("Texture0.Path", _textures[0]._texture);
    ZEL_VALUE("Texture0.Rotate", _textures[0]._rotate);
    ZEL_VALUE("Texture0.Scale", _textures[0]._scale);
    ZEL_VALUE("Texture0.TranslateU", _textures[0]._translateU);
    ZEL_VALUE("Texture0.TranslateV", _textures[0]._translateV);
    ZEL_VALUE("Texture0.MirrorRatio", _mirrorRatio[0]);
    ZEL_VALUE("Texture1.Path", _textures[1]._texture);
    ZEL_VALUE("Texture1.Rotate", _textures[1]._rotate);
    ZEL_VALUE("Texture1.Scale", _textures[1]._scale);
    ZEL_VALUE("Texture1.TranslateU", _textures[1]._translateU);
    ZEL_VALUE("Texture1.TranslateV", _textures[1]._translateV);
    ZEL_VALUE("Texture1.MirrorRatio", _mirrorRatio[1]);
}

#undef ZEL_VALUE

// Values of all types as plain numbers or texts: `transfer` gets an array with its length, and what was read goes back.
template<class T, class Transfer> bool ZelTransfer(T& value, Transfer&& transfer) // numbers of all widths, enumerators
{
    unsigned int number = value;
    const bool done = transfer(&number, 1);
    value = T(number);
    return done;
}
template<class Transfer> bool ZelTransfer(float& value, Transfer&& transfer) { return transfer(&value, 1); }
template<class Transfer> bool ZelTransfer(ZelString& value, Transfer&& transfer) { return transfer(&value, 1); }
template<class Transfer> bool ZelTransfer(ZelMathPointf& value, Transfer&& transfer)
{
    return transfer(value.Data(), 3);
}
template<class Transfer> bool ZelTransfer(ZelMathDirectionf& value, Transfer&& transfer)
{
    float numbers[] = {value.x, value.y, value.z};
    const bool done = transfer(numbers, 3);
    value = ZelMathDirectionf(numbers[0], numbers[1], numbers[2]);
    return done;
}
template<class Transfer> bool ZelTransfer(ZelVisColorf& value, Transfer&& transfer)
{
    float numbers[] = {value.red, value.green, value.blue, value.alpha};
    const bool done = transfer(numbers, 4);
    value = ZelVisColorf(numbers[0], numbers[1], numbers[2], numbers[3]);
    return done;
}
template<class Transfer> bool ZelTransfer(ZelVisColor& value, Transfer&& transfer)
{
    unsigned int numbers[] = {value.red, value.green, value.blue, value.alpha};
    const bool done = transfer(numbers, 4);
    value = ZelVisColor(int(numbers[0]), int(numbers[1]), int(numbers[2]), int(numbers[3]));
    return done;
}

// The numbers of kinds in settings, by kind. Older releases leave out what has a last one.
inline constexpr unsigned int ZelStoredIlluminations[] = {3, 0, 1, 2}, ZelStoredBackgrounds[] = {0, 2, 1, 2, 3, 4};

inline ZelVisTexturedBackgroundEnvData ZelGetFiles(const ZelVisCubeMapEnvData& cubeMap)
{
    ZelVisTexturedBackgroundEnvData files;
    for (int i = 0; i < 6; ++i)
        if (cubeMap._images[i]) files._textureFiles[i] = cubeMap._images[i]->GetPathName();
    return files;
}

// Applications and damaged settings may name modes that there aren't.
inline ZelVisPlaneEnvData::ZelVisPositionMode ZelGetKnown(ZelVisPlaneEnvData::ZelVisPositionMode mode)
{
    return mode < 0 || mode > ZelVisPlaneEnvData::ZelVisPositionManualWithZBuffer
               ? ZelVisPlaneEnvData::ZelVisPositionAutomatic
               : mode;
}
inline ZelVisPlaneEnvData::ZelVisColorMode ZelGetKnown(ZelVisPlaneEnvData::ZelVisColorMode mode)
{
    return mode < 0 || mode > ZelVisPlaneEnvData::ZelVisBiColorManual ? ZelVisPlaneEnvData::ZelVisColorManual : mode;
}

// The whole environment. `out` gets each record with its class and its group of keys, what only settings need, and then
// the operation that an environment takes the records with; null: none does.
template<class Out> void ZelWriteEnvironment(const ZelVisInfiniteEnvironmentExtendedData& data, Out& out)
{
    out.Switch("OverloadBackground", "SetOverloadBg", data._overloadBackground);
    out.Switch("OverloadLights", "SetOverloadLights", data._overloadLights);

    out.Section("Global illumination");
    const ZelVisGIEnvExtendedData& illumination = data._globalIllumination;
    out.Record("ZelVisGlobalIlluminationEnvData", "GlobalIllumination.", illumination);
    out.Setting("GlobalIllumination.GIType", ZelStoredIlluminations[illumination.GetType()]);
    if (auto* uniform = illumination.GetUniformData()) out.Record("ZelVisUniformGIEnvData", "", *uniform);
    if (auto* lights = illumination.GetFacticeLightsData())
        out.Record("ZelVisFacticeLightsGIEnvData", "GlobalIllumination.FacticeLights/", *lights);
    if (auto* occlusion = illumination.GetSSAOData())
        out.Record("ZelVisSSAOGIEnvData", "GlobalIllumination.SSAO/", *occlusion);
    out.Call("SetGlobalIllumination");

    out.Section("Glow");
    out.Record("ZelVisGlowingData", "Glow.", data._glow);
    out.Call("SetGlow");

    out.Section("Lights");
    out.Setting("Lights/Num", unsigned(data._lights.size()));
    for (size_t i = 0; i < data._lights.size(); ++i) {
        const ZelVisLightEnvExtendedData& light = data._lights[i];
        const std::string group = "Lights/Light" + std::to_string(i) + ".";
        out.Record("ZelVisLightEnvData", group, light);
        out.Setting(group + "LightType", light.GetType());
        if (auto* sun = light.GetSunData()) out.Record("ZelVisSunEnvData", group + "Sun/", *sun);
        constexpr const char* calls[] = {"AddLight", "AddSun", "AddMinerLamp"};
        out.Call(calls[light.GetType()]);
    }

    out.Section("Backgrounds");
    out.Setting("Backgrounds/Num", unsigned(data._backgrounds.size()));
    for (size_t i = 0; i < data._backgrounds.size(); ++i) {
        const ZelVisBackgroundEnvExtendedData& background = data._backgrounds[i];
        const std::string group = "Backgrounds/Background" + std::to_string(i) + ".";
        out.Record("ZelVisBackgroundEnvData", group, background);
        out.Setting(group + "BackgroundType", ZelStoredBackgrounds[background.GetType()]);
        if (auto* sky = background.GetSkyData()) out.Record("ZelVisSkyEnvData", group + "Sky/", *sky);
        if (auto* cubeMap = background.GetCubeMapData())
            out.Record("ZelVisTexturedBackgroundEnvData", group + "CubeMap/", ZelGetFiles(*cubeMap));
        if (auto* files = background.GetTexturedData())
            out.Record("ZelVisTexturedBackgroundEnvData", group + "CubeMap/", *files);
        if (auto* shader = background.GetShaderData())
            out.Record("ZelVisShaderBackgroundEnvData", group + "ShaderSky/", *shader);
        if (auto* picture = background.GetTextured2DData())
            out.Setting(group + "Texture2D/File", picture->_textureFile);
        constexpr const char* calls[] = {"AddBasicBackground",    "AddTexturedBackground", "AddSky",
                                         "AddTexturedBackground", "AddShaderBackground",   nullptr};
        out.Call(calls[background.GetType()]);
        if (auto* shader = background.GetShaderData()) out.Parameters(i, group + "ShaderSky/", *shader->_params);
    }

    out.Section("Plane");
    const ZelVisPlaneEnvExtendedData& plane = data._plane;
    out.Record("ZelVisPlaneEnvData", "Plane.", plane);
    out.Call("SetPlane");
    out.Setting("Plane.Ground/Texture.Type", unsigned(plane.GetTextureType()));
    if (auto* one = plane.GetBasicTextureData())
        out.Record("ZelVisPlaneBasicTextureEnvData", "Plane.Ground/Texture.OneTexture/", *one);
    if (auto* two = plane.GetMultiTextureData())
        out.Record("ZelVisPlaneMultiTextureEnvData", "Plane.Ground/Texture.MultiTexture/", *two);
    if (plane.GetTextureType()) out.Call("SetPlaneTexture");
}
