#include "kernel/images/ZelPixelImage.h"
#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include <turbojpeg.h>

using namespace zel;

namespace {
struct Close {
    void operator()(void* handle) const { tjDestroy(handle); }
};
using Handle = std::unique_ptr<void, Close>;
constexpr size_t resolution = 13; // unit, then two numbers, in the first segment
}

bool IsJPEG(File file) { return file.size() > 20 && file[0] == 0xFF && file[1] == 0xD8 && file[2] == 0xFF; }

ZelPixelImage* DecodeJPEG(File file, int)
{
    const Handle handle(IsJPEG(file) ? tjInitDecompress() : nullptr);
    int width = 0, height = 0, sampling = 0, colors = 0; // a file that ends within its head sets none
    if (!handle ||
        tjDecompressHeader3(handle.get(), file.data(), file.size(), &width, &height, &sampling, &colors) != 0)
        return nullptr;
    if (!CanHold(file, uint64_t(width) * uint64_t(height))) return nullptr;
    const bool isGrey = colors == TJCS_GRAY, isInk = colors == TJCS_CMYK || colors == TJCS_YCCK;
    ImageRows image(width, height, isGrey ? 1 : 3);
    if (!image) return nullptr;
    // A file with a broken end still shows what it has.
    const auto decode = [&](unsigned char* pixels, TJPF layout, int flags) {
        return tjDecompress2(handle.get(), file.data(), file.size(), pixels, width, 0, height, layout, flags) == 0 ||
               tjGetErrorCode(handle.get()) == TJERR_WARNING;
    };
    if (!isInk) {
        if (!decode(image.Row(height - 1), isGrey ? TJPF_GRAY : TJPF_RGB, TJFLAG_BOTTOMUP)) return nullptr;
    } else {
        // Paper that shows through the three inks and black. Nearly all programs store the paper, not the ink.
        Bytes inks(4 * size_t(width) * size_t(height));
        if (!decode(inks.data(), TJPF_CMYK, 0)) return nullptr;
        const unsigned char* from = inks.data();
        for (int y = 0; y < height; ++y)
            for (unsigned char *to = image.Row(y), *end = to + 3 * width; to != end; to += 3, from += 4)
                for (int i = 0; i < 3; ++i) to[i] = static_cast<unsigned char>((from[i] * from[3] + 127) / 255);
    }
    const bool hasHeader = file[3] == 0xE0;
    const double toInch = file[resolution] == 1 ? 1 : file[resolution] == 2 ? 2.54 : 0;
    return image.Finish(hasHeader ? toInch * (file[14] * 256 + file[15]) : 0,
                        hasHeader ? toInch * (file[16] * 256 + file[17]) : 0);
}

Bytes EncodeJPEG(const ZelPixelImage& image, int quality)
{
    const bool isGrey = image.GetFormat() <= ZelPixelImageGreyAlpha || image.GetFormat() == ZelPixelImageBiLevel;
    const Raster raster = ToRaster(image, isGrey ? 1 : 3);
    const Handle handle(tjInitCompress());
    if (raster.pixels.empty() || !handle) return {};
    unsigned char* data = nullptr;
    unsigned long size = 0;
    const int code =
        tjCompress2(handle.get(), raster.pixels.data(), raster.width, 0, raster.height, isGrey ? TJPF_GRAY : TJPF_RGB,
                    &data, &size, isGrey ? TJSAMP_GRAY : TJSAMP_444, std::clamp(quality, 1, 100), 0);
    const std::unique_ptr<unsigned char, decltype(&tjFree)> owner(data, tjFree);
    Bytes file;
    if (code == 0) file.assign(data, data + size);
    if (file.size() > 20 && file[3] == 0xE0 && image.GetXPixelSize() > 0 && image.GetYPixelSize() > 0) {
        file[resolution] = 1; // dots per inch
        const float sizes[] = {image.GetXPixelSize(), image.GetYPixelSize()};
        for (size_t i = 0; i < 2; ++i) {
            const long dots = std::clamp(std::lround(25.4 / double(sizes[i])), 1L, 65535L);
            file[14 + 2 * i] = static_cast<unsigned char>(dots >> 8);
            file[15 + 2 * i] = static_cast<unsigned char>(dots);
        }
    }
    return file;
}
