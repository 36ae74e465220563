#pragma once

#include <algorithm>
#include <string_view>

// ASCII letters, whatever the locale of the process: to the C library an "i" is no "I" in Turkish.
constexpr char ZelToUpper(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

constexpr bool ZelEqualsIgnoringCase(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, {}, ZelToUpper, ZelToUpper);
}
