/*
 * Holds named sets of settings in memory, backed by a user's file and an administrator's file that
 * is just read. Get finds or makes a store and loads it; changes then go to m_present. Commit and
 * Rollback copy between m_present and m_committed without touching a file, and Save writes the
 * difference between m_saved and m_present. The methods called from outside take s_mutex, while
 * Load, Read, LockOf and MoveDamagedFileAside expect it to be held, since it can't be locked
 * twice.
 */
#include "platform/settings/SettingStore.h"

#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelShortMemory.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <optional>
#include <pwd.h>
#include <unistd.h>

using namespace zel;

namespace {
constinit std::mutex s_mutex; // guards all stores: a damaged file concerns every one of them
using Guard = std::lock_guard<std::mutex>;

struct Stores {
    std::map<std::string, SettingStore*, std::less<>> byName;
    std::optional<std::string> userFolder, administratorFolder; // when they aren't those of the environment
};
Stores& All()
{
    // Not destroyed at exit, so destructors of other static objects can still use settings.
    static Stores* const stores = new Stores;
    return *stores;
}

// A folder given to Forget comes first, then the first one in ZelUserSettingPath, then the home
// folder. The result is empty when no home is known: reading then finds no entries and saving
// fails.
std::string UserFolder()
{
    if (All().userFolder) return *All().userFolder;
    if (const std::vector<ZelString> folders = ZelSplit(ZelGetEnv("ZelUserSettingPath"), ":"); !folders.empty())
        return std::string(folders[0]);

    const char* home = ZelGetEnv("HOME");
    if (!home || !*home) {
        const passwd* user = getpwuid(getuid());
        home = user ? user->pw_dir : nullptr;
    }
    return home ? std::string(home) + "/.config/ZelVizBase" : std::string();
}

SettingFile UserFile()
{
    const std::string folder = UserFolder();
    return SettingFile(folder.empty() ? folder : folder + "/settings.sqlite");
}

SettingFile AdministratorFile()
{
    if (All().administratorFolder) return SettingFile(*All().administratorFolder + "/settings.sqlite");
    const ZelString folders = ZelGetDataFolders("ZelAdminSettingPath");
    return SettingFile(std::string(ZelFindPath("settings.sqlite", folders)));
}

// Whole, or not at all when memory is short.
void Copy(const ZelSettingEntries& source, ZelSettingEntries& target) { target = ZelSettingEntries(source); }
}

SettingStore& SettingStore::Get(const char* name)
{
    Guard guard(s_mutex);
    if (!name) name = "";
    auto& stores = All().byName;
    auto at = stores.find(std::string_view(name));
    if (at == stores.end()) {
        // The pointer owns the store until the map has it, so nothing leaks if emplace throws.
        std::unique_ptr<SettingStore> made(new SettingStore(name));
        at = stores.emplace(name, made.get()).first;
        static_cast<void>(made.release()); // it stays until the end
    }
    SettingStore& store = *at->second;
    // A failed read is tried again here, not at each access: until the next Get or Forget, the
    // other methods just report failure or do nothing.
    if (store.m_state == State::Failed) store.m_state = State::Unread;
    store.Load();
    return store;
}

// The stores themselves stay, so references from Get remain valid. Their next use reads the files
// anew, which discards changes that weren't saved. Null goes back to the folders of the
// environment.
void SettingStore::Forget(const char* userFolder, const char* administratorFolder)
{
    Guard guard(s_mutex);
    All().userFolder = userFolder ? std::optional<std::string>(userFolder) : std::nullopt;
    All().administratorFolder = administratorFolder ? std::optional<std::string>(administratorFolder) : std::nullopt;
    for (auto& [name, store] : All().byName) store->m_state = State::Unread;
}

bool SettingStore::Load()
{
    if (m_state == State::Unread) ZelFailWhenMemoryIsShort(false, [this] { return Read(), true; });
    return m_state == State::Ready;
}

void SettingStore::Read()
{
    const SettingFile user = UserFile();
    auto result = user.Read(m_name, m_saved, true);
    if (result == SettingFile::Result::Damaged) {
        MoveDamagedFileAside(user);
        result = user.Read(m_name, m_saved, true);
    }
    const auto administrators = AdministratorFile().Read(m_name, m_administrator, false);
    if (administrators == SettingFile::Result::Damaged)
        std::fprintf(stderr, "the administrator's settings are damaged and not used\n");

    // A damaged file that can't be moved leaves the administrator's values; saving then fails.
    const bool failed = result == SettingFile::Result::Failed || administrators == SettingFile::Result::Failed;
    m_present = m_committed = m_saved;
    // Set last: if memory runs out earlier in Read, the state is still Unread and the next Load
    // starts over.
    m_state = failed ? State::Failed : State::Ready;
}

void SettingStore::MoveDamagedFileAside(const SettingFile& file)
{
    file.MoveAside();
    // Otherwise a store whose m_present equals m_saved would report a successful save without
    // writing, though its rows went away with the old file.
    for (auto& [name, store] : All().byName) store->m_saved.clear(); // the next save of each writes all that it has
}

