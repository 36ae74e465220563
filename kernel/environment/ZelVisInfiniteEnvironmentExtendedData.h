// All that an environment consists of. Overloads change a copy of it, and what frames draw is built from it. Each item
// is the record that applications know, with its kind and what that kind adds.
#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/ZelVisGlowingData.h"
#include "kernel/core/ZelVisSSAOGIEnvData.h"
#include "kernel/environment/ZelVisBackgroundEnvData.h"
#include "kernel/environment/ZelVisGlobalIlluminationEnvData.h"
#include "kernel/environment/ZelVisLightEnvData.h"
#include "kernel/environment/ZelVisPlaneEnvData.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/viewpoints/ZelViewpointTypes.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <memory>
#include <optional>
#include <variant>
#include <vector>

// Six pictures in the order of the file names; some may be null.
class ZelVisCubeMapEnvData : public ZelVisBackgroundEnvAdditionalData {
public:
    explicit ZelVisCubeMapEnvData(ZelTexturePixelImage* const* images);

    zel::UseRef<ZelTexturePixelImage> _images[6];
};

// A shader background with the material made from its file, and with values for the shader's parameters. Copies share
// both, so that a changed value shows in the next frame; environments that are cloned for callers get values of their
// own.
class ZelVisShaderBackgroundFullEnvData : public ZelVisShaderBackgroundEnvData {
public:
    using Value = std::variant<float, ZelVisColorf, ZelString>; // texts are only kept: no shader takes them
    explicit ZelVisShaderBackgroundFullEnvData(const ZelString& shaderFile);

    HRESULT GetParam(unsigned int i, ZelString& name) const; // E_FAIL past the last one
    // E_FAIL: it has no value, or one of another type.
    template<class T> HRESULT GetParamValue(const ZelString& name, T& value) const
    {
        const Value* const found = FindValue(name);
        const T* const typed = found ? std::get_if<T>(found) : nullptr;
        if (typed) value = *typed;
        return typed ? S_OK : E_FAIL;
    }
    // A colour, or a number in the first one.
    HRESULT GetParamValue(const ZelString& name, float& x, float& y, float& z, float& w) const;
    HRESULT ModifyParamValue(const ZelString& name, const Value& value); // E_FAIL: no such shader
    void SetParamValue(const ZelString& name, const Value& value);       // also of one that isn't there yet

    struct Param {
        ZelString name;
        Value value;
    };
    std::shared_ptr<std::vector<Param>> _params = std::make_shared<std::vector<Param>>();
    zel::UseRef<ZelGraphicMaterial> _material; // null: no such shader

private:
    Value* FindValue(const ZelString& name) const;
};

class ZelVisBackgroundEnvExtendedData : public ZelVisBackgroundEnvData {
    // The place of a record is its kind.
    std::variant<std::monostate, ZelVisCubeMapEnvData, ZelVisSkyEnvData, ZelVisTexturedBackgroundEnvData,
                 ZelVisShaderBackgroundFullEnvData, ZelVisTextured2DBackgroundEnvData>
        m_data;
    unsigned int m_priority = 0;

public:
    explicit ZelVisBackgroundEnvExtendedData(const ZelVisBackgroundEnvData& data) : ZelVisBackgroundEnvData(data) {}
    template<class Kind> ZelVisBackgroundEnvExtendedData(const ZelVisBackgroundEnvData& data, const Kind& kind)
        : ZelVisBackgroundEnvData(data), m_data(kind)
    {
    }

    ZelVisBackgroundType GetType() const { return ZelVisBackgroundType(m_data.index()); }
    // Null for other kinds.
    const ZelVisCubeMapEnvData* GetCubeMapData() const { return std::get_if<1>(&m_data); }
    const ZelVisSkyEnvData* GetSkyData() const { return std::get_if<2>(&m_data); }
    const ZelVisTexturedBackgroundEnvData* GetTexturedData() const { return std::get_if<3>(&m_data); }
    const ZelVisShaderBackgroundFullEnvData* GetShaderData() const { return std::get_if<4>(&m_data); }
    ZelVisShaderBackgroundFullEnvData* GetShaderData() { return std::get_if<4>(&m_data); }
    const ZelVisTextured2DBackgroundEnvData* GetTextured2DData() const { return std::get_if<5>(&m_data); }
    void Modify(const ZelVisBackgroundEnvData& data) { ZelVisBackgroundEnvData::operator=(data); }
    template<class Kind> void Modify(const Kind& data) { m_data = data; } // the kind follows
    void ModifyToBasic() { m_data = {}; }

