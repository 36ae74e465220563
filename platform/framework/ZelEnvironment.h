#pragma once

#include "platform/framework/ZelString.h"

const char* ZelGetEnv(const char* name);                     // null when not set; set to nothing is a value
int ZelGetEnvValue(const char* name, char** copy = nullptr); // 0 when set, with a copy for free(); else copy stays

// The folder of the data that is installed beside this library: "ZelVizBase/KIND" in the library's own folder, wherever
// that was moved to. It may not exist. Kinds: "fonts", "messages", "settings".
ZelString ZelGetInstalledFolder(const char* kind);
// Where to look for data: the folders that the variable names (a list with ":"), or the installed folder of that kind
// when the variable isn't set.
ZelString ZelGetDataFolders(const char* variable, const char* kind);
