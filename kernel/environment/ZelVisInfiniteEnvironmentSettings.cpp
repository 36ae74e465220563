#include "kernel/environment/ZelVisEnvironmentKeys.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "platform/settings/ZelSysPreferenceRepository.h"

#include <algorithm>

using Repository = ZelSysPreferenceRepository;
using ColorMode = ZelVisPlaneEnvData::ZelVisColorMode;
using Shader = ZelVisShaderBackgroundFullEnvData;

namespace {
constexpr const char* s_defaultKey = "DefaultEnvironment.Name";
constexpr unsigned int s_version = 4;
constexpr unsigned int s_mostItems = 1024; // damaged settings may name any number
constexpr int s_colorModes[] = {1, 0, 2};  // as they are stored, and back

Repository* Open(const ZelString& name = {})
{
    return Repository::GetPreferenceRepository(name.IsEmpty() ? "VisInfiniteEnvironment_CustomEnv" : name);
}

template<class T> bool Get(Repository& repository, const std::string& path, T* values, int count)
{
    return repository.ReadPreference(path.c_str(), values, count) != 0;
}
bool Get(Repository& repository, const std::string& path, ZelString* text, int)
{
    return repository.ReadPreference(path.c_str(), text) != 0;
}
template<class T> bool Put(Repository& repository, const std::string& path, const T* values, int count)
{
    return repository.WritePreference(path.c_str(), values, count) != 0;
}
bool Put(Repository& repository, const std::string& path, const ZelString* text, int)
{
    return repository.WritePreference(path.c_str(), text) != 0;
}

// The settings of one environment.
class Tree {
public:
    Tree(Repository& repository, const ZelString& name) : m_repository(repository), m_root(name + ".") {}
    unsigned int version = s_version;

    template<class T> bool Read(const std::string& key, T& value)
    {
        return ZelTransfer(value,
                           [&](auto* values, int count) { return Get(m_repository, GetPath(key), values, count); });
    }
    bool Read(const std::string& key, ColorMode& mode)
    {
        int stored = ZelVisPlaneEnvData::ZelVisBiColorManual;
        const bool isThere = Get(m_repository, GetPath(key), &stored, 1);
        mode = stored == 0 || stored == 1 ? ColorMode(s_colorModes[stored]) : ZelVisPlaneEnvData::ZelVisBiColorManual;
        return isThere;
    }
    unsigned int ReadNumber(const std::string& key, unsigned int absent)
    {
        Read(key, absent);
        return absent;
    }
    template<class Record> Record ReadRecord(const std::string& group, Record record = {})
    {
        ZelVisit(record, [&](const char* key, const char*, auto& value) { Read(group + key, value); });
        return record;
    }

    // --- What an environment writes itself to ---
    void Section(const char*) {}
    void Call(const char*) {}
    void Switch(const char* key, const char*, bool isOn) { Setting(key, unsigned(isOn)); }
    template<class T> void Record(const char*, const std::string& group, T record)
    {
        ZelVisit(record, [&](const char* key, const char*, auto& value) { Setting(group + key, value); });
    }
    template<class T> void Setting(const std::string& key, T value)
    {
        isWritten &=
            ZelTransfer(value, [&](auto* values, int count) { return Put(m_repository, GetPath(key), values, count); });
    }
    void Setting(const std::string& key, ColorMode mode)
    {
        isWritten &= Put(m_repository, GetPath(key), &s_colorModes[ZelGetKnown(mode)], 1);
    }
    void Setting(const std::string& key, ZelVisPlaneEnvData::ZelVisPositionMode mode)
    {
        Setting(key, unsigned(ZelGetKnown(mode)));
    }
    void Parameters(size_t, const std::string& group, const std::vector<Shader::Param>& params)
    {
        for (size_t i = 0; i < params.size(); ++i) {
            const std::string param = group + "Param" + std::to_string(i) + ".";
            Setting(param + "Name", params[i].name);
            Setting(param + "Type", unsigned(params[i].value.index() + 1));
            std::visit([&](const auto& value) { Setting(param + "Value", value); }, params[i].value);
        }
        Setting(group + "Num", unsigned(params.size()));
    }
    bool isWritten = true;

private:
    std::string GetPath(std::string key) const
    {
        for (size_t slash; (slash = key.find('/')) != key.npos;) {
            key[slash] = '.';
            if (version == 0) key.erase(key.rfind('.', slash - 1) + 1, slash - key.rfind('.', slash - 1));
        }
        return static_cast<const char*>(m_root) + key;
    }

