// Images in files, in memory and in streams.
#include "kernel/images/ZelImageCodecs.h"
#include "kernel/images/ZelPixelFormat.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/kernel/images/TestImages.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <string>

#include <unistd.h>

#include <gtest/gtest.h>

namespace {
std::string TemporaryPath(const char* name)
{
    const char* folder = std::getenv("TMPDIR");
    return std::string(folder ? folder : "/tmp") + "/" + name + std::to_string(getpid());
}

TEST(ImageFiles, APNGFileKeepsPixelsTransparencyAndSize)
{
    const std::string path = TemporaryPath("image");
    for (int format = ZelPixelImageGrey; format <= ZelPixelImageRGBA; ++format) {
        const auto image = RandomImage(7, 5, ZelPixelImageFormat(format));
        image->SetXPixelSize(0.1f);
        image->SetYPixelSize(0.2f);
        ASSERT_EQ(image->WriteToFile("PNG", path.c_str()), 0);
        const auto read = ZelRef<ZelPixelImage>::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly));
        ASSERT_TRUE(read);
        EXPECT_EQ(Content(*read), Content(*image)) << "format " << format;
        EXPECT_NEAR(read->GetXPixelSize(), 0.1f, 1e-5f);
        EXPECT_NEAR(read->GetYPixelSize(), 0.2f, 1e-5f);
        EXPECT_EQ(read->GetPixelsToModify(), nullptr);
    }
    EXPECT_EQ(RandomImage(3, 3, ZelPixelImageRGB)->WriteToFile("PNG", "/no such folder/image.png"), 1);
    EXPECT_EQ(ZelPixelImage().WriteToFile("PNG", path.c_str()), -1);
    std::ofstream(path) << "no image";
    EXPECT_EQ(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly), nullptr);
    ZelDeleteFile(path.c_str());
}

// The picture as red, green, blue and alpha, the top row first.
std::string TopDown(const ZelPixelImage& image)
{
    const auto copy = Image::Take(image.Duplicate(ZelPixelImageRGBA));
    int width, height;
    copy->GetSize(width, height);
    std::string pixels;
    for (int y = height - 1; y >= 0; --y)
        pixels.append(reinterpret_cast<const char*>(copy->GetPixelsToRead()) + 4 * width * y, size_t(4 * width));
    return pixels;
}

std::string ReadByAnotherProgram(const std::string& format, const std::string& path)
{
    std::string pixels;
    std::FILE* pipe =
        popen(("LC_ALL=C gm convert " + format + ":" + path + " -depth 8 RGBA:- 2>/dev/null").c_str(), "r");
    for (int c; pipe && (c = std::getc(pipe)) != EOF;) pixels.push_back(char(c));
    if (pipe) pclose(pipe);
    return pixels;
}

int GetLargestDifference(const std::string& a, const std::string& b)
{
    int largest = a.size() == b.size() ? 0 : 1000;
    for (size_t i = 0; i < a.size() && i < b.size(); ++i)
        largest = std::max(largest, std::abs(int((unsigned char)a[i]) - int((unsigned char)b[i])));
    return largest;
}

