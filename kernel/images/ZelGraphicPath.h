// Images and other resources are found by their bare names in the folders of "ZelGraphicPath", a list with ":".
#pragma once

#include "platform/framework/ZelString.h"

// The first file of that name in a folder of the variable's list, or in its subfolders "normal" and "small"; null when
// there is none. The text stands until the thread's next call.
const char* ZelGetPathNameFromEnv(const char* variable, const char* name);
const char* ZelGetImagePathName(const char* name);
ZelString RecoverFullGraphicPath(const char* name); // in the folders only; else empty
