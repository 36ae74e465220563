#include "kernel/images/ZelImageCodecs.h"

#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"

#include <type_traits>

namespace {
constexpr const char *codecs = "ZelMMediaImageFormat", *textureObjects = "ZelVisTextureObjects";

// Calls an entry of a library. Without it the answer is the given one; when the library raises an internal error, -1 or
// null.
template<class Signature, class... Arguments> auto Call(const char* library, const char* entry,
                                                        std::invoke_result_t<Signature*, const Arguments&...> missing,
                                                        const Arguments&... arguments) -> decltype(missing)
{
    const auto function = reinterpret_cast<Signature*>(ZelGetFunctionAddress(library, entry));
    if (!function) return missing;
    try {
        return function(arguments...);
    } catch (const ZelInternalError&) {
        if constexpr (std::is_pointer_v<decltype(missing)>)
            return nullptr;
        else
            return -1;
    }
}

ZelPixelImage* WithState(ZelPixelImage* image, ZelReadOnlyState state)
{
    if (image && state == ZelReadOnly) image->SetReadOnly();
    return image;
}

ZelPixelImage* ReadMemory(const char* entry, const void* data, int size, ZelReadOnlyState state)
{
    if (!data || size < 1) return nullptr;
    return WithState(Call<ZelPixelImage*(const void*, int)>(codecs, entry, nullptr, data, size), state);
}

int CheckWritable(const ZelPixelImage* image)
{
    if (!image || image->GetFormat() == ZelPixelImageInvalid) return ZelNothingToWrite;
    return image->IsValid() ? 0 : int(ZelEmptyImage);
}
}

ZelPixelImage* ReadMemoryPNGPixelImage(void* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemPNG", data, size, state);
}

ZelPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* data, int size, ZelReadOnlyState state)
{
    return ReadMemory("ReadMemJPEG", data, size, state);
}

ZelPixelImage* ZelPixelImage::CreateFromFile(const ZelString& path, ZelReadOnlyState state, int page)
{
    const ZelString type(Call<const char*(const ZelString&)>(codecs, "ReadBitmapBaseType", nullptr, path));
    if (type == "INVALID") StatClean.SetError("InvalidFile");
    if (type == "TIFF_LZW") StatClean.SetError("CompNotSupport");
    if (type == "GIF") StatClean.SetError("GIFError");
    if (type.IsEmpty() || type == "INVALID" || type == "TIFF_LZW" || type == "GIF") return nullptr;
    return WithState(Call<ZelPixelImage*(const ZelString&, int)>(codecs, "ReadGenericBitmap", nullptr, path, page),
                     state);
}

// --- Writing ---

int WritePNGPixelImage(const ZelPixelImage* image, const char* path)
{
    if (!path) return ZelNothingToWrite;
    if (const int code = CheckWritable(image)) return code;
    return Call<int(const ZelString&, const ZelPixelImage*)>(codecs, "WritePNG", ZelNoCodec, ZelString(path), image);
}

int WriteToMemoryPNGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option)
{
    if (!data || !size) return ZelNothingToWrite;
    *data = nullptr;
    *size = 0;
    if (const int code = CheckWritable(image)) return code;
    const int bytes =
        Call<int(unsigned char**, const ZelPixelImage*, int)>(codecs, "WriteMemPNG", ZelNoCodec, data, image, option);
    if (bytes == ZelNoCodec) return bytes;
    if (bytes < 1) return -1;
    *size = bytes;
    return 0;
}

int WriteToMemoryJPEGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int quality, int option)
{
    if (!data || !size) return ZelNothingToWrite;
    *data = nullptr;
    *size = 0;
    if (const int code = CheckWritable(image)) return code;
    // What JPEG can't hold goes in as a copy.
    ZelRef<ZelPixelImage> copy;
    const ZelPixelImageFormat format = image->GetFormat();
    if (format != ZelPixelImageGrey && format != ZelPixelImageRGB) {
        copy = ZelRef<ZelPixelImage>::Take(
            image->Duplicate(format == ZelPixelImageRGBA ? ZelPixelImageRGB : ZelPixelImageGrey));
        if (!copy) return 9;
        image = copy.Get();
    }
    const int bytes = Call<int(unsigned char**, const ZelPixelImage*, int, int)>(codecs, "WriteMemJPEG", ZelNoCodec,
                                                                                 data, image, quality, option);
    if (bytes == ZelNoCodec) return bytes;
    if (bytes < 1) return -1;
    *size = bytes;
    return 0;
}

int ZelPixelImage::WriteToFile(const ZelString& format, const ZelString& path) const
{
    if (m_format >= ZelPixelImageBlocksRGB) {
        const auto plain = ZelRef<ZelPixelImage>::Take(
            Duplicate(m_format == ZelPixelImageBlocksRGB ? ZelPixelImageRGB : ZelPixelImageRGBA));
        return plain ? plain->WriteToFile(format, path) : int(ZelNothingToWrite);
    }
    if (!(format == "PNG")) return Refuse("Format", ZelNoSuchFormat);
    const int code = WritePNGPixelImage(this, path);
    if (code == 1) StatClean.SetError("FileCreate");
    if (code == 5) StatClean.SetError("FileClose");
    if (code == ZelEmptyImage) StatClean.SetError("ImageSizeNull");
    if (code == ZelNoCodec) StatClean.SetError("NoLib");
    return code;
}

// --- DDS: textures of several parts, of which the first image is taken ---

ZelPixelImage* ReadDDSPixelImage(const ZelUnicodeString& path)
{
    ZelVisCompositeTexture* texture = Call<ZelVisCompositeTexture*(const ZelUnicodeString&, int)>(
        textureObjects, "CreateTextureFromDDSFile", nullptr, path, 1);
    if (!texture) return nullptr;
    ZelPixelImage* image = Call<ZelPixelImage*(ZelVisCompositeTexture*)>(
        textureObjects, "CreateSimpleTextureFromComplexOne", nullptr, texture);
    texture->Destroy();
    return image;
}

int WriteDDSPixelImage(const ZelPixelImage* image, const ZelUnicodeString& path)
{
    return Call<int(const ZelUnicodeString&, const ZelPixelImage*)>(textureObjects, "SaveTextureIntoDDSFile", 1, path,
                                                                    image) != 0;
}
