// The readers of font files, one for each kind. Internal to the fonts. All throw ZelFontResourceError.
#pragma once

#include "kernel/fonts/ZelOutlineFont.h"

struct ZelFontRecord;

std::unique_ptr<ZelFont> ZelMakeFont(const ZelFontRecord& record);
ZelOutlineFontHeader ZelReadFontHeader(const ZelFontRecord& record);
int ZelGetCollectionFaceCount(const char* path); // 1 for anything but a sound collection
