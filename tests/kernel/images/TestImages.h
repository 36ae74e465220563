#pragma once

#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"

#include <random>
#include <string>
#include <vector>

using Image = ZelRef<ZelPixelImage>;

// Everything that makes two images look the same; a bilevel image as its bits.
inline std::string Content(const ZelPixelImage& image)
{
    int width, height;
    image.GetSize(width, height);
    std::string content =
        std::to_string(width) + "x" + std::to_string(height) + " " + std::to_string(image.GetFormat()) + ":";
    if (image.GetFormat() == ZelPixelImageBiLevel) {
        unsigned char* bits = image.CreateUncompressedBitmap(0, ZelBlackIsOne);
        if (bits) content.append(reinterpret_cast<char*>(bits), size_t(width + 7) / 8 * height);
        ::operator delete(bits);
    } else if (image.IsValid()) {
        content.append(reinterpret_cast<const char*>(image.GetPixelsToRead()),
                       ZelPixelImage::GetBufferSize(width, height, image.GetFormat()));
    }
    return content;
}

inline Image RandomImage(int width, int height, ZelPixelImageFormat format, unsigned int seed = 1)
{
    std::mt19937 random(seed);
    const auto image = Image::Take(new ZelPixelImage(width, height, format));
    unsigned char* pixels = image->GetPixelsToModify();
    for (int i = 0; i < ZelPixelImage::GetBufferSize(width, height, format); ++i)
        pixels[i] = static_cast<unsigned char>(random());
    return image;
}
