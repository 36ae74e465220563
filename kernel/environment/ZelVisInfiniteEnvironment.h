#pragma once

#include "kernel/environment/VisEnvironmentSource.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"

class ZelSupport;
class ZelUnicodeString;
class ZelVisInfiniteEnvironmentOverload;
class l_ZelVisInfiniteEnvironment;

// What surrounds a scene: backgrounds, lights, the ground and global illumination. Supports that show it follow every
// change. Items have the index that adding them answered; a getter answers E_FAIL for a wrong index or kind.
class ZelVisInfiniteEnvironment : public zel::VisEnvironmentSource {
    ZEL_CLASS(ZelVisInfiniteEnvironment, ZelVizBaseIUnknown)
    // What a view is held to: nothing, a parallel projection, or a perspective one with gravity.
    enum ZelVisInfiniteEnvType : int { ZelVisFreeEnv = 0, ZelVisParallelEnv = 1, ZelVisGravityEnv = 2 };

    // For the caller. A new one is grey, with a grid; solids look flat until it gets lights.
    static ZelVisInfiniteEnvironment* Create() { return new ZelVisInfiniteEnvironment("Custom"); }
    // Predefined, or kept in the settings, or else new with that name; null for "None" or an empty name.
    static ZelVisInfiniteEnvironment* Create(const ZelString& name);
    explicit ZelVisInfiniteEnvironment(const ZelString& name) { m_data._name = name; }
    explicit ZelVisInfiniteEnvironment(const ZelVisInfiniteEnvironmentExtendedData& data) : m_data(data) {}
    ZelVisInfiniteEnvironment* Clone() const;          // shown by nobody
    ZelVisInfiniteEnvironment* CloneForFrames() const; // with the parameters that shader backgrounds have here

    const ZelString& GetID() const { return m_data._name; }
    const ZelString& GetName() const { return m_data._name; }
    const ZelString& GetInfoName() const { return m_data._infoName; } // to show to users
    void SetInfoName(const ZelString& name) { m_data._infoName = name; }
    int GetVersion() const { return m_data._version; }
    void SetVersion(const int& version) { m_data._version = version; }
    ZelVisInfiniteEnvType GetType() const { return m_type; }
    void SetType(ZelVisInfiniteEnvType type);

    // --- What it leaves to the support, and what it shows ---
    int IsDefaultProjectionActivated() const { return m_data._overloadProjection; } // 1: it imposes its own
    int IsDefaultGravityActivated() const { return m_data._overloadGravity; }       // the same
    int IsDefaultBackgroundActivated() const { return !m_data._overloadBackground; }
    int IsDefaultLightsActivated() const { return !m_data._overloadLights; }
    int IsMirroringActivated() const { return m_data._plane._mirrorCoef > 0; }
    int IsGlowingActivated() const { return m_data._glow._activationOnBackground || m_data._glow._activationOnScene; }
    int IsGlobalIlluminationActivated() const { return int(m_data._globalIllumination._activation); }
    void SetOverloadBg(int on);
    void SetOverloadLights(int on);

    // --- Backgrounds; the adding operations answer the index ---
    int AddBasicBackground(const ZelVisBackgroundEnvData& data);
    int AddTexturedBackground(const ZelVisBackgroundEnvData& data, ZelTexturePixelImage** images); // six
    int AddTexturedBackground(const ZelVisBackgroundEnvData& data, const ZelVisTexturedBackgroundEnvData& files);
    int AddSky(const ZelVisBackgroundEnvData& data, const ZelVisSkyEnvData& sky);
    int AddShaderBackground(const ZelVisBackgroundEnvData& data, const ZelVisShaderBackgroundEnvData& shader);
    ZelVisBackgroundEnvData::ZelVisBackgroundType GetBackgroundType(unsigned int index) const;
    HRESULT GetBackgroundData(unsigned int index, ZelVisBackgroundEnvData& data) const;
    HRESULT GetBackgroundData(unsigned int index, ZelVisBackgroundEnvData& data,
                              ZelVisBackgroundEnvData::ZelVisBackgroundType& type) const;
    HRESULT GetTexturedBackgroundData(unsigned int index, ZelVisTexturedBackgroundEnvData& files) const;
    HRESULT GetSkyData(unsigned int index, ZelVisSkyEnvData& sky) const;
    HRESULT GetShaderBackgroundData(unsigned int index, ZelVisShaderBackgroundEnvData& shader) const;
    // The parameters of a shader by position, and their values: a colour or number, a colour, a text.
    HRESULT GetShaderBackgroundParam(unsigned int index, unsigned int i, ZelString& name) const;
    HRESULT GetShaderBackgroundData(unsigned int index, const ZelString& name, float& x, float& y, float& z,
                                    float& w) const;
    HRESULT GetShaderBackgroundData(unsigned int index, const ZelString& name, ZelVisColorf& value) const;
    HRESULT GetShaderBackgroundData(unsigned int index, const ZelString& name, ZelString& value) const;
    HRESULT ModifyBackground(unsigned int index, const ZelVisBackgroundEnvData& data);
    HRESULT ModifyTexturedBackground(unsigned int index, const ZelVisTexturedBackgroundEnvData& files);
    HRESULT ModifySky(unsigned int index, const ZelVisSkyEnvData& sky);
    // For a "uniform" of the shader, "float" or "vec4". The next frame shows it; nobody is told to draw one.
    HRESULT ModifyShaderBackground(unsigned int index, const ZelString& name, float value);
    HRESULT ModifyShaderBackground(unsigned int index, const ZelString& name, const ZelVisColorf& value);
    HRESULT ModifyShaderBackground(unsigned int index, const ZelString& name, const ZelString& value);
    void RemoveAllBackgrounds();

