#include "kernel/images/ZelPixelImage.h"

#include <climits>
#include <cstdlib>
#include <cstring>
#include <new>

int ZelPixelImage::GetBufferSize(int width, int height, ZelPixelImageFormat format)
{
    if (width < 1 || height < 1) return 0;
    int64_t columns = width, rows = height, bytes = 0;
    if (format >= ZelPixelImageGrey && format <= ZelPixelImageRGBA) bytes = format + 1;
    if (format >= ZelPixelImageBlocksRGB && format <= ZelPixelImageBlocksSteppedAlpha) {
        columns = (columns + 3) / 4;
        rows = (rows + 3) / 4;
        bytes = format <= ZelPixelImageBlocksBitAlpha ? 8 : 16;
    }
    if (columns * bytes > INT_MAX) return 0;
    const int64_t size = columns * bytes * rows;
    return size <= INT_MAX ? int(size) : 0;
}

ZelPixelImage::ZelPixelImage(int width, int height, ZelPixelImageFormat format)
{
    const int size = GetBufferSize(width, height, format);
    void* pixels = size ? ::operator new(size, std::nothrow) : nullptr;
    if (!pixels) return;
    m_pixels = static_cast<unsigned char*>(std::memset(pixels, 0, size));
    m_deallocation = ZelDeallocateByDelete;
    m_width = width;
    m_height = height;
    m_format = format;
}

ZelPixelImage::ZelPixelImage(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                             ZelDeallocatePixels deallocation)
{
    if (!pixels || !GetBufferSize(width, height, format)) return;
    m_pixels = pixels;
    m_deallocation = deallocation;
    m_width = width;
    m_height = height;
    m_format = format;
}

ZelPixelImage::~ZelPixelImage()
{
    if (m_deallocation == ZelDeallocateByDelete) ::operator delete(m_pixels);
    if (m_deallocation == ZelDeallocateByFree) std::free(m_pixels);
}
