// The values that pixel images are described with.
#pragma once

#include <cstdint>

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

enum ZelSecondaryPixelImageFormat : int32_t { // byte layouts that drawing libraries want
    ZelSecondaryRGB = 0,
    ZelSecondaryRGBA = 1,
    ZelSecondaryABGR = 2,
    ZelSecondaryARGB = 3
};
enum ZelLineProgression : int32_t { ZelLinesAsStored = 0, ZelLinesReversed = 1 };

enum ZelStreamFormat : int32_t { // how a stream carries the pixels
    ZelStreamDefault = 0,
    ZelStreamInvalid = 1,
    ZelStreamBiLevel = 2,
    ZelStreamRaw = 3,
    ZelStreamPNG = 4,
    ZelStreamJPEG = 5
};

enum ZelReadOnlyState : int32_t { ZelReadOnly = 0, ZelModifiable = 1 };
enum PhotometricInterpretation : int32_t { ZelBlackIsOne = 0, ZelWhiteIsOne = 1 };
enum DITHER_MODE : int32_t { ZelDitherErrorDiffusion = 0, ZelDitherAverageThreshold = 1, ZelDitherNone = 2 };

enum CodingFormat : int32_t { // of TIFF files
    ZelCodingPlain = 6,
    ZelCodingPackBits = 7,
    ZelCodingGroup4 = 8,
    ZelCodingIndexed = 9,
    ZelCodingIndexedPackBits = 10
};

// The answers of the operations that change an image.
enum ZelPixelImageCode : int32_t {
    ZelImageDone = 0,
    ZelImageBadArgument = 1,
    ZelImageFailed = 2,
    ZelImageBadLines = 5,
    ZelImageIsReadOnly = 10,
    ZelImageNotConverted = 20
};
