// Changing single pixels, colours and parts of an image.
#include "kernel/images/CBilevelLine.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>
#include <vector>

namespace {
// The part of a source that falls on the target, along one axis.
struct Overlap {
    int target, source, count;
    Overlap(int at, int sourceSize, int targetSize)
        : target(std::max(at, 0)), source(target - at),
          count(int(std::min<int64_t>(int64_t(at) + sourceSize, targetSize) - target))
    {
    }
};

bool AreApart(int at, int sourceSize, int targetSize) { return at >= targetSize || int64_t(at) + sourceSize <= 0; }

template<class Pixels> void ForEachPixel(unsigned char* pixels, size_t count, int bytes, Pixels change)
{
    for (; count; --count, pixels += bytes) change(pixels);
}
}

// --- Insertion ---

// Brings the source into this image's format; 0 when it does not fall on this image.
int ZelPixelImage::PrepareInsertion(int x, int y, const ZelPixelImage& source, ZelPixelImage*& converted) const
{
    converted = nullptr;
    if (!IsValid() || !source.IsValid()) return Refuse("InternalErrorNULL", ZelImageBadArgument);
    if (AreApart(x, source.m_width, m_width) || AreApart(y, source.m_height, m_height)) return ZelImageDone;
    converted = source.m_format == m_format ? const_cast<ZelPixelImage*>(&source) : source.Duplicate(m_format);
    if (!converted) return Refuse("InternalErrorNULL", ZelImageBadArgument);
    if (converted == &source) converted->AddRef();
    return ZelImageDone;
}

int ZelPixelImage::InsertPixelImage(int x, int y, const ZelPixelImage* source, int useColorKey)
{
    if (!m_modifiable || m_format >= ZelPixelImageBlocksRGB) {
        StatClean.SetError(m_modifiable ? "Format" : "ReadOnly");
        return ZelImageIsReadOnly;
    }
    if (source == this) return ZelImageFailed;
    if (!source) return Refuse("InternalErrorNULL", ZelImageBadArgument);
    ZelPixelImage* converted;
    const int code = PrepareInsertion(x, y, *source, converted);
    if (!converted) return code;
    const auto from = ZelRef<ZelPixelImage>::Take(converted);
    const Overlap columns(x, from->m_width, m_width), rows(y, from->m_height, m_height);

    if (m_format == ZelPixelImageBiLevel) {
        CBilevelLine line(m_width), sourceLine(from->m_width);
        for (int i = 0; i < rows.count; ++i) {
            const int row = rows.target + i, sourceRow = rows.source + i;
            if (!m_lines[row] && !from->m_lines[sourceRow]) continue; // white on white
            line.Decode(m_lines[row], m_lineSizes[row]);
            sourceLine.Decode(from->m_lines[sourceRow], from->m_lineSizes[sourceRow]);
            line.Insert(columns.target, sourceLine, columns.source, columns.count);
            unsigned char* coded = nullptr;
            const int size = line.Encode(coded);
            if (!coded) return Refuse("MemoryAllocFail", ZelImageBadArgument);
            ::operator delete(m_lines[row]);
            m_lines[row] = coded;
            m_lineSizes[row] = size;
        }
        PixelsHaveChanged();
        return ZelImageDone;
    }

    const size_t bytes = m_format + 1;
    const unsigned char* const key = from->m_pixels + size_t(from->m_height - 1) * from->m_width * bytes;
    for (int i = 0; i < rows.count; ++i) {
        unsigned char* target = m_pixels + (size_t(rows.target + i) * m_width + columns.target) * bytes;
        const unsigned char* pixel =
            from->m_pixels + (size_t(rows.source + i) * from->m_width + columns.source) * bytes;
        if (!useColorKey) {
            std::memcpy(target, pixel, columns.count * bytes);
            continue;
        }
        for (int column = 0; column < columns.count; ++column, target += bytes, pixel += bytes)
            if (std::memcmp(pixel, key, bytes) != 0) std::memcpy(target, pixel, bytes);
    }
    PixelsHaveChanged();
    return ZelImageDone;
}

