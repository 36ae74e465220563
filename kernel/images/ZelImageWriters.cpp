#include "kernel/images/ZelCodecCall.h"
#include "kernel/images/ZelImageCodecs.h"
#include "kernel/images/ZelPixelFormat.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"

#include <algorithm>
#include <new>
#include <span>

namespace {
int CheckWritable(const ZelPixelImage* image, const void* target)
{
    if (!image || !target || image->GetFormat() == ZelPixelImageInvalid) return ZelNothingToWrite;
    return image->IsValid() ? 0 : int(ZelEmptyImage);
}

// An image in the format that a codec takes: itself, or a copy that ends with this. False when it can't be converted.
class Converted {
public:
    Converted(const ZelPixelImage* image, ZelPixelImageFormat format) : m_image(image)
    {
        if (image->GetFormat() == format) return;
        m_copy = ZelRef<ZelPixelImage>::Take(image->Duplicate(format));
        m_image = m_copy && m_copy->GetFormat() == format ? m_copy.Get() : nullptr;
    }
    explicit operator bool() const { return m_image != nullptr; }
    const ZelPixelImage* Get() const { return m_image; }

private:
    ZelRef<ZelPixelImage> m_copy;
    const ZelPixelImage* m_image;
};

Converted WithoutAlpha(const ZelPixelImage* image, ZelPixelImageFormat ofBiLevel)
{
    const ZelPixelImageFormat format = image->GetFormat();
    return {image, format == ZelPixelImageBiLevel     ? ofBiLevel
                   : format <= ZelPixelImageGreyAlpha ? ZelPixelImageGrey
                                                      : ZelPixelImageRGB};
}

int WriteCodecPixelImage(const ZelPixelImage* image, const char* path, const char* entry,
                         const char* library = ZelCodecLibrary)
{
    if (const int code = CheckWritable(image, path)) return code;
    return ZelCallCodec<int(const ZelString&, const ZelPixelImage*)>(library, entry, ZelNoCodec, ZelString(path),
                                                                     image);
}

int WriteBilevelCodecPixelImage(const ZelPixelImage* image, const char* path, const char* entry)
{
    if (const int code = CheckWritable(image, path)) return code;
    const Converted bits(image, ZelPixelImageBiLevel);
    return bits ? WriteCodecPixelImage(bits.Get(), path, entry) : int(ZelNothingToWrite);
}

int WriteTIFF(const ZelPixelImage* image, const char* path, CodingFormat coding, const char* entry)
{
    return ZelCallCodec<int(const ZelString&, const ZelPixelImage*, CodingFormat)>(ZelCodecLibrary, entry, ZelNoCodec,
                                                                                   ZelString(path), image, coding);
}

template<class... Options>
int WriteToMemory(const ZelPixelImage* image, unsigned char** data, int* size, const char* entry, Options... options)
{
    if (data) *data = nullptr;
    if (size) *size = 0;
    if (const int code = CheckWritable(image, data && size ? data : nullptr)) return code;
    const int bytes = ZelCallCodec<int(unsigned char**, const ZelPixelImage*, Options...)>(
        ZelCodecLibrary, entry, ZelNoCodec, data, image, options...);
    if (bytes < 1) return bytes == ZelNoCodec ? bytes : -1;
    *size = bytes;
    return 0;
}
}

int WritePNGPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WritePNG");
}
int WriteIFFPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WriteIFF");
}
int WritePCXPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WritePCX");
}
int WritePICTPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WritePICT");
}
int WritePSDPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WritePSD");
}
int WriteRASTPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WriteRAST");
}
int WriteTGAPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WriteTGA");
}
int WriteXPMPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WriteXPM");
}
int WriteXWDPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteCodecPixelImage(image, path, "WriteXWD");
}
int WriteRGBPixelImage(const ZelPixelImage* image, const char* path, CodingFormat)
{
    return WriteCodecPixelImage(image, path, "WriteRGB", ZelImageFormatLibrary);
}
int WriteCALSPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteBilevelCodecPixelImage(image, path, "WriteCALS");
}
int WriteIOCAPixelImage(const ZelPixelImage* image, const char* path)
{
    return WriteBilevelCodecPixelImage(image, path, "WriteIOCA");
}

int WriteBMPPixelImage(const ZelPixelImage* image, const char* path, int option)
{
    if (const int code = CheckWritable(image, path)) return code;
    const Converted plain = WithoutAlpha(image, ZelPixelImageBiLevel);
    if (!plain) return ZelNotConverted;
    return ZelCallCodec<int(const ZelString&, const ZelPixelImage*, int)>(ZelCodecLibrary, "WriteBMP", ZelNoCodec,
                                                                          ZelString(path), plain.Get(), option);
}

