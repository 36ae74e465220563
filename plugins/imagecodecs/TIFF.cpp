#include "kernel/images/ZelPixelImage.h"
#include "plugins/imagecodecs/Codecs.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <new>

#include <tiffio.h>

using namespace zel;

namespace {
// A file in memory, as the library sees one.
struct Memory {
    File source;             // read from here,
    Bytes* target = nullptr; // or written to here
    toff_t position = 0;
    bool isIncomplete = false; // the library doesn't tell everything that fails when it closes

    size_t Size() const { return target ? target->size() : source.size(); }
    const unsigned char* Data() const { return target ? target->data() : source.data(); }

    static tsize_t Read(thandle_t handle, void* data, tsize_t size)
    {
        auto& memory = *static_cast<Memory*>(handle);
        const size_t left = memory.position < memory.Size() ? memory.Size() - size_t(memory.position) : 0;
        const size_t count = std::min(left, size_t(std::max<tsize_t>(size, 0)));
        if (count) std::memcpy(data, memory.Data() + memory.position, count);
        memory.position += count;
        return tsize_t(count);
    }
    static tsize_t Write(thandle_t handle, void* data, tsize_t size)
    {
        auto& memory = *static_cast<Memory*>(handle);
        if (!memory.target || size < 0) return -1;
        const size_t end = size_t(memory.position) + size_t(size);
        try { // the library's own code lets no exception through
            if (end > memory.target->size()) memory.target->resize(end);
        } catch (const std::bad_alloc&) {
            memory.isIncomplete = true;
            return -1;
        }
        std::memcpy(memory.target->data() + memory.position, data, size_t(size));
        memory.position = end;
        return size;
    }
    static toff_t Seek(thandle_t handle, toff_t offset, int whence)
    {
        auto& memory = *static_cast<Memory*>(handle);
        memory.position = whence == SEEK_SET ? offset : (whence == SEEK_CUR ? memory.position : memory.Size()) + offset;
        return memory.position;
    }
    static int Close(thandle_t) { return 0; }
    static toff_t GetSize(thandle_t handle) { return static_cast<Memory*>(handle)->Size(); }
};

struct CloseTIFF {
    void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};
using Handle = std::unique_ptr<TIFF, CloseTIFF>;

Handle Open(Memory& memory, const char* mode)
{
    static const bool silent = (TIFFSetErrorHandler(nullptr), TIFFSetWarningHandler(nullptr), true);
    (void)silent;
    return Handle(TIFFClientOpen("image", mode, &memory, Memory::Read, Memory::Write, Memory::Seek, Memory::Close,
                                 Memory::GetSize, nullptr, nullptr));
}

void SetCommonFields(TIFF* tiff, const ZelPixelImage& image, int width, int height, int bits, int channels, int coding)
{
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, channels);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, coding);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
    if (image.GetXPixelSize() > 0 && image.GetYPixelSize() > 0) {
        TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 25.4 / double(image.GetXPixelSize()));
        TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 25.4 / double(image.GetYPixelSize()));
    }
}

// At most 256 colours: those of the image, else the nearest of 6 x 6 x 6.
void MakeIndexed(Raster& raster, uint16_t (&map)[3][256])
{
    std::map<uint32_t, int> colors;
    Raster indices = MakeRaster(raster.width, raster.height, 1);
    const size_t count = indices.pixels.size();
    const auto colorAt = [&](size_t i) {
        const unsigned char* p = &raster.pixels[3 * i];
        return uint32_t(p[0]) << 16 | uint32_t(p[1]) << 8 | p[2];
    };
    for (size_t i = 0; i < count && colors.size() <= 256; ++i) colors.try_emplace(colorAt(i), int(colors.size()));
    const bool fits = colors.size() <= 256;
    if (!fits) {
        colors.clear();
        for (int i = 0; i < 216; ++i)
            colors[uint32_t(i / 36 * 51) << 16 | uint32_t(i / 6 % 6 * 51) << 8 | uint32_t(i % 6 * 51)] = i;
    }
    for (size_t i = 0; i < count; ++i) {
        const uint32_t color = colorAt(i);
        const auto step = [&](int shift) { return int(((color >> shift & 255) + 25) / 51); };
        indices.pixels[i] = static_cast<unsigned char>(fits ? colors[color] : step(16) * 36 + step(8) * 6 + step(0));
    }
    for (const auto& [color, index] : colors)
        for (int channel = 0; channel < 3; ++channel)
            map[channel][index] = static_cast<uint16_t>((color >> (16 - 8 * channel) & 255) * 257);
    raster = std::move(indices);
}

// --- Reading and writing pixels; false: the file is damaged, or there is no memory ---

