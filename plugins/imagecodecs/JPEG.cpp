#include "kernel/images/ZelPixelImage.h"
#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include <turbojpeg.h>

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
    int width, height, sampling, colors;
    if (!handle ||
        tjDecompressHeader3(handle.get(), file.data(), file.size(), &width, &height, &sampling, &colors) != 0)
        return nullptr;
    const bool isGrey = colors == TJCS_GRAY;
    Raster raster = MakeRaster(width, height, isGrey ? 1 : 3);
    // A file with a broken end still shows what it has.
    if (raster.pixels.empty() || (tjDecompress2(handle.get(), file.data(), file.size(), raster.pixels.data(), width, 0,
                                                height, isGrey ? TJPF_GRAY : TJPF_RGB, 0) != 0 &&
                                  tjGetErrorCode(handle.get()) != TJERR_WARNING))
        return nullptr;
    const bool hasHeader = file[3] == 0xE0;
    const double toInch = file[resolution] == 1 ? 1 : file[resolution] == 2 ? 2.54 : 0;
    return ToImage(raster, hasHeader ? toInch * (file[14] * 256 + file[15]) : 0,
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
    Bytes file;
    if (code == 0) file.assign(data, data + size);
    tjFree(data);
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
