// The image in other formats and layouts.
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/CCITT.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

using namespace zel;

namespace {
template<int From, int To> void ConvertPixels(const unsigned char* source, unsigned char* target, size_t count)
{
    constexpr bool fromColour = From >= ZelPixelImageRGB, toColour = To >= ZelPixelImageRGB;
    constexpr bool fromAlpha = From % 2, toAlpha = To % 2; // the alpha is the last byte
    for (; count; --count, source += From + 1, target += To + 1) {
        if constexpr (fromColour && !toColour)
            target[0] = static_cast<unsigned char>((3 * source[0] + 6 * source[1] + source[2]) / 10);
        else if constexpr (toColour)
            for (int i = 0; i < 3; ++i) target[i] = source[fromColour ? i : 0];
        else
            target[0] = source[0];
        if constexpr (toAlpha) target[To] = fromAlpha ? source[From] : 255;
    }
}

using Converter = void (*)(const unsigned char*, unsigned char*, size_t);
constexpr Converter converters[4][4] = {
    {nullptr, ConvertPixels<0, 1>, ConvertPixels<0, 2>, ConvertPixels<0, 3>},
    {ConvertPixels<1, 0>, nullptr, ConvertPixels<1, 2>, ConvertPixels<1, 3>},
    {ConvertPixels<2, 0>, ConvertPixels<2, 1>, nullptr, ConvertPixels<2, 3>},
    {ConvertPixels<3, 0>, ConvertPixels<3, 1>, ConvertPixels<3, 2>, nullptr},
};

bool HasPlainPixels(ZelPixelImageFormat format) { return format >= ZelPixelImageGrey && format <= ZelPixelImageRGBA; }

void SetBlack(unsigned char* pixels, size_t count, ZelPixelImageFormat format)
{
    if (format == ZelPixelImageGrey || format == ZelPixelImageRGB) {
        std::memset(pixels, 0, count * (format + 1));
        return;
    }
    for (; count; --count, pixels += format + 1) std::memset(pixels, 0, format); // the alpha stays
}
}

unsigned char* ZelPixelImage::CreateBitmap(const ZelPixelImageFormat format) const
{
    if (!IsValid() || !HasPlainPixels(format) || format == m_format) return nullptr;

    if (m_format >= ZelPixelImageBlocksRGB) {
        if (format < ZelPixelImageRGB) return nullptr;
        const auto blocks =
            ZelRef<ZelPixelImage>::Take(new ZelPixelImage(m_width, m_height, m_format, m_pixels, ZelDeallocateNever));
        ZelPixelImage* answer = nullptr;
        const bool done = UncompressDXTNPixelImage(blocks.Get(), answer) == 1;
        const auto plain = ZelRef<ZelPixelImage>::Take(answer);
        if (!done || !plain || plain->m_format < ZelPixelImageRGB || plain->m_format > ZelPixelImageRGBA ||
            plain->m_width != m_width || plain->m_height != m_height)
            return nullptr;
        if (!m_blockLineOrder) plain->InvertLineProgression();
        if (plain->ChangeFormat(format) != ZelImageDone) return nullptr;
        const auto size = size_t(GetBufferSize(m_width, m_height, format));
        auto* const pixels = static_cast<unsigned char*>(::operator new(size, std::nothrow));
        if (pixels) std::memcpy(pixels, plain->m_pixels, size);
        return pixels;
    }

    const int size = GetBufferSize(m_width, m_height, format);
    unsigned char* pixels = size ? static_cast<unsigned char*>(::operator new(size, std::nothrow)) : nullptr;
    if (!pixels) return nullptr;
    if (m_format != ZelPixelImageBiLevel) {
        converters[m_format][format](m_pixels, pixels, size_t(m_width) * m_height);
        return pixels;
    }
    std::memset(pixels, 255, size);
    const size_t bytes = format + 1;
    for (int row = 0; row < m_height; ++row)
        for (BlackRuns runs(m_lines[row], m_lineSizes[row], m_width); runs.Next();)
            SetBlack(pixels + (size_t(row) * m_width + runs.Begin()) * bytes, runs.End() - runs.Begin(), format);
    return pixels;
}

void ZelPixelImage::SetConverted(ZelPixelImageFormat format, unsigned char* pixels)
{
    SafeDonePrimary();
    m_format = format;
    m_deallocation = ZelDeallocateByDelete;
    m_pixels = pixels;
    PixelsHaveChanged();
}