    // --- Lights ---
    int AddLight(const ZelVisLightEnvData& data);
    int AddMinerLamp(const ZelVisLightEnvData& data);
    int AddSun(const ZelVisLightEnvData& data, const ZelVisSunEnvData& sun);
    ZelVisLightEnvData::ZelVisLightType GetLightType(unsigned int index) const;
    HRESULT GetLightData(unsigned int index, ZelVisLightEnvData& data) const;
    HRESULT GetLightData(unsigned int index, ZelVisLightEnvData& data, ZelVisLightEnvData::ZelVisLightType& type) const;
    HRESULT GetSunData(unsigned int index, ZelVisSunEnvData& sun) const;
    HRESULT ModifyLight(unsigned int index, const ZelVisLightEnvData& data);
    HRESULT ModifySun(unsigned int index, const ZelVisSunEnvData& sun); // makes it a sun
    void RemoveAllLights();

    // --- Global illumination and glow ---
    ZelVisGlobalIlluminationEnvData::ZelVisGIType GetGlobalIlluminationType() const
    {
        return m_data._globalIllumination.GetType();
    }
    void ActivateGlobalIllumination(int on);
    void SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data);
    void SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data, const ZelVisUniformGIEnvData& kind);
    void SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data, const ZelVisFacticeLightsGIEnvData& kind);
    // Shown by a ZelPassSSAO that the application adds.
    void SetGlobalIllumination(const ZelVisGlobalIlluminationEnvData& data, const ZelVisSSAOGIEnvData& kind);
    HRESULT GetGlobalIllumination(ZelVisGlobalIlluminationEnvData& data) const;
    HRESULT GetGlobalIllumination(ZelVisGlobalIlluminationEnvData& data,
                                  ZelVisGlobalIlluminationEnvData::ZelVisGIType& type) const;
    HRESULT GetUniformGIData(ZelVisUniformGIEnvData& kind) const;
    HRESULT GetFacticeLightsGIData(ZelVisFacticeLightsGIEnvData& kind) const;
    HRESULT GetSSAOGIData(ZelVisSSAOGIEnvData& kind) const;
    void SetGlow(const ZelVisGlowingData& glow); // shown by a ZelPassGlowing that the application adds
    HRESULT GetGlow(ZelVisGlowingData& glow) const;

    // --- The ground ---
    void SetPlane(const ZelVisPlaneEnvData& data);
    void SetPlaneTexture(const ZelVisPlaneBasicTextureEnvData& texture);
    void SetPlaneTexture(const ZelVisPlaneMultiTextureEnvData& texture);
    HRESULT GetPlaneData(ZelVisPlaneEnvData& data) const;
    HRESULT GetPlaneTextureData(ZelVisPlaneBasicTextureEnvData& texture) const;
    HRESULT GetPlaneTextureData(ZelVisPlaneMultiTextureEnvData& texture) const;
    int GetPlaneTextureType() const { return m_data._plane.GetTextureType(); }
    void RemovePlane(); // its other values stay
    void RemovePlaneTexture();

    // --- The user's own environments, in settings that a name without dots can choose. Answers: 1, or 0 on failure ---
    int ReadFromSettings(const ZelString& name, const ZelString& repository); // adds to the lights and backgrounds
    // In place of the one with that name. 0, too, when all is written but images of the sky, which have no file.
    int WriteToSettings(const ZelString& name, const ZelString& repository);
    int SaveToSettings(const ZelString& name) { return WriteToSettings(name, {}); }
    static ZelVisInfiniteEnvironment* CreateFromSettings(const ZelString& name); // null when there is none
    static int IsPresentInSettings(const ZelString& name);
    static HRESULT GetCustomEnvNameFromSettings(unsigned int i, ZelString& name, ZelString& infoName);
    static void DeleteEnvInSettings(const ZelString& name);
    static void DeleteAllEnvInSettings();
    static void SetDefaultEnv(const ZelString& name);
    static void GetDefaultEnv(ZelString& name);
    // The statements that build it, for whoever adds it to those that come with the system.
    void DumpCCode(ZelUnicodeString& out) const;

    // --- For the stacks that show it ---
    void ApplicateOverload(const ZelVisInfiniteEnvironmentOverload& overload);
    // What frames draw, for the caller. It takes over what it can of the previous one; flags: 1 when mirrors changed.
    l_ZelVisInfiniteEnvironment* Generate(ZelSupport& support, l_ZelVisInfiniteEnvironment* previous,
                                          unsigned int& flags);

private:
    // All changes go through these.
    template<class Item> int Add(std::vector<Item>& items, const Item& item);
    template<class Part, class Record> void Change(Part& part, const Record& record);
    template<class Item, class Record>
    HRESULT Change(std::vector<Item>& items, unsigned int index, const Record& record);

    struct Materials { // the materials that environments share live as long as any of them
        Materials();
        ~Materials();
    } m_materials;
    ZelVisInfiniteEnvironmentExtendedData m_data;
    ZelVisInfiniteEnvType m_type = ZelVisFreeEnv;
};
