#include "kernel/streaming/ZelWqsNames.h"

#include "platform/storage/ZelNames.h"

#include <cstring>

unsigned short* ConvertCharPtrToUnicode(const char* name)
{
    const size_t length = std::strlen(name);
    auto* units = new unsigned short[length + 1]();
    for (size_t i = 0; i < length; ++i) units[i] = static_cast<unsigned char>(name[i]);
    return units;
}

char* ConvertUnicodeToCharPtr(const unsigned short* name)
{
    const int length = ZelLengthOfName(name);
    auto* bytes = new char[size_t(length) + 1]();
    for (int i = 0; i < length; ++i) bytes[i] = name[i] < 256 ? char(name[i]) : '?'; // never 0: that would end the name
    return bytes;
}
