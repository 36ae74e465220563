/*
 * Unpacks images stored in blocks of 4 by 4 pixels into plain RGB or RGBA. A block has 8 bytes of
 * colours, with 8 bytes of alpha before them in the formats that have their own. The blocks follow
 * each other row by row; each is decoded into 16 pixels, and those inside the image are copied.
 * Colours must be decoded before alpha, since DecodeColors sets all four channels and the alpha
 * decoders then replace the last one.
 */
#include "kernel/gpu/ZelDriverEntries.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <array>

namespace {
using Pixel = std::array<unsigned char, 4>;
using Block = std::array<Pixel, 16>; // row by row

// Little-endian bits of a block.
uint64_t Bits(const unsigned char* bytes, int count)
{
    uint64_t bits = 0;
    // Widened before the shift, which goes up to 56 bits. The bytes 0x34, 0x12 give 0x1234.
    for (int i = 0; i < count; ++i) bits |= uint64_t(bytes[i]) << 8 * i;
    return bits;
}

Pixel Mix(const Pixel& a, const Pixel& b, int partsOfA, int partsOfB)
{
    Pixel mixed;
    // Rounded down: 255 and 0 give 170 with parts 2 and 1, and 85 with parts 1 and 2.
    for (int i = 0; i < 4; ++i)
        mixed[i] = static_cast<unsigned char>((a[i] * partsOfA + b[i] * partsOfB) / (partsOfA + partsOfB));
    return mixed;
}

// Two colours of 5, 6 and 5 bits, then a choice of 2 bits for each pixel. Without alpha of their own, blocks whose
// first colour isn't the larger one have a middle colour and a transparent black instead of two steps between.
void DecodeColors(const unsigned char* bytes, bool hasOwnAlpha, Block& block)
{
    const auto color = [](unsigned bits) {
        const unsigned red = bits >> 11, green = bits >> 5 & 63, blue = bits & 31;
        // The high bits are repeated below, so that the largest value reaches 255: 31 gives 248 |
        // 7 = 255, and 16 gives 128 | 4 = 132.
        return Pixel{static_cast<unsigned char>(red << 3 | red >> 2),
                     static_cast<unsigned char>(green << 2 | green >> 4),
                     static_cast<unsigned char>(blue << 3 | blue >> 2), 255};
    };
    const auto first = unsigned(Bits(bytes, 2)), second = unsigned(Bits(bytes + 2, 2));
    std::array<Pixel, 4> colors{color(first), color(second)};
    // Compared as packed numbers of 16 bits, not by brightness; equal colours count as not larger.
    const bool hasTwoSteps = hasOwnAlpha || first > second;
    colors[2] = hasTwoSteps ? Mix(colors[0], colors[1], 2, 1) : Mix(colors[0], colors[1], 1, 1);
    colors[3] = hasTwoSteps ? Mix(colors[0], colors[1], 1, 2) : Pixel{0, 0, 0, 0};

    const uint64_t choices = Bits(bytes + 4, 4);
    // The first pixel has the lowest bits: i = 5, second in the second row, takes bits 10 and 11.
    for (int i = 0; i < 16; ++i) block[i] = colors[choices >> 2 * i & 3];
}

void DecodeExplicitAlpha(const unsigned char* bytes, Block& block)
{
    const uint64_t alphas = Bits(bytes, 8);
    // 17 spreads 0 to 15 evenly over 0 to 255: 8 becomes 136.
    for (int i = 0; i < 16; ++i) block[i][3] = static_cast<unsigned char>((alphas >> 4 * i & 15) * 17);
}

// Two alphas and the steps between them, then a choice of 3 bits for each pixel.
void DecodeSteppedAlpha(const unsigned char* bytes, Block& block)
{
    std::array<int, 8> alphas{bytes[0], bytes[1]};
    const int steps = alphas[0] > alphas[1] ? 7 : 5;
    // 240 and 30 make 7 steps: [2] is (240 * 6 + 30) / 7 = 210 and [7] is 60. With 5 steps the
    // loop ends at [5].
    for (int i = 1; i < steps; ++i) alphas[i + 1] = (alphas[0] * (steps - i) + alphas[1] * i) / steps;
    if (steps == 5) alphas[7] = 255; // and [6] is 0

    const uint64_t choices = Bits(bytes + 2, 6);
    for (int i = 0; i < 16; ++i) block[i][3] = static_cast<unsigned char>(alphas[choices >> 3 * i & 7]);
}
}

// On success the caller gets the new image through out; on failure out is left as it was.
int Driver_UncompressDXTNPixelImage(const ZelPixelImage* in, ZelPixelImage*& out)
{
    if (!in || !in->IsValid()) return 0;
    const ZelPixelImageFormat format = in->GetFormat();
    if (format < ZelPixelImageBlocksRGB || format > ZelPixelImageBlocksSteppedAlpha) return 0;
    int width, height;
    in->GetSize(width, height);

    // Blocks without alpha can still choose the transparent black; with three channels it comes
    // out as black.
    const bool hasAlpha = format != ZelPixelImageBlocksRGB;
    auto image =
        ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, hasAlpha ? ZelPixelImageRGBA : ZelPixelImageRGB));
    if (!image->IsValid()) return 0;

    const bool hasOwnAlpha = format >= ZelPixelImageBlocksExplicitAlpha;
    const size_t pixelSize = hasAlpha ? 4 : 3;
    const unsigned char* bytes = in->GetPixelsToRead();
    unsigned char* pixels = image->GetPixelsToModify();
    for (int y = 0; y < height; y += 4)
        for (int x = 0; x < width; x += 4) {
            Block block;
            DecodeColors(bytes + (hasOwnAlpha ? 8 : 0), hasOwnAlpha, block);
            if (format == ZelPixelImageBlocksExplicitAlpha) DecodeExplicitAlpha(bytes, block);
            if (format == ZelPixelImageBlocksSteppedAlpha) DecodeSteppedAlpha(bytes, block);
            bytes += hasOwnAlpha ? 16 : 8;

            // Blocks at the right and lower edges are stored whole: with a width of 6, the second
            // block gives only columns 4 and 5.
            for (int row = 0; row < std::min(4, height - y); ++row)
                for (int column = 0; column < std::min(4, width - x); ++column) {
                    unsigned char* pixel = pixels + (size_t(y + row) * width + x + column) * pixelSize;
                    std::copy_n(block[4 * row + column].begin(), pixelSize, pixel);
                }
        }
    out = image.Detach();
    return 1;
}
