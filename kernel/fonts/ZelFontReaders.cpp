#include "kernel/fonts/ZelFontReaders.h"

#include "kernel/fonts/ZelFontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "kernel/fonts/ZelStrokeFont.h"

std::unique_ptr<ZelFont> ZelMakeFont(const ZelFontRecord& record)
{
    switch (record.kind) {
    case ZelStrokeKind: return std::make_unique<ZelStrokeFont>(record);
    default: ZelThrowFontError(FoInNotReadable, record.path.c_str());
    }
}

ZelOutlineFontHeader ZelReadFontHeader(const ZelFontRecord& record)
{
    ZelThrowFontError(FoInNotReadable, record.path.c_str());
}

int ZelGetCollectionFaceCount(const char*) { return 1; }
