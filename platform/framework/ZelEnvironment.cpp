#include "platform/framework/ZelEnvironment.h"

#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelLibraries.h"

#include <cstdlib>
#include <cstring>

const char* ZelGetEnv(const char* name) { return name ? std::getenv(name) : nullptr; }

int ZelGetEnvValue(const char* name, char** copy)
{
    const char* value = ZelGetEnv(name);
    if (!value) return -1;
    if (copy) *copy = strdup(value);
    return 0;
}

ZelString ZelGetDataFolders(const char* variable)
{
    const char* const folders = ZelGetEnv(variable);
    return folders ? ZelString(folders) : ZelGetInstalledData(variable);
}

ZelString ZelGetInstalledData(const char* variable)
{
    static constexpr const char* installed[][2] = {{"ZelFontPath", "fonts"},
                                                   {"ZelMsgCatalogPath", "messages"},
                                                   {"ZelGraphicPath", "graphics"},
                                                   {"ZelUserSettingPath", "settings"},
                                                   {"ZelAdminSettingPath", "settings"}};
    for (const auto& [name, folder] : installed)
        if (variable && std::strcmp(variable, name) == 0) return ZelMakePath(ZelGetOwnFolder(), folder);
    return {};
}