int ZelPixelImage::InsertPixelImage(int x, int y, const ZelPixelImage& source, unsigned char keyRed,
                                    unsigned char keyGreen, unsigned char keyBlue)
{
    if (m_format == ZelPixelImageBiLevel || m_format >= ZelPixelImageBlocksRGB) return ZelImageBadArgument;
    if (!m_modifiable) return Refuse("ReadOnly", ZelImageIsReadOnly);
    if (&source == this) return ZelImageFailed;
    ZelPixelImage* converted;
    const int code = PrepareInsertion(x, y, source, converted);
    if (!converted) return code;
    const auto from = ZelRef<ZelPixelImage>::Take(converted);

    const unsigned char key[] = {keyRed, keyGreen, keyBlue};
    const size_t bytes = m_format + 1, colours = m_format >= ZelPixelImageRGB ? 3 : 1;
    const Overlap columns(x, from->m_width, m_width), rows(y, from->m_height, m_height);
    for (int i = 0; i < rows.count; ++i) {
        unsigned char* target = m_pixels + (size_t(rows.target + i) * m_width + columns.target) * bytes;
        const unsigned char* pixel =
            from->m_pixels + (size_t(rows.source + i) * from->m_width + columns.source) * bytes;
        for (int column = 0; column < columns.count; ++column, target += bytes, pixel += bytes)
            if (std::memcmp(pixel, key, colours) != 0) std::memcpy(target, pixel, colours);
    }
    PixelsHaveChanged();
    return ZelImageDone;
}

// --- Colours ---

int ZelPixelImage::GetColorAtPixel(unsigned int x, unsigned int y, unsigned int* r, unsigned int* g, unsigned int* b,
                                   unsigned int* a)
{
    if (IsValid() && m_format >= ZelPixelImageBlocksRGB) return ZelPixelImageInvalid;
    if (!IsValid() || m_format == ZelPixelImageBiLevel || x >= unsigned(m_width) || y >= unsigned(m_height))
        return Refuse("InternalErrorFormat", ZelPixelImageInvalid);
    const unsigned char* pixel = m_pixels + (size_t(y) * m_width + x) * (m_format + 1);
    if (r) *r = pixel[0];
    if (g && m_format >= ZelPixelImageRGB) *g = pixel[1];
    if (b && m_format >= ZelPixelImageRGB) *b = pixel[2];
    if (a && m_format % 2) *a = pixel[m_format];
    return m_format;
}

int ZelPixelImage::GetBgColor(unsigned char* colors, unsigned int count)
{
    const char* error = nullptr;
    int code = 0;
    if (m_format != ZelPixelImageRGB)
        error = "Format", code = -1;
    else if (!colors || count < 1 || count > 4)
        error = "BgColorS4", code = -3;
    else if (!IsValid())
        error = "InternalErrorNULL", code = -1;
    else if (m_width < 20 || m_height < 20)
        error = "BgColorSmall", code = -2;
    if (error) {
        StatClean.SetError(error);
        return code;
    }

    // One sample in the left, the middle and the right band of up to 1000 rows
    struct Colour {
        std::array<unsigned char, 3> rgb;
        int uses;
    };
    std::vector<Colour> found;
    const int samples = std::min(m_height, 1000), step = std::max(m_height / 1000, 1);
    const int side = int(float(m_width) / 6.0f), middle = int(float(m_width) * 2.0f / 3.0f);
    for (int i = 0; i < samples; ++i) {
        const int row = i * step;
        for (const int column : {row % side, side + row % middle, side + middle + row % side}) {
            std::array<unsigned char, 3> rgb;
            std::memcpy(rgb.data(), m_pixels + (size_t(row) * m_width + column) * 3, 3);
            const auto same = std::find_if(found.begin(), found.end(), [&](const Colour& c) { return c.rgb == rgb; });
            if (same == found.end())
                found.push_back({rgb, 1});
            else
                ++same->uses;
        }
    }

    std::stable_sort(found.begin(), found.end(), [](const Colour& a, const Colour& b) { return a.uses > b.uses; });
    found.resize(std::min<size_t>(found.size(), count));
    int written = 0;
    for (const Colour& colour : found)
        if (float(colour.uses) > float(samples) / float(count))
            std::memcpy(colors + 3 * written++, colour.rgb.data(), 3);
    return written;
}

