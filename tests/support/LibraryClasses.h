#pragma once

#include <string>
#include <typeinfo>
#include <vector>

// All classes of a loaded library that have the given one among their bases, so that a test can tell which it misses.
// Without those of anonymous namespaces.
std::vector<const std::type_info*> GetClassesBelow(const std::type_info& base, const char* library);
std::string GetClassName(const std::type_info& type);