    Repository& m_repository;
    ZelString m_root;
};

// --- Reading; keys that are absent leave a record as it starts, but for those that old releases understood otherwise
// ---

void ReadIllumination(Tree& tree, ZelVisGIEnvExtendedData& illumination)
{
    const std::string group = "GlobalIllumination.";
    unsigned int activation;
    if (!tree.Read(group + "Activation", activation)) return;
    illumination.Modify(tree.ReadRecord<ZelVisGlobalIlluminationEnvData>(group));
    const unsigned int type = tree.ReadNumber(group + "GIType", 1);

    if (type == 0) {
        illumination.Modify(ZelVisUniformGIEnvData());
        if (tree.version > 2) return;
        illumination._automaticColor = 0;
        tree.Read(group + "UniformAmbient/AmbientColor", illumination._color);
    } else if (type == 1) {
        illumination.Modify(tree.ReadRecord<ZelVisFacticeLightsGIEnvData>(group + "FacticeLights/"));
    } else if (type == 2) {
        ZelVisSSAOGIEnvData occlusion;
        occlusion._radiusType = ZelVisSSAOGIEnvData::FixedRadius;
        occlusion._usePlane = 0;
        if (tree.version > 0) {
            occlusion._blur = 0;
            occlusion._blurLevel = 2;
        }
        illumination.Modify(tree.ReadRecord(group + "SSAO/", occlusion));
    }
}

void ReadLight(Tree& tree, const std::string& group, ZelVisInfiniteEnvironmentExtendedData& data)
{
    ZelVisLightEnvData light;
    if (!tree.Read(group + "Direction", light._direction)) return;
    if (tree.version < 2)
        tree.Read(group + "ShadowActivation", light._shadowActivation);
    else
        light._shadowActivation = 0;
    light = tree.ReadRecord(group, light);
    if (tree.version == 2 || tree.version == 3) light._shadowMapSize = light._shadowMapSize + 2;

    const unsigned int type = tree.ReadNumber(group + "LightType", 1);
    if (type > ZelVisLightEnvData::ZelVisMinerLamp) return;
    data._lights.emplace_back(light, ZelVisLightEnvData::ZelVisLightType(type));
    if (type == ZelVisLightEnvData::ZelVisSun)
        data._lights.back().Modify(tree.ReadRecord<ZelVisSunEnvData>(group + "Sun/"));
}

Shader ReadShader(Tree& tree, const std::string& group)
{
    Shader shader(tree.ReadRecord<ZelVisShaderBackgroundEnvData>(group)._shaderFile);
    const unsigned int count = std::min(tree.ReadNumber(group + "Num", 0), s_mostItems);
    for (unsigned int i = 0; i < count; ++i) {
        const std::string param = group + "Param" + std::to_string(i) + ".";
        ZelString name;
        tree.Read(param + "Name", name);
        const auto read = [&](auto value) {
            tree.Read(param + "Value", value);
            shader.SetParamValue(name, value);
        };
        switch (tree.ReadNumber(param + "Type", 0)) {
        case 1: read(0.f); break;
        case 2: read(ZelVisColorf(1, 1, 1, 1)); break;
        case 3: read(ZelString()); break;
        }
    }
    return shader;
}

void ReadBackground(Tree& tree, const std::string& group, ZelVisInfiniteEnvironmentExtendedData& data)
{
    ZelVisBackgroundEnvData background;
    if (!tree.Read(group + "Direction", background._direction)) return;
    background = tree.ReadRecord(group, background);

    const auto add = [&](const auto& kind) { data._backgrounds.emplace_back(background, kind); };
    switch (tree.ReadNumber(group + "BackgroundType", 1)) {
    case 0: data._backgrounds.emplace_back(background); break;
    case 1: add(tree.ReadRecord<ZelVisSkyEnvData>(group + "Sky/")); break;
    case 2: add(tree.ReadRecord<ZelVisTexturedBackgroundEnvData>(group + "CubeMap/")); break;
    case 3: add(ReadShader(tree, group + "ShaderSky/")); break;
    case 4: add(tree.ReadRecord<ZelVisTextured2DBackgroundEnvData>(group + "Texture2D/")); break;
    }
}

void ReadPlane(Tree& tree, ZelVisPlaneEnvExtendedData& plane)
{
    const std::string group = "Plane.", texture = group + "Ground/Texture.";
    ZelVisPlaneEnvData record;
    record._activation = 0;
    record._positionMode = ZelVisPlaneEnvData::ZelVisPositionAutomatic;
    const bool isThere = tree.Read(group + "Activation", record._activation);
    if (isThere) record = tree.ReadRecord(group, record);
    record._positionMode = ZelGetKnown(record._positionMode);
    plane.Modify(record);

    const unsigned int type = isThere ? tree.ReadNumber(texture + "Type", 0) : 0;
    if (type == 1) plane.ModifyTexture(tree.ReadRecord<ZelVisPlaneBasicTextureEnvData>(texture + "OneTexture/"));
    if (type == 2) plane.ModifyTexture(tree.ReadRecord<ZelVisPlaneMultiTextureEnvData>(texture + "MultiTexture/"));
}

template<class ReadItem> void ReadItems(Tree& tree, const std::string& list, unsigned int usualCount, ReadItem read)
{
    const unsigned int count = tree.version > 0 ? tree.ReadNumber(list + "s/Num", usualCount) : usualCount;
    for (unsigned int i = 0; i < std::min(count, s_mostItems); ++i) read(list + "s/" + list + std::to_string(i) + ".");
}

// --- The list of all that the user has ---

std::vector<ZelString> ReadNames(Repository& repository)
{
    std::vector<ZelString> names;
    unsigned int total = 0;
    Get(repository, "Total", &total, 1);
    ZelString name;
    for (unsigned int i = 0; i < total && Get(repository, "Name" + std::to_string(i), &name, 1); ++i)
        names.push_back(name);
    return names;
}

bool WriteNames(Repository& repository, const std::vector<ZelString>& names)
{
    bool isWritten = true;
    const size_t before = ReadNames(repository).size();
    for (size_t i = 0; i < names.size(); ++i) isWritten &= Put(repository, "Name" + std::to_string(i), &names[i], 1);
    for (size_t i = names.size(); i < before; ++i) repository.DelPreference(("Name" + std::to_string(i)).c_str());
    const unsigned int total = unsigned(names.size());
    isWritten &= Put(repository, "Total", &total, 1);
    return repository.SaveRepository() == 0 && isWritten;
}

bool Contains(const std::vector<ZelString>& names, const ZelString& name)
{
    return std::find(names.begin(), names.end(), name) != names.end();
}

// Settings name files, and a sky may have images that an application has made.
bool HasFiles(const ZelVisBackgroundEnvExtendedData& background)
{
    const ZelVisCubeMapEnvData* const sky = background.GetCubeMapData();
    return !sky || std::ranges::all_of(sky->_images,
                                       [](const auto& image) { return !image || !image->GetPathName().IsEmpty(); });
}
}

