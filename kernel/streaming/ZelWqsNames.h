// Names of storages and streams: bytes in the kernel, 16-bit units in storages.
#pragma once

// New arrays, ended with delete[]. A unit that is no byte becomes "?".
unsigned short* ConvertCharPtrToUnicode(const char* name);
char* ConvertUnicodeToCharPtr(const unsigned short* name);
