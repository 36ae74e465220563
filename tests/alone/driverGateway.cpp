// The choice of the driver holds for the life of a process, so it is tested in one of its own.
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"

#include <cstdlib>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace {
std::string DriverLibrary()
{
    char name[64];
    return ChooseDriverLibrary(name);
}

void ExpectNothing()
{
    ZelPixelImage* image = reinterpret_cast<ZelPixelImage*>(1);
    unsigned a = 1, b = 2, c = 3, d = 4;
    int width = 5, height = 6;
    EXPECT_EQ(GetShadowMappingAbilityFlag(ZelVisShadowVersion(1)), 0);
    EXPECT_EQ(IsOpenGLExtensionPresent("GL_ATI_meminfo"), 0);
    GetRGBASize(&a, &b, &c, &d);
    EXPECT_EQ(a + b + c + d, 0u);
    GetMaxPBufferSize(width, height);
    EXPECT_EQ(width + height, 0);
    EXPECT_EQ(createGraphicWindow(10, 10), nullptr);
    EXPECT_EQ(createSupport(nullptr, nullptr, nullptr, 1), nullptr);
    EXPECT_EQ(createSupport(nullptr, nullptr), nullptr);
    EXPECT_EQ(findVisual(nullptr), nullptr);
    EXPECT_EQ(DriverCreateVisuContextFactory(), nullptr);
    EXPECT_EQ(DriverGetClusterEngine(), nullptr);
    EXPECT_EQ(UncompressDXTNPixelImage(nullptr, image), 0);
    EXPECT_EQ(image, nullptr);
    DeleteRenderData(nullptr);
    DeleteDLTexture(0);
}

int TriangleCount()
{
    float* vertices = static_cast<float*>(std::calloc(6, sizeof(float)));
    vertices[2] = vertices[5] = 1;
    const int size = 3, kind = 1;
    int count = 0, *indexCounts = nullptr, *kinds = nullptr, *indices = nullptr;
    Tesselation(&vertices, 1, &kind, &size, &count, &indexCounts, &kinds, &indices);
    const int triangles = count ? indexCounts[0] / 3 : 0;
    for (void* array : {static_cast<void*>(vertices), static_cast<void*>(indexCounts), static_cast<void*>(kinds),
                        static_cast<void*>(indices)})
        std::free(array);
    return triangles;
}

// First, since it decides in processes of its own.
TEST(DriverGateway, TheEnvironmentChoosesTheLibrary)
{
    const struct {
        const char *value, *library;
    } cases[] = {{nullptr, "libZelVisOpenGL.so"},
                 {"no", "libZelVisOpenGL.so"},
                 {"yes", "libZelVisNoGraphicalAPI.so"},
                 {"OuI", "libZelVisNoGraphicalAPI.so"}};
    for (const auto& [value, library] : cases)
        EXPECT_EXIT(
            {
                unsetenv("ZelDLGBOUCHON");
                if (value) setenv("ZelDLGBOUCHON", value, 1);
                std::_Exit(DriverLibrary() == library ? 0 : 1);
            },
            testing::ExitedWithCode(0), "")
            << library;
}

TEST(DriverGateway, MissingEntriesAnswerNothingUntilTheyAreFound)
{
    setenv("ZelDLGBOUCHON", "yes", 1);
    setenv("ZelDetectGraphicNeeded", "", 1);
    EXPECT_EQ(DriverLibrary(), "libZelVisDetectGraphicNeeded.so"); // the tests' own, with a single entry
    ExpectNothing();
    EXPECT_EQ(TriangleCount(), 0);

    EXPECT_EQ(GetDriverCapability(4), -1);
    EXPECT_EQ(GetDriverCapability(0), 0);
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(GetDriverCapability(4), 4); // the fourth question, never asked again
        EXPECT_EQ(GetDriverCapability(112), 0x7FFFFFFF);
        EXPECT_EQ(GetDriverCapability(0), 1);
    }
    ResetDriverCapabilities();
    EXPECT_EQ(GetDriverCapability(4), 7);

    unsetenv("ZelDetectGraphicNeeded");
    setenv("ZelDLGBOUCHON", "no", 1);
    EXPECT_EQ(DriverLibrary(), "libZelVisNoGraphicalAPI.so");
    ExpectNothing();
    EXPECT_EQ(TriangleCount(), 1); // works without graphics
}

