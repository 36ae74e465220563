#include "platform/storage/FileReplacement.h"

#include "platform/storage/SourceFile.h"
#include "platform/storage/ZelStorage.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace zel;

namespace {
std::filesystem::path FollowLinks(std::filesystem::path path)
{
    std::error_code error;
    for (int links = 0; links < 40 && std::filesystem::is_symlink(path, error); ++links)
        path = path.parent_path() / std::filesystem::read_symlink(path, error);
    return path;
}

int Synchronize(const char* path, int flags)
{
    const int file = open(path, flags | O_CLOEXEC);
    if (file < 0) return errno;
    const int error = fsync(file) == 0 ? 0 : errno;
    close(file);
    return error;
}

constexpr std::string_view s_prefix = ".new-";

bool IsNewFile(std::string_view name)
{
    return name.starts_with(s_prefix) && std::count(name.begin(), name.end(), '-') == 3 &&
           name.find_first_not_of("0123456789-", s_prefix.size()) == std::string_view::npos;
}

// Each writer locks its new file. One that nobody locks is left from a writer that was killed.
void RemoveLeftOvers(const std::filesystem::path& folder)
{
    DIR* const entries = opendir(folder.empty() ? "." : folder.c_str());
    while (const dirent* entry = entries ? readdir(entries) : nullptr) {
        if (!IsNewFile(entry->d_name)) continue;
        const int file = openat(dirfd(entries), entry->d_name, O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
        if (file < 0) continue;
        if (flock(file, LOCK_EX | LOCK_NB) == 0) unlinkat(dirfd(entries), entry->d_name, 0);
        close(file);
    }
    if (entries) closedir(entries);
}

// False: somebody took it for a left-over before it was locked. Where nothing can be locked, nobody removes left-overs.
bool Lock(int file)
{
    struct stat status;
    if (flock(file, LOCK_EX | LOCK_NB) != 0) return errno != EWOULDBLOCK;
    return fstat(file, &status) != 0 || status.st_nlink > 0;
}

// In a program without standard error the next file that is opened gets its number, and with it all warnings.
void TakeStandardNumbers()
{
    int file = open("/dev/null", O_RDONLY | O_CLOEXEC);
    while (file >= 0 && file <= STDERR_FILENO) file = open("/dev/null", O_RDONLY | O_CLOEXEC); // it stays
    if (file >= 0) close(file);
}

// mkstemp would hide what the umask allows, and asking for the umask changes it for all threads.
int CreateBeside(const std::filesystem::path& folder, std::string& path)
{
    static std::atomic<unsigned> s_count;
    for (int attempt = 0; attempt < 100; ++attempt) {
        const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
        const std::string name = std::string(s_prefix) + std::to_string(getpid()) + "-" + std::to_string(++s_count) +
                                 "-" + std::to_string(now % 1000000007);
        path = (folder / name).string();
        const int file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file >= 0 && Lock(file)) return file;
        if (file < 0 && errno != EEXIST) return file;
        if (file >= 0) close(file);
    }
    return -1;
}

// Those who could open the old file can open the new one, and nobody else.
bool TakeAccess(int file, const struct stat& old)
{
    mode_t mode = old.st_mode & 0777;
    const bool hasGroup = fchown(file, old.st_uid, old.st_gid) == 0 || fchown(file, uid_t(-1), old.st_gid) == 0;
    if (!hasGroup) mode &= ~mode_t(S_IRWXG) | (mode & S_IRWXO) << 3; // another group is like all others
    return fchmod(file, mode) == 0;
}
}

HRESULT ZelResultOfErrno(int error)
{
    if (error == EACCES || error == EPERM || error == EROFS) return STG_E_ACCESSDENIED;
    return error == ENOENT || error == ENOTDIR ? ZelStorageMissing : E_FAIL;
}

HRESULT FileReplacement::Begin(const char* target)
{
    Abandon();
    const std::filesystem::path resolved = FollowLinks(target);
    if (!resolved.has_filename()) return E_INVALIDARG;

    // A rename would replace devices and files that nobody may write, too.
    struct stat old;
    const bool exists = stat(resolved.c_str(), &old) == 0;
    if (exists && (!S_ISREG(old.st_mode) || access(resolved.c_str(), W_OK) != 0)) return STG_E_ACCESSDENIED;

    TakeStandardNumbers();
    RemoveLeftOvers(resolved.parent_path());
    m_lock = CreateBeside(resolved.parent_path(), m_path);
    if (m_lock < 0) {
        m_path.clear();
        return ZelResultOfErrno(errno);
    }
    if (exists && !TakeAccess(m_lock, old)) return Abandon(), E_FAIL;
    m_target = resolved.string();
    return S_OK;
}

HRESULT FileReplacement::Finish()
{
    if (m_path.empty()) return E_UNEXPECTED;
    const std::string folder = std::filesystem::path(m_target).parent_path().string();
    if (const int error = Synchronize(m_path.c_str(), O_RDONLY)) return ZelResultOfErrno(error);
    if (const int error = SourceFile::Replace(m_path, m_target)) return ZelResultOfErrno(error);
    m_path.clear();
    Abandon(); // the lock

    const int error = Synchronize(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY);
    return error == 0 || error == EINVAL || error == EACCES ? S_OK : E_FAIL; // some folders can't be synchronized
}

void FileReplacement::Abandon()
{
    if (!m_path.empty()) unlink(m_path.c_str());
    m_path.clear();
    if (m_lock >= 0) close(m_lock);
    m_lock = -1;
}
