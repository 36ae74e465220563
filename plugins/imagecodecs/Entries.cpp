// What the kernel looks up by name. Raises nothing.
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelString.h"
#include "plugins/imagecodecs/Codecs.h"

#include <new>

using namespace zel;

namespace {
// What WriteImage answers by itself; otherwise it passes on the answer of WriteFile.
enum Code { Done = 0, NotCreated = 1, Failed = 5, EmptyImage = 6 };

// Short memory is one more reason why an image can't be had.
template<class Work> auto Guarded(Work work, decltype(work()) failure) -> decltype(work())
{
    // The type of failure follows from work and isn't deduced from the argument, so callers can
    // pass a plain nullptr or a literal.
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return failure;
    }
}

// The file is complete in memory before the path is touched, so an encoder that fails leaves an
// existing file as it was.
template<class Encode> int WriteImage(const ZelString& path, const ZelPixelImage* image, Encode encode)
{
    if (!image || !image->IsValid()) return EmptyImage;
    return Guarded(
        [&]() -> int {
            const Bytes file = encode(*image);
            return file.empty() ? int(Failed) : WriteFile(path, file);
        },
        Failed);
}

template<class Encode> int WriteToMemory(unsigned char** data, const ZelPixelImage* image, Encode encode)
{
    *data = nullptr;
    // By now *data is null, so a caller who overlooks the 0 finds no stale pointer.
    if (!image || !image->IsValid()) return 0;
    return Guarded([&] { return HandOver(encode(*image), data); }, 0);
}

// Answers 1 for every failure.
int WriteTIFF(const ZelString& path, const ZelPixelImage* image, TIFFKind kind, CodingFormat coding)
{
    // EmptyImage and Failed both become 1 here, while the other writers to files answer 6 and 5.
    return WriteImage(path, image, [=](const ZelPixelImage& source) { return EncodeTIFF(source, kind, coding); }) != 0;
}

// A file is known by its first bytes, but for the coding of a TIFF file, which may stand anywhere.
const ImageReader* FindReaderOf(const char* path)
{
    // Can't be cut down to the few bytes of a mark: IsRGB accepts only more than 512 bytes.
    constexpr size_t head = 4096;
    const Bytes bytes = ReadFile(path, head);
    // The result points into the constant table of readers, not into the bytes, so it stays valid
    // when they are gone.
    return FindReader(IsTIFF(bytes) ? ReadFile(path) : bytes);
}

// The caller has chosen the format, so no reader is looked up, and the page is 0 each time.
ZelPixelImage* ReadFromMemory(const void* data, int size, ZelPixelImage* (*decode)(File, int))
{
    // Tested before the conversion: a negative size would become a huge size_t.
    if (!data || size < 1) return nullptr;
    return Guarded([&] { return decode({static_cast<const unsigned char*>(data), size_t(size)}, 0); }, nullptr);
}
}