int WriteJPEGPixelImage(const ZelPixelImage* image, const char* path, int quality, int option)
{
    if (const int code = CheckWritable(image, path)) return code;
    const Converted plain = WithoutAlpha(image, ZelPixelImageGrey);
    if (!plain) return ZelNotConverted;
    return ZelCallCodec<int(const ZelString&, const ZelPixelImage*, int, int)>(
        ZelCodecLibrary, "WriteJPEG", ZelNoCodec, ZelString(path), plain.Get(), quality, option);
}

int WriteTIFFPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding)
{
    if (const int code = CheckWritable(image, path)) return code;
    const ZelPixelImageFormat format = image->GetFormat();
    if (format == ZelPixelImageBiLevel) return WriteTIFFBWPixelImage(image, path, coding);
    return WriteTIFF(image, path, coding, format <= ZelPixelImageGreyAlpha ? "WriteTIFFGrey" : "WriteTIFFTrueColor");
}

int WriteTIFFGreyPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding)
{
    if (const int code = CheckWritable(image, path)) return code;
    const Converted grey(image, ZelPixelImageGrey);
    return grey ? WriteTIFF(grey.Get(), path, coding, "WriteTIFFGrey") : int(ZelNothingToWrite);
}

int WriteTIFFBWPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding)
{
    if (const int code = CheckWritable(image, path)) return code;
    const Converted bits(image, ZelPixelImageBiLevel);
    return bits ? WriteTIFF(bits.Get(), path, coding, "WriteTIFFBW") : int(ZelNothingToWrite);
}

int WriteHPRTLPixelImage(const ZelPixelImage* image, const char* path, float scale, int dotsPerInch, float last)
{
    if (const int code = CheckWritable(image, path)) return code;
    const Converted colors(image, ZelPixelImageRGB);
    if (!colors) return ZelNotConverted;
    int width, height;
    image->GetSize(width, height);
    return ZelCallCodec<int(const unsigned char*, int, int, float, float, const char*, float, int, float)>(
        ZelImageFormatLibrary, "WritePixels2HPRTL", ZelNoCodec, colors.Get()->GetPixelsToRead(), width, height,
        image->GetXPixelSize(), image->GetYPixelSize(), path, scale, dotsPerInch, last);
}

int WriteFixedSizeHPRTLPixelImage(const ZelPixelImage* image, const char* path, float size, int dotsPerInch, float last)
{
    if (const int code = CheckWritable(image, path)) return code;
    int width, height;
    image->GetSize(width, height);
    const float longest = std::max(image->GetXPixelSize() * float(width), image->GetYPixelSize() * float(height));
    return WriteHPRTLPixelImage(image, path, size / longest, dotsPerInch, last);
}

int WriteToMemoryPNGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option)
{
    return WriteToMemory(image, data, size, "WriteMemPNG", option);
}
int WriteToMemoryTGAPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option)
{
    return WriteToMemory(image, data, size, "WriteMemTGA", option);
}
int WriteToMemoryTIFFPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int first, int second)
{
    return WriteToMemory(image, data, size, "WriteMemTIFF", first, second);
}
int WriteToMemoryBMPPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option)
{
    if (CheckWritable(image, data) != 0) return WriteToMemory(image, data, size, "WriteMemBMP", option);
    const Converted plain = WithoutAlpha(image, ZelPixelImageGrey);
    return plain ? WriteToMemory(plain.Get(), data, size, "WriteMemBMP", option) : int(ZelNotConverted);
}
int WriteToMemoryJPEGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int quality, int option)
{
    if (CheckWritable(image, data) != 0) return WriteToMemory(image, data, size, "WriteMemJPEG", quality, option);
    const Converted plain = WithoutAlpha(image, ZelPixelImageGrey);
    return plain ? WriteToMemory(plain.Get(), data, size, "WriteMemJPEG", quality, option) : int(ZelNotConverted);
}

// --- By format ---

