#include "kernel/images/ZelPixelImage.h"

#include "kernel/images/CCITT.h"
#include "platform/framework/ZelShortMemory.h"

#include <climits>
#include <cstdlib>
#include <cstring>
#include <new>

namespace {
constexpr float defaultPixelSize = 0.278f;

bool IsBlockCompressed(ZelPixelImageFormat format)
{
    return format >= ZelPixelImageBlocksRGB && format <= ZelPixelImageBlocksSteppedAlpha;
}
}

const ZelStatCleaner ZelPixelImage::StatClean;

int ZelPixelImage::ImageSizeProduct(int a, int b, int c)
{
    if (a < 1 || b < 1 || c < 1) return 0;
    const int64_t area = int64_t(a) * b;
    return area <= INT_MAX && area * c <= INT_MAX ? int(area * c) : 0;
}

int ZelPixelImage::GetBufferSize(int width, int height, ZelPixelImageFormat format)
{
    if (format >= ZelPixelImageGrey && format <= ZelPixelImageRGBA) return ImageSizeProduct(width, height, format + 1);
    if (!IsBlockCompressed(format) || width < 1 || height < 1) return 0;
    return ImageSizeProduct((width - 1) / 4 + 1, (height - 1) / 4 + 1, format <= ZelPixelImageBlocksBitAlpha ? 8 : 16);
}

ZelPixelImage::ZelPixelImage(int width, int height, ZelPixelImageFormat format)
    : m_format(format), m_xPixelSize(defaultPixelSize), m_yPixelSize(defaultPixelSize)
{
    m_width = width;
    const bool made = format == ZelPixelImageBiLevel ? CreateBiLevelBuffers(height) : CreateBitmapBuffer(width, height);
    if (!made || !IsValid()) InitAsInvalid();
}

ZelPixelImage::ZelPixelImage(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                             ZelDeallocatePixels deallocation)
    : m_format(format), m_xPixelSize(defaultPixelSize), m_yPixelSize(defaultPixelSize)
{
    const bool made = format == ZelPixelImageBiLevel ? CreateBiLevelBuffers(width, height, pixels, 0)
                                                     : AssignBitmapBuffer(width, height, pixels, deallocation);
    if (!made)
        InitAsInvalid();
    else if (format == ZelPixelImageBiLevel)
        FreePixels(pixels, deallocation);
}

ZelPixelImage::ZelPixelImage(const ZelPixelImageFormat format, const ZelPixelImageFormat sourceFormat, const int width,
                             const int height, const unsigned char* data)
    : m_format(format), m_xPixelSize(defaultPixelSize), m_yPixelSize(defaultPixelSize)
{
    if (format != ZelPixelImageBiLevel || sourceFormat != ZelPixelImageGrey ||
        !CreateBiLevelBuffers(width, height, data, 1))
        InitAsInvalid();
}

ZelPixelImage::ZelPixelImage(const ZelPixelImage& source) : ZelBaseUnknown(source) { CopyContent(source, true); }

ZelPixelImage& ZelPixelImage::operator=(const ZelPixelImage& source)
{
    if (this == &source) return *this;
    CopyContent(source, true);
    PixelsHaveChanged();
    return *this;
}

ZelPixelImage::~ZelPixelImage() { SafeDone(); }

// Only a read-only copy may share borrowed pixels: a change would reach the lender's.
void ZelPixelImage::CopyContent(const ZelPixelImage& source, bool mayShare)
{
    SafeDone();
    m_width = source.m_width;
    m_height = source.m_height;
    m_format = source.m_format;
    m_modifiable = source.m_modifiable;
    m_xPixelSize = source.m_xPixelSize;
    m_yPixelSize = source.m_yPixelSize;
    m_blockLineOrder = source.m_blockLineOrder;

    bool copied = source.IsValid();
    if (copied && m_format == ZelPixelImageBiLevel)
        copied = CreateBiLevelBuffers(source.m_height, source.m_lineSizes.get(),
                                      const_cast<const unsigned char**>(source.m_lines.get()));
    else if (copied && mayShare && !source.m_modifiable && source.m_deallocation == ZelDeallocateNever)
        copied = AssignBitmapBuffer(source.m_width, source.m_height, source.m_pixels, ZelDeallocateNever);
    else if (copied)
        copied = CreateBitmapBuffer(source.m_width, source.m_height, source.m_pixels);
    if (!copied) InitAsInvalid();
}

