#include "kernel/supports/ZelGraphicCard.h"

#include <algorithm>
#include <cstring>

void ZelGetGraphicCardName(unsigned char* name) { std::memcpy(name, "Unknown", 8); }
void ZelGetGraphicCardDriver(unsigned char* name) { ZelGetGraphicCardName(name); }
void ZelGetGraphicCardDriverPackage(unsigned char* name) { ZelGetGraphicCardName(name); }
void ZelGetGraphicCardDriver(unsigned short* version) { std::fill_n(version, 4, 0); }
unsigned int ZelGetVideoMemorySize() { return 512u << 20; }
