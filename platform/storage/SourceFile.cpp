/*
 * Finds a file again that was read before, by comparing its state of that time with the present
 * one, and opens it as a storage. A descriptor still reaches the file when its name no longer
 * does: it is kept from the start or handed out by Keep just before a rename. All living objects
 * are in one set, through which Keep finds those that need one.
 */
#include "platform/storage/SourceFile.h"

#include "platform/framework/ZelRef.h"
#include "platform/storage/FileLockBytes.h"
#include "platform/storage/StoredStorage.h"
#include "platform/threads/ZelMutex.h"

#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <unistd.h>
#include <unordered_set>

using namespace zel;

namespace {
// Replace holds it while Keep takes it again, so one thread must be able to lock it twice.
constinit ZelMutex s_lock; // guards what is kept, and who might need it
std::unordered_set<SourceFile*>& GetAll()
{
    static auto* const all = new std::unordered_set<SourceFile*>; // scenes may end until the very end
    return *all;
}
}

// For reading; -1: it can't be.
static std::shared_ptr<const int> OpenToKeep(const std::string& path)
{
    // The pointer itself is never null, so callers test the number behind it.
    return {new int(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)), [](const int* opened) {
                if (*opened >= 0) close(*opened);
                delete opened;
            }};
}

SourceFile::SourceFile(const char* name, const ZelFileInfo& state) : m_name(name), m_state(state)
{
    // Other programs may replace it at any time. A program can't keep very many files open, though.
    constexpr int mostFiles = 200;
    ZelFileInfo found;
    const std::shared_ptr<const int> opened = OpenToKeep(name);
    // The name may lead to another file by now, so only a matching state is kept. A descriptor
    // that isn't kept closes when the constructor ends.
    if (*opened >= 0 && *opened < mostFiles && ZelGetFileInfo(*opened, found) == 0 && found == state) m_kept = opened;
    std::error_code error;
    const std::filesystem::path whole = std::filesystem::canonical(name, error);
    if (!error) m_name = whole.string();
    const std::scoped_lock lock(s_lock);
    GetAll().insert(this);
}

SourceFile::~SourceFile()
{
    const std::scoped_lock lock(s_lock);
    GetAll().erase(this);
}

bool SourceFile::IsNamed(const std::string& path) const
{
    // Device and number suffice here: a file that was changed in place still has this name.
    ZelFileInfo info;
    if (ZelGetFileInfo(path.c_str(), &info) == 0 && info.device == m_state.device && info.number == m_state.number)
        return true;
    std::error_code error;
    return std::filesystem::weakly_canonical(std::filesystem::absolute(path, error), error) == m_name;
}

bool SourceFile::IsAt(const std::string& path) const
{
    ZelFileInfo now;
    return ZelGetFileInfo(path.c_str(), &now) == 0 && now == m_state;
}

std::string SourceFile::Find() const
{
    if (IsAt(m_name)) return m_name;
    // Without a slash, rfind gives npos, and npos + 1 is 0: the folder is empty and stands for the
    // current one.
    const std::string folder = m_name.substr(0, m_name.rfind('/') + 1);
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.empty() ? "." : folder.c_str()), closedir);
    while (const dirent* entry = entries ? readdir(entries.get()) : nullptr)
        if (entry->d_ino == m_state.number && IsAt(folder + entry->d_name)) return folder + entry->d_name;
    return {};
}

std::shared_ptr<const int> SourceFile::GetKept() const
{
    const std::scoped_lock lock(s_lock);
    ZelFileInfo now; // it may have other names, under which others write into it
    return m_kept && ZelGetFileInfo(*m_kept, now) == 0 && now == m_state ? m_kept : nullptr;
}

HRESULT SourceFile::Open(ZelStorage*& storage) const
{
    std::string path;
    // The folder is searched for another name only when no kept descriptor fits any more.
    while ((IsAt(m_name) || !GetKept()) && !(path = Find()).empty()) {
        const auto bytes = ZelRef<ZelILockBytes>::Take(new FileLockBytes(path));
        const HRESULT result = ZelStorage::OpenRootStg(bytes.Get(), 0, storage, 3);
        // The storage was opened by path, so its result counts only if the path still leads to the
        // same file afterwards.
        if (IsAt(path)) return result;
        if (storage) storage->Close(); // another file has taken the name meanwhile
        storage = nullptr;
    }
    const std::shared_ptr<const int> kept = GetKept();
    if (!kept) return ZelStorageMissing;
    const auto tree = std::make_shared<StorageTree>();
    const HRESULT result = tree->ReadMapped(*kept, m_state.size);
    if (result == S_OK) storage = new StoredStorage(tree, StorageTree::rootElement, 0, {});
    return result;
}

// --- Before a file loses its place ---

int SourceFile::Keep(const std::string& path)
{
    const std::scoped_lock lock(s_lock);
    if (GetAll().empty()) return 0;
    const std::shared_ptr<const int> kept = OpenToKeep(path);
    const int error = *kept < 0 ? errno : 0;
    ZelFileInfo found;
    // When the file can't be opened, its state comes from the path, so that the error counts only
    // if somebody needs this very file. A target that doesn't exist yet has nothing to keep.
    if ((error ? ZelGetFileInfo(path.c_str(), &found) : ZelGetFileInfo(*kept, found)) != 0) return 0;
    for (SourceFile* each : GetAll()) {
        if (each->m_kept || each->m_state != found) continue;
        if (error) return error;
        each->m_kept = kept;
    }
    return 0;
}

int SourceFile::Replace(const std::string& path, const std::string& target)
{
    const std::scoped_lock lock(s_lock); // nobody begins to need the old file meanwhile
    if (const int error = Keep(target)) return error;
    return std::rename(path.c_str(), target.c_str()) == 0 ? 0 : errno;
}
