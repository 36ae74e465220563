#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/effects/ZelVisMaterialServices.h"

#include <algorithm>

using namespace zel;

ZelVisCubeMapEnvData::ZelVisCubeMapEnvData(ZelTexturePixelImage* const* images)
{
    for (int i = 0; i < 6; ++i) _images[i] = UseRef<ZelTexturePixelImage>::Share(images[i]);
}

ZelVisShaderBackgroundFullEnvData::ZelVisShaderBackgroundFullEnvData(const ZelString& shaderFile)
{
    _shaderFile = shaderFile;
    if (ZelVisInfiniteEnvMaterialsManager* const materials = ZelVisInfiniteEnvMaterialsManager::Get())
        _material = UseRef<ZelGraphicMaterial>::Take(materials->GetShaderMaterial(shaderFile, 1));
}

ZelVisShaderBackgroundFullEnvData::Value* ZelVisShaderBackgroundFullEnvData::FindValue(const ZelString& name) const
{
    const auto found =
        std::find_if(_params->begin(), _params->end(), [&](const Param& param) { return param.name == name; });
    return found == _params->end() ? nullptr : &found->value;
}

HRESULT ZelVisShaderBackgroundFullEnvData::GetParam(unsigned int i, ZelString& name) const
{
    if (i >= _params->size()) return E_FAIL;
    name = (*_params)[i].name;
    return S_OK;
}

HRESULT ZelVisShaderBackgroundFullEnvData::GetParamValue(const ZelString& name, float& x, float& y, float& z,
                                                         float& w) const
{
    if (ZelVisColorf color(0, 0, 0, 0); GetParamValue(name, color) == S_OK) {
        x = color.red, y = color.green, z = color.blue, w = color.alpha;
        return S_OK;
    }
    if (GetParamValue(name, x) != S_OK) return E_FAIL;
    y = z = w = 0;
    return S_OK;
}

HRESULT ZelVisShaderBackgroundFullEnvData::ModifyParamValue(const ZelString& name, const Value& value)
{
    if (!_material) return E_FAIL;
    SetParamValue(name, value);
    return S_OK;
}

void ZelVisShaderBackgroundFullEnvData::SetParamValue(const ZelString& name, const Value& value)
{
    if (Value* const known = FindValue(name))
        *known = value;
    else
        _params->push_back({name, value});
}

ZelVisLightEnvExtendedData::ZelVisLightEnvExtendedData(const ZelVisLightEnvData& data, ZelVisLightType type)
    : ZelVisLightEnvData(data), m_type(type)
{
    if (type != ZelVisMinerLamp) return;
    _geometryActivation = 1;
    _influencedByPlane = _shadowActivation = 0;
}

void ZelVisLightEnvExtendedData::Modify(const ZelVisSunEnvData& data)
{
    m_type = ZelVisSun;
    m_sun = data;
}

void ZelVisPlaneEnvExtendedData::ModifyTexture(const ZelVisPlaneBasicTextureEnvData& texture)
{
    ZelVisPlaneBasicTextureEnvData found = texture;
    ZelVisMaterialServices::FindTextureFullPath(found._texture, ZelVisMaterialServices::Texture);
    m_texture = found;
}

void ZelVisPlaneEnvExtendedData::ModifyTexture(const ZelVisPlaneMultiTextureEnvData& texture)
{
    ZelVisPlaneMultiTextureEnvData found = texture;
    for (ZelVisPlaneBasicTextureEnvData* one : {&found._map, &found._textures[0], &found._textures[1]})
        ZelVisMaterialServices::FindTextureFullPath(one->_texture, ZelVisMaterialServices::ConvertedTexture);
    m_texture = found;
}

ZelVisPlaneEnvExtendedData* ZelVisPlaneEnvExtendedData::GridOverload(unsigned int create)
{
    if (m_gridPlane.empty() && create) {
        ZelVisPlaneEnvExtendedData grid = *this;
        grid._activation = 1;
        grid._radiusRatio = 1;
        grid._shadowsAllowed = false;
        grid._mirrorCoef = grid._mirrorBlur = 0;
        grid._groundActivation = 0;
        grid.RemoveTexture();
        m_gridPlane.push_back(grid);
    }
    return m_gridPlane.empty() ? nullptr : &m_gridPlane[0];
}

void ZelVisInfiniteEnvironmentExtendedData::SetOverloadProjection(int on, ZelProjectionType type)
{
    _overloadProjection = on != 0;
    _projection = type;
}

void ZelVisInfiniteEnvironmentExtendedData::SetOverloadGravity(int on, int gravity)
{
    _overloadGravity = on != 0;
    _gravity = gravity != 0;
}
