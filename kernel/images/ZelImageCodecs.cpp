#include "kernel/images/ZelImageCodecs.h"

#include "kernel/images/ZelCodecCall.h"
#include "kernel/images/ZelGraphicPath.h"
#include "kernel/images/ZelPixelFormat.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelLetters.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"

#include <string>
#include <string_view>

namespace {
constexpr const char* textureObjects = "ZelVisTextureObjects";
constexpr int tiffWithLZW = 7;

ZelPixelImage* WithState(ZelPixelImage* image, ZelReadOnlyState state)
{
    if (image && state == ZelReadOnly) image->SetReadOnly();
    return image;
}

ZelPixelImage* ReadMemory(const char* entry, const void* data, int size, ZelReadOnlyState state)
{
    if (!data || size < 1) return nullptr;
    return WithState(ZelCallCodec<ZelPixelImage*(const void*, int)>(ZelCodecLibrary, entry, nullptr, data, size),
                     state);
}

ZelPixelImage* ReadCodecPixelImage(const char* path, ZelReadOnlyState state, int page)
{
    if (!path) return nullptr;
    return WithState(ZelCallCodec<ZelPixelImage*(const ZelString&, int)>(ZelCodecLibrary, "ReadGenericBitmap", nullptr,
                                                                         ZelString(path), page),
                     state);
}

std::string_view GetBaseType(const char* path)
{
    const char* type = path ? ZelCallCodec<const char*(const ZelString&)>(ZelCodecLibrary, "ReadBitmapBaseType",
                                                                          nullptr, ZelString(path))
                            : nullptr;
    return type ? type : "";
}

// A bare name is a resource: here, or on the graphic path. Empty when it isn't found.
std::string FindBMP(std::string name)
{
    if (name.find_first_of("/\\") != std::string::npos) return name;
    if (name.size() < 4 || !ZelEqualsIgnoringCase(name.c_str() + name.size() - 4, ".bmp")) name += ".bmp";
    if (ZelFileAccess(name.c_str(), 4) == 0) return name;
    const char* const found = ZelGetImagePathName(name.c_str());
    return found ? found : "";
}

bool IsOnGraphicPath(std::string_view path)
{
    const ZelString folders = ZelGetDataFolders("ZelGraphicPath");
    for (std::string_view rest = folders.CastToCharPtr(); !rest.empty();) {
        const std::string_view folder = rest.substr(0, rest.find(':'));
        if (!folder.empty() && path.starts_with(folder)) return true;
        rest.remove_prefix(std::min(folder.size() + 1, rest.size()));
    }
    return false;
}

ZelPixelImage* ReadBMPFile(const std::string& path, ZelReadOnlyState state)
{
    ZelPixelImage* const image = ReadCodecPixelImage(path.c_str(), state, 0);
    if (image && IsOnGraphicPath(path)) { // the size of a pixel on screen, whatever the file says
        constexpr float onScreen = 0.278f;
        image->SetXPixelSize(onScreen);
        image->SetYPixelSize(onScreen);
    }
    return image;
}
}

ZelPixelImage* ReadGenericPixelImage(const char* path, ZelReadOnlyState state, int page, int* status)
{
    int unused;
    int& answer = status ? *status : unused;
    answer = ZelFileRead;
    const std::string_view type = GetBaseType(path);
    if (type.empty()) return nullptr;
    if (type == "INVALID") answer = ZelFileInvalid;
    if (type == "TIFF_LZW") answer = ZelFileWithLZW;
    if (type == "GIF") answer = ZelFileIsGIF;
    if (answer != ZelFileRead) return nullptr;
    if (type == "BMP") return ReadBMPFile(path, state); // whatever its ending
    if (type == "RGB") return ReadRGBPixelImage(path, state);
    ZelPixelImage* const image = ReadCodecPixelImage(path, state, page);
    if (!image) answer = ZelFileUnreadable;
    return image;
}

ZelPixelImage* ReadBMPPixelImage(const char* path, ZelReadOnlyState state)
{
    const std::string name = path ? FindBMP(path) : "";
    return name.empty() ? nullptr : ReadBMPFile(name, state);
}

ZelPixelImage* ReadJPEGPixelImage(const char* path, ZelReadOnlyState state)
{
    return ReadCodecPixelImage(path, state, 0);
}
ZelPixelImage* ReadPNGPixelImage(const char* path, ZelReadOnlyState state)
{
    return ReadCodecPixelImage(path, state, 0);
}

ZelPixelImage* ReadRGBPixelImage(const char* path, ZelReadOnlyState state)
{
    if (!path) return nullptr;
    return WithState(
        ZelCallCodec<ZelPixelImage*(const ZelString&)>(ZelImageFormatLibrary, "ReadRGB", nullptr, ZelString(path)),
        state);
}

ZelPixelImage* ReadTIFFPixelImage(const char* path, ZelReadOnlyState state, int page, int* status)
{
    const std::string_view type = GetBaseType(path);
    if (status) *status = type == "TIFF_LZW" ? tiffWithLZW : 0;
    return type.empty() || type == "TIFF_LZW" ? nullptr : ReadCodecPixelImage(path, state, page);
}