ZelPixelImage* ZelPixelImage::Duplicate() const
{
    ZelPixelImage* copy = Make();
    if (!copy) return nullptr;
    copy->CopyContent(*this, false);
    copy->m_modifiable = 1;
    return DiscardInvalid(copy);
}

int ZelPixelImage::Modify(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                          ZelDeallocatePixels deallocation)
{
    if (!m_modifiable) return Refuse("ReadOnly", ZelImageIsReadOnly);
    const bool biLevel = format == ZelPixelImageBiLevel;
    if (!pixels || width < 1 || height < 1 || (!biLevel && !GetBufferSize(width, height, format)))
        return ZelImageBadArgument;

    SafeDone();
    m_format = format;
    m_xPixelSize = m_yPixelSize = defaultPixelSize;
    const bool made = biLevel ? CreateBiLevelBuffers(width, height, pixels, 0)
                              : AssignBitmapBuffer(width, height, pixels, deallocation);
    if (!made)
        InitAsInvalid();
    else if (biLevel)
        FreePixels(pixels, deallocation);
    SetImagePixelsModification();
    return made ? ZelImageDone : ZelImageFailed;
}

// --- Content ---

bool ZelPixelImage::IsValid() const
{
    if (m_format == ZelPixelImageInvalid || m_width < 1 || m_height < 1) return false;
    return m_format == ZelPixelImageBiLevel ? m_lineSizes && m_lines : m_pixels != nullptr;
}

int ZelPixelImage::GetbytesPerPixel() const
{
    if (m_format >= ZelPixelImageGrey && m_format <= ZelPixelImageRGBA) return m_format + 1;
    if (m_format == ZelPixelImageBiLevel || IsBlockCompressed(m_format)) return 0;
    return Refuse("InternalErrorFormat", -1);
}

int ZelPixelImage::GetBitsPerPixel() const
{
    if (m_format == ZelPixelImageBiLevel) return 1;
    const int bytes = GetbytesPerPixel();
    return bytes < 0 ? bytes : bytes * 8;
}

unsigned char* ZelPixelImage::GetPixelsToModify()
{
    if (m_format == ZelPixelImageBiLevel) return nullptr;
    if (!m_modifiable) {
        StatClean.SetError("ReadOnly");
        return nullptr;
    }
    PixelsHaveChanged();
    return m_pixels;
}

void ZelPixelImage::PixelsHaveChanged()
{
    SafeDoneSecondary();
    SetImagePixelsModification();
}

// --- Storage ---

void ZelPixelImage::FreePixels(unsigned char* pixels, ZelDeallocatePixels deallocation)
{
    if (deallocation == ZelDeallocateByDelete) ::operator delete(pixels);
    if (deallocation == ZelDeallocateByFree) std::free(pixels);
}

int ZelPixelImage::Refuse(const char* error, int code)
{
    StatClean.SetError(error);
    return code;
}

void ZelPixelImage::InitAsInvalid()
{
    SafeDone();
    m_width = m_height = 0;
    m_format = ZelPixelImageInvalid;
    m_deallocation = ZelDeallocateNever;
    m_modifiable = 1;
    m_xPixelSize = m_yPixelSize = 0;
}

ZelPixelImage* ZelPixelImage::DiscardInvalid(ZelPixelImage*& image) const
{
    if (image && !image->IsValid()) {
        image->Release();
        image = nullptr;
    }
    return image;
}

void ZelPixelImage::SafeDone()
{
    SafeDonePrimary();
    SafeDoneSecondary();
}

void ZelPixelImage::SafeDonePrimary()
{
    SafeDoneBiLevel();
    SafeDoneBitmap();
}

void ZelPixelImage::SafeDoneBitmap()
{
    FreePixels(m_pixels, m_deallocation);
    m_pixels = nullptr;
}