int ZelVisInfiniteEnvironment::ReadFromSettings(const ZelString& name, const ZelString& repositoryName)
{
    Repository* repository = Open(repositoryName);
    if (!repository || !Contains(ReadNames(*repository), name)) return 0;

    Tree tree(*repository, name);
    unsigned int version = 0;
    if (tree.Read("Version", version)) SetVersion(int(version));
    tree.version = version;
    tree.Read("Name", m_data._infoName);
    SetType(ZelVisInfiniteEnvType(tree.ReadNumber("Type", 0)));
    SetOverloadBg(int(tree.ReadNumber("OverloadBackground", 1)));
    SetOverloadLights(int(tree.ReadNumber("OverloadLights", 1)));

    ReadIllumination(tree, m_data._globalIllumination);
    m_data._glow = tree.ReadRecord<ZelVisGlowingData>("Glow.");
    ReadItems(tree, "Light", 9, [&](const std::string& group) { ReadLight(tree, group, m_data); });
    ReadItems(tree, "Background", 10, [&](const std::string& group) { ReadBackground(tree, group, m_data); });
    ReadPlane(tree, m_data._plane);
    SetModify();
    return 1;
}

int ZelVisInfiniteEnvironment::WriteToSettings(const ZelString& name, const ZelString& repositoryName)
{
    // Other environments and the list of names have keys of their own.
    if (name.IsEmpty() || name.SearchSubString(".") >= 0 || name == "DefaultEnvironment") return 0;
    Repository* repository = Open(repositoryName);
    if (!repository) return 0;

    std::vector<ZelString> names = ReadNames(*repository);
    if (!Contains(names, name)) names.push_back(name);
    repository->DelPreferenceTree(name); // with what this environment doesn't have
    Tree tree(*repository, name);
    tree.Setting("Version", s_version);
    tree.Setting("Name", m_data._infoName);
    tree.Setting("Type", m_type);
    ZelWriteEnvironment(m_data, tree);
    return WriteNames(*repository, names) && tree.isWritten && std::ranges::all_of(m_data._backgrounds, HasFiles);
}