    void SetPriority(unsigned int priority) { m_priority = priority; }
    unsigned int GetPriority() const { return m_priority; } // higher ones lie before lower ones
};

class ZelVisLightEnvExtendedData : public ZelVisLightEnvData {
    ZelVisLightType m_type;
    std::optional<ZelVisSunEnvData> m_sun;

public:
    ZelVisLightEnvExtendedData(const ZelVisLightEnvData& data, ZelVisLightType type);

    ZelVisLightType GetType() const { return m_type; }
    const ZelVisSunEnvData* GetSunData() const { return m_sun ? &*m_sun : nullptr; }
    void Modify(const ZelVisLightEnvData& data) { ZelVisLightEnvData::operator=(data); }
    void Modify(const ZelVisSunEnvData& data); // makes it a sun
};

class ZelVisPlaneEnvExtendedData : public ZelVisPlaneEnvData {
    std::variant<std::monostate, ZelVisPlaneBasicTextureEnvData, ZelVisPlaneMultiTextureEnvData> m_texture;
    std::vector<ZelVisPlaneEnvExtendedData> m_gridPlane; // at most one

public:
    ZelMathVector2Df _deltaPosition; // within the plane
    float _gridStepSize = 0;         // 0: from the number of steps
    bool _shadowsAllowed = true;
    bool _gridClipping = false;
    zel::Bits<8> _gridWidth = 1, _subGridWidth = 1;
    zel::Bits<8> _gridLineType = 1, _subGridLineType = 1;
    bool _tilePrinting = false;

    void Modify(const ZelVisPlaneEnvData& data) { ZelVisPlaneEnvData::operator=(data); }
    // Names of files become full paths where they are found.
    void ModifyTexture(const ZelVisPlaneBasicTextureEnvData& texture);
    void ModifyTexture(const ZelVisPlaneMultiTextureEnvData& texture);
    void RemoveTexture() { m_texture = {}; }
    int GetTextureType() const { return int(m_texture.index()); } // 0: none, 1: one, 2: a map with two
    const ZelVisPlaneBasicTextureEnvData* GetBasicTextureData() const { return std::get_if<1>(&m_texture); }
    const ZelVisPlaneMultiTextureEnvData* GetMultiTextureData() const { return std::get_if<2>(&m_texture); }

    // The plane of a grid with a place of its own; made from this one when asked for.
    ZelVisPlaneEnvExtendedData* GridOverload(unsigned int create);
    const ZelVisPlaneEnvExtendedData* GetGridOverload() const { return IsGridOverload() ? &m_gridPlane[0] : nullptr; }
    int IsGridOverload() const { return !m_gridPlane.empty(); }
};

class ZelVisGIEnvExtendedData : public ZelVisGlobalIlluminationEnvData {
    std::variant<std::monostate, ZelVisUniformGIEnvData, ZelVisFacticeLightsGIEnvData, ZelVisSSAOGIEnvData> m_data;

public:
    ZelVisGIType GetType() const { return ZelVisGIType(m_data.index()); }
    const ZelVisUniformGIEnvData* GetUniformData() const { return std::get_if<1>(&m_data); }
    const ZelVisFacticeLightsGIEnvData* GetFacticeLightsData() const { return std::get_if<2>(&m_data); }
    const ZelVisSSAOGIEnvData* GetSSAOData() const { return std::get_if<3>(&m_data); }
    ZelVisSSAOGIEnvData* GetSSAOData() { return std::get_if<3>(&m_data); }
    void Modify(const ZelVisGlobalIlluminationEnvData& data) { ZelVisGlobalIlluminationEnvData::operator=(data); }
    template<class Kind> void Modify(const Kind& data) { m_data = data; } // the kind follows
};

class ZelVisInfiniteEnvironmentExtendedData {
public:
    int _version = -1; // of the settings that it was read from
    ZelString _name, _infoName;

    // What it imposes on its support: a projection, gravity, and its own backgrounds and lights.
    void SetOverloadProjection(int on, ZelProjectionType type);
    void SetOverloadGravity(int on, int gravity);
    ZelProjectionType _projection = ZelPerspective;
    bool _overloadProjection = false;
    bool _gravity = true;
    bool _overloadGravity = false;
    bool _overloadBackground = true;
    bool _overloadLights = true;

    std::vector<ZelVisBackgroundEnvExtendedData> _backgrounds;
    std::vector<ZelVisLightEnvExtendedData> _lights;
    ZelVisPlaneEnvExtendedData _plane;
    ZelVisGIEnvExtendedData _globalIllumination;
    ZelVisGlowingData _glow;
};
