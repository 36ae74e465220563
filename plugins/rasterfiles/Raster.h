// What image files are made of, for the libraries that read and write them: plain pixels, numbers, whole files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class ZelPixelImage;

using Bytes = std::vector<unsigned char>;
using File = std::span<const unsigned char>; // in memory

inline constexpr size_t pixelBytesLimit = size_t(1) << 30;

Bytes ReadFile(const char* path);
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
// With the size of a pixel in millimetres, by the resolution of the file; 0: the file has none.
ZelPixelImage* ToImage(const Raster& raster, double dotsPerInchX, double dotsPerInchY);
// Rows of whole bytes, 1 is black; the top row first.
Bytes ToBits(const ZelPixelImage& image);

// Numbers of a file in either order, written to its end.
void PutLittle(Bytes& file, uint32_t value, int bytes);
void PutBig(Bytes& file, uint32_t value, int bytes);
uint32_t GetLittle(File file, size_t at, int bytes);               // 0 behind the end
void PackBits(Bytes& file, const unsigned char* row, size_t size); // runs, as several formats have them
