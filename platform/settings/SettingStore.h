#pragma once

#include "platform/settings/SettingFile.h"
#include "platform/settings/ZelSettingRepository.h"
#include "platform/settings/ZelSysPreferenceRepository.h"

#include <string_view>

namespace zel {
// What stands behind the repositories of one name, settings and preferences alike: the user's entries over the
// administrator's. Commit and Rollback copy maps in memory, so nothing on disk stays locked between two calls.
// All operations are safe from several threads.
class SettingStore {
public:
    static SettingStore& Get(const char* name); // reads the files on the first call, and again after a failure
    static void Forget(const char* userFolder, const char* administratorFolder);

    ZelSettingRepository& Settings() { return m_settings; }
    ZelSysPreferenceRepository& Preferences() { return m_preferences; }

    enum class Found { Value, Nothing, Unreadable };
    Found Find(std::string_view key, SettingEntry& entry);
    bool HasValues();

    bool Write(std::string_view key, std::string_view type, std::string_view data); // false when refused
    void Remove(std::string_view key, bool withAllBelow);
    void Reset();
    void Reset(std::string_view key);

    char GetLock(std::string_view key); // 'A' the administrator's, 'L' the user's, 0 none
    HRESULT SetLock(std::string_view key, bool on);

    void Commit();
    void Rollback();
    bool Save();

private:
    explicit SettingStore(const char* name) : m_name(name) {}
    bool Load();
    void Read();
    char LockOf(std::string_view key) const;
    static void MoveDamagedFileAside(const SettingFile& file);

    const std::string m_name;
    ZelSettingRepository m_settings{*this};
    ZelSysPreferenceRepository m_preferences{*this};

    enum class State { Unread, Ready, Failed } m_state = State::Unread;
    ZelSettingEntries m_administrator;                 // never changes here; a lock in it holds for the user
    ZelSettingEntries m_present, m_committed, m_saved; // the user's: now, to roll back to, on disk
};
}