TEST(ImageFiles, EveryFormatIsReadByOthersAndByUs)
{
    enum Keeps { Everything, Opaque, Grey, BlackAndWhite };
    constexpr int none = 0, compressed = 40;
    const struct {
        const char *format, *others; // its name there; null: nobody reads it
        Keeps keeps;
        int tolerance;
        bool isReadByUs;
    } rows[] = {
        {"PNG", "PNG", Everything, none, true},
        {"BMP", "BMP", Opaque, none, true},
        {"JPEG_HIGH", "JPEG", Opaque, compressed, true},
        {"TIFF", "TIFF", Everything, none, true},
        {"TIFFTCPB", "TIFF", Everything, none, true},
        {"TIFFINDEX", "TIFF", Opaque, none, true},
        {"TIFFPB", "TIFF", Opaque, none, true},
        {"TIFFGREY", "TIFF", Grey, none, true},
        {"TIFFBWPB", "TIFF", BlackAndWhite, none, true},
        {"TIFFG4", "TIFF", BlackAndWhite, none, true},
        {"RGB", "SGI", Everything, none, true},
        {"TGA", "TGA", Everything, none, true},
        {"PCX", "PCX", Opaque, none, false},
        {"PICT", "PICT", Opaque, none, false},
        {"PSD", nullptr, Everything, none, false},
        {"RAST", "SUN", Opaque, none, false},
        {"XPM", "XPM", Opaque, none, false},
        {"XWD", "XWD", Opaque, none, false},
        {"CALS", "CALS", BlackAndWhite, none, false},
        {"IFF", nullptr, Opaque, none, false},
        {"IOCA", nullptr, BlackAndWhite, none, false},
        {"HPRTL", nullptr, Opaque, none, false},
    };
    const auto folder = std::filesystem::current_path();
    std::filesystem::current_path(std::filesystem::temp_directory_path());
    const std::string path = "format" + std::to_string(getpid()); // neither a folder nor an ending
    for (const auto& row : rows) {
        for (int format = ZelPixelImageGrey; format <= ZelPixelImageBiLevel; ++format) {
            SCOPED_TRACE(std::string(row.format) + " from format " + std::to_string(format));
            auto image = RandomImage(15, 13, ZelPixelImageFormat(std::min(format, int(ZelPixelImageRGBA))));
            if (format == ZelPixelImageBiLevel)
                image = Image::Take(image->Duplicate(ZelPixelImageBiLevel));
            else if (format % 2)
                for (int i = format; i < (format + 1) * 15 * 13; i += format + 1) image->GetPixelsToModify()[i] |= 128;
            ASSERT_EQ(image->WriteToFile(row.format, path.c_str()), 0);

            Image expected = image;
            if (row.keeps == Grey) expected = Image::Take(image->Duplicate(ZelPixelImageGrey));
            if (row.keeps == BlackAndWhite) expected = Image::Take(image->Duplicate(ZelPixelImageBiLevel));
            std::string pixels = TopDown(*expected);
            for (size_t i = 3; i < pixels.size(); i += 4)
                if (row.keeps != Everything) pixels[i] = char(255);
            if (row.others) {
                EXPECT_LE(GetLargestDifference(ReadByAnotherProgram(row.others, path), pixels), row.tolerance);
            }
            EXPECT_EQ(ZelPixelImage::IsValidBitmapFile(path.c_str()), int(row.isReadByUs));
            if (!row.isReadByUs) continue;
            const auto read = Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelModifiable));
            ASSERT_TRUE(read);
            EXPECT_LE(GetLargestDifference(TopDown(*read), pixels), row.tolerance);
        }
    }
    ZelDeleteFile(path.c_str());
    std::filesystem::current_path(folder);
}

TEST(ImageFiles, BlocksOfMemoryHoldWhatFilesDo)
{
    using Read = std::function<ZelPixelImage*(std::string&)>;
    using Write = std::function<int(const ZelPixelImage*, unsigned char**, int*)>;
    const auto reader = [](auto read) {
        return [read](std::string& block) {
            return read(reinterpret_cast<unsigned char*>(block.data()), int(block.size()), ZelModifiable);
        };
    };
    const auto writer = [](auto write, auto... options) {
        return [=](const ZelPixelImage* image, unsigned char** data, int* size) {
            return write(image, data, size, options...);
        };
    };
    const struct {
        const char* format;
        Write write;
        Read read;
    } rows[] = {
        {"PNG", writer(WriteToMemoryPNGPixelImage, 0), reader(ReadMemoryPNGPixelImage)},
        {"BMP", writer(WriteToMemoryBMPPixelImage, 0), reader(ReadMemBMPPixelImage)},
        {"TGA", writer(WriteToMemoryTGAPixelImage, 0), reader(ReadMemTGAPixelImage)},
        {"TIFF", writer(WriteToMemoryTIFFPixelImage, 0, 0), reader(ReadMemTIFFPixelImage)},
        {"JPEG_HIGH", writer(WriteToMemoryJPEGPixelImage, 100, 0), reader(ReadMemoryJPEGPixelImage)},
    };
    const std::string path = TemporaryPath("block");
    for (const ZelPixelImageFormat format : {ZelPixelImageGrey, ZelPixelImageRGB, ZelPixelImageRGBA})
        for (const auto& row : rows) {
            SCOPED_TRACE(std::string(row.format) + " from format " + std::to_string(format));
            const auto image = RandomImage(15, 13, format);
            unsigned char* data = nullptr;
            int size = 0;
            ASSERT_EQ(row.write(image.Get(), &data, &size), 0);
            std::string block(reinterpret_cast<char*>(data), size_t(size));
            operator delete(data);
            ASSERT_EQ(image->WriteToFile(row.format, path.c_str()), 0);
            const auto fromFile = Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelModifiable)),
                       fromBlock = Image::Take(row.read(block));
            ASSERT_TRUE(fromFile && fromBlock);
            EXPECT_LE(GetLargestDifference(TopDown(*fromBlock), TopDown(*fromFile)), 8);
            block.resize(block.size() / 3);
            const auto damaged = Image::Take(row.read(block)); // does no harm
            block.resize(30);                                  // within its head
            EXPECT_FALSE(Image::Take(row.read(block)));
        }
    ZelDeleteFile(path.c_str());
}

