#include "plugins/rasterfiles/Raster.h"

#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"
#include "platform/storage/FileReplacement.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>

using namespace zel;

namespace {
struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using OpenFile = std::unique_ptr<std::FILE, Close>;
}

Raster MakeRaster(int width, int height, int channels)
{
    Raster raster{width, height, channels, {}};
    if (width > 0 && height > 0 && channels > 0 &&
        uint64_t(width) * unsigned(height) <= pixelBytesLimit / unsigned(channels))
        raster.pixels.resize(size_t(width) * size_t(height) * size_t(channels));
    return raster;
}

Raster ToRaster(const ZelPixelImage& image, int channels)
{
    const auto format = ZelPixelImageFormat(channels - 1);
    ZelRef<ZelPixelImage> copy;
    if (image.GetFormat() != format) copy = ZelRef<ZelPixelImage>::Take(image.Duplicate(format));
    const ZelPixelImage* const source = image.GetFormat() == format ? &image : copy.Get();
    if (!source || !source->GetPixelsToRead()) return {};
    int width, height;
    source->GetSize(width, height);
    Raster raster = MakeRaster(width, height, channels);
    const size_t size = size_t(width) * size_t(channels);
    for (int y = 0; !raster.pixels.empty() && y < height; ++y)
        std::memcpy(raster.Row(height - 1 - y), source->GetPixelsToRead() + size * size_t(y), size);
    return raster;
}

ImageRows::ImageRows(int width, int height, int channels) : m_rowSize(ptrdiff_t(width) * channels)
{
    if (width < 1 || height < 1 || channels < 1 || channels > 4 ||
        uint64_t(width) * unsigned(height) > pixelBytesLimit / unsigned(channels))
        return;
    m_image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageFormat(channels - 1)));
    if (m_image->IsValid())
        m_lastRow = m_image->GetPixelsToModify() + m_rowSize * (height - 1);
    else
        m_image = {};
}

ZelPixelImage* ImageRows::Finish(double dotsPerInchX, double dotsPerInchY)
{
    if (dotsPerInchX > 0 && dotsPerInchY > 0) {
        m_image->SetXPixelSize(float(25.4 / dotsPerInchX));
        m_image->SetYPixelSize(float(25.4 / dotsPerInchY));
    }
    return m_image.Detach();
}

Bytes ToBits(const ZelPixelImage& image)
{
    ZelRef<ZelPixelImage> copy;
    if (image.GetFormat() != ZelPixelImageBiLevel)
        copy = ZelRef<ZelPixelImage>::Take(image.Duplicate(ZelPixelImageBiLevel));
    const ZelPixelImage* const source = copy ? copy.Get() : &image;
    if (source->GetFormat() != ZelPixelImageBiLevel) return {};
    int width, height;
    source->GetSize(width, height);
    const size_t size = size_t(width + 7) / 8;
    Bytes bits(size * size_t(height));
    unsigned char* const stored = source->CreateUncompressedBitmap(0, ZelBlackIsOne);
    if (!stored) return {};
    for (int y = 0; y < height; ++y) std::memcpy(&bits[size * size_t(height - 1 - y)], stored + size * size_t(y), size);
    ::operator delete(stored);
    return bits;
}

void PutLittle(Bytes& file, uint32_t value, int bytes)
{
    for (; bytes > 0; --bytes, value >>= 8) file.push_back(static_cast<unsigned char>(value));
}
void PutBig(Bytes& file, uint32_t value, int bytes)
{
    while (bytes-- > 0) file.push_back(static_cast<unsigned char>(value >> 8 * bytes));
}
uint32_t GetLittle(File file, size_t at, int bytes)
{
    uint32_t value = 0;
    if (at > file.size() || size_t(bytes) > file.size() - at) return 0;
    while (bytes-- > 0) value = value << 8 | file[at + size_t(bytes)];
    return value;
}

void PackBits(Bytes& file, const unsigned char* row, size_t size)
{
    constexpr size_t longest = 128;
    for (size_t i = 0; i < size;) {
        size_t run = 1;
        while (i + run < size && run < longest && row[i + run] == row[i]) ++run;
        if (run > 1) {
            file.push_back(static_cast<unsigned char>(257 - run));
            file.push_back(row[i]);
            i += run;
            continue;
        }
        size_t plain = 1;
        while (i + plain < size && plain < longest && (i + plain + 1 >= size || row[i + plain] != row[i + plain + 1]))
            ++plain;
        file.push_back(static_cast<unsigned char>(plain - 1));
        file.insert(file.end(), row + i, row + i + plain);
        i += plain;
    }
}

// --- Files ---

Bytes ReadFile(const char* path, size_t most)
{
    const OpenFile file(ZelOpenFile(path));
    if (!file || std::fseek(file.get(), 0, SEEK_END) != 0) return {};
    const long size = std::ftell(file.get());
    if (size < 1 || size > INT_MAX) return {};
    std::rewind(file.get());
    Bytes bytes(std::min(static_cast<size_t>(size), most));
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    return bytes;
}

int WriteFile(const char* path, const Bytes& bytes)
{
    FileReplacement replacement;
    if (replacement.Begin(path) < 0) return 1;
    OpenFile file(std::fopen(replacement.Path().c_str(), "wb"));
    if (!file) return 1;
    const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size();
    const bool closed = std::fclose(file.release()) == 0;
    return written && closed && replacement.Finish() >= 0 ? 0 : 5;
}

int HandOver(const Bytes& file, unsigned char** data)
{
    *data = nullptr;
    if (file.empty() || file.size() > INT_MAX) return 0;
    *data = static_cast<unsigned char*>(::operator new(file.size(), std::nothrow));
    if (!*data) return 0;
    std::memcpy(*data, file.data(), file.size());
    return int(file.size());
}
