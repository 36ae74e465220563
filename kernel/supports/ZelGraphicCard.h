// What applications may ask about the graphics card. Nobody can tell here: the answers are fixed.
#pragma once

void ZelGetGraphicCardName(unsigned char* name); // "Unknown", as the next two
void ZelGetGraphicCardDriver(unsigned char* name);
void ZelGetGraphicCardDriverPackage(unsigned char* name);
void ZelGetGraphicCardDriver(unsigned short* version); // four numbers, 0
unsigned int ZelGetVideoMemorySize();                  // bytes