int ZelPixelImage::ChangeFormat(ZelPixelImageFormat format)
{
    if (format == m_format) return ZelImageDone;
    if (m_format == ZelPixelImageInvalid || format < ZelPixelImageGrey || format > ZelPixelImageBiLevel)
        return ZelImageNotConverted;
    if (!m_modifiable) return Refuse("ReadOnly", ZelImageIsReadOnly);
    if (format == ZelPixelImageBiLevel && HasPlainPixels(m_format)) return ChangeFormatBilevel(ZelDitherErrorDiffusion);

    // Compressed blocks become RGB or RGBA, whichever they hold, and go on from there.
    ZelPixelImageFormat next = format;
    if (m_format == ZelPixelImageBlocksRGB && format != ZelPixelImageRGBA) next = ZelPixelImageRGB;
    if (m_format == ZelPixelImageBlocksBitAlpha && format != ZelPixelImageRGB) next = ZelPixelImageRGBA;
    if (m_format >= ZelPixelImageBlocksExplicitAlpha) next = ZelPixelImageRGBA;

    unsigned char* pixels = CreateBitmap(next);
    if (!pixels) return ZelImageNotConverted;
    SetConverted(next, pixels);
    return next == format ? ZelImageDone : ChangeFormat(format);
}

int ZelPixelImage::ChangeFormatBilevel(DITHER_MODE mode)
{
    if (m_format == ZelPixelImageInvalid) return ZelImageNotConverted;
    if (!m_modifiable) return Refuse("ReadOnly", ZelImageIsReadOnly);
    if (const int code = ChangeFormat(ZelPixelImageGrey)) return code;
    if (mode == ZelDitherErrorDiffusion) Dither();
    if (mode == ZelDitherAverageThreshold) DitherAverageThreshold();

    unsigned char* const grey = std::exchange(m_pixels, nullptr);
    const ZelDeallocatePixels deallocation = m_deallocation;
    m_format = ZelPixelImageBiLevel;
    const bool coded = CreateBiLevelBuffers(m_width, m_height, grey, 1);
    FreePixels(grey, deallocation);
    if (!coded) InitAsInvalid();
    PixelsHaveChanged();
    return coded ? ZelImageDone : ZelImageNotConverted;
}

ZelPixelImage* ZelPixelImage::Duplicate(ZelPixelImageFormat format) const
{
    if (m_format == ZelPixelImageInvalid || format == ZelPixelImageInvalid) return nullptr;
    if (format == m_format) return Duplicate();

    ZelPixelImage* copy = nullptr;
    if (format == ZelPixelImageBiLevel) {
        const auto grey = ZelRef<ZelPixelImage>::Take(Duplicate(ZelPixelImageGrey));
        if (!grey) return nullptr;
        grey->Dither();
        copy = Make(format, ZelPixelImageGrey, m_width, m_height, grey->m_pixels);
    } else if (unsigned char* pixels = CreateBitmap(format)) {
        copy = Make(m_width, m_height, format, pixels, ZelDeallocateByDelete);
        if (!copy) ::operator delete(pixels);
    }
    if (!DiscardInvalid(copy)) return nullptr;
    copy->m_xPixelSize = m_xPixelSize;
    copy->m_yPixelSize = m_yPixelSize;
    copy->m_blockLineOrder = m_blockLineOrder;
    return copy;
}

const unsigned char* ZelPixelImage::GetSecondaryPixelsToRead(ZelSecondaryPixelImageFormat layout,
                                                             ZelLineProgression progression)
{
    if (m_format != ZelPixelImageRGB && m_format != ZelPixelImageRGBA) {
        StatClean.SetError("Format");
        return nullptr;
    }
    const ZelPixelImageFormat format = layout == ZelSecondaryRGB ? ZelPixelImageRGB : ZelPixelImageRGBA;
    if (progression == ZelLinesAsStored && layout <= ZelSecondaryRGBA && format == m_format) return m_pixels;
    if (m_secondary && m_secondaryProgression == progression && m_secondaryFormat == layout)
        return m_secondary->m_pixels;

    SafeDoneSecondary();
    m_secondary = Duplicate(format);
    if (!m_secondary) return nullptr;
    if (progression == ZelLinesReversed) m_secondary->InvertLineProgression();
    m_secondaryProgression = progression;
    m_secondaryFormat = layout;

    unsigned char* pixel = m_secondary->m_pixels;
    unsigned char* const end = pixel + GetBufferSize(m_width, m_height, format);
    if (layout == ZelSecondaryABGR)
        for (; pixel != end; pixel += 4) std::reverse(pixel, pixel + 4);
    if (layout == ZelSecondaryARGB)
        for (; pixel != end; pixel += 4) std::rotate(pixel, pixel + 3, pixel + 4);
    return m_secondary->m_pixels;
}