TEST(ImageFiles, PalettesAndRunsOfOtherProgramsAreRead)
{
    const std::string source = TemporaryPath("source"), path = TemporaryPath("others");
    const auto image = Image::Take(new ZelPixelImage(37, 11, ZelPixelImageRGB)); // few colours, in runs
    unsigned char* pixels = image->GetPixelsToModify();
    for (int i = 0; i < 37 * 11; ++i)
        for (int channel = 0; channel < 3; ++channel) *pixels++ = i / 5 % 3 == channel ? 255 : 51;
    ASSERT_EQ(image->WriteToFile("PNG", source.c_str()), 0);
    for (const char* how : {"-type Palette BMP3:", "-type Palette -compress RLE BMP3:", "-compress None BMP:",
                            "-compress RLE TGA:", "-type Palette -compress None TGA:", "-compress RLE SGI:",
                            "-type Palette -compress None TIFF:", "-compress Zip TIFF:"}) {
        ASSERT_EQ(std::system(("gm convert PNG:" + source + " " + how + path).c_str()), 0) << how;
        const auto read = Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly));
        ASSERT_TRUE(read) << how;
        EXPECT_EQ(TopDown(*read), TopDown(*image)) << how;
    }
    ZelDeleteFile(source.c_str());
    ZelDeleteFile(path.c_str());
}

TEST(ImageFiles, EachPageOfAFileIsReadAlone)
{
    const std::string path = TemporaryPath("pages");
    std::vector<Image> pages;
    std::string command = "gm convert -adjoin";
    for (const int width : {5, 9, 7}) {
        pages.push_back(RandomImage(width, 4, ZelPixelImageRGB));
        const std::string page = path + std::to_string(width);
        ASSERT_EQ(pages.back()->WriteToFile("PNG", page.c_str()), 0);
        command += " PNG:" + page;
    }
    ASSERT_EQ(std::system((command + " TIFF:" + path).c_str()), 0);
    EXPECT_EQ(ZelPixelImage::GetNumberOfPages(path.c_str()), 3);
    for (int i = -1; i <= 3; ++i) {
        SCOPED_TRACE(i);
        const auto read = Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly, i)),
                   byFormat = Image::Take(ZelPixelImage::CreateFromFile("TIFF", path.c_str(), ZelReadOnly, i));
        const bool exists = i >= 0 && i < 3;
        ASSERT_TRUE(bool(read) == exists && bool(byFormat) == exists);
        if (!exists) continue;
        EXPECT_EQ(TopDown(*read), TopDown(*pages[size_t(i)]));
        EXPECT_EQ(TopDown(*byFormat), TopDown(*pages[size_t(i)]));
    }
    for (const int width : {5, 9, 7}) ZelDeleteFile((path + std::to_string(width)).c_str());
    EXPECT_EQ(ZelPixelImage::GetNumberOfPages((path + "5").c_str()), 0) << "no file";
    ZelDeleteFile(path.c_str());
}

// Steps beyond the row, as many as would bring the column around to below 0, then a pixel.
TEST(ImageFiles, StepsOfARunCodedFileStayInTheirRow)
{
    std::string file("BM\0\0\0\0\0\0\0\0\x3A\0\0\0\x28\0\0\0\x04\0\0\0\x02\0\0\0\x01\0\x08\0\x01\0\0\0", 34);
    file.resize(46);
    file += std::string("\x01\0\0\0\0\0\0\0\xFF\xFF\xFF\0", 12); // one colour
    const size_t steps = size_t(INT32_MAX) / 255 + 2;
    file.reserve(file.size() + 4 * steps + 4);
    for (size_t i = 0; i < steps; ++i) file.append("\0\x02\xFF\0", 4);
    file.append("\x04\0\0\x01", 4);
    const auto image = Image::Take(ReadMemBMPPixelImage(file.data(), int(file.size()), ZelReadOnly));
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetPixelsToRead()[0], 255);
}

TEST(ImageFiles, AFailedWriteLeavesTheOldFile)
{
    const std::string path = TemporaryPath("old");
    std::ofstream(path) << "old";
    const auto wide = Image::Take(new ZelPixelImage(70000, 1, ZelPixelImageGrey)); // too wide for these
    for (const char* format : {"TGA", "PCX", "PICT", "PSD", "RGB", "IFF", "JPEG"}) {
        EXPECT_NE(wide->WriteToFile(format, path.c_str()), 0) << format;
        EXPECT_FALSE(ZelPixelImage::GetLastError()->IsEmpty()) << format;
    }
    EXPECT_EQ(wide->WriteToFile("GIF", path.c_str()), ZelNoSuchFormat);
    EXPECT_EQ(wide->WriteToFile("PICTURE", path.c_str()), ZelNoSuchFormat); // can only be read
    std::string content;
    std::getline(std::ifstream(path), content);
    EXPECT_EQ(content, "old");
    ZelDeleteFile(path.c_str());
}

