// Bilevel images are coded lines; whatever is done with them must look like the same on plain pixels.
#include "kernel/images/CCITT.h"
#include "tests/kernel/images/TestImages.h"

#include <algorithm>
#include <functional>

#include <gtest/gtest.h>

namespace {
// Black and white runs of all lengths, and some rows that are all white or all black
Image RandomPage(int width, int height, unsigned int seed)
{
    std::mt19937 random(seed);
    const auto page = Image::Take(new ZelPixelImage(width, height, ZelPixelImageGrey));
    unsigned char* pixel = page->GetPixelsToModify();
    for (int row = 0; row < height; ++row) {
        const unsigned int kind = random() % 6;
        bool black = kind == 1 || (kind > 1 && random() % 2);
        for (int x = 0; x<width; black = kind> 1 ? !black : black)
            for (int n = std::min<int>(width - x, 1 + int(random() % (random() % 2 ? 4 : 100))); n; --n, ++x)
                *pixel++ = black ? 0 : 255;
    }
    return page;
}

// White rows may have no line at all.
Image MakeBilevel(const ZelPixelImage& grey)
{
    int width, height;
    grey.GetSize(width, height);
    auto image =
        Image::Take(new ZelPixelImage(ZelPixelImageBiLevel, ZelPixelImageGrey, width, height, grey.GetPixelsToRead()));
    for (int row = 0; row < height; ++row) {
        const unsigned char* pixels = grey.GetPixelsToRead() + row * width;
        if (std::count(pixels, pixels + width, 255) != width) continue;
        ::operator delete(*image->GetBiLevelLineToModify(row));
        *image->GetBiLevelLineToModify(row) = nullptr;
        *image->GetBiLevelLineSizeToModify(row) = 0;
    }
    return image;
}

std::string GreyContent(const Image& image)
{
    if (!image) return "none";
    const auto grey = Image::Take(image->Duplicate(ZelPixelImageGrey));
    return grey ? Content(*grey) : "none";
}

TEST(BilevelImage, EveryOperationGivesWhatItGivesOnTheGreyCopy)
{
    using Operation = std::function<Image(ZelPixelImage & image, const ZelPixelImage& other)>;
    const auto inserted = [](int x, int y) {
        return [=](ZelPixelImage& image, const ZelPixelImage& other) {
            EXPECT_EQ(image.InsertPixelImage(x, y, &other, 0), 0);
            return Image::Share(&image);
        };
    };
    const struct {
        const char* name;
        Operation run;
    } operations[] = {
        {"copied", [](auto& i, auto&) { return Image::Take(new ZelPixelImage(i)); }},
        {"rotated by 90", [](auto& i, auto&) { return Image::Take(i.CreateRotatedImage(90)); }},
        {"rotated by 180", [](auto& i, auto&) { return Image::Take(i.CreateRotatedImage(180)); }},
        {"rotated by 270", [](auto& i, auto&) { return Image::Take(i.CreateRotatedImage(270)); }},
        {"a part", [](auto& i, auto&) { return Image::Take(i.CreateSubImage(3, 1, 38, 17)); }},
        {"one pixel", [](auto& i, auto&) { return Image::Take(i.CreateSubImage(9, 4, 10, 5)); }},
        {"enlarged", [](auto& i, auto&) { return Image::Take(i.CreateZoomedImage(113, 37, 1)); }},
        {"reduced", [](auto& i, auto&) { return Image::Take(i.CreateZoomedImage(0.4f, 1)); }},
        {"the same size", [](auto& i, auto&) { return Image::Take(i.CreateZoomedImage(1.0f, 1)); }},
        {"turned over",
         [](auto& i, auto&) {
             EXPECT_EQ(i.InvertLineProgression(), 0);
             return Image::Share(&i);
         }},
        {"inserted inside", inserted(5, 3)},
        {"inserted at the first corner", inserted(-11, -4)},
        {"inserted at the last corner", inserted(30, 15)},
        {"inserted outside", inserted(200, 0)},
    };
    for (unsigned int seed = 1; seed <= 20; ++seed)
        for (const auto& [name, run] : operations) {
            const auto grey = RandomPage(41, 19, seed), otherGrey = RandomPage(int(seed) + 8, 9, seed + 100);
            const auto bilevel = MakeBilevel(*grey), otherBilevel = MakeBilevel(*otherGrey);
            const Image expected = run(*grey, *otherGrey), result = run(*bilevel, *otherBilevel);
            ASSERT_TRUE(result);
            EXPECT_EQ(result->GetFormat(), ZelPixelImageBiLevel);
            EXPECT_EQ(GreyContent(result), GreyContent(expected)) << name << ", seed " << seed;
        }
}

TEST(BilevelImage, BitsGoInAndComeOut)
{
    std::mt19937 random(5);
    for (const int width : {1, 7, 8, 9, 31, 64, 65, 200, 5000}) {
        const int rowBytes = (width + 7) / 8, height = 3;
        std::vector<unsigned char> bits(rowBytes * height);
        for (unsigned char& byte : bits) byte = random() % 3 ? 0xFF * (random() % 2) : random();
        for (int row = 0; row < height; ++row)
            bits[(row + 1) * rowBytes - 1] &= 0xFF << (rowBytes * 8 - width); // nothing behind the width
        const auto image =
            Image::Take(new ZelPixelImage(width, height, ZelPixelImageBiLevel, bits.data(), ZelDeallocateNever));
        unsigned char* read = image->CreateUncompressedBitmap(0, ZelBlackIsOne);
        ASSERT_TRUE(read);
        EXPECT_TRUE(std::equal(bits.begin(), bits.end(), read)) << width;
        ::operator delete(read);
    }
    const auto small = Image::Take(new ZelPixelImage(10, 2, ZelPixelImageBiLevel)); // white
    unsigned char* aligned = small->CreateUncompressedBitmap(1, ZelWhiteIsOne);
    EXPECT_EQ(std::count(aligned, aligned + 8, 0xFF), 8);
    ::operator delete(aligned);
}

// Others read these lines from files.
TEST(CodedLine, HasTheStandardsCodes)
{
    const struct {
        std::vector<unsigned int> runs;
        std::vector<unsigned char> line;
    } cases[] = {
        {{0}, {0x35}},
        {{1728}, {0x4D, 0x9A, 0x80}},
        {{0, 1}, {0x35, 0x40}},
        {{3000}, {0x01, 0xF3, 0x75, 0x90}}, // 2560, 384, 56
    };
    for (const auto& [runs, line] : cases) {
        unsigned char* coded = nullptr;
        const int size = CCITT::encode(coded, runs);
        EXPECT_EQ(std::vector<unsigned char>(coded, coded + size), line) << runs.back();
        unsigned int width = 0;
        for (const unsigned int run : runs) width += run;
        EXPECT_EQ(CCITT::decode(coded, unsigned(size), width), runs);
        ::operator delete(coded);
    }
}

TEST(CodedLine, DamagedLinesStayWithinTheWidth)
{
    std::mt19937 random(9);
    std::vector<unsigned char> line;
    for (int i = 0; i < 20000; ++i) {
        line.resize(random() % 12); // so that reading past the end is noticed
        line.shrink_to_fit();
        for (unsigned char& byte : line) byte = static_cast<unsigned char>(random());
        const unsigned int width = random() % 300;
        unsigned int sum = 0;
        for (const unsigned int run : CCITT::decode(line.data(), unsigned(line.size()), width)) sum += run;
        ASSERT_EQ(sum, width);
        std::vector<unsigned char> bits((width + 7) / 8);
        CCITT::decode(bits.data(), line.data(), unsigned(line.size()), width);
    }
}
}