bool ReadRows(TIFF* tiff, ImageRows& image, uint32_t height)
{
    if (size_t(TIFFScanlineSize(tiff)) != image.GetRowSize()) return false;
    for (uint32_t row = 0; row < height; ++row)
        if (TIFFReadScanline(tiff, image.Row(int(row)), row, 0) < 0) return false;
    return true;
}

bool ReadScan(TIFF* tiff, ImageRows& image, uint32_t width, uint32_t height, unsigned char set) // of bits
{
    Bytes row((width + 7) / 8);
    for (uint32_t i = 0; i < height; ++i) {
        if (TIFFReadScanline(tiff, row.data(), i, 0) < 0) return false;
        unsigned char* const to = image.Row(int(i));
        for (uint32_t column = 0; column < width; ++column)
            to[column] = row[column / 8] << column % 8 & 128 ? set : static_cast<unsigned char>(255 - set);
    }
    return true;
}

bool ReadAsColors(TIFF* tiff, ImageRows& image, uint32_t width, uint32_t height, int colors, bool hasAlpha)
{
    Raster pixels = MakeRaster(int(width), int(height), 4);
    if (pixels.pixels.empty() ||
        !TIFFReadRGBAImageOriented(tiff, width, height, reinterpret_cast<uint32_t*>(pixels.pixels.data()),
                                   ORIENTATION_TOPLEFT, 0))
        return false;
    const size_t count = size_t(width) * height, stored = size_t(colors) + hasAlpha;
    for (size_t i = 0; i < count; ++i) {
        unsigned char* to = image.Row(int(i / width)) + i % width * stored;
        const unsigned char* from = &pixels.pixels[4 * i]; // red, green, blue, alpha
        const int alpha = hasAlpha ? from[3] : 255;        // by which the colours are multiplied
        for (int c = 0; c < colors; ++c)
            to[c] = static_cast<unsigned char>(alpha ? std::min((from[c] * 255 + alpha / 2) / alpha, 255) : 0);
        if (hasAlpha) to[colors] = from[3];
    }
    return true;
}

bool WriteBits(TIFF* tiff, const ZelPixelImage& image, int width, int height, CodingFormat coding)
{
    Bytes bits = ToBits(image);
    if (bits.empty()) return false;
    SetCommonFields(tiff, image, width, height, 1, 1,
                    coding == ZelCodingGroup4     ? COMPRESSION_CCITTFAX4
                    : coding == ZelCodingPackBits ? COMPRESSION_PACKBITS
                                                  : COMPRESSION_NONE);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, height); // EncodeGroup4 takes the rows from a single strip
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    const size_t size = size_t(width + 7) / 8;
    for (int y = 0; y < height; ++y)
        if (TIFFWriteScanline(tiff, &bits[size * size_t(y)], uint32_t(y), 0) < 0) return false;
    return true;
}

bool WriteColors(TIFF* tiff, const ZelPixelImage& image, int width, int height, bool isGrey, CodingFormat coding)
{
    const bool hasFewColors = coding == ZelCodingIndexed || coding == ZelCodingIndexedPackBits;
    const bool isIndexed = hasFewColors && !isGrey;
    const bool hasAlpha =
        !hasFewColors && (image.GetFormat() == ZelPixelImageGreyAlpha || image.GetFormat() == ZelPixelImageRGBA);
    Raster raster = ToRaster(image, isIndexed ? 3 : (isGrey ? 1 : 3) + (hasAlpha ? 1 : 0));
    if (raster.pixels.empty()) return false;
    uint16_t map[3][256] = {};
    if (isIndexed) MakeIndexed(raster, map);
    SetCommonFields(tiff, image, width, height, 8, raster.channels,
                    coding == ZelCodingPackBits || coding == ZelCodingIndexedPackBits ? COMPRESSION_PACKBITS
                                                                                      : COMPRESSION_NONE);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC,
                 isIndexed ? PHOTOMETRIC_PALETTE
                 : isGrey  ? PHOTOMETRIC_MINISBLACK
                           : PHOTOMETRIC_RGB);
    if (isIndexed) {
        TIFFSetField(tiff, TIFFTAG_COLORMAP, map[0], map[1], map[2]);
    } else if (hasAlpha) {
        const uint16_t apart[] = {EXTRASAMPLE_UNASSALPHA};
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, apart);
    }
    for (int y = 0; y < height; ++y)
        if (TIFFWriteScanline(tiff, raster.Row(y), uint32_t(y), 0) < 0) return false;
    return true;
}
}

bool IsTIFF(File file)
{
    return file.size() > 8 && (std::memcmp(file.data(), "II*\0", 4) == 0 || std::memcmp(file.data(), "MM\0*", 4) == 0);
}

