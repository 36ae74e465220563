// What the kernel looks up by name. Raises nothing.
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelString.h"
#include "plugins/rasterfiles/Raster.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <new>
#include <string_view>

using namespace zel;

namespace {
constexpr size_t headerSize = 512;
constexpr uint32_t magic = 474;

// Reads byte by byte, so the result doesn't depend on the byte order of the machine: the bytes 1
// and 218 give 1 * 256 + 218 = 474, the magic number.
uint32_t GetBig(File file, size_t at, int bytes)
{
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value = value << 8 | GetLittle(file, at + size_t(i), 1);
    return value;
}

// One colour of one row; a sample of two bytes counts by its first one. False behind the end.
bool ReadPlane(File file, size_t at, size_t end, int sampleSize, bool inRuns, int width, int channels,
               unsigned char* to)
{
    const size_t step = size_t(sampleSize), pixel = size_t(channels);
    size_t left = size_t(width);
    // Once this has passed, end - at can't wrap around, and the checks below need to compare with
    // end only.
    if (end > file.size() || at > end) return false;
    if (!inRuns) {
        if (left * step > end - at) return false;
        for (; left; --left, at += step, to += pixel) *to = file[at];
        return true;
    }
    while (left && at + step <= end) {
        // In a sample of two bytes the head is the second one, whereas a colour is taken from the
        // first.
        const int head = file[at + step - 1];
        // A head of 131 is 128 + 3: three stored samples follow. A head of 3 has a single sample
        // after it, repeated three times. The limit to what is left keeps a long run from writing
        // past the row.
        const size_t count = std::min(size_t(head & 127), left), stored = head & 128 ? count : 1;
        at += step;
        // Pixels are still missing here, so a head that counts none means a broken row.
        if (!count) return false;
        if (stored * step > end - at) return false;
        for (size_t i = 0; i < count; ++i, to += pixel) *to = file[at + (head & 128 ? i * step : 0)];
        at += stored * step;
        left -= count;
    }
    return left == 0;
}

ZelPixelImage* DecodeRGB(File file)
{
    // The size comes first, because the other conditions already read from the header.
    if (file.size() < headerSize || GetBig(file, 0, 2) != magic || file[2] > 1 || file[3] < 1 || file[3] > 2)
        return nullptr;
    const bool inRuns = file[2] == 1;
    const int sampleSize = file[3], dimensions = int(GetBig(file, 4, 2));
    const int width = int(GetBig(file, 6, 2)), height = dimensions > 1 ? int(GetBig(file, 8, 2)) : 1;
    const int channels = dimensions > 2 ? int(GetBig(file, 10, 2)) : 1;
    if (channels < 1 || channels > 4) return nullptr;
    ImageRows image(width, height, channels);
    if (!image) return nullptr;
    const size_t rowSize = size_t(width) * size_t(sampleSize), planes = size_t(height) * size_t(channels);
    for (size_t i = 0; i < planes; ++i) { // a colour from below to the top, then the next one
        // With runs, two tables follow the header: first where each plane starts, then how long it
        // is, four bytes an entry. For 2 rows of 3 colours there are 6 planes, so the first start
        // is at 512 and its length at 512 + 24 = 536.
        const size_t table = headerSize + 4 * i;
        const size_t at = inRuns ? GetBig(file, table, 4) : headerSize + i * rowSize;
        const size_t end = at + (inRuns ? GetBig(file, table + 4 * planes, 4) : rowSize);
        // With a height of 2, plane 3 is row 2 - 1 - 1 = 0 of colour 3 / 2 = 1.
        unsigned char* row = image.Row(height - 1 - int(i % size_t(height)));
        if (!ReadPlane(file, at, end, sampleSize, inRuns, width, channels, row + i / size_t(height))) return nullptr;
    }
    return image.Finish(0, 0);
}

Bytes EncodeRGB(const ZelPixelImage& image)
{
    const ZelPixelImageFormat format = image.GetFormat();
    const bool isGrey = format == ZelPixelImageGrey || format == ZelPixelImageBiLevel;
    const Raster raster = ToRaster(image, isGrey ? 1 : format == ZelPixelImageRGB ? 3 : 4); // nobody reads two
    // The header has two bytes for each size. An empty result tells WriteRGB that there is nothing
    // to write.
    if (raster.pixels.empty() || raster.width > UINT16_MAX || raster.height > UINT16_MAX) return {};
    Bytes file;
    PutBig(file, magic, 2);
    PutBig(file, 1, 2); // no runs, one byte a sample
    PutBig(file, raster.channels > 1 ? 3 : 2, 2);
    for (const int size : {raster.width, raster.height, raster.channels}) PutBig(file, uint32_t(size), 2);
    PutBig(file, 0, 4);
    PutBig(file, 255, 4);
    // Only 20 bytes are filled so far; the pixels must begin at 512, where DecodeRGB looks for
    // them.
    file.resize(headerSize);
    for (int channel = 0; channel < raster.channels; ++channel)
        for (int y = raster.height - 1; y >= 0; --y)
            for (int x = 0; x < raster.width; ++x) file.push_back(raster.Row(y)[x * raster.channels + channel]);
    return file;
}

void Put(Bytes& file, std::string_view text) { file.insert(file.end(), text.begin(), text.end()); }
}