unsigned char* ZelPixelImage::CreateUncompressedBitmap(int aligned, PhotometricInterpretation interpretation) const
{
    if (m_format != ZelPixelImageBiLevel || !IsValid()) return nullptr;
    int rowBytes = int((int64_t(m_width) + 7) / 8);
    if (aligned) rowBytes = (rowBytes + 3) / 4 * 4;
    const int size = ImageSizeProduct(rowBytes, m_height, 1);
    unsigned char* bits = size ? static_cast<unsigned char*>(::operator new(size, std::nothrow)) : nullptr;
    if (!bits) {
        StatClean.SetError("MemoryAllocFail");
        return nullptr;
    }
    std::memset(bits, 0, size);
    for (int row = 0; row < m_height; ++row)
        CCITT::decode(bits + size_t(row) * rowBytes, m_lines[row], unsigned(m_lineSizes[row]), unsigned(m_width));
    if (interpretation == ZelWhiteIsOne)
        for (int i = 0; i < size; ++i) bits[i] = static_cast<unsigned char>(~bits[i]);
    return bits;
}

// --- Row order ---

int ZelPixelImage::InvertLineProgression()
{
    if (m_format == ZelPixelImageInvalid) return ZelImageFailed;
    const int code = m_format == ZelPixelImageBiLevel ? FlipBiLevel() : FlipBitmap();
    if (code == ZelImageDone) PixelsHaveChanged();
    return code;
}

int ZelPixelImage::FlipBitmap()
{
    if (!IsValid()) return Refuse("Invalid bitmap", ZelImageFailed);
    if (!m_modifiable) return Refuse("ReadOnly", ZelImageIsReadOnly);
    if (!HasPlainPixels(m_format)) return ZelImageBadArgument; // blocks can't be turned without unpacking them
    const size_t rowBytes = size_t(m_width) * (m_format + 1);
    unsigned char *low = m_pixels, *high = m_pixels + rowBytes * (m_height - 1);
    for (; low < high; low += rowBytes, high -= rowBytes) std::swap_ranges(low, low + rowBytes, high);
    return ZelImageDone;
}

int ZelPixelImage::FlipBiLevel()
{
    if (!IsValid()) return Refuse("Invalid bilevel", ZelImageBadLines);
    if (!m_modifiable) return Refuse("ReadOnly", ZelImageIsReadOnly);
    std::reverse(m_lines.get(), m_lines.get() + m_height);
    std::reverse(m_lineSizes.get(), m_lineSizes.get() + m_height);
    return ZelImageDone;
}

// --- A part of the image ---

ZelPixelImage* ZelPixelImage::CreateSameKind(int width, int height) const
{
    ZelPixelImage* image = Make(width, height, m_format);
    if (!DiscardInvalid(image)) return nullptr;
    image->SetXPixelSize(m_xPixelSize);
    image->SetYPixelSize(m_yPixelSize);
    return image;
}

ZelPixelImage* ZelPixelImage::CreateSubImage(int x0, int y0, int x1, int y1) const
{
    if (!IsValid() || m_format >= ZelPixelImageBlocksRGB) {
        StatClean.SetError("Format");
        return nullptr;
    }
    if (x0 < 0 || y0 < 0 || x1 > m_width || y1 > m_height || x0 >= x1 || y0 >= y1) {
        StatClean.SetError("ImageSizeNull");
        return nullptr;
    }
    ZelPixelImage* part = CreateSameKind(x1 - x0, y1 - y0);
    if (!part) return nullptr;

    if (m_format != ZelPixelImageBiLevel) {
        const size_t bytes = m_format + 1, rowBytes = (x1 - x0) * bytes;
        for (int row = y0; row < y1; ++row)
            std::memcpy(part->m_pixels + (row - y0) * rowBytes, m_pixels + (size_t(row) * m_width + x0) * bytes,
                        rowBytes);
        return part;
    }
    std::vector<unsigned int> window;
    for (int row = y0; row < y1; ++row) {
        if (!m_lines[row] || m_lineSizes[row] < 1) continue;
        window.clear();
        unsigned int position = unsigned(x0);
        for (BlackRuns runs(m_lines[row], m_lineSizes[row], x1); runs.Next();) {
            if (runs.End() <= position) continue;
            const unsigned int begin = std::max(runs.Begin(), position);
            window.push_back(begin - position);
            window.push_back(runs.End() - begin);
            position = runs.End();
        }
        if (position < unsigned(x1)) window.push_back(unsigned(x1) - position);
        part->m_lineSizes[row - y0] = CCITT::encode(part->m_lines[row - y0], window);
    }
    return part;
}