bool IsLZWTIFF(File file)
{
    if (!IsTIFF(file)) return false;
    Memory memory{file};
    const Handle tiff = Open(memory, "rm");
    uint16_t compression = 0;
    return tiff && TIFFGetField(tiff.get(), TIFFTAG_COMPRESSION, &compression) && compression == COMPRESSION_LZW;
}

int CountTIFFPages(File file)
{
    Memory memory{file};
    const Handle tiff = Open(memory, "rm");
    return tiff ? int(TIFFNumberOfDirectories(tiff.get())) : 0;
}

ZelPixelImage* DecodeTIFF(File file, int page)
{
    if (!IsTIFF(file)) return nullptr;
    Memory memory{file};
    const Handle tiff = Open(memory, "rm");
    if (!tiff || page < 0 || page > 65535 || !TIFFSetDirectory(tiff.get(), static_cast<uint16_t>(page))) return nullptr;
    uint32_t width = 0, height = 0;
    uint16_t bits = 1, channels = 1, extras = 0, photometric = PHOTOMETRIC_RGB, *kinds = nullptr, unit = RESUNIT_INCH,
             planes = PLANARCONFIG_CONTIG, orientation = ORIENTATION_TOPLEFT;
    float x = 0, y = 0;
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_BITSPERSAMPLE, &bits);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, &channels);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_EXTRASAMPLES, &extras, &kinds);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_PLANARCONFIG, &planes);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
    TIFFGetField(tiff.get(), TIFFTAG_PHOTOMETRIC, &photometric);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
    TIFFGetField(tiff.get(), TIFFTAG_XRESOLUTION, &x);
    TIFFGetField(tiff.get(), TIFFTAG_YRESOLUTION, &y);
    if (width > INT32_MAX || height > INT32_MAX) return nullptr;

    const bool isGrey = photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE;
    const int colors = isGrey ? 1 : 3;
    const int stored = colors + (extras > 0 ? 1 : 0);
    // A white scan takes next to nothing, but a bit for each row.
    const bool canBeWhite = bits == 1 && height / 8 <= file.size();
    if (!canBeWhite && !CanHold(file, uint64_t(width) * height)) return nullptr;
    ImageRows image(int(width), int(height), stored);
    if (!image) return nullptr;
    const bool isPlain = bits == 8 && channels == stored && planes == PLANARCONFIG_CONTIG &&
                         orientation == ORIENTATION_TOPLEFT && !TIFFIsTiled(tiff.get()) &&
                         (photometric == PHOTOMETRIC_RGB || photometric == PHOTOMETRIC_MINISBLACK) &&
                         (!extras || kinds[0] != EXTRASAMPLE_ASSOCALPHA);
    const bool isScan = bits == 1 && channels == 1 && isGrey && orientation == ORIENTATION_TOPLEFT &&
                        !TIFFIsTiled(tiff.get()) && size_t(TIFFScanlineSize(tiff.get())) == (width + 7) / 8;
    const unsigned char set = photometric == PHOTOMETRIC_MINISBLACK ? 255 : 0;
    const bool isRead = isPlain  ? ReadRows(tiff.get(), image, height)
                        : isScan ? ReadScan(tiff.get(), image, width, height, set)
                                 : ReadAsColors(tiff.get(), image, width, height, colors, extras > 0);
    if (!isRead) return nullptr;
    const double toInch = unit == RESUNIT_CENTIMETER ? 2.54 : unit == RESUNIT_INCH ? 1 : 0;
    return image.Finish(toInch * double(x), toInch * double(y));
}

Bytes EncodeTIFF(const ZelPixelImage& image, TIFFKind kind, CodingFormat coding)
{
    Bytes file;
    int width, height;
    image.GetSize(width, height);
    Memory memory{{}, &file};
    Handle tiff = Open(memory, "w");
    if (!tiff) return {};
    const bool isWritten =
        (kind == TIFFKind::BiLevel ? WriteBits(tiff.get(), image, width, height, coding)
                                   : WriteColors(tiff.get(), image, width, height, kind == TIFFKind::Grey, coding)) &&
        TIFFWriteDirectory(tiff.get());
    tiff.reset();
    return isWritten && !memory.isIncomplete ? file : Bytes();
}

Bytes EncodeGroup4(const ZelPixelImage& image)
{
    const Bytes file = EncodeTIFF(image, TIFFKind::BiLevel, ZelCodingGroup4);
    Memory memory{file};
    const Handle tiff = Open(memory, "rm");
    if (!tiff || TIFFNumberOfStrips(tiff.get()) != 1) return {};
    Bytes rows(size_t(std::max<tmsize_t>(TIFFRawStripSize(tiff.get(), 0), 0)));
    return TIFFReadRawStrip(tiff.get(), 0, rows.data(), tmsize_t(rows.size())) > 0 ? rows : Bytes();
}
