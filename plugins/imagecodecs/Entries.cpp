// What the kernel looks up by name. Raises nothing.
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelString.h"
#include "plugins/imagecodecs/Codecs.h"

#include <new>

namespace {
enum Code { Done = 0, NotCreated = 1, Failed = 5, EmptyImage = 6 };

// Short memory is one more reason why an image can't be had.
template<class Work> auto Guarded(Work work, decltype(work()) failure) -> decltype(work())
{
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return failure;
    }
}

int WriteImage(const ZelString& path, const ZelPixelImage* image, Bytes (*encode)(const ZelPixelImage&))
{
    if (!image || !image->IsValid()) return EmptyImage;
    return Guarded(
        [&]() -> int {
            const Bytes file = encode(*image);
            return file.empty() ? int(Failed) : WriteFile(path, file);
        },
        Failed);
}

int WriteToMemory(unsigned char** data, const ZelPixelImage* image, Bytes (*encode)(const ZelPixelImage&))
{
    *data = nullptr;
    if (!image || !image->IsValid()) return 0;
    return Guarded([&] { return HandOver(encode(*image), data); }, 0);
}

ZelPixelImage* ReadFromMemory(const void* data, int size, ZelPixelImage* (*decode)(std::span<const unsigned char>, int))
{
    if (!data || size < 1) return nullptr;
    return Guarded([&] { return decode({static_cast<const unsigned char*>(data), size_t(size)}, 0); }, nullptr);
}
}

extern "C" {
const char* ReadBitmapBaseType(const ZelString& path)
{
    const auto read = [&]() -> const char* {
        const ImageReader* reader = FindReader(ReadFile(path));
        return reader ? reader->type : "INVALID";
    };
    return Guarded(read, "INVALID");
}

int ReadBitmapFileType(const ZelString& path)
{
    return Guarded([&] { return FindReader(ReadFile(path)) ? 1 : -1; }, -1); // never 0: that means "no library"
}

int ReadNumberOfPages(const ZelString& path)
{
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
    const auto read = [&]() -> ZelPixelImage* {
        const Bytes file = ReadFile(path);
        const ImageReader* reader = FindReader(file);
        return reader ? reader->read(file, page) : nullptr;
    };
    return Guarded(read, nullptr);
}

ZelPixelImage* ReadMemPNG(const void* data, int size) { return ReadFromMemory(data, size, DecodePNG); }

int WritePNG(const ZelString& path, const ZelPixelImage* image) { return WriteImage(path, image, EncodePNG); }

int WriteMemPNG(unsigned char** data, const ZelPixelImage* image, int) { return WriteToMemory(data, image, EncodePNG); }
}
