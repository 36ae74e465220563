// Sharpening, dithering and rotation.
#include "kernel/images/CCITT.h"
#include "kernel/images/ZelPixelImage.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>
#include <numeric>

using namespace zel;

int ZelPixelImage::Sharpen(int amount)
{
    if (!IsValid() || m_format >= ZelPixelImageBiLevel || m_width < 3 || m_height < 3) return 1;
    if (amount < 1) return 2;
    if (!m_modifiable) return Refuse("ReadOnly", 2);
    const int bytes = m_format + 1, size = GetBufferSize(m_width, m_height, m_format);
    const ptrdiff_t stride = ptrdiff_t(m_width) * bytes;
    const std::unique_ptr<unsigned char[]> result(new (std::nothrow) unsigned char[size]);
    if (!result) return Refuse("MemoryAllocFail", 1);

    // A byte moves away from its neighbours. One that is missing stands in for the byte itself and so changes nothing.
    const float edgeWeight = float(amount) / 100, cornerWeight = edgeWeight / std::sqrt(2.0f);
    const unsigned char* in = m_pixels;
    unsigned char* out = result.get();
    for (int row = 0; row < m_height; ++row) {
        const ptrdiff_t up = row ? -stride : 0, down = row < m_height - 1 ? stride : 0;
        const auto sharpen = [&](int columns, ptrdiff_t left, ptrdiff_t right) {
            const auto corner = [](ptrdiff_t a, ptrdiff_t b) { return a && b ? a + b : 0; };
            const ptrdiff_t upLeft = corner(up, left), upRight = corner(up, right), downLeft = corner(down, left),
                            downRight = corner(down, right);
            for (int i = columns * bytes; i; --i, ++in, ++out) {
                const int edges = 4 * *in - in[up] - in[down] - in[left] - in[right];
                const int corners = 4 * *in - in[upLeft] - in[upRight] - in[downLeft] - in[downRight];
                const float value = float(*in) + edgeWeight * float(edges) + cornerWeight * float(corners);
                *out = static_cast<unsigned char>(std::clamp(value + 0.5f, 0.0f, 255.0f));
            }
        };
        sharpen(1, 0, bytes);
        sharpen(m_width - 2, -bytes, bytes);
        sharpen(1, -bytes, 0);
    }
    std::memcpy(m_pixels, result.get(), size);
    PixelsHaveChanged();
    return 0;
}

int ZelPixelImage::Dither()
{
    if (m_format != ZelPixelImageGrey || !IsValid()) return 1;
    if (!m_modifiable) return Refuse("ReadOnly", 2);
    // The errors that wait for the pixels of this row and the next, with room at both ends for those that leave
    const std::unique_ptr<int[]> errors(new (std::nothrow) int[2 * (size_t(m_width) + 2)]());
    if (!errors) return Refuse("MemoryAllocFail", 1);
    int *current = errors.get() + 1, *next = current + m_width + 2;
    unsigned char* pixel = m_pixels;
    for (int row = 0; row < m_height; ++row) {
        for (int x = 0; x < m_width; ++x, ++pixel) {
            const int value = *pixel + current[x];
            *pixel = value <= 127 ? 0 : 255;
            const int error = value - *pixel;
            current[x + 1] += 7 * error / 16;
            next[x - 1] += 3 * error / 16;
            next[x] += 5 * error / 16;
            next[x + 1] += error / 16;
        }
        std::swap(current, next);
        std::fill_n(next - 1, size_t(m_width) + 2, 0);
    }
    PixelsHaveChanged();
    return 0;
}

int ZelPixelImage::DitherAverageThreshold()
{
    if (m_format != ZelPixelImageGrey || !IsValid()) return 1;
    if (!m_modifiable) return Refuse("ReadOnly", 2);
    unsigned char* const end = m_pixels + GetBufferSize(m_width, m_height, m_format);
    const uint64_t average = std::accumulate(m_pixels, end, uint64_t(0)) / uint64_t(end - m_pixels);
    std::transform(m_pixels, end, m_pixels,
                   [=](unsigned char grey) { return static_cast<unsigned char>(grey > average ? 255 : 0); });
    PixelsHaveChanged();
    return 0;
}

