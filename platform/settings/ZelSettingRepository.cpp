#include "platform/settings/SettingStore.h"

#include <algorithm>
#include <cstring>

using namespace zel;

namespace {
std::string_view Text(const char* text) { return text ? text : ""; }

// The number of values, or 0 when they are of another type. Whole numbers of both signs are one type here.
long CountOf(const SettingEntry& entry, std::string_view typeName, size_t size)
{
    const auto unsign = [](std::string_view name) { return name == "unsigned int" ? "int" : name; };
    const bool isMeant = unsign(entry.type) == unsign(typeName) && entry.data.size() % size == 0;
    return isMeant ? long(entry.data.size() / size) : 0;
}

size_t SizeOf(std::string_view typeName)
{
    if (typeName == "double") return sizeof(double);
    return typeName == "char" ? sizeof(char) : sizeof(int);
}
}

ZelSettingRepository* ZelSettingRepository::GetRepository(const char* name, int, int, ZelISysSettingController*)
{
    return &SettingStore::Get(name).Settings();
}

void ZelSetSettingFolders(const char* user, const char* administrator) { SettingStore::Forget(user, administrator); }

int ZelSettingRepository::IsPresent(const char* key, const char* typeName)
{
    SettingEntry entry;
    if (m_store.Find(Text(key), entry) != SettingStore::Found::Value) return 0;
    return int(CountOf(entry, Text(typeName), SizeOf(Text(typeName))));
}

int ZelSettingRepository::Read(const char* key, const char* typeName, size_t size, void* values, long count)
{
    SettingEntry entry;
    const auto found = m_store.Find(Text(key), entry);
    if (found == SettingStore::Found::Unreadable) return -1;
    if (found == SettingStore::Found::Nothing || !values) return 0;

    const long read = std::clamp(count, 0L, CountOf(entry, typeName, size));
    std::memcpy(values, entry.data.data(), size_t(read) * size);
    return int(read);
}

int ZelSettingRepository::Write(const char* key, const char* typeName, size_t size, const void* values, long count)
{
    if (count < 0 || count > long(INT32_MAX / size) || (count > 0 && !values)) return -1;
    const std::string_view data(static_cast<const char*>(values), size_t(count) * size);
    return m_store.Write(Text(key), typeName, data) ? int(count) : -1;
}

HRESULT ZelSettingRepository::Lock(const char* key) { return m_store.SetLock(Text(key), true); }
HRESULT ZelSettingRepository::Unlock(const char* key) { return m_store.SetLock(Text(key), false); }

void ZelSettingRepository::GetLock(const char* key, char& lock)
{
    if (const char found = m_store.GetLock(Text(key))) lock = found;
}

void ZelSettingRepository::ResetToAdminValues() { m_store.Reset(); }

void ZelSettingRepository::ResetToAdminValues(const char* const* keys, int count)
{
    for (int i = 0; keys && i < count; ++i) m_store.Reset(Text(keys[i]));
}

void ZelSettingRepository::Commit(int) { m_store.Commit(); }
void ZelSettingRepository::Rollback() { m_store.Rollback(); }
int ZelSettingRepository::SaveRepository(const char*) { return m_store.Save() ? 0 : -1; }