int GetNumberOfPages(const char* path)
{
    const int pages =
        path ? ZelCallCodec<int(const ZelString&)>(ZelCodecLibrary, "ReadNumberOfPages", 0, ZelString(path)) : 0;
    return pages > 0 ? pages : 0;
}

int GetBitmapFileType(const char* path)
{
    return path ? ZelCallCodec<int(const ZelString&)>(ZelCodecLibrary, "ReadBitmapFileType", 0, ZelString(path)) : 0;
}

ZelPixelImage* ReadMemBMPPixelImage(void* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemBMP", data, size, state);
}
ZelPixelImage* ReadMemoryPNGPixelImage(void* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemPNG", data, size, state);
}
ZelPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemJPEG", data, size, state);
}
ZelPixelImage* ReadMemTGAPixelImage(void* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemTGA", data, size, state);
}
ZelPixelImage* ReadMemTIFFPixelImage(void* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemTIFF", data, size, state);
}

ZelPixelImage* CreatePixelImageFromRaster(unsigned char* raster, int width, int height, ZelReadOnlyState state)
{
    if (!raster) return nullptr;
    auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageGrey));
    unsigned char* pixels = image->IsValid() ? image->GetPixelsToModify() : nullptr;
    if (!pixels) return nullptr;
    const size_t rowSize = size_t(width + 7) / 8;
    for (int y = 0; y < height; ++y, raster += rowSize)
        for (int x = 0; x < width; ++x) *pixels++ = raster[x / 8] << x % 8 & 128 ? 0 : 255;
    return WithState(image.Detach(), state);
}

int rastopix(unsigned char* raster, long* width, long* height, ZelPixelImage** image, int* status)
{
    if (!width || !height || !image) return 0;
    *image = CreatePixelImageFromRaster(raster, int(*width), int(*height), ZelModifiable);
    if (status) *status = *image ? 0 : 100;
    return 0;
}

// --- By file ---

ZelPixelImage* ZelPixelImage::CreateFromFile(const ZelString& path, ZelReadOnlyState state, int page)
{
    int status;
    ZelPixelImage* const image = ReadGenericPixelImage(path, state, page, &status);
    if (status == ZelFileInvalid) StatClean.SetError("InvalidFile");
    if (status == ZelFileWithLZW) StatClean.SetError("CompNotSupport");
    if (status == ZelFileIsGIF) StatClean.SetError("GIFError");
    return image;
}

ZelPixelImage* ZelPixelImage::CreateFromFile(const ZelString& format, const ZelString& path, ZelReadOnlyState state,
                                             int page)
{
    ZelPixelImage* image = nullptr;
    const ZelPixelFormat::Service service = ZelPixelFormat::GetInstance().GetService(format, "R");
    if (service == ZelPixelFormat::BuiltIn) {
        int status = 0;
        if (format == "TIFF") image = ReadTIFFPixelImage(path, state, page, &status);
        if (format == "RGB") image = ReadRGBPixelImage(path, state);
        if (format == "JPEG") image = ReadJPEGPixelImage(path, state);
        if (format == "BMP") image = ReadBMPPixelImage(path, state);
        if (format == "PNG") image = ReadPNGPixelImage(path, state);
        if (status == tiffWithLZW) StatClean.SetError("CompNotSupport");
    }
    if (!image && (service == ZelPixelFormat::Nobody || !(format == "TIFF"))) StatClean.SetError("ReadError");
    return image;
}

int ZelPixelImage::GetNumberOfPages(const ZelString& path)
{
    const int pages = ::GetNumberOfPages(path);
    if (pages <= 0) StatClean.SetError("InvalidFile");
    return pages;
}

int ZelPixelImage::IsValidBitmapFile(const ZelString& path)
{
    const int type = GetBitmapFileType(path);
    if (type == -1) StatClean.SetError("InvalidFile");
    return type != -1 && type != 0;
}

// --- DDS: textures of several parts, of which the first image is taken ---

ZelPixelImage* ReadDDSPixelImage(const ZelUnicodeString& path)
{
    ZelVisCompositeTexture* texture = ZelCallCodec<ZelVisCompositeTexture*(const ZelUnicodeString&, int)>(
        textureObjects, "CreateTextureFromDDSFile", nullptr, path, 1);
    if (!texture) return nullptr;
    ZelPixelImage* image = ZelCallCodec<ZelPixelImage*(ZelVisCompositeTexture*)>(
        textureObjects, "CreateSimpleTextureFromComplexOne", nullptr, texture);
    texture->Destroy();
    return image;
}

int WriteDDSPixelImage(const ZelPixelImage* image, const ZelUnicodeString& path)
{
    return ZelCallCodec<int(const ZelUnicodeString&, const ZelPixelImage*)>(textureObjects, "SaveTextureIntoDDSFile", 1,
                                                                            path, image) != 0;
}