// --- Rotation ---

ZelPixelImage* ZelPixelImage::CreateRotatedImage(int angle) const
{
    if (!IsValid() || m_format >= ZelPixelImageBlocksRGB) return nullptr;
    if (angle != 90 && angle != 180 && angle != 270) {
        StatClean.SetError("BadRotated");
        return nullptr;
    }
    const bool turned = angle != 180;
    ZelPixelImage* image = Make(turned ? m_height : m_width, turned ? m_width : m_height, m_format);
    if (!DiscardInvalid(image)) return nullptr;
    image->SetXPixelSize(turned ? m_yPixelSize : m_xPixelSize);
    image->SetYPixelSize(turned ? m_xPixelSize : m_yPixelSize);
    if (m_format == ZelPixelImageBiLevel) {
        try {
            if (turned)
                RotateLinesByQuarter(*image, angle == 90);
            else
                RotateLinesByHalf(*image);
            return image;
        } catch (const std::bad_alloc&) { // a few bytes of a file can make a very wide image
            image->Release();
            StatClean.SetError("MemoryAllocFail");
            return nullptr;
        }
    }

    // From the source pixel of the first new one, a step for each new column and one for each new row
    const ptrdiff_t width = m_width, height = m_height;
    ptrdiff_t from = (height - 1) * width, columnStep = -width, rowStep = 1;
    if (angle == 180) from = width * height - 1, columnStep = -1, rowStep = -width;
    if (angle == 270) from = width - 1, columnStep = width, rowStep = -1;
    const int bytes = m_format + 1;
    unsigned char* target = image->m_pixels;
    for (int row = 0; row < image->m_height; ++row)
        for (int column = 0; column < image->m_width; ++column, target += bytes)
            std::memcpy(target, m_pixels + (from + row * rowStep + column * columnStep) * bytes, bytes);
    return image;
}

void ZelPixelImage::RotateLinesByHalf(ZelPixelImage& image) const
{
    for (int row = 0; row < m_height; ++row) {
        const int source = m_height - 1 - row;
        if (!m_lines[source]) continue;
        auto runs = CCITT::decode(m_lines[source], unsigned(m_lineSizes[source]), unsigned(m_width));
        if (runs.size() % 2 == 0) runs.push_back(0); // the new line starts white as well
        std::reverse(runs.begin(), runs.end());
        image.m_lineSizes[row] = CCITT::encode(image.m_lines[row], runs);
    }
}

// Each column grows a list of runs while the rows pass by; only the pixels that change colour touch their list.
void ZelPixelImage::RotateLinesByQuarter(ZelPixelImage& image, bool fromLastRow) const
{
    struct Column {
        std::vector<unsigned int> runs;
        unsigned int since = 0;
    };
    std::vector<Column> columns(m_width);
    std::vector<unsigned char> before(m_width), now(m_width);
    for (int step = 0; step < m_height; ++step) {
        const int row = fromLastRow ? m_height - 1 - step : step;
        std::fill(now.begin(), now.end(), 0);
        for (BlackRuns runs(m_lines[row], m_lineSizes[row], m_width); runs.Next();)
            std::fill(now.begin() + runs.Begin(), now.begin() + runs.End(), 1);
        for (int x = 0; x < m_width; ++x) {
            if (now[x] == before[x]) continue;
            columns[x].runs.push_back(unsigned(step) - columns[x].since);
            columns[x].since = unsigned(step);
        }
        now.swap(before);
    }
    for (int x = 0; x < m_width; ++x) {
        const int row = fromLastRow ? x : m_width - 1 - x;
        columns[x].runs.push_back(unsigned(m_height) - columns[x].since);
        image.m_lineSizes[row] = CCITT::encode(image.m_lines[row], columns[x].runs);
    }
}
