#include "tests/laws/Picture.h"

#include "kernel/images/ZelPixelImage.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <cstdlib>

bool Picture::HasNear(uint32_t color, int x, int y, int reach) const
{
    for (int j = std::max(0, y - reach); j <= std::min(height - 1, y + reach); ++j)
        for (int i = std::max(0, x - reach); i <= std::min(width - 1, x + reach); ++i)
            if (At(i, j) == color) return true;
    return false;
}

void Picture::Save(const std::string& path) const
{
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageRGB));
    unsigned char* byte = image->GetPixelsToModify();
    for (int y = height - 1; y >= 0; --y)
        for (int x = 0; x < 3 * width; ++x) *byte++ = uint8_t(At(x / 3, y) >> (16 - 8 * (x % 3)));
    image->WriteToFile("PNG", path.c_str());
}

Picture Draw(ZelSupport& support)
{
    support.Draw();
    return Grab(support);
}

Picture Grab(ZelSupport& support)
{
    Picture picture{int(support.GetWidth()), int(support.GetHeight())};
    const auto image =
        ZelRef<ZelPixelImage>::Take(support.GrabPixelImage(0, 0, picture.width, picture.height, nullptr, 0));
    for (int y = picture.height - 1; y >= 0; --y)
        for (int x = 0; x < picture.width; ++x) {
            const unsigned char* const pixel = image->GetPixelsToRead() + 4 * (y * picture.width + x);
            picture.pixels.push_back(uint32_t(pixel[0] << 16 | pixel[1] << 8 | pixel[2]));
        }
    return picture;
}

bool IsAlike(uint32_t color, uint32_t other, int tolerance)
{
    const auto isNear = [&](int shift) {
        return std::abs(int(color >> shift & 255) - int(other >> shift & 255)) <= tolerance;
    };
    return isNear(0) && isNear(8) && isNear(16);
}

// Pixels of the first picture that the second one lacks.
static int CountMissing(const Picture& a, const Picture& b, bool isRounded)
{
    int missing = 0;
    for (int y = 1; y + 1 < a.height; ++y)
        for (int x = 1; x + 1 < a.width; ++x) {
            const uint32_t color = a.At(x, y);
            bool isThere = IsAlike(color, b.At(x, y), isRounded ? 24 : 4);
            for (int k = 0; isRounded && !isThere && k < 9; ++k)
                isThere = IsAlike(color, b.At(x + k % 3 - 1, y + k / 3 - 1), 24);
            missing += !isThere;
        }
    return missing;
}

int CountDifferent(const Picture& a, const Picture& b, bool isRounded)
{
    if (a.width != b.width || a.height != b.height) return a.width * a.height;
    return std::max(CountMissing(a, b, isRounded), CountMissing(b, a, isRounded));
}
