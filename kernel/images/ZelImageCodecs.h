// Image files and images in memory, read and written by libraries that are loaded by name. An image that is read has
// one reference; null when it can't be read or the library is missing. Nothing here leaves a message behind.
#pragma once

#include "kernel/images/ZelPixelImageTypes.h"

class ZelPixelImage;
class ZelUnicodeString;

// --- Reading ---

enum ZelImageReadingStatus : int {
    ZelFileRead = 0,
    ZelFileInvalid = -1,
    ZelFileUnreadable = -2,
    ZelFileWithLZW = -100,
    ZelFileIsGIF = -101
};
ZelPixelImage* ReadGenericPixelImage(const char* path, ZelReadOnlyState state, int page, int* status);
// A name without folder gets ".bmp" and is also looked for on the graphic path.
ZelPixelImage* ReadBMPPixelImage(const char* path, ZelReadOnlyState state);
ZelPixelImage* ReadJPEGPixelImage(const char* path, ZelReadOnlyState state);
ZelPixelImage* ReadPNGPixelImage(const char* path, ZelReadOnlyState state);
ZelPixelImage* ReadRGBPixelImage(const char* path, ZelReadOnlyState state);
ZelPixelImage* ReadTIFFPixelImage(const char* path, ZelReadOnlyState state, int page, int* status); // 7: with LZW
int GetNumberOfPages(const char* path);                                                             // 0 on failure
int GetBitmapFileType(const char* path); // -1: no image; 0: nobody can tell

ZelPixelImage* ReadMemBMPPixelImage(void* data, int size, ZelReadOnlyState state);
ZelPixelImage* ReadMemoryPNGPixelImage(void* data, int size, ZelReadOnlyState state);
ZelPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* data, int size, ZelReadOnlyState state);
ZelPixelImage* ReadMemTGAPixelImage(void* data, int size, ZelReadOnlyState state);
ZelPixelImage* ReadMemTIFFPixelImage(void* data, int size, ZelReadOnlyState state);

// A grey image of one bit a pixel, rows of whole bytes; 1 is black.
ZelPixelImage* CreatePixelImageFromRaster(unsigned char* raster, int width, int height, ZelReadOnlyState state);
int rastopix(unsigned char* raster, long* width, long* height, ZelPixelImage** image, int* status); // status 100: none

// --- Writing. A write that fails leaves the file as it was ---

// 0, or what went wrong; other codes come from the library.
enum ZelImageWritingCode : int {
    ZelNothingToWrite = -1,
    ZelEmptyImage = 6,
    ZelNotConverted = 9,
    ZelNoCodec = -444,
    ZelNoSuchFormat = 100
};
// An "option", and the coding of RGB files, change nothing.
int WritePNGPixelImage(const ZelPixelImage* image, const char* path);
int WriteIFFPixelImage(const ZelPixelImage* image, const char* path);
int WritePCXPixelImage(const ZelPixelImage* image, const char* path);
int WritePICTPixelImage(const ZelPixelImage* image, const char* path);
int WritePSDPixelImage(const ZelPixelImage* image, const char* path);
int WriteRASTPixelImage(const ZelPixelImage* image, const char* path);
int WriteTGAPixelImage(const ZelPixelImage* image, const char* path);
int WriteXPMPixelImage(const ZelPixelImage* image, const char* path);
int WriteXWDPixelImage(const ZelPixelImage* image, const char* path);
int WriteCALSPixelImage(const ZelPixelImage* image, const char* path); // black and white, as the next one
int WriteIOCAPixelImage(const ZelPixelImage* image, const char* path);
int WriteRGBPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding = ZelCodingPlain);
int WriteBMPPixelImage(const ZelPixelImage* image, const char* path, int option);               // no transparency
int WriteJPEGPixelImage(const ZelPixelImage* image, const char* path, int quality, int option); // no transparency
int WriteTIFFPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding);     // the kind that fits
int WriteTIFFGreyPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding);
int WriteTIFFBWPixelImage(const ZelPixelImage* image, const char* path, CodingFormat coding);
// For plotters: times the scale, or with the longer side of that many millimetres
int WriteHPRTLPixelImage(const ZelPixelImage* image, const char* path, float scale, int dotsPerInch, float last);
int WriteFixedSizeHPRTLPixelImage(const ZelPixelImage* image, const char* path, float size, int dotsPerInch,
                                  float last);

// A new buffer of the caller's (operator delete), or null with size 0. BMP and JPEG have no transparency.
int WriteToMemoryPNGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option);
int WriteToMemoryBMPPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option);
int WriteToMemoryTGAPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int option);
int WriteToMemoryJPEGPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int quality, int option);
int WriteToMemoryTIFFPixelImage(const ZelPixelImage* image, unsigned char** data, int* size, int first, int second);

// --- DDS ---

class ZelVisCompositeTexture { // what the library for DDS files makes of one
public:
    virtual void Destroy() = 0;

protected:
    virtual ~ZelVisCompositeTexture() = default;
};
ZelPixelImage* ReadDDSPixelImage(const ZelUnicodeString& path);
int WriteDDSPixelImage(const ZelPixelImage* image, const ZelUnicodeString& path); // 0, or 1 on failure
