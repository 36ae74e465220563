#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/kernel/images/TestImages.h"

#include <cstdlib>
#include <limits>

#include <gtest/gtest.h>

namespace {
using Pixels = std::vector<unsigned char>;

Image Make(int width, int height, ZelPixelImageFormat format, const Pixels& pixels)
{
    const auto image = Image::Take(new ZelPixelImage(width, height, format));
    EXPECT_EQ(int(pixels.size()), ZelPixelImage::GetBufferSize(width, height, format));
    std::copy(pixels.begin(), pixels.end(), image->GetPixelsToModify());
    return image;
}

Pixels PixelsOf(const ZelPixelImage& image)
{
    int width, height;
    image.GetSize(width, height);
    const unsigned char* pixels = image.GetPixelsToRead();
    return {pixels, pixels + ZelPixelImage::GetBufferSize(width, height, image.GetFormat())};
}

// --- Storage ---

TEST(PixelImage, SizesThatDontFitGiveAnInvalidImage)
{
    const struct {
        int width, height, format, size;
    } cases[] = {{0, 10, 2, 0},         {-5, -5, 0, 0},        {10, 10, 5, 0},  {65536, 65536, 0, 0},
                 {50000, 50000, 3, 0},  {1 << 30, 4, 1, 0},    {5, 5, 6, 32},   {5, 5, 9, 64},
                 {0x7FFFFFFF, 1, 3, 0}, {0x7FFFFFFF, 5, 6, 0}, {10, 10, 3, 400}};
    for (const auto& [width, height, format, size] : cases) {
        EXPECT_EQ(ZelPixelImage::GetBufferSize(width, height, ZelPixelImageFormat(format)), size);
        EXPECT_EQ(ZelPixelImage(width, height, ZelPixelImageFormat(format)).IsValid(), size != 0);
    }
    EXPECT_TRUE(ZelPixelImage(10, 10, ZelPixelImageBiLevel).IsValid());
    EXPECT_FALSE(ZelPixelImage(0, 10, ZelPixelImageBiLevel).IsValid());
}

TEST(PixelImage, OnlyReadOnlyCopiesShareBorrowedPixels)
{
    Pixels lent(12, 7);
    ZelPixelImage image(2, 2, ZelPixelImageRGB, lent.data(), ZelDeallocateNever);
    image.SetReadOnly();
    EXPECT_EQ(image.GetPixelsToModify(), nullptr);
    EXPECT_EQ(ZelPixelImage(image).GetPixelsToRead(), lent.data());
    EXPECT_EQ(image.InvertLineProgression(), 10);
    const auto copy = Image::Take(image.Duplicate());
    ASSERT_TRUE(copy->GetPixelsToModify());
    copy->GetPixelsToModify()[0] = 1;
    EXPECT_TRUE(image.GetSecondaryPixelsToRead(ZelSecondaryRGB, ZelLinesReversed));
    EXPECT_EQ(lent, Pixels(12, 7));
}

TEST(PixelImage, ModifyTakesTheBufferOverOrLeavesItToTheCaller)
{
    ZelPixelImage image(1, 1, ZelPixelImageGrey);
    auto* pixels = static_cast<unsigned char*>(std::calloc(8, 1));
    EXPECT_EQ(image.Modify(2, 2, ZelPixelImageInvalid, pixels, ZelDeallocateByFree), 1);
    EXPECT_EQ(image.Modify(1 << 20, 1 << 20, ZelPixelImageGrey, pixels, ZelDeallocateByFree), 1);
    EXPECT_TRUE(image.IsValid());
    EXPECT_EQ(image.Modify(10, 4, ZelPixelImageBiLevel, pixels, ZelDeallocateByFree), 0); // freed
    EXPECT_EQ(image.GetFormat(), ZelPixelImageBiLevel);
    EXPECT_EQ(
        image.Modify(2, 2, ZelPixelImageGrey, static_cast<unsigned char*>(std::calloc(4, 1)), ZelDeallocateByFree),
        0); // freed with the image
    image.SetReadOnly();
    unsigned char lent[4];
    EXPECT_EQ(image.Modify(2, 2, ZelPixelImageGrey, lent, ZelDeallocateNever), 10);
}

TEST(PixelImage, FailuresLeaveAMessageOnce)
{
    ZelPixelImage image(2, 2, ZelPixelImageGrey);
    ZelPixelImage::GetLastError();
    EXPECT_EQ(image.CreateRotatedImage(45), nullptr);
    EXPECT_STREQ(ZelPixelImage::GetLastError()->ConvertToChar(), "Images can be rotated by 90, 180 or 270 degrees.");
    EXPECT_TRUE(ZelPixelImage::GetLastError()->IsEmpty());
}

// --- Conversions ---

TEST(PixelImage, ConvertsBetweenAllFormats)
{
    const struct {
        int from;
        Pixels pixel;
        Pixels to[4];
    } cases[] = {
        {0, {9}, {{9}, {9, 255}, {9, 9, 9}, {9, 9, 9, 255}}},
        {1, {9, 4}, {{9}, {9, 4}, {9, 9, 9}, {9, 9, 9, 4}}},
        {2, {255, 0, 0}, {{76}, {76, 255}, {255, 0, 0}, {255, 0, 0, 255}}},
        {3, {0, 255, 0, 4}, {{153}, {153, 4}, {0, 255, 0}, {0, 255, 0, 4}}},
    };
    for (const auto& [from, pixel, to] : cases)
        for (int format = 0; format < 4; ++format) {
            const auto image = Make(1, 1, ZelPixelImageFormat(from), pixel);
            const auto copy = Image::Take(image->Duplicate(ZelPixelImageFormat(format)));
            EXPECT_EQ(PixelsOf(*copy), to[format]) << from << " to " << format;
            EXPECT_EQ(image->ChangeFormat(ZelPixelImageFormat(format)), 0);
            EXPECT_EQ(PixelsOf(*image), to[format]);
        }
    const auto image = RandomImage(8, 4, ZelPixelImageRGB);
    EXPECT_EQ(image->ChangeFormat(ZelPixelImageBlocksRGB), 20);
    image->SetReadOnly();
    EXPECT_EQ(image->ChangeFormat(ZelPixelImageGrey), 10);
    EXPECT_EQ(image->ChangeFormat(ZelPixelImageRGB), 0);
}

TEST(PixelImage, SecondaryPixelsFollowEveryEdit)
{
    const auto image = Make(1, 2, ZelPixelImageRGBA, {1, 2, 3, 4, 5, 6, 7, 8});
    const auto read = [&](ZelSecondaryPixelImageFormat layout, ZelLineProgression progression, size_t size) {
        const unsigned char* pixels = image->GetSecondaryPixelsToRead(layout, progression);
        return pixels ? Pixels(pixels, pixels + size) : Pixels();
    };
    EXPECT_EQ(image->GetSecondaryPixelsToRead(ZelSecondaryRGBA, ZelLinesAsStored), image->GetPixelsToRead());
    EXPECT_EQ(read(ZelSecondaryRGB, ZelLinesAsStored, 6), (Pixels{1, 2, 3, 5, 6, 7}));
    EXPECT_EQ(read(ZelSecondaryRGBA, ZelLinesReversed, 8), (Pixels{5, 6, 7, 8, 1, 2, 3, 4}));
    EXPECT_EQ(read(ZelSecondaryARGB, ZelLinesReversed, 8), (Pixels{8, 5, 6, 7, 4, 1, 2, 3}));
    EXPECT_EQ(read(ZelSecondaryABGR, ZelLinesAsStored, 8), (Pixels{4, 3, 2, 1, 8, 7, 6, 5}));
    EXPECT_EQ(image->ModifyColor(1, 2, 3, 0, 0, 0), 0);
    EXPECT_EQ(read(ZelSecondaryABGR, ZelLinesAsStored, 8), (Pixels{4, 0, 0, 0, 8, 7, 6, 5}));
    image->ChangeFormat(ZelPixelImageGrey);
    EXPECT_EQ(image->GetSecondaryPixelsToRead(ZelSecondaryRGB, ZelLinesAsStored), nullptr);
}

// --- Derived images ---

TEST(PixelImage, AQuarterTurnFollowsTheStoredRows)
{
    const auto image = Make(3, 2, ZelPixelImageGrey, {1, 2, 3, 4, 5, 6});
    image->SetXPixelSize(0.1f), image->SetYPixelSize(0.2f);
    const auto turned = Image::Take(image->CreateRotatedImage(90));
    EXPECT_EQ(PixelsOf(*turned), (Pixels{4, 1, 5, 2, 6, 3}));
    EXPECT_EQ(turned->GetXPixelSize(), 0.2f);
    EXPECT_EQ(turned->GetYPixelSize(), 0.1f);
    EXPECT_EQ(PixelsOf(*Image::Take(turned->CreateRotatedImage(270))), PixelsOf(*image));
    EXPECT_EQ(PixelsOf(*Image::Take(image->CreateRotatedImage(180))), (Pixels{6, 5, 4, 3, 2, 1}));
}

TEST(PixelImage, ZoomsByNearestPixelAverageAndInterpolation)
{
    const Pixels four{10, 11, 0, 0, 12, 13, 0, 255, 1, 1, 2, 2, 1, 1, 2, 2};
    const struct {
        int width, height;
        Pixels pixels;
        int newWidth, newHeight, quality;
        Pixels result;
    } cases[] = {
        {4, 4, four, 2, 2, 1, {13, 255, 1, 2}},
        {4, 4, four, 2, 2, 2, {11, 63, 1, 2}},
        {4, 4, four, 2, 2, 3, {11, 63, 1, 2}}, // nothing to interpolate
        {4, 4, four, 4, 4, 3, four},
        {2, 1, {0, 100}, 4, 1, 3, {0, 25, 75, 100}},
        {2, 1, {0, 100}, 4, 1, 2, {0, 0, 100, 100}}, // nothing to average
        {1, 2, {40, 80}, 3, 2, 3, {40, 40, 40, 80, 80, 80}},
    };
    for (const auto& c : cases) {
        const auto image = Make(c.width, c.height, ZelPixelImageGrey, c.pixels);
        const auto zoomed = Image::Take(image->CreateZoomedImage(c.newWidth, c.newHeight, c.quality));
        ASSERT_TRUE(zoomed);
        EXPECT_EQ(PixelsOf(*zoomed), c.result) << c.newWidth << " by " << c.quality;
    }
    const auto image = RandomImage(3, 3, ZelPixelImageRGBA);
    int width, height;
    Image::Take(image->CreateZoomedImage(0.5f, 2))->GetSize(width, height);
    EXPECT_EQ(width * 10 + height, 22);
    for (const float factor : {0.0f, -1.0f, 1e30f, std::numeric_limits<float>::quiet_NaN()})
        EXPECT_EQ(image->CreateZoomedImage(factor, 1), nullptr);
}

// --- Filters ---

TEST(PixelImage, SharpeningKeepsEvenColoursAndStrengthensEdges)
{
    const auto even = Make(4, 3, ZelPixelImageGreyAlpha, Pixels(24, 90));
    EXPECT_EQ(even->Sharpen(100), 0);
    EXPECT_EQ(PixelsOf(*even), Pixels(24, 90));

    const auto spot = Make(3, 3, ZelPixelImageGrey, {100, 100, 100, 100, 110, 100, 100, 100, 100});
    EXPECT_EQ(spot->Sharpen(100), 0);
    EXPECT_EQ(PixelsOf(*spot), (Pixels{93, 90, 93, 90, 178, 90, 93, 90, 93})); // 110 + 40 + 28.3; 100 - 10; 100 - 7.1
    EXPECT_EQ(RandomImage(2, 10, ZelPixelImageGrey)->Sharpen(100), 1);
    EXPECT_EQ(spot->Sharpen(0), 2);
}

TEST(PixelImage, DitheringPassesTheErrorOn)
{
    const auto image = Make(2, 2, ZelPixelImageGrey, {128, 128, 128, 128});
    EXPECT_EQ(image->Dither(), 0); // errors of the first row: -127 and 73
    EXPECT_EQ(PixelsOf(*image), (Pixels{255, 0, 0, 255}));
    const auto average = Make(3, 1, ZelPixelImageGrey, {10, 20, 31});
    EXPECT_EQ(average->DitherAverageThreshold(), 0);
    EXPECT_EQ(PixelsOf(*average), (Pixels{0, 0, 255}));
    EXPECT_EQ(RandomImage(2, 2, ZelPixelImageRGB)->Dither(), 1);
}

// --- Editing ---

TEST(PixelImage, InsertsWithAColourKeyAndClips)
{
    const auto base = Make(3, 2, ZelPixelImageGreyAlpha, Pixels(12, 1));
    const auto part = Make(2, 2, ZelPixelImageGreyAlpha, {5, 50, 6, 60, 7, 70, 5, 50}); // the key is 7, 70
    EXPECT_EQ(base->InsertPixelImage(-1, 0, part.Get(), 1), 0);
    EXPECT_EQ(PixelsOf(*base), (Pixels{6, 60, 1, 1, 1, 1, 5, 50, 1, 1, 1, 1}));
    EXPECT_EQ(base->InsertPixelImage(1, 0, *part, 6, 0, 0), 0); // the alpha stays
    EXPECT_EQ(PixelsOf(*base), (Pixels{6, 60, 5, 1, 1, 1, 5, 50, 7, 1, 5, 1}));
    EXPECT_EQ(base->InsertPixelImage(0, 0, base.Get(), 0), 2);
    EXPECT_EQ(base->InsertPixelImage(0x7FFFFFFF, -0x7FFFFFFF, part.Get(), 0), 0);

    const auto colour = Make(1, 1, ZelPixelImageRGB, {1, 2, 3}), grey = Make(1, 1, ZelPixelImageGrey, {9});
    EXPECT_EQ(colour->InsertPixelImage(0, 0, grey.Get(), 0), 0);
    EXPECT_EQ(PixelsOf(*colour), (Pixels{9, 9, 9}));
}

TEST(PixelImage, ChangesColoursAndTransparency)
{
    const Pixels pixels{10, 20, 30, 128, 99, 20, 99, 129, 11, 21, 31, 0, 10, 20, 30, 128};
    const struct {
        const char* name;
        int (*change)(ZelPixelImage&);
        Pixels result;
    } cases[] = {
        {"ModifyColor",
         [](ZelPixelImage& i) { return i.ModifyColor(10, 20, 30, 1, 2, 3); },
         {1, 2, 3, 128, 99, 20, 99, 129, 11, 21, 31, 0, 1, 2, 3, 128}},
        {"SetTransparency",
         [](ZelPixelImage& i) { return i.SetTransparency(5); }, // of the third pixel's colour
         {10, 20, 30, 128, 99, 20, 99, 129, 11, 21, 31, 5, 10, 20, 30, 128}},
        {"ChangeTransparencyToColor",
         [](ZelPixelImage& i) { return i.ChangeTransparencyToColor(1, 2, 3); },
         {1, 2, 3, 128, 99, 20, 99, 129, 1, 2, 3, 0, 1, 2, 3, 128}},
        {"InvertTransparency",
         [](ZelPixelImage& i) { return i.InvertTransparency(); },
         {10, 20, 30, 127, 99, 20, 99, 129, 11, 21, 31, 0, 10, 20, 30, 127}},
        {"Clear",
         [](ZelPixelImage& i) { return i.Clear(1, 2, 3, 10, 20, 30), 0; },
         {10, 20, 30, 128, 99, 20, 99, 129, 1, 2, 3, 0, 10, 20, 30, 128}},
    };
    for (const auto& [name, change, result] : cases) {
        const auto image = Make(2, 2, ZelPixelImageRGBA, pixels);
        EXPECT_EQ(change(*image), 0);
        EXPECT_EQ(PixelsOf(*image), result) << name;
        image->SetReadOnly();
        change(*image);
        EXPECT_EQ(PixelsOf(*image), result) << name << " on a read-only image";
    }
}

TEST(PixelImage, FindsTheBackgroundColours)
{
    const auto image = Image::Take(new ZelPixelImage(60, 3000, ZelPixelImageRGB));
    unsigned char* pixels = image->GetPixelsToModify();
    for (int i = 0; i < 60 * 3000; ++i) pixels[3 * i] = i % 60 < 50 ? 200 : 100; // the right band is of its own colour
    unsigned char colours[12] = {};
    EXPECT_EQ(image->GetBgColor(colours, 1), 1);
    EXPECT_EQ(colours[0], 200);
    EXPECT_EQ(image->GetBgColor(colours, 2), 2);
    EXPECT_EQ(colours[3], 100);
    EXPECT_EQ(image->GetBgColor(colours, 5), -3);
    EXPECT_EQ(RandomImage(19, 100, ZelPixelImageRGB)->GetBgColor(colours, 1), -2);

    EXPECT_EQ(image->ModifyBgColor(2, 1, 2, 3), 0);
    unsigned int r = 0, g = 0, a = 7;
    EXPECT_EQ(image->GetColorAtPixel(55, 2999, &r, &g, nullptr, &a), ZelPixelImageRGB);
    EXPECT_EQ(r * 100 + g * 10 + a, 127u);
    EXPECT_EQ(image->GetColorAtPixel(60, 0, &r, &g, nullptr, &a), ZelPixelImageInvalid);
}
}
