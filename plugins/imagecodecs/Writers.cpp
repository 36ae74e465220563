// Formats that are written only.
#include "kernel/images/ZelPixelImage.h"
#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>

namespace {
bool HasAlpha(const ZelPixelImage& image)
{
    return image.GetFormat() == ZelPixelImageGreyAlpha || image.GetFormat() == ZelPixelImageRGBA;
}

int DotsPerInch(float pixelSize) { return pixelSize > 0.001f ? int(std::lround(25.4f / pixelSize)) : 72; }

void Put(Bytes& file, std::string_view text) { file.insert(file.end(), text.begin(), text.end()); }
void PutNumbers(Bytes& file, std::initializer_list<int> values, int bytes)
{
    for (const int value : values) PutBig(file, uint32_t(value), bytes);
}

// One colour of a row after the other.
void GetPlane(const Raster& raster, int y, int channel, unsigned char* plane)
{
    const unsigned char* row = raster.Row(y);
    for (int x = 0; x < raster.width; ++x) plane[x] = row[x * raster.channels + channel];
}
}

Bytes EncodePCX(const ZelPixelImage& image)
{
    const Raster raster = ToRaster(image, 3);
    if (raster.pixels.empty() || raster.width > UINT16_MAX - 1 || raster.height > UINT16_MAX) return {};
    const int planeSize = (raster.width + 1) / 2 * 2;
    Bytes file{10, 5, 1, 8}; // version 3.0, in runs, 8 bits
    for (const int value : {0, 0, raster.width - 1, raster.height - 1, DotsPerInch(image.GetXPixelSize()),
                            DotsPerInch(image.GetYPixelSize())})
        PutLittle(file, uint32_t(value), 2);
    file.resize(65); // no palette
    file.push_back(3);
    PutLittle(file, uint32_t(planeSize), 2);
    PutLittle(file, 1, 2);
    file.resize(128);
    Bytes plane(static_cast<size_t>(planeSize));
    for (int y = 0; y < raster.height; ++y) {
        for (int channel = 0; channel < 3; ++channel) {
            GetPlane(raster, y, channel, plane.data());
            for (size_t i = 0; i < plane.size();) {
                size_t run = 1;
                while (i + run < plane.size() && run < 63 && plane[i + run] == plane[i]) ++run;
                if (run > 1 || plane[i] >= 0xC0) file.push_back(static_cast<unsigned char>(0xC0 | run));
                file.push_back(plane[i]);
                i += run;
            }
        }
    }
    return file;
}

Bytes EncodeIFF(const ZelPixelImage& image)
{
    const Raster raster = ToRaster(image, 3);
    if (raster.pixels.empty() || raster.width > UINT16_MAX || raster.height > UINT16_MAX) return {};
    Bytes rows, bits(size_t(raster.width + 15) / 16 * 2);
    for (int y = 0; y < raster.height; ++y) {
        const unsigned char* row = raster.Row(y);
        for (int plane = 0; plane < 24; ++plane) { // 8 bits of red, green, blue, the lowest first
            std::fill(bits.begin(), bits.end(), 0);
            for (int x = 0; x < raster.width; ++x)
                if (row[3 * x + plane / 8] >> plane % 8 & 1)
                    bits[size_t(x / 8)] |= static_cast<unsigned char>(128 >> x % 8);
            PackBits(rows, bits.data(), bits.size());
        }
    }
    const size_t size = rows.size();
    if (size % 2) rows.push_back(0);
    Bytes file;
    Put(file, "FORM");
    PutBig(file, uint32_t(4 + 8 + 20 + 8 + rows.size()), 4);
    Put(file, "ILBMBMHD");
    PutBig(file, 20, 4);
    PutNumbers(file, {raster.width, raster.height, 0, 0}, 2);
    PutNumbers(file, {24, 0, 1, 0}, 1); // planes, no mask, in runs
    PutBig(file, 0, 2);
    PutNumbers(file, {1, 1}, 1);
    PutNumbers(file, {raster.width, raster.height}, 2);
    Put(file, "BODY");
    PutBig(file, uint32_t(size), 4);
    file.insert(file.end(), rows.begin(), rows.end());
    return file;
}

