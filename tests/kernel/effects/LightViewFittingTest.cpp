#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/effects/ZelLightViewFitting.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

namespace {
// A light at the origin that looks along -z, and a box of casters before it.
class LightView : public testing::Test {
protected:
    void SetLight(ZelLightSourceType type, float cutOff)
    {
        const float sign = type == ZelDirectionalLight ? 1 : -1; // the one points to the light, the other away
        m_source.SetType(type);
        m_source.SetLocationParameters(ZelMathPointf(0, 0, 0), ZelMathDirectionf(0, 0, sign));
        if (cutOff) m_source.SetSpotLightParameters(cutOff, 0);
        m_light->SetProjectionType(type == ZelDirectionalLight ? ZelParallel : ZelPerspective);
        m_light->Set(ZelMathPointf(0, 0, 0), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    }
    struct Frustum {
        float left, right, bottom, top, nearDistance, farDistance;
    };
    int Fit(std::vector<float> box, float nearDistance = -1, ZelVisLightViewFittingMode mode = ZelFitLightViewToBox)
    {
        m_casters.SetBoundingBox(box.data());
        m_data.SetNear(nearDistance);
        const int fitted =
            FitLightView(512, 400, 300, 1, 3.6f, m_light.Get(), m_camera.Get(), &m_data, &m_casters, mode);
        m_light->GetFrustum(512, 512, 3.6f, 1, &f.left, &f.right, &f.bottom, &f.top, &f.nearDistance, &f.farDistance);
        return fitted;
    }

    Zel3DLightSourceRep m_source;
    ZelDataShadowMapping m_data{&m_source};
    Zel3DBagRepWithBox m_casters;
    ZelRef<Zel3DViewpoint> m_light = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint),
                           m_camera = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    Frustum f;
};

TEST_F(LightView, OfASpotEnclosesTheBoxWithinItsCone)
{
    SetLight(ZelSpotLight, 30);
    ASSERT_EQ(Fit({-2, -1, -20, 4, 3, -10}), 1);
    EXPECT_FLOAT_EQ(f.nearDistance, 10);
    EXPECT_FLOAT_EQ(f.farDistance, 20);
    EXPECT_NEAR(f.right, 4.04, 1e-4);
    EXPECT_NEAR(f.left, -2.02, 1e-4);
    EXPECT_NEAR(f.top, 3.03, 1e-4);
    EXPECT_NEAR(f.bottom, -1.01, 1e-4);

    SetLight(ZelSpotLight, 60); // no wider than half a right angle to each side
    ASSERT_EQ(Fit({-100, -1, -20, 4, 3, -10}), 1);
    EXPECT_NEAR(f.left, -10.1, 1e-4);

    EXPECT_EQ(Fit({-2, -1, 10, 4, 3, 20}), 0) << "all of it lies behind the light";
    ASSERT_EQ(Fit({-2, -1, -20, 4, 3, 5}), 1) << "some of it does: it may be anywhere in the cone";
    EXPECT_NEAR(f.right, 1.01 * f.nearDistance, 1e-3);
    EXPECT_NEAR(f.bottom, -1.01 * f.nearDistance, 1e-3);
}

TEST_F(LightView, KeepsANearDistanceThatIsPossible)
{
    SetLight(ZelSpotLight, 30);
    const struct {
        float given, expected;
    } cases[] = {{2, 2}, {0, 20}, {-1, 20}, {150, 20}};
    for (const auto& [given, expected] : cases) {
        ASSERT_EQ(Fit({-1, -1, -101, 1, 1, -1}, given), 1);
        EXPECT_FLOAT_EQ(f.nearDistance, expected) << given;
    }
}

TEST_F(LightView, OfAParallelLightIsTheBoxItself)
{
    SetLight(ZelDirectionalLight, 0);
    ASSERT_EQ(Fit({-2, -1, -20, 4, 3, -10}), 1);
    EXPECT_FLOAT_EQ(f.right, 4);
    EXPECT_FLOAT_EQ(f.left, -2);
    EXPECT_FLOAT_EQ(f.top, 3);
    EXPECT_FLOAT_EQ(f.bottom, -1);

    m_casters.SetBoundingBox(nullptr);
    EXPECT_EQ(
        FitLightView(512, 400, 300, 1, 3.6f, m_light.Get(), m_camera.Get(), &m_data, &m_casters, ZelFitLightViewToBox),
        0)
        << "nothing casts a shadow";
}

TEST_F(LightView, TheVisiblePartOfABoxLiesInBoth)
{
    m_camera->Set(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    m_camera->SetAngle(45);
    m_camera->SetClippingMode(3);
    m_camera->SetClippingValue(10, 100);
    ZelMathPointf frustum[8], out[ZelIntersectedVolumeSize];
    m_camera->GetAbsoluteFrustum(frustum, 300, 300, 0, 1);
    const auto cut = [&](float half) {
        ZelMathPointf box[8];
        for (int i = 0; i < 8; ++i) {
            const int side = i % 4;
            box[i] =
                ZelMathPointf(side < 2 ? -half : half, side == 0 || side == 3 ? -half : half, i < 4 ? -half : half);
        }
        int count = -1;
        ComputeIntersectedVolume(300, 300, 1, m_camera.Get(), frustum, box, out, count);
        for (int i = 0; i < count; ++i) {
            EXPECT_LE(std::abs(out[i].x), half + 1e-3f);
            EXPECT_LE(std::abs(out[i].x), 50 - out[i].z + 1e-3f) << "outside the view";
        }
        return count;
    };
    EXPECT_EQ(cut(5), 8); // wholly seen
    EXPECT_GT(cut(35), 8);
}

TEST(ShadowData, NoticesWhereItsLightGoes)
{
    auto* const light = new Zel3DLightSourceRep;
    const auto data = ZelRef<ZelDataShadowMapping>::Take(new ZelDataShadowMapping(light));
    EXPECT_EQ(data->GetLightViewFitting(), ZelFitLightViewToBox);
    data->SetLightSource(nullptr);
    EXPECT_EQ(data->GetLightSource(), light);
    const auto moved = [&] {
        const int flag = data->GetLightModificationFlag();
        data->RecordLightPosition();
        return flag;
    };
    moved();
    EXPECT_EQ(moved(), 0);
    light->SetLocationParameters(ZelMathPointf(0, 0, 1e-6f), ZelMathDirectionf(0, 0, 1));
    EXPECT_EQ(moved(), 1);
    light->SetSpotLightParameters(20, 1);
    EXPECT_EQ(moved(), 1);
    const float color[] = {1, 0, 0, 1};
    light->SetColorParameters(color, color, color);
    EXPECT_EQ(moved(), 0);
    light->Destroy();
    EXPECT_EQ(data->GetLightSource(), nullptr);
    EXPECT_EQ(data->GetLightModificationFlag(), 0);
}
}
