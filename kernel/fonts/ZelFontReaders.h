// The readers of font files, one for each kind. Internal to the fonts. All throw ZelFontResourceError.
#pragma once

#include "kernel/fonts/ZelOutlineFont.h"

namespace zel {
struct FontRecord;
}

std::unique_ptr<ZelFont> ZelMakeFont(const zel::FontRecord& record);
zel::OutlineFontHeader ZelReadFontHeader(const zel::FontRecord& record);
int ZelGetCollectionFaceCount(const char* path); // 1 for anything but a sound collection
