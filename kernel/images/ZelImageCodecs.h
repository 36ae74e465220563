// Image files and images in memory, read and written by libraries that are loaded by name. An image that is read has
// one reference; null when it can't be read or the library is missing.
#pragma once

#include "kernel/images/ZelPixelImageTypes.h"

class ZelPixelImage;
class ZelUnicodeString;

ZelPixelImage* ReadMemoryPNGPixelImage(void* data, int size, ZelReadOnlyState state);
ZelPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* data, int size, ZelReadOnlyState state);

// 0, or: -1 no image or no path, 5 not written, 6 an empty image, 1 no file could be created, -444 no library
enum ZelImageWritingCode : int { ZelNothingToWrite = -1, ZelEmptyImage = 6, ZelNoCodec = -444, ZelNoSuchFormat = 100 };
int WritePNGPixelImage(const ZelPixelImage* image, const char* path);

// A new buffer of the caller's (operator delete), or null with size 0. JPEG has no transparency.
int WriteToMemoryPNGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option);
int WriteToMemoryJPEGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int quality, int option);

class ZelVisCompositeTexture { // what the library for DDS files makes of one
public:
    virtual void Destroy() = 0;

protected:
    virtual ~ZelVisCompositeTexture() = default;
};
ZelPixelImage* ReadDDSPixelImage(const ZelUnicodeString& path);
int WriteDDSPixelImage(const ZelPixelImage* image, const ZelUnicodeString& path); // 0, or 1 on failure