char SettingStore::LockOf(std::string_view key) const
{
    if (const auto at = m_administrator.find(key); at != m_administrator.end() && at->second.locked) return 'A';
    const auto at = m_present.find(key);
    return at != m_present.end() && at->second.locked ? 'L' : 0;
}

// With 5 from the user and 3 from the administrator the answer is 5, or 3 if the administrator
// locked the entry. A lock without a value hides the user's value as well and gives Nothing. The
// entry is written to when a value is found.
SettingStore::Found SettingStore::Find(std::string_view key, SettingEntry& entry)
{
    Guard guard(s_mutex);
    return ZelFailWhenMemoryIsShort(Found::Unreadable, [&] {
        if (!Load()) return Found::Unreadable;

        const auto own = m_present.find(key), given = m_administrator.find(key);
        const bool hasOwn = own != m_present.end() && !own->second.type.empty();
        const bool hasGiven = given != m_administrator.end() && !given->second.type.empty();
        const bool mustTakeGiven = given != m_administrator.end() && given->second.locked;
        if (hasOwn && !mustTakeGiven) return entry = own->second, Found::Value;
        if (hasGiven) return entry = given->second, Found::Value;
        return Found::Nothing;
    });
}

bool SettingStore::HasValues()
{
    Guard guard(s_mutex);
    return Load() && !(m_present.empty() && m_administrator.empty());
}

bool SettingStore::Write(std::string_view key, std::string_view type, std::string_view data)
{
    Guard guard(s_mutex);
    return ZelFailWhenMemoryIsShort(false, [&] {
        // Either lock refuses the write, the user's own as well, so the new entry can be stored as
        // unlocked.
        if (!Load() || LockOf(key)) return false;
        m_present.insert_or_assign(std::string(key), SettingEntry{std::string(type), std::string(data), false});
        return true;
    });
}

void SettingStore::Remove(std::string_view key, bool withAllBelow)
{
    Guard guard(s_mutex);
    if (!Load()) return;
    // The dot keeps neighbours out: removing "a" with what is below takes "a.b" but not "ab".
    const std::string below = std::string(key) + ".";
    std::erase_if(m_present, [&](const auto& entry) {
        const bool isMeant = entry.first == key || (withAllBelow && entry.first.starts_with(below));
        return isMeant && !LockOf(entry.first);
    });
}

// The whole entry goes, with a lock that the user set on it.
void SettingStore::Reset()
{
    Guard guard(s_mutex);
    // Find then falls back to the administrator's values; the user's file keeps the old entries
    // until Save.
    if (Load()) m_present.clear();
}

void SettingStore::Reset(std::string_view key)
{
    Guard guard(s_mutex);
    if (!Load()) return;
    if (const auto at = m_present.find(key); at != m_present.end()) m_present.erase(at);
}

char SettingStore::GetLock(std::string_view key)
{
    Guard guard(s_mutex);
    return Load() ? LockOf(key) : 0;
}

HRESULT SettingStore::SetLock(std::string_view key, bool on)
{
    Guard guard(s_mutex);
    if (!Load()) return E_FAIL;
    // Already locked is a success for switching on, but the user can't lift this lock.
    if (LockOf(key) == 'A') return on ? S_OK : E_FAIL;
    // A key without an entry gets one with an empty type, which Find doesn't take for a value.
    if (on)
        return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return m_present[std::string(key)].locked = true, S_OK; });

    const auto at = m_present.find(key);
    if (at == m_present.end()) return S_OK;
    at->second.locked = false;
    // An entry with neither value nor lock says nothing, but would still make m_present differ
    // from m_saved and be written.
    if (at->second.type.empty()) m_present.erase(at);
    return S_OK;
}

void SettingStore::Commit()
{
    Guard guard(s_mutex);
    if (Load()) ZelFailWhenMemoryIsShort(false, [this] { return Copy(m_present, m_committed), true; });
}

void SettingStore::Rollback()
{
    Guard guard(s_mutex);
    if (Load()) ZelFailWhenMemoryIsShort(false, [this] { return Copy(m_committed, m_present), true; });
}

bool SettingStore::Save()
{
    Guard guard(s_mutex);
    const bool isSaved = ZelFailWhenMemoryIsShort(false, [&] {
        if (!Load()) return false;
        // Comes before the writing, so a later Rollback returns to these values even if the file
        // can't be written.
        Copy(m_present, m_committed);
        if (m_present == m_saved) return true;

        const SettingFile file = UserFile();
        auto result = file.Write(m_name, m_saved, m_present);
        if (result == SettingFile::Result::Damaged) {
            MoveDamagedFileAside(file);
            // m_saved is empty by now, so this writes the whole of m_present into the new file.
            result = file.Write(m_name, m_saved, m_present);
        }
        if (result != SettingFile::Result::Done) return false;
        // Follows success only: after a failure m_saved still tells what the file holds, and the
        // next Save tries the same difference again.
        Copy(m_present, m_saved);
        return true;
    });
    if (!isSaved) std::fprintf(stderr, "the settings \"%s\" can't be saved\n", m_name.c_str());
    return isSaved;
}
