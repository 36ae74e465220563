#include "kernel/environment/ZelVisInfiniteEnvironment.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentFactory.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"

#include <algorithm>

using Background = ZelVisBackgroundEnvExtendedData;
using Light = ZelVisLightEnvExtendedData;

namespace {
// Copies a record for the caller, if there is one.
template<class Record> HRESULT Give(const Record* record, Record& out)
{
    if (!record) return E_FAIL;
    out = *record;
    return S_OK;
}

template<class Item> const Item* Find(const std::vector<Item>& items, unsigned int index)
{
    return index < items.size() ? &items[index] : nullptr;
}

// The same for what an item has beyond its common values.
template<class Item, class Kind>
HRESULT Give(const std::vector<Item>& items, unsigned int index, const Kind* (Item::*get)() const, Kind& out)
{
    const Item* item = Find(items, index);
    return item ? Give((item->*get)(), out) : E_FAIL;
}
}

ZelVisInfiniteEnvironment::Materials::Materials() { ZelVisInfiniteEnvMaterialsManager::Instanciate(); }
ZelVisInfiniteEnvironment::Materials::~Materials() { ZelVisInfiniteEnvMaterialsManager::Release(); }

ZelVisInfiniteEnvironment* ZelVisInfiniteEnvironment::Create(const ZelString& name)
{
    if (name.IsEmpty() || name == "None") return nullptr;
    ZelString wanted = name;
    if (name == "Default") GetDefaultEnv(wanted);

    ZelVisInfiniteEnvironment* environment = ZelVisInfiniteEnvironmentFactory::Create(wanted);
    if (!environment) environment = CreateFromSettings(wanted);
    return environment || name == "Default" ? environment : new ZelVisInfiniteEnvironment(name);
}

ZelVisInfiniteEnvironment* ZelVisInfiniteEnvironment::Clone() const
{
    auto* const clone = CloneForFrames();
    for (ZelVisBackgroundEnvExtendedData& background : clone->m_data._backgrounds)
        if (ZelVisShaderBackgroundFullEnvData* const shader = background.GetShaderData())
            shader->_params = std::make_shared<std::vector<ZelVisShaderBackgroundFullEnvData::Param>>(*shader->_params);
    return clone;
}

ZelVisInfiniteEnvironment* ZelVisInfiniteEnvironment::CloneForFrames() const
{
    auto* clone = new ZelVisInfiniteEnvironment(m_data);
    clone->m_type = m_type;
    return clone;
}

void ZelVisInfiniteEnvironment::SetType(ZelVisInfiniteEnvType type)
{
    m_type = type;
    const bool isParallel = type == ZelVisParallelEnv, hasGravity = type == ZelVisGravityEnv;
    m_data.SetOverloadProjection(isParallel || hasGravity, isParallel ? ZelParallel : ZelPerspective);
    m_data.SetOverloadGravity(hasGravity, 1);
    SetModify();
}

void ZelVisInfiniteEnvironment::SetOverloadBg(int on)
{
    m_data._overloadBackground = on != 0;
    SetModify();
}

void ZelVisInfiniteEnvironment::SetOverloadLights(int on)
{
    m_data._overloadLights = on != 0;
    SetModify();
}

// --- All changes go through these ---

template<class Item> int ZelVisInfiniteEnvironment::Add(std::vector<Item>& items, const Item& item)
{
    items.push_back(item);
    SetModify();
    return int(items.size()) - 1;
}

template<class Part, class Record> void ZelVisInfiniteEnvironment::Change(Part& part, const Record& record)
{
    part.Modify(record);
    SetModify();
}

template<class Item, class Record>
HRESULT ZelVisInfiniteEnvironment::Change(std::vector<Item>& items, unsigned int index, const Record& record)
{
    if (index >= items.size()) return E_FAIL;
    Change(items[index], record);
    return S_OK;
}

// --- Backgrounds ---

int ZelVisInfiniteEnvironment::AddBasicBackground(const ZelVisBackgroundEnvData& data)
{
    return Add(m_data._backgrounds, Background(data));
}

