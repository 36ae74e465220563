// Names of files and elements come as 16-bit units with a closing 0.
#pragma once

#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <string>
#include <string_view>

inline int ZelLengthOfName(const unsigned short* name)
{
    int length = 0;
    while (name[length]) ++length;
    return length;
}

inline std::string ZelBytesOfName(const unsigned short* name) // as the system has them
{
    ZelUnicodeString text;
    text.BuildFromUCChar(name, ZelLengthOfName(name));
    return text.ConvertToChar();
}
