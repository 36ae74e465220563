// Asks for its sibling while it is being loaded, as libraries with extensions of each other's classes do.
#include "platform/framework/ZelLibraries.h"

namespace {
const bool hasSibling = ZelGetEntryPoint("ZelTestFirst") != nullptr;
}

extern "C" int SecondHasSibling() { return hasSibling; }