int ZelVisInfiniteEnvironment::AddTexturedBackground(const ZelVisBackgroundEnvData& data, ZelTexturePixelImage** images)
{
    return images ? Add(m_data._backgrounds, Background(data, ZelVisCubeMapEnvData(images))) : -1;
}

int ZelVisInfiniteEnvironment::AddTexturedBackground(const ZelVisBackgroundEnvData& data,
                                                     const ZelVisTexturedBackgroundEnvData& files)
{
    return Add(m_data._backgrounds, Background(data, files));
}

int ZelVisInfiniteEnvironment::AddSky(const ZelVisBackgroundEnvData& data, const ZelVisSkyEnvData& sky)
{
    return Add(m_data._backgrounds, Background(data, sky));
}

int ZelVisInfiniteEnvironment::AddShaderBackground(const ZelVisBackgroundEnvData& data,
                                                   const ZelVisShaderBackgroundEnvData& shader)
{
    return Add(m_data._backgrounds, Background(data, ZelVisShaderBackgroundFullEnvData(shader._shaderFile)));
}

ZelVisBackgroundEnvData::ZelVisBackgroundType ZelVisInfiniteEnvironment::GetBackgroundType(unsigned int index) const
{
    const Background* item = Find(m_data._backgrounds, index);
    return item ? item->GetType() : ZelVisBackgroundEnvData::ZelVisBasicBackground;
}

HRESULT ZelVisInfiniteEnvironment::GetBackgroundData(unsigned int index, ZelVisBackgroundEnvData& data) const
{
    return Give<ZelVisBackgroundEnvData>(Find(m_data._backgrounds, index), data);
}

HRESULT ZelVisInfiniteEnvironment::GetBackgroundData(unsigned int index, ZelVisBackgroundEnvData& data,
                                                     ZelVisBackgroundEnvData::ZelVisBackgroundType& type) const
{
    if (Find(m_data._backgrounds, index)) type = GetBackgroundType(index);
    return GetBackgroundData(index, data);
}

HRESULT ZelVisInfiniteEnvironment::GetTexturedBackgroundData(unsigned int index,
                                                             ZelVisTexturedBackgroundEnvData& files) const
{
    return Give(m_data._backgrounds, index, &Background::GetTexturedData, files);
}

HRESULT ZelVisInfiniteEnvironment::GetSkyData(unsigned int index, ZelVisSkyEnvData& sky) const
{
    return Give(m_data._backgrounds, index, &Background::GetSkyData, sky);
}

HRESULT ZelVisInfiniteEnvironment::GetShaderBackgroundData(unsigned int index,
                                                           ZelVisShaderBackgroundEnvData& shader) const
{
    const Background* item = Find(m_data._backgrounds, index);
    return Give<ZelVisShaderBackgroundEnvData>(item ? item->GetShaderData() : nullptr, shader);
}

namespace {
// What a shader background answers, or E_FAIL for another kind.
template<class Backgrounds, class Ask> HRESULT AskShader(Backgrounds& backgrounds, unsigned int index, const Ask& ask)
{
    auto* const shader = index < backgrounds.size() ? backgrounds[index].GetShaderData() : nullptr;
    return shader ? ask(*shader) : E_FAIL;
}
}

HRESULT ZelVisInfiniteEnvironment::GetShaderBackgroundParam(unsigned int index, unsigned int i, ZelString& name) const
{
    return AskShader(m_data._backgrounds, index, [&](const auto& shader) { return shader.GetParam(i, name); });
}

HRESULT ZelVisInfiniteEnvironment::GetShaderBackgroundData(unsigned int index, const ZelString& name, float& x,
                                                           float& y, float& z, float& w) const
{
    return AskShader(m_data._backgrounds, index,
                     [&](const auto& shader) { return shader.GetParamValue(name, x, y, z, w); });
}

HRESULT ZelVisInfiniteEnvironment::GetShaderBackgroundData(unsigned int index, const ZelString& name,
                                                           ZelVisColorf& value) const
{
    return AskShader(m_data._backgrounds, index, [&](const auto& shader) { return shader.GetParamValue(name, value); });
}

HRESULT ZelVisInfiniteEnvironment::GetShaderBackgroundData(unsigned int index, const ZelString& name,
                                                           ZelString& value) const
{
    return AskShader(m_data._backgrounds, index, [&](const auto& shader) { return shader.GetParamValue(name, value); });
}