void ZelPixelImage::SafeDoneBiLevel()
{
    if (m_lines)
        for (int row = 0; row < m_height; ++row) ::operator delete(m_lines[row]);
    m_lines.reset();
    m_lineSizes.reset();
}

void ZelPixelImage::SafeDoneSecondary()
{
    if (m_secondary) m_secondary->Release();
    m_secondary = nullptr;
}

bool ZelPixelImage::CreateBitmapBuffer(const int width, const int height)
{
    const int size = GetBufferSize(width, height, m_format);
    if (!size) return false;
    SafeDoneBitmap();
    m_width = m_height = 0;
    m_deallocation = ZelDeallocateByFree;
    m_pixels = static_cast<unsigned char*>(std::calloc(size_t(size), 1)); // large ones cost nothing until they are used
    if (!m_pixels) {
        StatClean.SetError("MemoryAllocFail");
        return false;
    }
    m_width = width;
    m_height = height;
    return true;
}

bool ZelPixelImage::CreateBitmapBuffer(const int width, const int height, const unsigned char* pixels)
{
    if (!pixels || !CreateBitmapBuffer(width, height)) return false;
    std::memcpy(m_pixels, pixels, GetBufferSize(width, height, m_format));
    return true;
}

bool ZelPixelImage::AssignBitmapBuffer(const int width, const int height, const unsigned char* pixels,
                                       const ZelDeallocatePixels deallocation)
{
    if (!pixels || !GetBufferSize(width, height, m_format)) return false;
    SafeDoneBitmap();
    m_width = width;
    m_height = height;
    m_pixels = const_cast<unsigned char*>(pixels);
    m_deallocation = deallocation;
    return true;
}

bool ZelPixelImage::CreateBiLevelBuffers(const int height)
{
    if (m_format != ZelPixelImageBiLevel) return false;
    SafeDoneBiLevel();
    m_height = 0;
    if (!ImageSizeProduct(height, sizeof(unsigned char*), 1)) return false;
    std::unique_ptr<int[]> sizes(new (std::nothrow) int[height]());
    std::unique_ptr<unsigned char*[]> lines(new (std::nothrow) unsigned char*[height]());
    if (!sizes || !lines) {
        StatClean.SetError("MemoryAllocFail");
        return false;
    }
    m_height = height;
    m_deallocation = ZelDeallocateByDelete;
    m_lineSizes = std::move(sizes);
    m_lines = std::move(lines);
    return true;
}

bool ZelPixelImage::CreateBiLevelBuffers(const int height, const int* sizes, const unsigned char** lines)
{
    if (!sizes || !lines || !CreateBiLevelBuffers(height)) return false;
    for (int row = 0; row < height; ++row) {
        if (!lines[row] || sizes[row] < 1) continue;
        m_lines[row] = static_cast<unsigned char*>(::operator new(sizes[row], std::nothrow));
        if (!m_lines[row]) {
            StatClean.SetError("MemoryAllocFail");
            SafeDoneBiLevel();
            return false;
        }
        std::memcpy(m_lines[row], lines[row], sizes[row]);
        m_lineSizes[row] = sizes[row];
    }
    return true;
}

bool ZelPixelImage::CreateBiLevelBuffers(const int width, const int height, const unsigned char* data,
                                         const unsigned char fromGrey)
{
    if (width < 1 || !data || !CreateBiLevelBuffers(height)) return false;
    m_width = width;
    const size_t rowBytes = fromGrey ? size_t(width) : (size_t(width) + 7) / 8;
    for (int row = 0; row < height; ++row, data += rowBytes) {
        m_lineSizes[row] = ZelFailWhenMemoryIsShort(0, [&] {
            return fromGrey ? CCITT::encode_from_grey(m_lines[row], data, unsigned(width))
                            : CCITT::encode(m_lines[row], data, unsigned(width));
        });
        if (!m_lines[row]) {
            StatClean.SetError("MemoryAllocFail");
            SafeDoneBiLevel();
            return false;
        }
    }
    return true;
}
