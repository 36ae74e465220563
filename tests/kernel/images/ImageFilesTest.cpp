// Images in files, in memory and in streams.
#include "kernel/images/ZelImageCodecs.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"
#include "tests/kernel/images/TestImages.h"

#include <cstdlib>
#include <fstream>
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
