#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"
#include "plugins/imagecodecs/Codecs.h"

#include <cmath>
#include <cstring>

#include <png.h>
#include <zlib.h>

namespace {
constexpr unsigned char signature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
constexpr size_t headerEnd = sizeof signature + 25; // behind the chunk that must come first

uint32_t GetNumber(const unsigned char* at)
{
    return uint32_t(at[0]) << 24 | uint32_t(at[1]) << 16 | uint32_t(at[2]) << 8 | at[3];
}

void PutNumber(unsigned char* at, uint32_t number)
{
    for (int i = 0; i < 4; ++i) at[i] = static_cast<unsigned char>(number >> (24 - 8 * i));
}

// The simple interface of the library leaves out the resolution: a chunk of pixels per metre, before the pixels.
void ReadResolution(File file, ZelPixelImage& image)
{
    for (size_t at = headerEnd; at + 12 <= file.size();) {
        const size_t size = GetNumber(&file[at]);
        if (size > file.size() - at - 12 || std::memcmp(&file[at + 4], "IDAT", 4) == 0) return;
        if (size == 9 && std::memcmp(&file[at + 4], "pHYs", 4) == 0) {
            const uint32_t x = GetNumber(&file[at + 8]), y = GetNumber(&file[at + 12]);
            if (!x || !y || file[at + 16] != 1) return;
            image.SetXPixelSize(1000.0f / float(x));
            image.SetYPixelSize(1000.0f / float(y));
            return;
        }
        at += size + 12;
    }
}

void InsertResolution(Bytes& file, const ZelPixelImage& image)
{
    const auto perMetre = [](float millimetres) {
        const double pixels = std::round(1000.0 / millimetres);
        return pixels >= 1 && pixels <= INT32_MAX ? uint32_t(pixels) : 0;
    };
    const uint32_t x = perMetre(image.GetXPixelSize()), y = perMetre(image.GetYPixelSize());
    if (!x || !y) return;
    unsigned char chunk[21] = {0, 0, 0, 9, 'p', 'H', 'Y', 's'};
    PutNumber(chunk + 8, x);
    PutNumber(chunk + 12, y);
    chunk[16] = 1;
    PutNumber(chunk + 17, uint32_t(crc32(0, chunk + 4, 13)));
    file.insert(file.begin() + headerEnd, chunk, chunk + sizeof chunk);
}
}

bool IsPNG(File file) { return file.size() > headerEnd && std::memcmp(file.data(), signature, sizeof signature) == 0; }

ZelPixelImage* DecodePNG(File file, int)
{
    if (!IsPNG(file)) return nullptr;
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return nullptr;
    png.format &= PNG_FORMAT_FLAG_COLOR | PNG_FORMAT_FLAG_ALPHA; // palettes and 16 bits become plain bytes

    const int channels = int(PNG_IMAGE_SAMPLE_CHANNELS(png.format));
    ZelRef<ZelPixelImage> image;
    if (png.width <= INT32_MAX && png.height <= INT32_MAX &&
        uint64_t(png.width) * png.height <= pixelBytesLimit / unsigned(channels) &&
        CanHold(file, uint64_t(png.width) * png.height / 2)) // eight pixels a byte, compressed a thousand times
        image = ZelRef<ZelPixelImage>::Take(
            new ZelPixelImage(int(png.width), int(png.height), ZelPixelImageFormat(channels - 1)));
    if (!image || !image->IsValid()) {
        png_image_free(&png);
        return nullptr;
    }
    // A negative stride turns the rows: ours start at the bottom.
    const png_int_32 stride = -png_int_32(png.width) * channels;
    if (!png_image_finish_read(&png, nullptr, image->GetPixelsToModify(), stride, nullptr)) return nullptr;
    ReadResolution(file, *image);
    return image.Detach();
}

Bytes EncodePNG(const ZelPixelImage& image)
{
    if (image.GetFormat() == ZelPixelImageBiLevel) {
        const auto grey = ZelRef<ZelPixelImage>::Take(image.Duplicate(ZelPixelImageGrey));
        return grey ? EncodePNG(*grey) : Bytes();
    }
    if (!image.IsValid() || image.GetFormat() > ZelPixelImageRGBA) return {};
    constexpr png_uint_32 formats[] = {PNG_FORMAT_GRAY, PNG_FORMAT_GA, PNG_FORMAT_RGB, PNG_FORMAT_RGBA};
    int width, height;
    image.GetSize(width, height);
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(width);
    png.height = png_uint_32(height);
    png.format = formats[image.GetFormat()];
    const png_int_32 stride = -width * image.GetbytesPerPixel();

    // Once with room for the worst case, so that the pixels are compressed only once
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    Bytes file(size);
    if (!png_image_write_to_memory(&png, file.data(), &size, 0, image.GetPixelsToRead(), stride, nullptr)) return {};
    file.resize(size);
    InsertResolution(file, image);
    return file;
}
