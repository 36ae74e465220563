// The formats that this library reads and writes, each as bytes in memory.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

class ZelPixelImage;

using Bytes = std::vector<unsigned char>;

// A format that can be read. Files come from outside: readers answer null for whatever isn't sound, and never more
// pixels than the limit. Images have one reference; their first row is the bottom one.
struct ImageReader {
    const char* type;
    bool (*matches)(std::span<const unsigned char> file); // decided by content, never by name
    ZelPixelImage* (*read)(std::span<const unsigned char> file, int page);
    int (*countPages)(std::span<const unsigned char> file); // null: always one
};
const ImageReader* FindReader(std::span<const unsigned char> file); // null: a type that we don't know

inline constexpr size_t pixelBytesLimit = size_t(1) << 30;

Bytes ReadFile(const char* path);
int WriteFile(const char* path, const Bytes& file);    // 0, 1 not created, 5 any later failure; then the old file stays
int HandOver(const Bytes& file, unsigned char** data); // the size of a new buffer for the caller; 0 on failure

bool IsPNG(std::span<const unsigned char> file);
ZelPixelImage* DecodePNG(std::span<const unsigned char> file, int page = 0);
Bytes EncodePNG(const ZelPixelImage& image); // empty on failure