namespace {
struct ErrorKey {
    int code;
    const char* key;
};
using ErrorKeys = std::span<const ErrorKey>;
constexpr ErrorKey usualKeys[] = {{1, "FileCreate"}, {5, "FileClose"}, {ZelEmptyImage, "ImageSizeNull"}};
constexpr ErrorKey bmpKeys[] = {{1, "FileCreate"}, {2, "FileWrite"}, {3, "FileWrite"},
                                {4, "FileWrite"},  {5, "FileClose"}, {ZelEmptyImage, "ImageSizeNull"}};
constexpr ErrorKey rgbKeys[] = {{1, "FileClose"}, {2, "FileWrite"}};
constexpr ErrorKey tiffKeys[] = {{1, "FileCreate"}, {2, "FileClose"}, {3, "FileWrite"}, {5, "Memory"}};
constexpr ErrorKey tiffGreyKeys[] = {{1, "FileCreate"}, {2, "ImageSizeNull"}, {3, "InternalErrorFlag"}, {4, "Memory"}};

using Writer = int (*)(const ZelPixelImage*, const char*);
template<CodingFormat coding> int WriteTIFFAs(const ZelPixelImage* image, const char* path)
{
    return WriteTIFFPixelImage(image, path, coding);
}
template<int quality> int WriteJPEGAs(const ZelPixelImage* image, const char* path)
{
    return WriteJPEGPixelImage(image, path, quality, 0);
}

constexpr struct {
    const char* format;
    Writer write;
    ErrorKeys keys;
} writers[] = {
    {"PNG", WritePNGPixelImage, usualKeys},
    {"JPEG_FAIR", WriteJPEGAs<50>, usualKeys},
    {"JPEG", WriteJPEGAs<75>, usualKeys},
    {"JPEG_HIGH", WriteJPEGAs<100>, usualKeys},
    {"CALS", WriteCALSPixelImage, usualKeys},
    {"IFF", WriteIFFPixelImage, usualKeys},
    {"IOCA", WriteIOCAPixelImage, usualKeys},
    {"PCX", WritePCXPixelImage, usualKeys},
    {"PICT", WritePICTPixelImage, usualKeys},
    {"PSD", WritePSDPixelImage, usualKeys},
    {"RAST", WriteRASTPixelImage, usualKeys},
    {"TGA", WriteTGAPixelImage, usualKeys},
    {"XPM", WriteXPMPixelImage, usualKeys},
    {"XWD", WriteXWDPixelImage, usualKeys},
    {"BMP", [](const ZelPixelImage* image, const char* path) { return WriteBMPPixelImage(image, path, 0); }, bmpKeys},
    {"RGB", [](const ZelPixelImage* image, const char* path) { return WriteRGBPixelImage(image, path); }, rgbKeys},
    {"HPRTL",
     [](const ZelPixelImage* image, const char* path) {
         const float dots = 25.4f / image->GetXPixelSize() + 0.5f;
         return WriteHPRTLPixelImage(image, path, 1, dots >= 1 && dots < 1e6f ? int(dots) : 0, -1);
     },
     usualKeys},
    {"TIFF", WriteTIFFAs<ZelCodingPlain>, tiffKeys},
    {"TIFFPB", WriteTIFFAs<ZelCodingIndexedPackBits>, tiffKeys},
    {"TIFFTCPB", WriteTIFFAs<ZelCodingPackBits>, tiffKeys},
    {"TIFFINDEX", WriteTIFFAs<ZelCodingIndexed>, tiffKeys},
    {"TIFFGREY",
     [](const ZelPixelImage* image, const char* path) {
         return WriteTIFFGreyPixelImage(image, path, ZelCodingPackBits);
     },
     tiffGreyKeys},
    {"TIFFBWPB",
     [](const ZelPixelImage* image, const char* path) { return WriteTIFFBWPixelImage(image, path, ZelCodingPackBits); },
     tiffGreyKeys},
    {"TIFFG4",
     [](const ZelPixelImage* image, const char* path) { return WriteTIFFBWPixelImage(image, path, ZelCodingGroup4); },
     tiffGreyKeys},
};
}

int ZelPixelImage::WriteToFile(const ZelString& format, const ZelString& path) const
{
    if (m_format >= ZelPixelImageBlocksRGB) {
        const Converted plain(this, m_format == ZelPixelImageBlocksRGB ? ZelPixelImageRGB : ZelPixelImageRGBA);
        return plain ? plain.Get()->WriteToFile(format, path) : int(ZelNothingToWrite);
    }
    const auto writer = std::find_if(std::begin(writers), std::end(writers),
                                     [&](const auto& candidate) { return format == candidate.format; });
    if (writer == std::end(writers) || ZelPixelFormat::GetInstance().GetService(format, "W") != ZelPixelFormat::BuiltIn)
        return Refuse("Format", ZelNoSuchFormat);
    int code = 0;
    try {
        code = writer->write(this, path);
    } catch (const std::bad_alloc&) {
        return Refuse("MemoryAllocFail", ZelNothingToWrite);
    }
    if (code == ZelNoCodec) StatClean.SetError("NoLib");
    for (const ErrorKey& error : writer->keys)
        if (error.code == code) StatClean.SetError(error.key);
    return code;
}
