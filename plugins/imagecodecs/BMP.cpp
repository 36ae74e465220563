/*
 * Reads BMP files of 1 to 32 bits for each pixel and writes them with 1, 8 or 24. For reading,
 * ReadHeader brings the variants of the header into one form, DecodeBMP checks the sizes against
 * the file, ReadRuns unpacks coded rows into indices, and the rows are then filled through the
 * palette or the colour masks. EncodeBMP builds the whole file in memory, without runs and with
 * the lowest row first.
 */
#include "kernel/images/ZelPixelImage.h"
#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

using namespace zel;

namespace {
constexpr size_t fileHeader = 14, infoHeader = 40;
enum Coding : uint32_t { Plain = 0, Runs8 = 1, Runs4 = 2, Masks = 3 };
constexpr double inchesPerMetre = 39.3701;

// The fields pixels and palette are offsets from the start of the file. With more than 8 bits
// colors stays 0, and a mask of 0 means that the file has no such channel.
struct Header {
    size_t pixels = 0;
    int width = 0, height = 0, bits = 0;
    bool topDown = false;
    uint32_t coding = Plain, masks[4] = {}; // red, green, blue, alpha
    size_t palette = 0;
    int colors = 0, colorSize = 4;
    double dotsPerInch[2] = {};
};

// Refuses header sizes, depths and codings that can't be read; whether width, height and the
// offset of the pixels make sense is left to DecodeBMP.
bool ReadHeader(File file, Header& header)
{
    const size_t size = GetLittle(file, fileHeader, 4);
    header.pixels = GetLittle(file, 10, 4);
    header.palette = fileHeader + size;
    // The short header has sizes of 16 bits and palette entries of 3 bytes. It has no coding or
    // resolution, so those keep their defaults.
    if (size == 12) {
        header.width = int(GetLittle(file, 18, 2));
        header.height = int(GetLittle(file, 20, 2));
        header.bits = int(GetLittle(file, 24, 2));
        header.colorSize = 3;
    } else {
        if (size < infoHeader || size > file.size()) return false;
        const int32_t height = int32_t(GetLittle(file, 22, 4));
        // Its absolute value doesn't fit in an int.
        if (height == INT32_MIN) return false;
        header.width = int32_t(GetLittle(file, 18, 4));
        header.height = std::abs(height);
        header.topDown = height < 0;
        header.bits = int(GetLittle(file, 28, 2));
        header.coding = GetLittle(file, 30, 4);
        // The file has pixels per metre: 2835 gives about 72 dots per inch.
        header.dotsPerInch[0] = GetLittle(file, 38, 4) / inchesPerMetre;
        header.dotsPerInch[1] = GetLittle(file, 42, 4) / inchesPerMetre;
    }
    const int bits = header.bits;
    if (bits <= 8) {
        const uint32_t used = size == 12 ? 0 : GetLittle(file, 46, 4);
        // 0 and anything from 256 up stand for the full palette, such as 16 colours with 4 bits.
        header.colors = used && used < 256 ? int(used) : 1 << bits;
    } else if (header.coding == Masks) {
        // The masks stand at 54 = 14 + 40, whether the header's size includes them or not. Only a
        // size of 56 or more has the fourth, for alpha.
        for (size_t i = 0; i < (size >= 56 ? 4 : 3); ++i) header.masks[i] = GetLittle(file, 54 + 4 * i, 4);
        header.coding = Plain;
    } else {
        const uint32_t five[] = {0x7C00, 0x3E0, 0x1F}, eight[] = {0xFF0000, 0xFF00, 0xFF};
        // The mask for alpha stays 0, so the top byte of plain 32-bit pixels is ignored.
        for (int i = 0; i < 3; ++i) header.masks[i] = bits == 16 ? five[i] : eight[i];
    }
    return bits == 1 || bits == 4 || bits == 8 ? header.coding == Plain || header.coding == (bits == 8 ? Runs8 : Runs4)
                                               : (bits == 16 || bits == 24 || bits == 32) && header.coding == Plain;
}

// Indices of pixels in runs, by rows from below. What the file leaves out stays 0.
void ReadRuns(File file, const Header& header, Bytes& indices)
{
    const bool halves = header.coding == Runs4;
    size_t at = header.pixels;
    int x = 0, y = 0;
    const auto put = [&](int index) { // beyond the row: nothing, and x stays there
        if (x < header.width)
            indices[size_t(y) * size_t(header.width) + size_t(x++)] = static_cast<unsigned char>(index);
    };
    // A byte holds two pixels, the high half first: a run of 3 with the value 0x12 puts 1, 2, 1.
    const auto half = [&](int value, int i) { return !halves ? value : i % 2 ? value & 15 : value >> 4; };
    // Within a pass y changes only after the last put, so this test is enough to keep put inside
    // the rows.
    while (at + 2 <= file.size() && y < header.height) {
        const int count = file[at], value = file[at + 1];
        at += 2;
        if (count) {
            for (int i = 0; i < count; ++i) put(half(value, i));
        } else if (value == 0) { // end of the row
            x = 0;
            ++y;
        } else if (value == 1) { // end of the image
            return;
        } else if (value == 2) { // a step
            x = std::min(x + int(GetLittle(file, at, 1)), header.width);
            y += int(GetLittle(file, at + 1, 1));
            at += 2;
        } else {
            for (int i = 0; i < value; ++i) put(half(int(GetLittle(file, at + size_t(halves ? i / 2 : i), 1)), i));
            // Single pixels are padded to an even number of bytes: 5 of them take 6 bytes, or 4 if
            // they are halves.
            at += (size_t(halves ? (value + 1) / 2 : value) + 1) / 2 * 2;
        }
    }
}

unsigned char Scale(uint32_t pixel, uint32_t mask)
{
    if (!mask) return 0;
    // Both are shifted down to bit 0, and the result is rounded to the nearest. With the mask
    // 0x3E0, 16 of 31 gives (4080 + 15) / 31 = 132.
    const uint64_t value = (pixel & mask) >> std::countr_zero(mask), most = mask >> std::countr_zero(mask);
    return static_cast<unsigned char>((value * 255 + most / 2) / most);
}
}

