// Files and folders by name. Names are bytes as the system has them.
#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/framework/ZelString.h"

#include <cstdio>

int ZelFileAccess(const char* path, int mode); // 0 when possible; mode 0 exists, 4 readable

struct ZelFileInfo {
    uint64_t size = 0;
    bool isDirectory = false;
    bool isRegular = false; // no folder, pipe or device
    // Two infos are equal as long as the same file has the same content.
    uint64_t device = 0, number = 0;
    int64_t changed = 0; // in nanoseconds
    friend bool operator==(const ZelFileInfo&, const ZelFileInfo&) = default;
};
int ZelGetFileInfo(const char* path, ZelFileInfo* info = nullptr); // 0 for an existing file or folder
int ZelGetFileInfo(int file, ZelFileInfo& info);                   // of a descriptor

// For reading; null also for what is no regular file: a pipe would keep the caller for ever.
std::FILE* ZelOpenFile(const char* path);

int ZelDeleteFile(const char* path);                 // 0 on success; never a folder
int ZelRenameFile(const char* from, const char* to); // 0 on success; replaces a target in one step

int ZelOpenDirectory(const char* path, void*& handle); // 0 on success
int ZelReadDirectory(void* handle, ZelString& name);   // 0 while it hands out a name; never "." and ".."
void ZelCloseDirectory(void* handle);                  // null: nothing

ZelString ZelMakePath(const char* folder, const char* name);
ZelString ZelFindPath(const char* name, const char* folders); // first existing file along a list with ":"; else empty
// The same along the folders of a variable (ZelGetDataFolders); fullPath stays when nothing is found.
HRESULT ZelGetFilePathFromOfficialVariable(const char* variable, const char* relativePath, ZelString& fullPath);