Bytes EncodePICT(const ZelPixelImage& image)
{
    constexpr int widest = 0x7FFF / 4, shortestInRuns = 8;
    const Raster raster = ToRaster(image, 3);
    if (raster.pixels.empty() || raster.width > widest || raster.height > INT16_MAX) return {};
    const int rowSize = 4 * raster.width;
    const bool inRuns = rowSize >= shortestInRuns;
    Bytes file(512); // room for an application
    PutNumbers(file, {0, 0, 0, raster.height, raster.width}, 2);
    PutNumbers(file, {0x11, 0x2FF, 0xC00, -2, 0}, 2); // version 2
    for (const float size : {image.GetXPixelSize(), image.GetYPixelSize()})
        PutBig(file, uint32_t(DotsPerInch(size)) << 16, 4);
    PutNumbers(file, {0, 0, raster.height, raster.width, 0, 0}, 2);
    PutNumbers(file, {0x01, 10, 0, 0, raster.height, raster.width}, 2); // clipping
    PutNumbers(file, {0x9A, 0, 0xFF, 0x8000 | rowSize, 0, 0, raster.height, raster.width, 0, inRuns ? 4 : 1}, 2);
    PutBig(file, 0, 4);
    for (const float size : {image.GetXPixelSize(), image.GetYPixelSize()})
        PutBig(file, uint32_t(DotsPerInch(size)) << 16, 4);
    PutNumbers(file, {16, 32, 3, 8}, 2); // direct colours
    file.resize(file.size() + 12);
    PutNumbers(file, {0, 0, raster.height, raster.width, 0, 0, raster.height, raster.width, 0}, 2);
    Bytes planes(3 * size_t(raster.width)), packed;
    for (int y = 0; y < raster.height; ++y) {
        if (!inRuns) {
            file.push_back(0);
            file.insert(file.end(), raster.Row(y), raster.Row(y) + 3);
            continue;
        }
        for (int channel = 0; channel < 3; ++channel)
            GetPlane(raster, y, channel, &planes[size_t(channel) * size_t(raster.width)]);
        packed.clear();
        PackBits(packed, planes.data(), planes.size());
        PutBig(file, uint32_t(packed.size()), rowSize > 250 ? 2 : 1);
        file.insert(file.end(), packed.begin(), packed.end());
    }
    if (file.size() % 2) file.push_back(0);
    PutBig(file, 0xFF, 2);
    return file;
}

Bytes EncodePSD(const ZelPixelImage& image)
{
    const bool isGrey = image.GetFormat() <= ZelPixelImageGreyAlpha || image.GetFormat() == ZelPixelImageBiLevel;
    const Raster raster = ToRaster(image, (isGrey ? 1 : 3) + HasAlpha(image));
    if (raster.pixels.empty() || raster.width > 30000 || raster.height > 30000) return {};
    Bytes file;
    Put(file, "8BPS");
    PutNumbers(file, {1, 0, 0, 0, raster.channels}, 2);
    PutNumbers(file, {raster.height, raster.width}, 4);
    PutNumbers(file, {8, isGrey ? 1 : 3}, 2);
    PutBig(file, 0, 4);  // no palette
    PutBig(file, 28, 4); // the resolution
    Put(file, "8BIM");
    PutNumbers(file, {1005, 0, 0, 16}, 2);
    for (const float size : {image.GetXPixelSize(), image.GetYPixelSize()}) {
        PutBig(file, uint32_t(DotsPerInch(size)) << 16, 4);
        PutNumbers(file, {1, 1}, 2);
    }
    PutBig(file, 0, 4); // no layers
    PutBig(file, 0, 2); // no runs
    const size_t start = file.size(), width = size_t(raster.width);
    file.resize(start + raster.pixels.size());
    for (int channel = 0; channel < raster.channels; ++channel)
        for (int y = 0; y < raster.height; ++y)
            GetPlane(raster, y, channel, &file[start + (size_t(channel * raster.height) + size_t(y)) * width]);
    return file;
}

Bytes EncodeRAST(const ZelPixelImage& image)
{
    const bool isGrey = image.GetFormat() == ZelPixelImageGrey || image.GetFormat() == ZelPixelImageBiLevel;
    const Raster raster = ToRaster(image, isGrey ? 1 : 3);
    const size_t used = size_t(raster.width) * size_t(raster.channels), rowSize = (used + 1) / 2 * 2;
    if (raster.pixels.empty() || rowSize * size_t(raster.height) > INT32_MAX) return {};
    Bytes file;
    PutBig(file, 0x59A66A95, 4);
    PutNumbers(file, {raster.width, raster.height, 8 * raster.channels, int(rowSize) * raster.height, 1, 0, 0}, 4);
    for (int y = 0; y < raster.height; ++y) {
        const unsigned char* row = raster.Row(y);
        for (size_t i = 0; i < used; ++i) file.push_back(isGrey ? row[i] : row[i / 3 * 3 + 2 - i % 3]); // blue first
        if (used != rowSize) file.push_back(0);
    }
    return file;
}

