#include "kernel/images/ZelPixelImage.h"
#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>

using namespace zel;

namespace {
constexpr size_t headerSize = 18;
enum Kind { Indexed = 1, Colors = 2, Grey = 3, InRuns = 8 };
enum Order { FromRight = 0x10, FromTop = 0x20 };

// A colour of 16, 24 or 32 bits, stored as blue, green, red, alpha.
void ReadColor(File file, size_t at, int bits, unsigned char* to, int channels)
{
    unsigned char color[4];
    if (bits <= 16) {
        const uint32_t value = GetLittle(file, at, 2);
        for (int i = 0; i < 3; ++i) color[i] = static_cast<unsigned char>((value >> (10 - 5 * i) & 31) * 255 / 31);
        color[3] = 255;
    } else {
        for (size_t i = 0; i < 3; ++i) color[i] = file[at + 2 - i];
        color[3] = bits == 32 ? file[at + 3] : 255;
    }
    std::copy_n(color, channels, to);
}
}

bool IsTGA(File file)
{
    if (file.size() <= headerSize || file[1] > 1) return false;
    const int kind = file[2] & ~InRuns, bits = file[16], colorBits = file[7];
    const bool sound = kind == Indexed
                           ? file[1] == 1 && bits == 8 && (colorBits == 16 || colorBits == 24 || colorBits == 32)
                       : kind == Colors ? bits == 16 || bits == 24 || bits == 32
                                        : kind == Grey && bits == 8;
    return sound && file[2] < 12 && GetLittle(file, 12, 2) && GetLittle(file, 14, 2);
}

ZelPixelImage* DecodeTGA(File file, int)
{
    if (!IsTGA(file)) return nullptr;
    const int kind = file[2] & ~InRuns, bits = file[16], colorBits = file[7], order = file[17];
    const bool inRuns = (file[2] & InRuns) != 0;
    const size_t firstColor = GetLittle(file, 3, 2), colors = file[1] ? GetLittle(file, 5, 2) : 0;
    const size_t pixelSize = size_t(bits) / 8, colorSize = size_t(colorBits) / 8;
    const size_t palette = headerSize + file[0];
    size_t at = palette + colors * colorSize;
    const int depth = kind == Indexed ? colorBits : bits;
    const int width = int(GetLittle(file, 12, 2)), height = int(GetLittle(file, 14, 2));
    const int channels = kind == Grey ? 1 : depth == 32 ? 4 : 3;
    const size_t count = size_t(width) * size_t(height), longestRun = 128;
    if (at > file.size()) return nullptr;
    const size_t most = inRuns ? (file.size() - at) / (pixelSize + 1) * longestRun : (file.size() - at) / pixelSize;
    if (most < count) return nullptr;
    ImageRows image(width, height, channels);
    if (!image) return nullptr;

    size_t left = 0; // pixels of the current run
    bool repeats = false;
    for (size_t i = 0; i < count; ++i) {
        if (inRuns && !left) {
            const int head = int(GetLittle(file, at++, 1));
            repeats = head >= 128;
            left = size_t(head & 127) + 1;
        }
        if (at + pixelSize > file.size()) return nullptr;
        const int x = int(i % size_t(width)), y = int(i / size_t(width));
        unsigned char* to =
            image.Row(order & FromTop ? y : height - 1 - y) + (order & FromRight ? width - 1 - x : x) * channels;
        if (kind == Grey) {
            *to = file[at];
        } else if (kind == Colors) {
            ReadColor(file, at, bits, to, channels);
        } else if (file[at] >= firstColor && file[at] - firstColor < colors) {
            ReadColor(file, palette + (file[at] - firstColor) * colorSize, colorBits, to, channels);
        }
        if (inRuns) --left;
        if (!repeats || !left) at += pixelSize;
    }
    return image.Finish(0, 0);
}

Bytes EncodeTGA(const ZelPixelImage& image)
{
    const ZelPixelImageFormat format = image.GetFormat();
    const bool isGrey = format == ZelPixelImageGrey || format == ZelPixelImageBiLevel;
    const bool hasAlpha = format == ZelPixelImageGreyAlpha || format == ZelPixelImageRGBA;
    const Raster raster = ToRaster(image, isGrey ? 1 : hasAlpha ? 4 : 3);
    if (raster.pixels.empty() || raster.width > UINT16_MAX || raster.height > UINT16_MAX) return {};
    Bytes file{0, 0, static_cast<unsigned char>(isGrey ? Grey : Colors), 0, 0, 0, 0, 0, 0, 0, 0, 0};
    PutLittle(file, uint32_t(raster.width), 2);
    PutLittle(file, uint32_t(raster.height), 2);
    file.push_back(static_cast<unsigned char>(8 * raster.channels));
    file.push_back(static_cast<unsigned char>(FromTop | (hasAlpha ? 8 : 0)));
    file.insert(file.end(), raster.pixels.begin(), raster.pixels.end());
    if (!isGrey)
        for (size_t i = headerSize; i < file.size(); i += size_t(raster.channels)) std::swap(file[i], file[i + 2]);
    return file;
}
