// The image in another size.
#include "kernel/images/CCITT.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

using namespace zel;

namespace {
// The source pixel under the middle of a new one
int NearestPixel(int i, float ratio, int size) { return std::min(int((i + 0.5) * ratio), size - 1); }

// Where the source pixels end that a new one averages. Each has at least one.
int EndOfBand(int i, float ratio, int begin, int size)
{
    return std::clamp(int(float(i + 1) * ratio + 0.5f), std::min(begin + 1, size), size);
}
}

ZelPixelImage* ZelPixelImage::CreateZoomedImage(float factor, int quality) const
{
    if (m_format == ZelPixelImageInvalid) return nullptr;
    const auto scaled = [factor](int size) {
        const float length = factor * float(size) + 0.5f;
        return length > 0 && length < 2147483520.0f ? int(length) : 0; // also for a factor that isn't a number
    };
    return CreateZoomedImage(scaled(m_width), scaled(m_height), quality);
}

ZelPixelImage* ZelPixelImage::CreateZoomedImage(int width, int height, int quality) const
{
    if (m_format == ZelPixelImageInvalid || m_format >= ZelPixelImageBlocksRGB) {
        StatClean.SetError("Format");
        return nullptr;
    }
    ZelPixelImage* image = nullptr;
    const bool possible = IsValid() && width > 0 && height > 0 &&
                          (m_format == ZelPixelImageBiLevel || GetBufferSize(width, height, m_format));
    try {
        if (possible)
            image = m_format == ZelPixelImageBiLevel ? ZoomBILEVEL(width, height, quality)
                    : quality == 2                   ? ZoomQuality2(width, height)
                    : quality == 3                   ? ZoomQuality3(width, height)
                                                     : ZoomQuality1(width, height);
    } catch (const std::bad_alloc&) {
        image = nullptr;
    }
    if (!image) StatClean.SetError("Memory");
    return image;
}

ZelPixelImage* ZelPixelImage::ZoomQuality1(const int width, const int height) const
{
    auto image = ZelRef<ZelPixelImage>::Take(CreateSameKind(width, height));
    if (!image) return nullptr;
    const size_t bytes = m_format + 1, rowBytes = width * bytes;
    const float xRatio = float(m_width) / float(width), yRatio = float(m_height) / float(height);
    std::vector<size_t> offsets(width);
    for (int x = 0; x < width; ++x) offsets[x] = NearestPixel(x, xRatio, m_width) * bytes;

    unsigned char* target = image->m_pixels;
    for (int y = 0, before = -1; y < height; ++y) {
        const int row = NearestPixel(y, yRatio, m_height);
        if (row == before) {
            std::memcpy(target, target - rowBytes, rowBytes);
            target += rowBytes;
            continue;
        }
        before = row;
        const unsigned char* const source = m_pixels + size_t(row) * m_width * bytes;
        for (int x = 0; x < width; ++x)
            for (size_t i = 0; i < bytes; ++i) *target++ = source[offsets[x] + i];
    }
    return image.Detach();
}

// Averages: the rows of a band are added up, then the columns of each new pixel.
ZelPixelImage* ZelPixelImage::ZoomQuality2(const int width, const int height) const
{
    const float xRatio = float(m_width) / float(width), yRatio = float(m_height) / float(height);
    if (std::min(xRatio, yRatio) < 1) return ZoomQuality1(width, height);
    auto image = ZelRef<ZelPixelImage>::Take(CreateSameKind(width, height));
    if (!image) return nullptr;
    const size_t bytes = m_format + 1, sourceRowBytes = m_width * bytes;
    std::vector<uint64_t> sums(sourceRowBytes);

    const unsigned char* source = m_pixels;
    unsigned char* target = image->m_pixels;
    for (int y = 0, row = 0; y < height; ++y) {
        const int endRow = EndOfBand(y, yRatio, row, m_height), rows = endRow - row;
        std::fill(sums.begin(), sums.end(), 0);
        for (; row < endRow; ++row)
            for (uint64_t& sum : sums) sum += *source++;

        for (int x = 0, column = 0; x < width; ++x) {
            const int endColumn = EndOfBand(x, xRatio, column, m_width);
            const uint64_t count = std::max<uint64_t>(uint64_t(rows) * (endColumn - column), 1);
            for (size_t i = 0; i < bytes; ++i) {
                uint64_t sum = 0;
                for (int c = column; c < endColumn; ++c) sum += sums[c * bytes + i];
                *target++ = static_cast<unsigned char>(sum / count);
            }
            column = endColumn;
        }
    }
    return image.Detach();
}