// Without graphics, too: blocks are decoded on the processor.
TEST(DriverGateway, BlockCompressedImagesBecomePlainOnes)
{
    using Bytes = std::vector<unsigned char>;
    const Bytes redToBlue{0x00, 0xF8, 0x1F, 0x00, 0xE4, 0, 0, 0}, blueToRed{0x1F, 0x00, 0x00, 0xF8, 0xE4, 0, 0, 0},
        explicitAlpha{0x10, 0xF8, 0, 0, 0, 0, 0, 0}, falling{255, 3, 0x88, 0x0E, 0, 0, 0, 0},
        rising{0, 100, 0x88, 0x0E, 0, 0, 0, 0};
    const struct {
        ZelPixelImageFormat format;
        Bytes alpha, colors, firstRow;
    } cases[] = {
        {ZelPixelImageBlocksRGB, {}, redToBlue, {255, 0, 0, 0, 0, 255, 170, 0, 85, 85, 0, 170}},
        {ZelPixelImageBlocksBitAlpha, {}, blueToRed, {0, 0, 255, 255, 255, 0, 0, 255, 127, 0, 127, 255, 0, 0, 0, 0}},
        {ZelPixelImageBlocksExplicitAlpha,
         explicitAlpha,
         blueToRed,
         {0, 0, 255, 0, 255, 0, 0, 17, 85, 0, 170, 136, 170, 0, 85, 255}},
        {ZelPixelImageBlocksSteppedAlpha, // choices 0, 1, 2, 7
         falling,
         redToBlue,
         {255, 0, 0, 255, 0, 0, 255, 3, 170, 0, 85, 219, 85, 0, 170, 39}},
        {ZelPixelImageBlocksSteppedAlpha,
         rising,
         redToBlue,
         {255, 0, 0, 0, 0, 0, 255, 100, 170, 0, 85, 20, 85, 0, 170, 255}},
    };
    for (const auto& [format, alpha, colors, firstRow] : cases) {
        SCOPED_TRACE(format);
        Bytes block = alpha, blocks;
        block.insert(block.end(), colors.begin(), colors.end());
        for (int i = 0; i < 4; ++i) blocks.insert(blocks.end(), block.begin(), block.end());
        const auto source =
            ZelRef<ZelPixelImage>::Take(new ZelPixelImage(5, 5, format, blocks.data(), ZelDeallocateNever));
        ZelPixelImage* decoded = nullptr;
        ASSERT_EQ(UncompressDXTNPixelImage(source.Get(), decoded), 1);
        const auto image = ZelRef<ZelPixelImage>::Take(decoded);
        ASSERT_EQ(image->GetFormat(), alpha.empty() && format == 6 ? ZelPixelImageRGB : ZelPixelImageRGBA);

        const auto copy = ZelRef<ZelPixelImage>::Take(source->Duplicate(image->GetFormat()));
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->GetFormat(), image->GetFormat());

        const unsigned char* pixels = image->GetPixelsToRead();
        const size_t pixelSize = firstRow.size() / 4;
        EXPECT_EQ(Bytes(pixels, pixels + firstRow.size()), firstRow);
        for (const size_t next : {4, 20, 24}) // the cut blocks start with the same pixel
            EXPECT_TRUE(std::equal(pixels, pixels + pixelSize, pixels + next * pixelSize));
    }
    ZelPixelImage plain(4, 4, ZelPixelImageRGB), *none = nullptr;
    EXPECT_EQ(UncompressDXTNPixelImage(&plain, none), 0);
}
}