// Cut at each length and with bytes changed: an image or null, in bounded time.
TEST(ImageFiles, DamagedFilesAreHarmless)
{
    const std::string path = TemporaryPath("damaged");
    const auto image = RandomImage(9, 7, ZelPixelImageRGBA);
    std::mt19937 random(7);
    for (const char* format : {"PNG", "BMP", "JPEG", "TIFF", "TIFFPB", "TIFFG4", "RGB", "TGA"}) {
        ASSERT_EQ(image->WriteToFile(format, path.c_str()), 0);
        std::ifstream stream(path, std::ios::binary);
        const std::string whole((std::istreambuf_iterator<char>(stream)), {});
        for (int i = 0; i < 300; ++i) {
            std::string file = whole;
            if (i % 2)
                file.resize(random() % file.size());
            else
                for (int changes = 0; changes < 3; ++changes)
                    file[random() % std::min<size_t>(file.size(), 200)] = char(random());
            std::ofstream(path, std::ios::binary) << file;
            Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly));
            ZelPixelImage::GetNumberOfPages(path.c_str());
        }
    }
    ZelDeleteFile(path.c_str());
}

TEST(ImageFiles, ScansTakeABitForEachRow)
{
    constexpr int size = 3000;
    const std::string path = TemporaryPath("white");
    const auto paper = Image::Take(new ZelPixelImage(size, size, ZelPixelImageGrey));
    std::fill_n(paper->GetPixelsToModify(), size * size, static_cast<unsigned char>(255));
    ASSERT_EQ(paper->WriteToFile("TIFFG4", path.c_str()), 0);
    EXPECT_TRUE(Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly)));

    std::ifstream stream(path, std::ios::binary);
    std::string file((std::istreambuf_iterator<char>(stream)), {});
    EXPECT_LT(file.size(), 1000u);
    for (const char tag : {0x01, 0x16}) { // the rows of the image, and of its only strip: 65,000
        const size_t at = file.find(std::string{tag, 1, 3, 0, 1, 0, 0, 0, char(0xB8), 0x0B});
        ASSERT_NE(at, file.npos);
        file[at + 9] = char(0xFF);
    }
    std::ofstream(path, std::ios::binary) << file;
    EXPECT_FALSE(Image::Take(ZelPixelImage::CreateFromFile(path.c_str(), ZelReadOnly)));
    ZelDeleteFile(path.c_str());
}

TEST(ImageFiles, TheUsersFormatsComeFirst)
{
    const std::string path = TemporaryPath("ImageFilters.folder");
    ZelPixelFormat formats(path.c_str());
    EXPECT_EQ(formats.GetList(ZelPixelFormat::Keys)->Size(), 30);
    std::filesystem::create_directory(path);
    std::ofstream(path + "/ImageFilters.cfg") << "PNG:W:png:OTHER::Mine\n\nno colon\n:W:x\nshort:W\n";
    formats.CreateFormatList(path.c_str()); // nothing while it is loaded
    EXPECT_EQ(formats.GetList(ZelPixelFormat::Keys)->Size(), 30);
    formats.ReloadAllList(path.c_str());
    for (int list = 0; list < ZelPixelFormat::ListCount; ++list)
        EXPECT_EQ(formats.GetList(ZelPixelFormat::List(list))->Size(), 32);
    EXPECT_EQ(formats.GetService("PNG", "W"), ZelPixelFormat::Foreign);
    EXPECT_EQ(formats.GetService("PNG", "R"), ZelPixelFormat::BuiltIn);
    EXPECT_EQ(formats.GetService("CALS", "R"), ZelPixelFormat::Nobody);
    EXPECT_STREQ(*(*formats.GetList(ZelPixelFormat::Options))[1], " ");
    std::filesystem::remove_all(path);
}

// A file starts with the top row: 20 above 10.
TEST(ImageFiles, TheBottomRowOfAFileIsTheFirstInMemory)
{
    std::string file("\x89\x50\x4e\x47\x0d\x0a\x1a\x0a\x00\x00\x00\x0d\x49\x48\x44\x52\x00\x00\x00\x01\x00\x00\x00\x02"
                     "\x08\x00\x00\x00\x00\xbc\xea\xe9\xfb\x00\x00\x00\x0c\x49\x44\x41\x54\x78\xda\x63\x10\x61\xe0\x02"
                     "\x00\x00\x4a\x00\x1f\xb1\x36\xfe\xe2\x00\x00\x00\x00\x49\x45\x4e\x44\xae\x42\x60\x82",
                     69);
    const auto image = Image::Take(ReadMemoryPNGPixelImage(file.data(), int(file.size()), ZelModifiable));
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetPixelsToRead()[0], 10);
    EXPECT_EQ(image->GetPixelsToRead()[1], 20);
}
}
