#pragma once

#include "platform/framework/ZelBaseUnknown.h"

enum ZelPixelImageFormat : int32_t {
    ZelPixelImageGrey = 0, // 1 byte, or an index
    ZelPixelImageGreyAlpha = 1,
    ZelPixelImageRGB = 2,
    ZelPixelImageRGBA = 3,
    ZelPixelImageBiLevel = 4, // one coded line per row, no pixel buffer
    ZelPixelImageInvalid = 5, // no content
    // Blocks of 4 x 4 pixels, two colours and the steps between them.
    ZelPixelImageBlocksRGB = 6,
    ZelPixelImageBlocksBitAlpha = 7,
    ZelPixelImageBlocksExplicitAlpha = 8,
    ZelPixelImageBlocksSteppedAlpha = 9
};

enum ZelDeallocatePixels : int32_t {
    ZelDeallocateByDelete = 0, // operator delete
    ZelDeallocateByFree = 1,
    ZelDeallocateNever = 2 // borrowed
};

// A raster image. Rows follow each other without padding; the first stored row is the picture's bottom row.
class ZelPixelImage : public ZelBaseUnknown {
    ZEL_CLASS(ZelPixelImage, ZelBaseUnknown)
    ZelPixelImage() = default;                                        // the invalid image
    ZelPixelImage(int width, int height, ZelPixelImageFormat format); // zeros; any failure leaves the invalid image
    ZelPixelImage(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                  ZelDeallocatePixels deallocation); // takes the buffer over
    ~ZelPixelImage() override;
    ZelPixelImage(const ZelPixelImage&) = delete;
    ZelPixelImage& operator=(const ZelPixelImage&) = delete;

    bool IsValid() const { return m_pixels != nullptr; }
    virtual void GetSize(int& width, int& height) const
    {
        width = m_width;
        height = m_height;
    }
    virtual ZelPixelImageFormat GetFormat() const { return m_format; }
    virtual const unsigned char* GetPixelsToRead() const { return m_pixels; }
    virtual unsigned char* GetPixelsToModify() { return m_pixels; }

    static int GetBufferSize(int width, int height, ZelPixelImageFormat format); // bytes; 0: none, or too large

private:
    int m_width = 0, m_height = 0;
    ZelPixelImageFormat m_format = ZelPixelImageInvalid;
    unsigned char* m_pixels = nullptr;
    ZelDeallocatePixels m_deallocation = ZelDeallocateNever;
};
