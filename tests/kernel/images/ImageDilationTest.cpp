// Colours spread from opaque pixels into transparent ones.
#include "kernel/images/ZelPixelImage.h"
#include "kernel/images/ZelVisImageProcessor.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <array>

#include <gtest/gtest.h>

namespace {
using Pixel = std::array<int, 4>;

class ImageDilation : public testing::Test {
protected:
    void Set(int x, int y, const Pixel& pixel)
    {
        std::ranges::copy(pixel, m_image->GetPixelsToModify() + 4 * (7 * y + x));
    }
    Pixel At(int x, int y) const
    {
        const unsigned char* const p = m_image->GetPixelsToRead() + 4 * (7 * y + x);
        return {p[0], p[1], p[2], p[3]};
    }
    ZelRef<ZelPixelImage> m_image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(7, 7, ZelPixelImageRGBA));
};

TEST_F(ImageDilation, GrowsByARingInEachPassAndLeavesTheBorder)
{
    Set(3, 3, {255, 0, 0, 100});
    Set(0, 0, {0, 0, 255, 90});
    EXPECT_EQ(ZelVisImageProcessor::Dilate(*m_image, 1), S_OK);
    EXPECT_EQ(At(3, 3), (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(At(2, 4), (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(At(1, 1), (Pixel{0, 0, 255, 255}));
    EXPECT_EQ(At(5, 3), (Pixel{0, 0, 0, 0}));
    EXPECT_EQ(At(0, 0), (Pixel{0, 0, 255, 90})) << "pixels at the border stay";

    EXPECT_EQ(ZelVisImageProcessor::Dilate(*m_image, 9), S_FALSE) << "nothing is left after one more";
    EXPECT_EQ(At(5, 3), (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(At(6, 3), (Pixel{0, 0, 0, 0}));
}

TEST_F(ImageDilation, WeighsNeighboursByTheirDistance)
{
    Set(2, 2, {90, 30, 0, 255}); // at a corner
    Set(2, 3, {0, 0, 60, 255});  // beside it, twice as strong
    EXPECT_EQ(ZelVisImageProcessor::Dilate(*m_image, 1), S_OK);
    EXPECT_EQ(At(3, 3), (Pixel{30, 10, 40, 255}));
}

TEST_F(ImageDilation, RefusesWhatItCannotFill)
{
    EXPECT_EQ(ZelVisImageProcessor::Dilate(*m_image, 0), E_INVALIDARG);
    EXPECT_EQ(ZelVisImageProcessor::Dilate(*m_image, 1), S_FALSE) << "all transparent";
    ZelPixelImage opaque(4, 4, ZelPixelImageRGB), small(2, 2, ZelPixelImageRGBA);
    EXPECT_EQ(ZelVisImageProcessor::Dilate(opaque, 1), E_INVALIDARG);
    EXPECT_EQ(ZelVisImageProcessor::Dilate(small, 1), S_FALSE);
    m_image->SetReadOnly();
    EXPECT_EQ(ZelVisImageProcessor::Dilate(*m_image, 1), E_INVALIDARG);
}
}