int ZelPixelImage::ModifyColor(unsigned char r, unsigned char g, unsigned char b, unsigned char newR,
                               unsigned char newG, unsigned char newB)
{
    if (m_format != ZelPixelImageRGB && m_format != ZelPixelImageRGBA) return Refuse("Format", 2);
    if (!m_modifiable) return Refuse("ReadOnly", 1);
    if (!IsValid()) return Refuse("InternalErrorNULL", 2);
    const unsigned char old[] = {r, g, b}, replacement[] = {newR, newG, newB};
    ForEachPixel(m_pixels, size_t(m_width) * m_height, m_format + 1, [&](unsigned char* pixel) {
        if (std::memcmp(pixel, old, 3) == 0) std::memcpy(pixel, replacement, 3);
    });
    PixelsHaveChanged();
    return 0;
}

int ZelPixelImage::ModifyBgColor(unsigned int count, unsigned char r, unsigned char g, unsigned char b)
{
    if (m_format != ZelPixelImageRGB) return Refuse("Format", 2);
    if (!m_modifiable) return Refuse("ReadOnly", 1);
    if (count > 4) return Refuse("BgColorS4", 3);
    unsigned char colours[12];
    const int found = count ? GetBgColor(colours, count) : 0;
    for (int i = 0; i < found; ++i) ModifyColor(colours[3 * i], colours[3 * i + 1], colours[3 * i + 2], r, g, b);
    PixelsHaveChanged();
    return 0;
}

void ZelPixelImage::Clear(unsigned char r, unsigned char g, unsigned char b, unsigned char keepR, unsigned char keepG,
                          unsigned char keepB)
{
    if (!IsValid() || m_format >= ZelPixelImageBiLevel || !m_modifiable) return;
    const bool colour = m_format >= ZelPixelImageRGB;
    ForEachPixel(m_pixels, size_t(m_width) * m_height, m_format + 1, [=](unsigned char* pixel) {
        // One channel in common with the colour to keep is enough to be kept.
        if (pixel[0] == keepR || (colour && (pixel[1] == keepG || pixel[2] == keepB))) return;
        pixel[0] = r;
        if (colour) pixel[1] = g, pixel[2] = b;
    });
    PixelsHaveChanged();
}

// --- Transparency ---

int ZelPixelImage::SetTransparency(unsigned char alpha)
{
    if (m_format != ZelPixelImageRGBA) return Refuse("Format", 1);
    if (!IsValid()) return Refuse("InternalErrorNULL", 3);
    if (!m_modifiable) return Refuse("ReadOnly", 2);
    unsigned char key[4];
    std::memcpy(key, m_pixels + size_t(m_height - 1) * m_width * 4, 4);
    ForEachPixel(m_pixels, size_t(m_width) * m_height, 4, [&](unsigned char* pixel) {
        if (std::memcmp(pixel, key, 4) == 0) pixel[3] = alpha;
    });
    PixelsHaveChanged();
    return 0;
}

int ZelPixelImage::ChangeTransparencyToColor(unsigned char r, unsigned char g, unsigned char b)
{
    if (m_format != ZelPixelImageRGBA) return Refuse("Format", 1);
    if (!IsValid()) return Refuse("InternalErrorNULL", 1);
    if (!m_modifiable) return Refuse("ReadOnly", 2);
    const unsigned char colour[] = {r, g, b};
    ForEachPixel(m_pixels, size_t(m_width) * m_height, 4, [&](unsigned char* pixel) {
        if (pixel[3] <= 128) std::memcpy(pixel, colour, 3);
    });
    PixelsHaveChanged();
    return 0;
}

int ZelPixelImage::InvertTransparency()
{
    if (!IsValid() || (m_format != ZelPixelImageGreyAlpha && m_format != ZelPixelImageRGBA)) return 1;
    if (!m_modifiable) return Refuse("ReadOnly", 2);
    // Every second pixel; counted by columns, so only square images show a chequerboard.
    unsigned char* alpha = m_pixels + m_format;
    for (int i = 0; i < m_width; ++i)
        for (int j = 0; j < m_height; ++j, alpha += m_format + 1)
            if ((i + j) % 2 == 0) *alpha = static_cast<unsigned char>(255 - *alpha);
    PixelsHaveChanged();
    return 0;
}
