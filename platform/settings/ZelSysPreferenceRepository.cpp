#include "platform/framework/ZelString.h"
#include "platform/settings/SettingStore.h"

#include <cstring>

using namespace zel;

namespace {
constexpr const char* s_text = "ZelString";
std::string_view Text(const char* text) { return text ? text : ""; }
}

ZelSysPreferenceRepository* ZelSysPreferenceRepository::GetPreferenceRepository(const ZelString& name)
{
    SettingStore& store = SettingStore::Get(name);
    const bool isMadeOnDemand = name == "VisInfiniteEnvironment_CustomEnv";
    return isMadeOnDemand || store.HasValues() ? &store.Preferences() : nullptr;
}

int ZelSysPreferenceRepository::IsPresent(const char* key, const char* typeName)
{
    SettingEntry entry;
    return m_store.Find(Text(key), entry) == SettingStore::Found::Value && entry.type == Text(typeName);
}

int ZelSysPreferenceRepository::Read(const char* key, const char* typeName, size_t size, void* values, int count)
{
    SettingEntry entry;
    if (count < 0 || (count > 0 && !values)) return 0;
    if (m_store.Find(Text(key), entry) != SettingStore::Found::Value || entry.type != typeName) return 0;
    if (entry.data.size() % size != 0 || entry.data.size() / size < size_t(count)) return 0;
    if (count > 0) std::memcpy(values, entry.data.data(), size_t(count) * size);
    return 1;
}

int ZelSysPreferenceRepository::ReadPreference(const char* key, ZelString* text)
{
    SettingEntry entry;
    if (!text || m_store.Find(Text(key), entry) != SettingStore::Found::Value || entry.type != s_text) return 0;
    *text = entry.data.c_str();
    return 1;
}

int ZelSysPreferenceRepository::Write(const char* key, const char* typeName, size_t size, const void* values, int count)
{
    if (count < 0 || size_t(count) > INT32_MAX / size || (count > 0 && !values)) return 0;
    return m_store.Write(Text(key), typeName, {static_cast<const char*>(values), size_t(count) * size});
}

int ZelSysPreferenceRepository::WritePreference(const char* key, const ZelString* text)
{
    return text && m_store.Write(Text(key), s_text, static_cast<const char*>(*text));
}

void ZelSysPreferenceRepository::DelPreference(const char* key) { m_store.Remove(Text(key), false); }
void ZelSysPreferenceRepository::DelPreferenceTree(const char* path) { m_store.Remove(Text(path), true); }
int ZelSysPreferenceRepository::SaveRepository(const char*) { return m_store.Save() ? 0 : -1; }
