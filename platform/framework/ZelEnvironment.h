#pragma once

#include "platform/framework/ZelString.h"

const char* ZelGetEnv(const char* name);                     // null when not set; set to nothing is a value
int ZelGetEnvValue(const char* name, char** copy = nullptr); // 0 when set, with a copy for free(); else copy stays

// Where to look for data: the folders that the variable names (a list with ":"), even none. When it isn't set, a folder
// in ZelGetOwnFolder() serves, which is installed beside this library, wherever that was moved to:
//   ZelFontPath          fonts
//   ZelMsgCatalogPath    messages
//   ZelGraphicPath       graphics
//   ZelUserSettingPath, ZelAdminSettingPath    settings, which is never written to
// Empty for any other variable that isn't set.
ZelString ZelGetDataFolders(const char* variable);
ZelString ZelGetInstalledData(const char* variable); // that folder, whatever the variable says
