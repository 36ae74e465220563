// The formats that this library reads and writes, each as bytes in memory. Files come from outside: readers answer null
// for whatever isn't sound. Images that are read have one reference. An encoder that fails answers no bytes.
#pragma once

#include "kernel/images/ZelPixelImageTypes.h"
#include "plugins/rasterfiles/Raster.h"

namespace zel {
struct ImageReader {
    const char* type;
    bool (*matches)(File file); // decided by content, never by name
    ZelPixelImage* (*read)(File file, int page);
    int (*countPages)(File file); // null: always one
};
}
const zel::ImageReader* FindReader(File file); // null: a type that we don't know

bool IsPNG(File file);
ZelPixelImage* DecodePNG(File file, int page = 0);
Bytes EncodePNG(const ZelPixelImage& image);
bool IsJPEG(File file);
ZelPixelImage* DecodeJPEG(File file, int page = 0);
Bytes EncodeJPEG(const ZelPixelImage& image, int quality);
bool IsBMP(File file);
ZelPixelImage* DecodeBMP(File file, int page = 0);
Bytes EncodeBMP(const ZelPixelImage& image);
bool IsTGA(File file);
ZelPixelImage* DecodeTGA(File file, int page = 0);
Bytes EncodeTGA(const ZelPixelImage& image);

bool IsTIFF(File file);
bool IsLZWTIFF(File file);
ZelPixelImage* DecodeTIFF(File file, int page = 0);
int CountTIFFPages(File file);
namespace zel {
enum class TIFFKind { TrueColor, Grey, BiLevel };
}
Bytes EncodeTIFF(const ZelPixelImage& image, zel::TIFFKind kind, CodingFormat coding);
Bytes EncodeGroup4(const ZelPixelImage& image); // the coded rows alone

// Written only
Bytes EncodePCX(const ZelPixelImage& image);
Bytes EncodeIFF(const ZelPixelImage& image);
Bytes EncodePICT(const ZelPixelImage& image);
Bytes EncodePSD(const ZelPixelImage& image);
Bytes EncodeRAST(const ZelPixelImage& image);
Bytes EncodeXPM(const ZelPixelImage& image);
Bytes EncodeXWD(const ZelPixelImage& image);
Bytes EncodeCALS(const ZelPixelImage& image);
Bytes EncodeIOCA(const ZelPixelImage& image);
