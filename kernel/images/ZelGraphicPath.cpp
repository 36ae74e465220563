#include "kernel/images/ZelGraphicPath.h"

#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {
constexpr char GraphicPath[] = "ZelGraphicPath";
}

const char* ZelGetPathNameFromEnv(const char* variable, const char* name)
{
    static thread_local std::string path;
    if (!variable || !name) return nullptr;
    const ZelString folders = ZelGetDataFolders(variable);
    for (std::string_view rest = folders.CastToCharPtr(); !rest.empty();) {
        const size_t end = std::min(rest.find(':'), rest.size());
        const std::string_view folder = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (folder.empty()) continue;
        for (const char* const below : {"/", "/normal/", "/small/"}) {
            path.assign(folder).append(below).append(name);
            if (ZelFileAccess(path.c_str(), 0) == 0) return path.c_str();
        }
    }
    return nullptr;
}

const char* ZelGetImagePathName(const char* name) { return ZelGetPathNameFromEnv(GraphicPath, name); }

ZelString RecoverFullGraphicPath(const char* name)
{
    return name && *name ? ZelFindPath(name, ZelGetDataFolders(GraphicPath)) : ZelString();
}