HRESULT ZelVisInfiniteEnvironment::ModifyShaderBackground(unsigned int index, const ZelString& name, float value)
{
    return AskShader(m_data._backgrounds, index, [&](auto& shader) { return shader.ModifyParamValue(name, value); });
}

HRESULT ZelVisInfiniteEnvironment::ModifyShaderBackground(unsigned int index, const ZelString& name,
                                                          const ZelVisColorf& value)
{
    return AskShader(m_data._backgrounds, index, [&](auto& shader) { return shader.ModifyParamValue(name, value); });
}

HRESULT ZelVisInfiniteEnvironment::ModifyShaderBackground(unsigned int index, const ZelString& name,
                                                          const ZelString& value)
{
    return AskShader(m_data._backgrounds, index, [&](auto& shader) { return shader.ModifyParamValue(name, value); });
}

HRESULT ZelVisInfiniteEnvironment::ModifyBackground(unsigned int index, const ZelVisBackgroundEnvData& data)
{
    return Change(m_data._backgrounds, index, data);
}

HRESULT ZelVisInfiniteEnvironment::ModifyTexturedBackground(unsigned int index,
                                                            const ZelVisTexturedBackgroundEnvData& files)
{
    return Change(m_data._backgrounds, index, files);
}

HRESULT ZelVisInfiniteEnvironment::ModifySky(unsigned int index, const ZelVisSkyEnvData& sky)
{
    return Change(m_data._backgrounds, index, sky);
}

void ZelVisInfiniteEnvironment::RemoveAllBackgrounds()
{
    m_data._backgrounds.clear();
    SetModify();
}

// --- Lights ---

int ZelVisInfiniteEnvironment::AddLight(const ZelVisLightEnvData& data)
{
    return Add(m_data._lights, Light(data, Light::ZelVisBasicLight));
}

int ZelVisInfiniteEnvironment::AddMinerLamp(const ZelVisLightEnvData& data)
{
    return Add(m_data._lights, Light(data, Light::ZelVisMinerLamp));
}

int ZelVisInfiniteEnvironment::AddSun(const ZelVisLightEnvData& data, const ZelVisSunEnvData& sun)
{
    Light light(data, Light::ZelVisSun);
    light.Modify(sun);
    return Add(m_data._lights, light);
}

ZelVisLightEnvData::ZelVisLightType ZelVisInfiniteEnvironment::GetLightType(unsigned int index) const
{
    const Light* light = Find(m_data._lights, index);
    return light ? light->GetType() : Light::ZelVisBasicLight;
}

HRESULT ZelVisInfiniteEnvironment::GetLightData(unsigned int index, ZelVisLightEnvData& data) const
{
    return Give<ZelVisLightEnvData>(Find(m_data._lights, index), data);
}

HRESULT ZelVisInfiniteEnvironment::GetLightData(unsigned int index, ZelVisLightEnvData& data,
                                                ZelVisLightEnvData::ZelVisLightType& type) const
{
    if (Find(m_data._lights, index)) type = GetLightType(index);
    return GetLightData(index, data);
}

HRESULT ZelVisInfiniteEnvironment::GetSunData(unsigned int index, ZelVisSunEnvData& sun) const
{
    return Give(m_data._lights, index, &Light::GetSunData, sun);
}

HRESULT ZelVisInfiniteEnvironment::ModifyLight(unsigned int index, const ZelVisLightEnvData& data)
{
    return Change(m_data._lights, index, data);
}

HRESULT ZelVisInfiniteEnvironment::ModifySun(unsigned int index, const ZelVisSunEnvData& sun)
{
    return Change(m_data._lights, index, sun);
}

void ZelVisInfiniteEnvironment::RemoveAllLights()
{
    m_data._lights.clear();
    SetModify();
}

// --- Global illumination and glow ---

void ZelVisInfiniteEnvironment::ActivateGlobalIllumination(int on)
{
    m_data._globalIllumination._activation = on != 0;
    SetModify();
}

void ZelVisInfiniteEnvironment::SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data)
{
    Change(m_data._globalIllumination, data);
}