Bytes EncodeXPM(const ZelPixelImage& image)
{
    constexpr char digits[] =
        ".+@#$%&*=-;>,')!~{]^/(_:<[}|1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    constexpr size_t base = sizeof digits - 1;
    constexpr uint32_t transparent = 1 << 24;
    const Raster raster = ToRaster(image, 4);
    if (raster.pixels.empty()) return {};
    const auto colorAt = [&](size_t i) {
        const unsigned char* pixel = &raster.pixels[4 * i];
        return pixel[3] < 128 ? transparent : uint32_t(pixel[0]) << 16 | uint32_t(pixel[1]) << 8 | pixel[2];
    };
    const size_t count = raster.pixels.size() / 4;
    std::vector<uint32_t> colors(count);
    for (size_t i = 0; i < count; ++i) colors[i] = colorAt(i);
    std::sort(colors.begin(), colors.end());
    colors.erase(std::unique(colors.begin(), colors.end()), colors.end());
    size_t length = 1;
    for (size_t room = base; room < colors.size(); room *= base) ++length;

    Bytes file;
    const auto putName = [&](size_t index) {
        for (size_t i = 0; i < length; ++i, index /= base)
            file.push_back(static_cast<unsigned char>(digits[index % base]));
    };
    char text[100];
    std::snprintf(text, sizeof text, "/* XPM */\nstatic char *image[] = {\n\"%d %d %zu %zu\"", raster.width,
                  raster.height, colors.size(), length);
    Put(file, text);
    for (size_t i = 0; i < colors.size(); ++i) {
        Put(file, ",\n\"");
        putName(i);
        std::snprintf(text, sizeof text, colors[i] == transparent ? " c None\"" : " c #%06X\"", colors[i]);
        Put(file, text);
    }
    for (size_t i = 0; i < count; ++i) {
        if (i % size_t(raster.width) == 0) Put(file, i ? "\",\n\"" : ",\n\"");
        putName(size_t(std::lower_bound(colors.begin(), colors.end(), colorAt(i)) - colors.begin()));
    }
    Put(file, "\"\n};\n");
    return file;
}

Bytes EncodeXWD(const ZelPixelImage& image)
{
    const Raster raster = ToRaster(image, 4);
    if (raster.pixels.empty()) return {};
    constexpr int headerSize = 100, zPixmap = 2, trueColor = 4;
    Bytes file;
    PutNumbers(file,
               {headerSize + 1,
                7,
                zPixmap,
                24,
                raster.width,
                raster.height,
                0,
                1,
                32,
                1,
                32,
                32,
                4 * raster.width,
                trueColor,
                0xFF0000,
                0xFF00,
                0xFF,
                8,
                0,
                0,
                raster.width,
                raster.height,
                0,
                0,
                0},
               4);
    file.push_back(0); // the window's name
    for (size_t i = 0; i < raster.pixels.size(); i += 4) {
        file.push_back(0);
        file.insert(file.end(), &raster.pixels[i], &raster.pixels[i] + 3);
    }
    return file;
}

// --- Black and white, in Group 4 coding ---

Bytes EncodeCALS(const ZelPixelImage& image)
{
    constexpr size_t recordSize = 128, records = 16;
    const Bytes rows = EncodeGroup4(image);
    int width, height;
    image.GetSize(width, height);
    if (rows.empty() || width > 999999 || height > 999999) return {};
    Bytes file;
    const auto put = [&](std::string_view text) {
        Put(file, text);
        file.resize((file.size() + recordSize - 1) / recordSize * recordSize, ' ');
    };
    for (const char* name : {"srcdocid", "dstdocid", "txtfilid", "figid", "srcgph", "doccls"})
        put(std::string(name) + ": NONE");
    put("rtype: 1");
    put("rorient: 000,270");
    char text[recordSize];
    std::snprintf(text, sizeof text, "rpelcnt: %06d,%06d", width, height);
    put(text);
    std::snprintf(text, sizeof text, "rdensty: %04d", std::min(DotsPerInch(image.GetXPixelSize()), 9999));
    put(text);
    put("notes: NONE");
    file.resize(records * recordSize, ' ');
    file.insert(file.end(), rows.begin(), rows.end());
    return file;
}

Bytes EncodeIOCA(const ZelPixelImage& image)
{
    constexpr size_t longest = 0xFFFF;
    const Bytes rows = EncodeGroup4(image);
    int width, height;
    image.GetSize(width, height);
    if (rows.empty() || width > UINT16_MAX || height > UINT16_MAX) return {};
    Bytes file{0x70, 0, 0x91, 1, 0xFF, 0x94, 9, 0}; // a segment, its image, the size in dots of 10 inches
    PutNumbers(file,
               {std::min(10 * DotsPerInch(image.GetXPixelSize()), INT16_MAX),
                std::min(10 * DotsPerInch(image.GetYPixelSize()), INT16_MAX), width, height},
               2);
    PutNumbers(file, {0x95, 2, 0x82, 1, 0x96, 1, 1}, 1); // Group 4, one bit a pixel
    for (size_t at = 0; at < rows.size(); at += longest) {
        const size_t size = std::min(longest, rows.size() - at);
        PutNumbers(file, {0xFE92, int(size)}, 2);
        file.insert(file.end(), &rows[at], &rows[at] + size);
    }
    PutNumbers(file, {0x93, 0, 0x71, 0}, 1);
    return file;
}
