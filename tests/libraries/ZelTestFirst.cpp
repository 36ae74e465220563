// Asks for its sibling while it is being loaded, as libraries with extensions of each other's classes do.
#include "platform/framework/ZelLibraries.h"

namespace {
const bool hasSibling = ZelGetEntryPoint("ZelTestSecond") != nullptr;
}

extern "C" int FirstHasSibling() { return hasSibling; }