void ZelVisInfiniteEnvironment::SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data,
                                                      const ZelVisUniformGIEnvData& kind)
{
    m_data._globalIllumination.Modify(data);
    Change(m_data._globalIllumination, kind);
}

void ZelVisInfiniteEnvironment::SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data,
                                                      const ZelVisFacticeLightsGIEnvData& kind)
{
    m_data._globalIllumination.Modify(data);
    Change(m_data._globalIllumination, kind);
}

void ZelVisInfiniteEnvironment::SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data,
                                                      const ZelVisSSAOGIEnvData& kind)
{
    m_data._globalIllumination.Modify(data);
    Change(m_data._globalIllumination, kind);
}

HRESULT ZelVisInfiniteEnvironment::GetGlobalIllumination(ZelVisGlobalIlluminationEnvData& data) const
{
    return Give<ZelVisGlobalIlluminationEnvData>(&m_data._globalIllumination, data);
}

HRESULT ZelVisInfiniteEnvironment::GetGlobalIllumination(ZelVisGlobalIlluminationEnvData& data,
                                                         ZelVisGlobalIlluminationEnvData::ZelVisGIType& type) const
{
    type = GetGlobalIlluminationType();
    return GetGlobalIllumination(data);
}

HRESULT ZelVisInfiniteEnvironment::GetUniformGIData(ZelVisUniformGIEnvData& kind) const
{
    return Give(m_data._globalIllumination.GetUniformData(), kind);
}

HRESULT ZelVisInfiniteEnvironment::GetFacticeLightsGIData(ZelVisFacticeLightsGIEnvData& kind) const
{
    return Give(m_data._globalIllumination.GetFacticeLightsData(), kind);
}

HRESULT ZelVisInfiniteEnvironment::GetSSAOGIData(ZelVisSSAOGIEnvData& kind) const
{
    return Give(m_data._globalIllumination.GetSSAOData(), kind);
}

void ZelVisInfiniteEnvironment::SetGlow(const ZelVisGlowingData& glow)
{
    m_data._glow = glow;
    SetModify();
}

HRESULT ZelVisInfiniteEnvironment::GetGlow(ZelVisGlowingData& glow) const { return Give(&m_data._glow, glow); }

// --- The ground ---

void ZelVisInfiniteEnvironment::SetPlane(const ZelVisPlaneEnvData& data) { Change(m_data._plane, data); }

HRESULT ZelVisInfiniteEnvironment::GetPlaneData(ZelVisPlaneEnvData& data) const
{
    return Give<ZelVisPlaneEnvData>(&m_data._plane, data);
}

void ZelVisInfiniteEnvironment::RemovePlane()
{
    m_data._plane._activation = 0;
    SetModify();
}

void ZelVisInfiniteEnvironment::SetPlaneTexture(const ZelVisPlaneBasicTextureEnvData& texture)
{
    m_data._plane.ModifyTexture(texture);
    SetModify();
}

void ZelVisInfiniteEnvironment::SetPlaneTexture(const ZelVisPlaneMultiTextureEnvData& texture)
{
    m_data._plane.ModifyTexture(texture);
    SetModify();
}

HRESULT ZelVisInfiniteEnvironment::GetPlaneTextureData(ZelVisPlaneBasicTextureEnvData& texture) const
{
    return Give(m_data._plane.GetBasicTextureData(), texture);
}

HRESULT ZelVisInfiniteEnvironment::GetPlaneTextureData(ZelVisPlaneMultiTextureEnvData& texture) const
{
    return Give(m_data._plane.GetMultiTextureData(), texture);
}

void ZelVisInfiniteEnvironment::RemovePlaneTexture()
{
    m_data._plane.RemoveTexture();
    SetModify();
}

// --- Stacks ---

void ZelVisInfiniteEnvironment::ApplicateOverload(const ZelVisInfiniteEnvironmentOverload& overload)
{
    overload.ApplicateOverload(m_data);
}

l_ZelVisInfiniteEnvironment*
ZelVisInfiniteEnvironment::Generate(ZelSupport& support, l_ZelVisInfiniteEnvironment* previous, unsigned int& flags)
{
    return l_ZelVisInfiniteEnvironment::Create(m_data, support, previous, flags);
}
