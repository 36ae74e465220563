#include "kernel/fonts/ZelFontReaders.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelCIDFont.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "kernel/fonts/ZelSfntFonts.h"
#include "kernel/fonts/ZelStrokeFont.h"
#include "kernel/fonts/ZelType1Font.h"

using namespace zel;

namespace {
bool IsCollection(const FontRecord& record)
{
    const std::string extension = record.path.substr(record.path.rfind('.') + 1);
    return extension == "ttc" || extension == "TTC";
}
}

std::unique_ptr<ZelFont> ZelMakeFont(const FontRecord& record)
{
    switch (record.kind) {
    case ZelStrokeKind: return std::make_unique<ZelStrokeFont>(record);
    case ZelTrueTypeKind:
        if (IsCollection(record)) return std::make_unique<ZelOpenTypeFont>(record);
        return std::make_unique<ZelTrueTypeFont>(record);
    case ZelType1Kind: return std::make_unique<ZelType1Font>(record);
    case ZelOpenTypeKind: return std::make_unique<ZelOpenTypeFont>(record);
    case ZelCIDKind: return std::make_unique<ZelCIDFont>(record);
    }
    ZelThrowFontError(FoInNotReadable, record.path.c_str());
}

OutlineFontHeader ZelReadFontHeader(const FontRecord& record)
{
    if (record.kind == ZelTrueTypeKind || record.kind == ZelOpenTypeKind) return SfntFont::ReadHeader(record);
    if (record.kind == ZelType1Kind) return ZelType1Font::ReadHeader(record);
    if (record.kind == ZelCIDKind) return ZelCIDFont::ReadHeader(record);
    ZelThrowFontError(FoInNotReadable, record.path.c_str());
}

int ZelGetCollectionFaceCount(const char* path) { return FontFace::GetCount(path); }
