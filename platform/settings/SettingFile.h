#pragma once

#include <map>
#include <string>

namespace zel {
class Database;

struct SettingEntry {
    std::string type, data; // without a type there is no value, only a lock
    bool locked = false;
    bool operator==(const SettingEntry&) const = default;
};
}
using ZelSettingEntries = std::map<std::string, zel::SettingEntry, std::less<>>;

namespace zel {
// The file in which all repositories of a user, or of the administrator, lie. Each call is one short transaction with
// a connection of its own: a session that stays open never locks the others out.
class SettingFile {
public:
    enum class Result { Done, Failed, Damaged };

    explicit SettingFile(std::string path) : m_path(std::move(path)) {}

    // No file, or none yet inside it, is an empty repository.
    Result Read(const std::string& repository, ZelSettingEntries& entries, bool mayRepair) const;
    // Writes only what differs, so that two sessions keep each other's changes.
    Result Write(const std::string& repository, const ZelSettingEntries& before, const ZelSettingEntries& now) const;
    // To "NAME.damaged", unless another session did it already; says so on standard error.
    void MoveAside() const;

private:
    Result Begin(Database& database, int flags, const char* begin, bool& isEmpty) const;

    std::string m_path;               // empty: there is no place for settings
    mutable unsigned long m_file = 0; // the one looked at last, by its number
};
}
