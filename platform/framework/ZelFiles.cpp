#include "platform/framework/ZelFiles.h"

#include "platform/framework/ZelEnvironment.h"

#include <cstdio>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

int ZelFileAccess(const char* path, int mode) { return path ? access(path, mode) : -1; }

namespace {
ZelFileInfo GetInfo(const struct stat& found)
{
    return {uint64_t(found.st_size),
            S_ISDIR(found.st_mode),
            S_ISREG(found.st_mode),
            found.st_dev,
            found.st_ino,
            found.st_mtim.tv_sec * 1'000'000'000 + found.st_mtim.tv_nsec};
}
}

int ZelGetFileInfo(const char* path, ZelFileInfo* info)
{
    struct stat found;
    if (!path || stat(path, &found) != 0) return -1;
    if (info) *info = GetInfo(found);
    return 0;
}

int ZelGetFileInfo(int file, ZelFileInfo& info)
{
    struct stat found;
    if (fstat(file, &found) != 0) return -1;
    info = GetInfo(found);
    return 0;
}

std::FILE* ZelOpenFile(const char* path)
{
    const int file = path ? open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK) : -1;
    if (file < 0) return nullptr;
    struct stat found;
    const bool isRegular = fstat(file, &found) == 0 && S_ISREG(found.st_mode);
    std::FILE* const opened = isRegular ? fdopen(file, "rb") : nullptr;
    if (!opened) close(file);
    return opened;
}

int ZelDeleteFile(const char* path) { return path ? unlink(path) : -1; }
int ZelRenameFile(const char* from, const char* to) { return from && to ? std::rename(from, to) : -1; }

int ZelOpenDirectory(const char* path, void*& handle)
{
    handle = path ? opendir(path) : nullptr;
    return handle ? 0 : -1;
}

int ZelReadDirectory(void* handle, ZelString& name)
{
    if (!handle) return -1;
    while (const dirent* entry = readdir(static_cast<DIR*>(handle))) {
        if (std::strcmp(entry->d_name, ".") == 0 || std::strcmp(entry->d_name, "..") == 0) continue;
        name = entry->d_name;
        return 0;
    }
    return -1;
}

void ZelCloseDirectory(void* handle)
{
    if (handle) closedir(static_cast<DIR*>(handle));
}

ZelString ZelMakePath(const char* folder, const char* name)
{
    ZelString path(folder);
    if (!path.IsEmpty() && path[path.GetLengthInChar() - 1] != '/') path += "/";
    return path += name;
}

ZelString ZelFindPath(const char* name, const char* folders)
{
    if (!name || !*name) return {};
    // Some callers separate folders with a backslash: the name as given comes first.
    ZelString slashed(name);
    slashed.ReplaceChar('\\', '/');
    for (const ZelString& folder : ZelSplit(folders, ":"))
        for (const char* tried : {name, static_cast<const char*>(slashed)}) {
            ZelString path = ZelMakePath(folder, tried);
            ZelFileInfo info;
            if (ZelGetFileInfo(path, &info) == 0 && info.isRegular) return path;
        }
    return {};
}

HRESULT ZelGetFilePathFromOfficialVariable(const char* variable, const char* relativePath, ZelString& fullPath)
{
    ZelString path = ZelFindPath(relativePath, ZelGetDataFolders(variable));
    if (path.IsEmpty()) return E_FAIL;
    fullPath = path;
    return S_OK;
}
