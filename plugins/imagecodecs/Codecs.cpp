#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>
#include <cstring>

using namespace zel;

namespace {
ZelPixelImage* Refuse(File, int) { return nullptr; }
bool IsGIF(File file) { return file.size() > 6 && std::memcmp(file.data(), "GIF8", 4) == 0; }
bool IsRGB(File file) { return file.size() > 512 && file[0] == 1 && file[1] == 0xDA && file[2] < 2; }

// GIF and TIFF with LZW aren't read; RGB has a library of its own.
constexpr ImageReader readers[] = {
    {"PNG", IsPNG, DecodePNG, nullptr}, {"JPEG", IsJPEG, DecodeJPEG, nullptr},
    {"BMP", IsBMP, DecodeBMP, nullptr}, {"TIFF_LZW", IsLZWTIFF, Refuse, CountTIFFPages},
    {"GIF", IsGIF, Refuse, nullptr},    {"TIFF", IsTIFF, DecodeTIFF, CountTIFFPages},
    {"RGB", IsRGB, Refuse, nullptr},    {"TGA", IsTGA, DecodeTGA, nullptr}, // the last has no mark of its own
};
}

const ImageReader* FindReader(File file)
{
    const auto found =
        std::find_if(std::begin(readers), std::end(readers), [&](const ImageReader& r) { return r.matches(file); });
    return found == std::end(readers) ? nullptr : found;
}