ZelPixelImage* ZelPixelImage::ZoomQuality3(const int width, const int height) const
{
    const float xRatio = float(m_width) / float(width), yRatio = float(m_height) / float(height);
    if (std::min(xRatio, yRatio) >= 1) return ZoomQuality2(width, height);
    auto image = ZelRef<ZelPixelImage>::Take(CreateSameKind(width, height));
    if (!image) return nullptr;
    const size_t bytes = m_format + 1, sourceRowBytes = m_width * bytes;

    // New pixel x lies between the source pixels i - 1 and i. The interpolated row has one more pixel at each end.
    struct Place {
        size_t offset;
        float weight;
    };
    std::vector<Place> places(width);
    for (int x = 0; x < width; ++x) {
        const float at = float((x + 0.5) * xRatio);
        const int i = std::min(int(at + 0.5), m_width);
        places[x] = {i * bytes, float(at - (i - 0.5))};
    }
    std::vector<float> line(sourceRowBytes + 2 * bytes);

    unsigned char* target = image->m_pixels;
    for (int y = 0; y < height; ++y) {
        const float at = (float(y) + 0.5f) * yRatio;
        const int j = int((y + 0.5) * yRatio + 0.5);
        const float weight = at - float(j) + 0.5f;
        const unsigned char* const a = m_pixels + size_t(std::clamp(j - 1, 0, m_height - 1)) * sourceRowBytes;
        const unsigned char* const b = m_pixels + size_t(std::min(j, m_height - 1)) * sourceRowBytes;
        for (size_t i = 0; i < sourceRowBytes; ++i) line[bytes + i] = float(a[i]) + weight * float(b[i] - a[i]);
        std::copy_n(line.begin() + bytes, bytes, line.begin());
        std::copy_n(line.end() - 2 * bytes, bytes, line.end() - bytes);

        for (const Place& place : places)
            for (size_t i = 0; i < bytes; ++i) {
                const float p = line[place.offset + i], q = line[place.offset + bytes + i];
                *target++ = static_cast<unsigned char>(std::clamp(p + place.weight * (q - p) + 0.5f, 0.0f, 255.0f));
            }
    }
    return image.Detach();
}

ZelPixelImage* ZelPixelImage::ZoomBILEVEL(const int width, const int height, const int quality) const
{
    if (quality != 1) {
        const auto grey = ZelRef<ZelPixelImage>::Take(Duplicate(ZelPixelImageGrey));
        ZelPixelImage* image = grey ? grey->CreateZoomedImage(width, height, quality) : nullptr;
        if (image) image->ChangeFormat(ZelPixelImageBiLevel);
        return DiscardInvalid(image);
    }

    auto image = ZelRef<ZelPixelImage>::Take(CreateSameKind(width, height));
    if (!image) return nullptr;
    if (width == m_width && height == m_height) {
        const unsigned char** lines = const_cast<const unsigned char**>(m_lines.get());
        if (!image->CreateBiLevelBuffers(height, m_lineSizes.get(), lines)) image->InitAsInvalid();
        return image->IsValid() ? image.Detach() : nullptr;
    }
    const float xRatio = float(m_width) / float(width), yRatio = float(m_height) / float(height);
    std::vector<int> columns(width);
    for (int x = 0; x < width; ++x) columns[x] = NearestPixel(x, xRatio, m_width);
    std::vector<unsigned char> decoded(m_width), line(width);
    for (int y = 0, before = -1; y < height; ++y) {
        const int row = NearestPixel(y, yRatio, m_height);
        if (row != before) {
            std::fill(decoded.begin(), decoded.end(), 255);
            for (BlackRuns runs(m_lines[row], m_lineSizes[row], m_width); runs.Next();)
                std::fill(decoded.begin() + runs.Begin(), decoded.begin() + runs.End(), 0);
            for (int x = 0; x < width; ++x) line[x] = decoded[columns[x]];
            before = row;
        }
        image->m_lineSizes[y] = CCITT::encode_from_grey(image->m_lines[y], line.data(), unsigned(width));
    }
    return image.Detach();
}
