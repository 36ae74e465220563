// Each eye has a picture of its own.
#include "FramesOfAScene.h"

#include <cmath>
#include <functional>

namespace {
class Stereo : public FramesOfAScene {
protected:
    static constexpr float Focus = 50, Value = 2, Aside = Value * Focus / 30;

    // Where the picture of an eye has its bright pixels, from the upper left corner; none: far outside.
    ZelMathPoint2Df FindPlate(bool right)
    {
        right ? m_support->SwitchBackRight() : m_support->SwitchBackLeft();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        double x = 0, y = 0;
        int count = 0;
        for (int i = 0; i < Width * Height; ++i)
            if (pixels[4 * i] > 100) x += i % Width + 0.5, y += Height - i / Width - 0.5, ++count;
        return count ? ZelMathPoint2Df(float(x / count), float(y / count)) : ZelMathPoint2Df(-1000, -1000);
    }
    void ExpectAt(const ZelMathPointf& place, const std::function<ZelMathPointf(float aside)>& atFocus)
    {
        const float size = 0.1f * (50 - place.z) / Focus + 0.05f;
        Plate plate(place, {size, 0, 0}, {0, size, 0}, {255, 255, 255});
        m_viewpoint->AddRep(&plate);
        m_support->SetStereoMode(1, Value);
        for (int frame = 0; frame < 2; ++frame) {
            Draw();
            for (const bool right : {false, true}) {
                ZelMathPoint2Df expected;
                m_viewpoint->ComputePixelFromModel(atFocus(right ? Aside : -Aside), expected, Width, Height,
                                                   m_support->GetPixelDensity(), m_support->GetPixelAspect());
                const ZelMathPoint2Df found = FindPlate(right);
                EXPECT_NEAR(found.x, expected.x, 0.7f) << place.x << ' ' << place.z << (right ? " right" : " left");
                EXPECT_NEAR(found.y, expected.y, 0.7f) << place.x << ' ' << place.z << (right ? " right" : " left");
            }
        }
        m_support->SetStereoMode(0, 0);
        m_viewpoint->RemoveRep(&plate);
    }
};

// The eye stands at (0, 0, 50) and looks at the origin. Some places lie beside the picture for one eye, or for no eye.
TEST_F(Stereo, ShowsEachPlaceWhereItsEyeSeesIt)
{
    m_support->DisableLighting(1);
    for (const ZelMathPointf& place :
         {ZelMathPointf(1, 0.5f, 0), ZelMathPointf(-1, 1, 20), ZelMathPointf(2, -1, -60)}) {
        SCOPED_TRACE("perspective");
        const float near = Focus / (Focus - place.z);
        ExpectAt(place,
                 [&](float aside) { return ZelMathPointf(aside + (place.x - aside) * near, place.y * near, 0); });
    }
    m_viewpoint->SetProjectionType(ZelParallel);
    for (const ZelMathPointf& place :
         {ZelMathPointf(1, 0.5f, 0), ZelMathPointf(-1, 1, 20), ZelMathPointf(2, -1, -30)}) {
        SCOPED_TRACE("parallel");
        ExpectAt(place, [&](float aside) { return ZelMathPointf(place.x - aside * place.z / Focus, place.y, 0); });
    }
}

// At the border, whatever only one of them sees
TEST_F(Stereo, LeavesOutNothingThatOneEyeSees)
{
    m_support->DisableLighting(1);
    Plate plate({2.67f, 0, 40}, {0.1f, 0, 0}, {0, 0.1f, 0}, {255, 255, 255});
    m_viewpoint->AddRep(&plate);
    m_support->SetStereoMode(1, Value);
    Draw();
    EXPECT_LT(FindPlate(false).x, 0);
    EXPECT_NEAR(FindPlate(true).x, Width / 2, 3);
    m_viewpoint->RemoveRep(&plate);
}

TEST_F(Stereo, TakesTheEyesThatAViewpointHas)
{
    m_support->DisableLighting(1);
    Plate plate({0, 0, 0}, {0.1f, 0, 0}, {0, 0.1f, 0}, {255, 255, 255});
    m_viewpoint->AddRep(&plate);
    Zel3DViewpoint* const eyes[] = {new Zel3DViewpoint(*m_viewpoint), new Zel3DViewpoint(*m_viewpoint)};
    eyes[0]->SetOrigin({-1, 0, 50});
    eyes[1]->SetOrigin({2, 0, 50});
    m_viewpoint->SetStereoViewpoint(eyes[0], eyes[1]);
    m_support->SetStereoMode(1, Value);
    Draw();
    EXPECT_NEAR(FindPlate(false).x, Width / 2 + 20, 0.7f);
    EXPECT_NEAR(FindPlate(true).x, Width / 2 - 40, 0.7f);
    EXPECT_EQ(m_viewpoint->GetOrigin().x, 0);
    m_viewpoint->RemoveRep(&plate);
}
}