extern "C" {
ZelPixelImage* ReadRGB(const ZelString& path)
{
    // A header can ask for more memory than there is; the caller then gets nullptr, as for a
    // damaged file.
    try {
        return DecodeRGB(ReadFile(path));
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

int WriteRGB(const ZelString& path, const ZelPixelImage* image)
{
    constexpr int notWritten = 2;
    if (!image || !image->IsValid()) return notWritten;
    try {
        const Bytes file = EncodeRGB(*image);
        // An empty encoding stops before WriteFile, so the path isn't touched.
        return !file.empty() && WriteFile(path, file) == 0 ? 0 : notWritten;
    } catch (const std::bad_alloc&) {
        return notWritten;
    }
}

// Rows come as an image stores them, from below. The plotter scales the picture to its printed size.
int WritePixels2HPRTL(const unsigned char* rgb, int width, int height, float pixelWidth, float pixelHeight,
                      const char* path, float scale, int dpi, float)
{
    // Pixel sizes are in millimetres: 100 pixels of 0.254 at scale 1 make 25.4 mm, an inch, or 720
    // decipoints.
    constexpr float decipoints = 720 / 25.4f, largest = 1e7f;
    const float printedWidth = float(width) * pixelWidth * scale * decipoints;
    const float printedHeight = float(height) * pixelHeight * scale * decipoints;
    // The ranges are negated as a whole so that NaN fails too. The upper limit keeps the rounded
    // numbers within a long and the text within its buffer.
    if (!rgb || !path || width < 1 || height < 1 || dpi < 1 || !(printedWidth >= 1 && printedWidth < largest) ||
        !(printedHeight >= 1 && printedHeight < largest))
        return 1;
    try {
        Bytes file, packed;
        char text[200];
        Put(file, "\033%0A\033*v6W"); // the printer's raster language; direct colours of 3 x 8 bits
        for (const int byte : {0, 3, 8, 8, 8, 8}) PutBig(file, uint32_t(byte), 1);
        // The last command, 2M, selects the PackBits compression that the rows below use.
        std::snprintf(text, sizeof text, "\033*t%dR\033*r%ds%dT\033*t%ldh%ldV\033*r3A\033*b2M", dpi, width, height,
                      std::lround(printedWidth), std::lround(printedHeight));
        Put(file, text);
        const size_t rowSize = 3 * size_t(width);
        // The printer takes the top row first, which is the last in memory.
        for (int y = height - 1; y >= 0; --y) {
            packed.clear();
            PackBits(packed, rgb + rowSize * size_t(y), rowSize);
            // The length must be that of the packed row, since the printer takes so many bytes as
            // data before it looks for the next command.
            std::snprintf(text, sizeof text, "\033*b%zuW", packed.size());
            Put(file, text);
            file.insert(file.end(), packed.begin(), packed.end());
        }
        // Ends the picture and returns the plotter to HP-GL/2.
        Put(file, "\033*rC\033%0B");
        return WriteFile(path, file) != 0;
    } catch (const std::bad_alloc&) {
        return 1;
    }
}
}
