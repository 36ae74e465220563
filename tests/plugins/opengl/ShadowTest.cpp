// Whole frames of a support whose lights cast shadows.
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/supports/ZelDriverGateway.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cmath>

#include <gtest/gtest.h>

namespace {
constexpr int Width = 200, Height = 160;

// A square parallel to the floor.
class Plate : public Zel3DRep {
public:
    Plate(float half, float z)
    {
        const float points[] = {-half, -half, z, half, -half, z, half, half, z, -half, half, z}, up[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        m_face = new Zel3DFaceGP(points, 12, up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                 7, nullptr);
        m_attributes.SetGeometryKind(ZelKindSkin);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, z), half * std::sqrt(2.f), 0);
        SetColorRGBA(255, 255, 255, 255);
    }
    ~Plate() override { ZelGraphicPrimitive::Destroy(m_face); }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_face->Draw(render);
    }

private:
    Zel3DFaceGP* m_face;
};

class Shadows : public testing::Test {
protected:
    Shadows()
        : m_viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50))
    {
        m_viewpoint->SetAngle(4.5739213f); // 20 pixels a unit
        m_viewpoint->SetMainViewpoint(1);
        m_viewpoint->AddRep(&m_floor);
        m_viewpoint->AddRep(&m_plate);
        m_viewpoint->AddRep(&m_light);
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(Width, Height, ZelPixelImageRGBA));
        const ZelSupport reference{Width, Height, nullptr};
        m_support = ZelRef<ZelSupport>::Take(createSupport(const_cast<ZelSupport*>(&reference), image.Get()));
        m_support->AddViewpoint(m_viewpoint, 1);
        m_support->SetGlobalAmbientLight(0.2f, 0.2f, 0.2f);
    }
    ~Shadows() override
    {
        m_support->SetShadowMode(ZelVisShadowMode(0));
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
    }
    void Draw()
    {
        if (m_support->GetUpdatePassAlgoFlag() || !m_support->GetPassContainer()) m_support->UpdateAlgo();
        m_support->UncachePassContainer();
        m_support->Draw();
    }
    int At(float x, float y)
    {
        const auto pixel = ZelRef<ZelPixelImage>::Take(
            m_support->GrabPixelImage(Width / 2 + int(20 * x), Height / 2 + int(20 * y), 1, 1, nullptr, 0));
        return pixel->GetPixelsToRead()[0];
    }

    Plate m_floor{4, 0}, m_plate{1, 2};
    // From the right, so the plate's shadow lies 1.5 units to its left.
    Zel3DLightSourceRep m_light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                                ZelMathDirectionf(0.6f, 0, 0.8f), 0};
    Zel3DViewpoint* m_viewpoint;
    ZelRef<ZelSupport> m_support;
};

TEST_F(Shadows, FallOnTheSideAwayFromTheLight)
{
    Draw();
    const int lit = At(3, 0);
    EXPECT_GT(lit, 100);
    EXPECT_EQ(At(-1.8f, 0), lit) << "without shadows";

    m_support->SetShadowMode(ZelVisShadowMode(4));
    ASSERT_EQ(m_support->GetShadowOnFlag(), 1);
    m_support->AddShadowingLight(&m_light);
    Draw();
    ASSERT_TRUE(m_support->GetShadowMappingData(0));
    EXPECT_EQ(m_support->GetShadowMappingData(0)->GetNothingInLightFlag(), 0);
    const int dark = At(-1.8f, 0);
    EXPECT_LT(dark, lit / 2);
    EXPECT_GT(dark, 20) << "other light still arrives";
    EXPECT_EQ(At(-1.8f, 0.8f), dark);
    EXPECT_EQ(At(-1.8f, 1.2f), lit);
    EXPECT_EQ(At(-2.7f, 0), lit);
    EXPECT_EQ(At(3, 0), lit);
    EXPECT_EQ(At(0, 0), lit) << "the plate itself, without stripes";
    EXPECT_EQ(At(0.5f, -0.3f), lit);

    // It follows the light.
    m_light.SetLocationParameters(ZelMathPointf(0, 0, 0), ZelMathDirectionf(-0.6f, 0, 0.8f));
    Draw();
    EXPECT_EQ(At(1.8f, 0), dark);
    EXPECT_EQ(At(-1.8f, 0), lit);
}
}