ZelVisInfiniteEnvironment* ZelVisInfiniteEnvironment::CreateFromSettings(const ZelString& name)
{
    auto environment = ZelRef<ZelVisInfiniteEnvironment>::Take(new ZelVisInfiniteEnvironment(name));
    return environment->ReadFromSettings(name, {}) ? environment.Detach() : nullptr;
}

int ZelVisInfiniteEnvironment::IsPresentInSettings(const ZelString& name) { return Contains(ReadNames(*Open()), name); }

HRESULT ZelVisInfiniteEnvironment::GetCustomEnvNameFromSettings(unsigned int i, ZelString& name, ZelString& infoName)
{
    Repository& repository = *Open();
    const std::vector<ZelString> names = ReadNames(repository);
    if (i >= names.size()) return E_FAIL;
    name = names[i];
    infoName = {};
    Tree(repository, name).Read("Name", infoName);
    return S_OK;
}

void ZelVisInfiniteEnvironment::DeleteEnvInSettings(const ZelString& name)
{
    Repository& repository = *Open();
    std::vector<ZelString> names = ReadNames(repository);
    if (!std::erase(names, name)) return;
    repository.DelPreferenceTree(name);
    WriteNames(repository, names);
}

void ZelVisInfiniteEnvironment::DeleteAllEnvInSettings()
{
    Repository& repository = *Open();
    for (const ZelString& name : ReadNames(repository)) repository.DelPreferenceTree(name);
    WriteNames(repository, {});
}

void ZelVisInfiniteEnvironment::SetDefaultEnv(const ZelString& name)
{
    if (name.IsEmpty()) return;
    Open()->WritePreference(s_defaultKey, &name);
    Open()->SaveRepository();
}

void ZelVisInfiniteEnvironment::GetDefaultEnv(ZelString& name)
{
    name = "DarkBlue";
    Open()->ReadPreference(s_defaultKey, &name);
}
