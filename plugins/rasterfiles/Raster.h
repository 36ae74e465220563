// What image files are made of, for the libraries that read and write them: plain pixels, numbers, whole files.
#pragma once

#include "platform/framework/ZelRef.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class ZelPixelImage;

using Bytes = std::vector<unsigned char>;
using File = std::span<const unsigned char>; // in memory

inline constexpr size_t pixelBytesLimit = size_t(1) << 30;

Bytes ReadFile(const char* path, size_t most = SIZE_MAX); // bytes from its beginning
int WriteFile(const char* path, const Bytes& file);    // 0, 1 not created, 5 any later failure; then the old file stays
int HandOver(const Bytes& file, unsigned char** data); // the size of a new buffer for the caller; 0 on failure

// Plain bytes of 1 to 4 channels; the top row comes first.
struct Raster {
    int width = 0, height = 0, channels = 0;
    Bytes pixels;
    const unsigned char* Row(int y) const { return pixels.data() + size_t(y) * size_t(width) * size_t(channels); }
    unsigned char* Row(int y) { return pixels.data() + size_t(y) * size_t(width) * size_t(channels); }
};
Raster MakeRaster(int width, int height, int channels); // without pixels when the sizes aren't sound
Raster ToRaster(const ZelPixelImage& image, int channels);

namespace zel {
// An image that is being read, in plain bytes of 1 to 4 channels.
class ImageRows {
public:
    ImageRows(int width, int height, int channels);
    explicit operator bool() const { return bool(m_image); } // false when the sizes aren't sound
    unsigned char* Row(int y) const { return m_lastRow - ptrdiff_t(y) * m_rowSize; } // the top row is 0
    size_t GetRowSize() const { return size_t(m_rowSize); }
    // With the size of a pixel by the resolution of the file; 0: the file has none
    ZelPixelImage* Finish(double dotsPerInchX, double dotsPerInchY);

private:
    ZelRef<ZelPixelImage> m_image;
    unsigned char* m_lastRow = nullptr;
    ptrdiff_t m_rowSize = 0;
};
}

// Whether so many pixels can come from so many compressed bytes: a header alone promises anything.
constexpr bool CanHold(File file, uint64_t pixels) { return pixels / 4096 <= file.size(); }

// Rows of whole bytes, 1 is black; the top row first.
Bytes ToBits(const ZelPixelImage& image);

// Numbers of a file in either order, written to its end.
void PutLittle(Bytes& file, uint32_t value, int bytes);
void PutBig(Bytes& file, uint32_t value, int bytes);
uint32_t GetLittle(File file, size_t at, int bytes);               // 0 behind the end
void PackBits(Bytes& file, const unsigned char* row, size_t size); // runs, as several formats have them