bool IsBMP(File file) { return file.size() > 26 && file[0] == 'B' && file[1] == 'M'; }

ZelPixelImage* DecodeBMP(File file, int)
{
    Header header;
    if (!IsBMP(file) || !ReadHeader(file, header) || header.width < 1 || header.height < 1) return nullptr;
    // Rows are padded to 4 bytes: 5 pixels of 24 bits are 120 bits and take 16 bytes.
    const size_t width = size_t(header.width), rowSize = (width * size_t(header.bits) + 31) / 32 * 4;
    const bool inRuns = header.coding != Plain, indexed = header.bits <= 8;
    // The offset is tested first, as the subtraction would wrap otherwise. Dividing by the height
    // avoids a product that could overflow. The length of runs can't be known beforehand.
    if (header.pixels > file.size() ||
        (!inRuns && rowSize > (file.size() - header.pixels) / size_t(header.height))) // cut short
        return nullptr;
    // A palette whose entries all have equal red, green and blue gives an image with one channel.
    bool isGrey = indexed;
    for (int i = 0; i < header.colors && isGrey; ++i) {
        const uint32_t color = GetLittle(file, header.palette + size_t(i * header.colorSize), 3);
        isGrey = (color & 255) == (color >> 8 & 255) && (color & 255) == color >> 16;
    }
    const int channels = isGrey ? 1 : header.masks[3] ? 4 : 3;
    // Runs can claim many more pixels than they have bytes, so this comes before any memory is
    // taken.
    if (inRuns && !CanHold(file, width * uint64_t(header.height))) return nullptr;
    ImageRows image(header.width, header.height, channels);
    if (!image) return nullptr;
    Bytes indices;
    if (inRuns) {
        indices.resize(width * size_t(header.height));
        ReadRuns(file, header, indices);
    }
    for (int y = 0; y < header.height; ++y) { // rows of the file
        unsigned char* to = image.Row(header.topDown ? y : header.height - 1 - y);
        const size_t row = header.pixels + rowSize * size_t(y);
        for (size_t x = 0; x < width; ++x, to += channels) {
            if (indexed) {
                const size_t bit = x * size_t(header.bits);
                // The leftmost pixel has the highest bits: with 4 bits, x = 3 starts at bit 12,
                // the lower half of byte 1, and is shifted by 0.
                const int index =
                    inRuns ? indices[size_t(y) * width + x]
                           : file[row + bit / 8] >> (8 - header.bits - int(bit % 8)) & ((1 << header.bits) - 1);
                // An index beyond the palette gives black, not whatever bytes follow the palette.
                const uint32_t color =
                    index < header.colors ? GetLittle(file, header.palette + size_t(index * header.colorSize), 3) : 0;
                // Blue is the lowest byte of an entry, so shifts of 16, 8 and 0 give red, green
                // and blue.
                for (int i = 0; i < channels; ++i) to[i] = static_cast<unsigned char>(color >> (16 - 8 * i));
            } else {
                const uint32_t pixel = GetLittle(file, row + x * size_t(header.bits / 8), header.bits / 8);
                for (int i = 0; i < channels; ++i) to[i] = Scale(pixel, header.masks[i]);
            }
        }
    }
    return image.Finish(header.dotsPerInch[0], header.dotsPerInch[1]);
}