extern "C" {
// The answer is a literal or comes from the table of readers, so it must not be freed. TIFF_LZW,
// GIF and RGB are named too, although their reader refuses every file.
const char* ReadBitmapBaseType(const ZelString& path)
{
    const auto read = [&]() -> const char* {
        const ImageReader* reader = FindReaderOf(path);
        return reader ? reader->type : "INVALID";
    };
    return Guarded(read, "INVALID");
}

int ReadBitmapFileType(const ZelString& path)
{
    // 1 says that the type is known, not that the image can be read: a GIF file gives 1 here and
    // null from ReadGenericBitmap.
    return Guarded([&] { return FindReaderOf(path) ? 1 : -1; }, -1); // never 0: that means "no library"
}

int ReadNumberOfPages(const ZelString& path)
{
    // 0 stands for an unknown type or short memory. A type without countPages has one page, even
    // if its reader refuses.
    const auto count = [&] {
        const Bytes file = ReadFile(path);
        const ImageReader* reader = FindReader(file);
        if (!reader) return 0;
        return reader->countPages ? reader->countPages(file) : 1;
    };
    return Guarded(count, 0);
}

ZelPixelImage* ReadGenericBitmap(const ZelString& path, int page)
{
    // Decoders get the whole file, not only its head. Null covers an unknown type, a refused one,
    // a file that can't be decoded and short memory. The page is passed on as it came; DecodeBMP,
    // for one, ignores it.
    const auto read = [&]() -> ZelPixelImage* {
        const Bytes file = ReadFile(path);
        const ImageReader* reader = FindReader(file);
        return reader ? reader->read(file, page) : nullptr;
    };
    return Guarded(read, nullptr);
}

// Bytes of another format give null, since DecodeBMP tests for the mark itself.
ZelPixelImage* ReadMemBMP(const void* data, int size) { return ReadFromMemory(data, size, DecodeBMP); }
ZelPixelImage* ReadMemPNG(const void* data, int size) { return ReadFromMemory(data, size, DecodePNG); }
ZelPixelImage* ReadMemJPEG(const void* data, int size) { return ReadFromMemory(data, size, DecodeJPEG); }
ZelPixelImage* ReadMemTGA(const void* data, int size) { return ReadFromMemory(data, size, DecodeTGA); }
ZelPixelImage* ReadMemTIFF(const void* data, int size) { return ReadFromMemory(data, size, DecodeTIFF); }

// The unnamed parameter is ignored but belongs to the signature. Under extern "C" a name says
// nothing about parameters, so a lookup by name can't notice that one was dropped.
int WriteBMP(const ZelString& path, const ZelPixelImage* image, int) { return WriteImage(path, image, EncodeBMP); }
int WriteJPEG(const ZelString& path, const ZelPixelImage* image, int quality, int)
{
    // Encoders are called with the image alone, so the quality travels inside the lambda.
    return WriteImage(path, image, [=](const ZelPixelImage& source) { return EncodeJPEG(source, quality); });
}
// This and the writers down to WriteIOCA differ only in the encoder. They answer 6 without a valid
// image, 5 if the encoder gave no bytes or memory ran short, and else what WriteFile answers.
int WritePNG(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodePNG); }
int WriteIFF(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeIFF); }
int WritePCX(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodePCX); }
int WritePICT(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodePICT); }
int WritePSD(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodePSD); }
int WriteRAST(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeRAST); }
int WriteTGA(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeTGA); }
int WriteXPM(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeXPM); }
int WriteXWD(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeXWD); }
int WriteCALS(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeCALS); }
int WriteIOCA(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodeIOCA); }
// In the three TIFF writers the caller decides the kind and the coding, whatever format the image
// has; WriteMemTIFF takes the kind from the image.
int WriteTIFFTrueColor(const ZelString& path, const ZelPixelImage* image, CodingFormat coding)
{
    return WriteTIFF(path, image, TIFFKind::TrueColor, coding);
}
int WriteTIFFGrey(const ZelString& path, const ZelPixelImage* image, CodingFormat coding)
{
    return WriteTIFF(path, image, TIFFKind::Grey, coding);
}
int WriteTIFFBW(const ZelString& path, const ZelPixelImage* image, CodingFormat coding)
{
    return WriteTIFF(path, image, TIFFKind::BiLevel, coding);
}

// In the writers to memory 0 means failure, whereas in those to files it means success.
int WriteMemPNG(unsigned char** data, const ZelPixelImage* image, int) { return WriteToMemory(data, image, EncodePNG); }
int WriteMemBMP(unsigned char** data, const ZelPixelImage* image, int) { return WriteToMemory(data, image, EncodeBMP); }
int WriteMemTGA(unsigned char** data, const ZelPixelImage* image, int) { return WriteToMemory(data, image, EncodeTGA); }
int WriteMemJPEG(unsigned char** data, const ZelPixelImage* image, int quality, int)
{
    return WriteToMemory(data, image, [=](const ZelPixelImage& source) { return EncodeJPEG(source, quality); });
}
// Both numbers are ignored, and the coding is always ZelCodingPlain.
int WriteMemTIFF(unsigned char** data, const ZelPixelImage* image, int, int)
{
    return WriteToMemory(data, image, [](const ZelPixelImage& source) {
        const ZelPixelImageFormat format = source.GetFormat();
        // BiLevel is tested by itself first; after that, formats up to ZelPixelImageGreyAlpha
        // count as grey, so the order of the enum matters here.
        return EncodeTIFF(source,
                          format == ZelPixelImageBiLevel     ? TIFFKind::BiLevel
                          : format <= ZelPixelImageGreyAlpha ? TIFFKind::Grey
                                                             : TIFFKind::TrueColor,
                          ZelCodingPlain);
    });
}
}