Bytes EncodeBMP(const ZelPixelImage& image)
{
    int width, height;
    image.GetSize(width, height);
    const ZelPixelImageFormat format = image.GetFormat();
    // Depends on the order of the formats: those up to ZelPixelImageGreyAlpha are written as grey.
    const int bits = format == ZelPixelImageBiLevel ? 1 : format <= ZelPixelImageGreyAlpha ? 8 : 24;
    const int colors = bits == 24 ? 0 : 1 << bits;
    const Bytes packed = bits == 1 ? ToBits(image) : Bytes();
    const Raster raster = bits == 1 ? Raster() : ToRaster(image, bits / 8);
    const uint64_t rowSize = (uint64_t(width) * unsigned(bits) + 31) / 32 * 4, pixels = rowSize * unsigned(height);
    // 62 with 1 bit, 1078 with 8 and 54 with 24.
    const uint32_t start = uint32_t(fileHeader + infoHeader) + uint32_t(4 * colors);
    // With start taken off the limit, the size of the whole file stays within INT32_MAX.
    if ((packed.empty() && raster.pixels.empty()) || pixels > INT32_MAX - start) return {};

    Bytes file{'B', 'M'};
    file.reserve(size_t(start + pixels));
    PutLittle(file, uint32_t(start + pixels), 4);
    PutLittle(file, 0, 4);
    PutLittle(file, start, 4);
    PutLittle(file, infoHeader, 4);
    PutLittle(file, uint32_t(width), 4);
    PutLittle(file, uint32_t(height), 4);
    PutLittle(file, 1, 2);
    PutLittle(file, uint32_t(bits), 2);
    PutLittle(file, Plain, 4);
    PutLittle(file, uint32_t(pixels), 4);
    // The header wants pixels per metre: a size of 0.25 gives 4000. Sizes of 0 or close to it are
    // written as 0 and not divided by.
    for (const float size : {image.GetXPixelSize(), image.GetYPixelSize()})
        PutLittle(file, size > 0.001f ? uint32_t(std::lround(1000 / size)) : 0, 4);
    PutLittle(file, uint32_t(colors), 4);
    PutLittle(file, 0, 4);
    for (int i = 0; i < colors; ++i) // bit 1 is black
        PutLittle(file, bits == 1 ? (i ? 0 : 0xFFFFFF) : uint32_t(i) * 0x010101, 4);
    const size_t used = size_t(width * bits + 7) / 8;
    for (int y = height - 1; y >= 0; --y) {
        const unsigned char* row = bits == 1 ? &packed[used * size_t(y)] : raster.Row(y);
        if (bits == 24)
            for (int x = 0; x < width; ++x)
                for (int i = 2; i >= 0; --i) file.push_back(row[3 * x + i]);
        else
            file.insert(file.end(), row, row + used);
        // Fills the row up with zeros: 3 pixels of 24 bits use 9 bytes of 12.
        file.resize(file.size() + size_t(rowSize) - used);
    }
    return file;
}
