#include "kernel/environment/ZelVisInfiniteBackground.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/environment/ZelVisInfiniteLight.h"
#include "kernel/environment/ZelVisInfinitePlane.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

namespace {
using Plane = ZelVisPlaneEnvData;

// A scene of one line, in a box of 3 by 4 by 12 with a diagonal of 13.
class Ground : public testing::Test {
protected:
    Ground()
    {
        m_viewpoint->SetMainViewpoint(1);
        m_viewpoint->AddRep(&m_line);
        m_support.AddViewpoint(m_viewpoint, 1);
        m_data._positionMode = Plane::ZelVisPositionAutomatic;
        m_data._altitudeRatio = 10;
    }
    ~Ground() override
    {
        for (ZelVisInfinitePlane* const plane : m_planes) plane->Destroy();
        for (int i = 0; i < m_lights.Count(); ++i) m_lights[i]->Release();
    }
    ZelVisInfinitePlane& Make(ZelVisInfinitePlane* previous = nullptr)
    {
        unsigned int flags = 0;
        m_planes.push_back(
            ZelVisInfinitePlane::Create(m_data, m_lights, ZelVisColorf(0, 0, 0, 1), 0, m_bag, previous, flags));
        m_planes.back()->Attach(m_support);
        return *m_planes.back();
    }
    // What one frame does; changes may come while it is on its way.
    template<class Change> ZelVisInfinitePlaneUpdateData Update(ZelVisInfinitePlane& plane, const Change& meanwhile)
    {
        ZelFrameData frame;
        frame.SetMainViewpointList(m_support.GetViewpoints());
        ZelVisInfinitePlaneUpdateData data;
        plane.InitFrameData(frame, data);
        plane.ComputePosition(data);
        meanwhile();
        plane.UpdatePosition(data);
        plane.UpdateShadows(data);
        plane.EndUpdateShadows();
        return data;
    }
    ZelVisInfinitePlaneUpdateData Update(ZelVisInfinitePlane& plane)
    {
        return Update(plane, [] {});
    }
    void AddLight(const ZelMathDirectionf& direction)
    {
        ZelVisLightEnvData light;
        light._direction = direction;
        m_lights.Append(ZelVisInfiniteLight::Create({light, ZelVisLightEnvData::ZelVisBasicLight}, m_data, m_bag, 1));
    }

    Zel3DLineRep m_line{ZelMathPointf(0, 0, 10), ZelMathPointf(3, 4, 22)};
    ZelSupport m_support{100, 100, nullptr};
    Zel3DViewpoint* m_viewpoint = new Zel3DViewpoint;
    ZelVisPlaneEnvExtendedData m_data;
    list<ZelVisInfiniteLight> m_lights;
    Zel3DBagRep m_bag;
    std::vector<ZelVisInfinitePlane*> m_planes;
};

TEST_F(Ground, LiesBelowTheSceneOrAtTheHeightOfItsOrigin)
{
    ZelVisInfinitePlane& below = Make();
    EXPECT_FALSE(below.IsOkToDraw());
    Update(below);
    EXPECT_TRUE(below.IsOkToDraw());
    EXPECT_NEAR(below._position.DistanceTo({1.5f, 2, 8.7f}), 0, 1e-5);
    EXPECT_NEAR(below._size, 26, 1e-4);
    const ZelMathPointf edge = below._matrix * ZelMathPointf(1, 0, 0);
    EXPECT_NEAR(edge.DistanceTo({27.5f, 2, 8.7f}), 0, 1e-4);

    m_data._positionMode = Plane::ZelVisPositionHalfManual;
    m_data._origin = ZelMathPointf(100, 100, -5);
    ZelVisInfinitePlane& level = Make();
    Update(level);
    EXPECT_NEAR(level._position.DistanceTo({1.5f, 2, -5}), 0, 1e-5);

    m_data._positionMode = Plane::ZelVisPositionManual;
    m_data._radius = 7;
    ZelVisInfinitePlane& given = Make();
    EXPECT_TRUE(given.IsOkToDraw());
    EXPECT_EQ(given._position, m_data._origin);
}

TEST_F(Ground, FollowsChangesOfTheSceneUnlessItIsLocked)
{
    ZelVisInfinitePlane& plane = Make();
    EXPECT_TRUE(Update(plane)._computePosition);
    EXPECT_FALSE(Update(plane)._computePosition) << "nothing has changed";
    EXPECT_TRUE(plane.IsUpdated());

    Zel3DLineRep deeper(ZelMathPointf(0, 0, 0), ZelMathPointf(0, 0, 1));
    m_viewpoint->AddRep(&deeper);
    EXPECT_FALSE(plane.IsUpdated());
    Update(plane, [&] { m_viewpoint->RemoveRep(&deeper); });
    EXPECT_LT(plane._position.z, 0);
    EXPECT_TRUE(Update(plane)._computePosition) << "a change that came during a frame counts for the next one";
    EXPECT_GT(plane._position.z, 0);

    plane.LockAutoPositionUpdate(1);
    plane.LockAutoShadowUpdate(1);
    m_viewpoint->AddRep(&deeper);
    EXPECT_FALSE(Update(plane)._computePosition);
    plane.LockAutoPositionUpdate(0);
    EXPECT_TRUE(Update(plane)._computePosition);

    { // a frame that is given up
        plane.Invalid(1, 0);
        ZelFrameData frame;
        frame.SetMainViewpointList(m_support.GetViewpoints());
        ZelVisInfinitePlaneUpdateData data;
        plane.InitFrameData(frame, data);
    }
    EXPECT_TRUE(Update(plane)._computePosition);
}

TEST_F(Ground, HasItsShadowsBackWhenAMotionEndsBeforeItsFrame)
{
    ZelVisInfinitePlane& plane = Make();
    Update(plane); // the first place doesn't wait
    plane.Invalid(1, 1);
    ZelVisInfinitePlaneUpdateData data;
    for (const bool moves : {true, false}) { // the same frame, which had to wait
        ZelFrameData frame;
        frame.SetMainViewpointList(m_support.GetViewpoints());
        frame.SetDynamicMode(moves, {});
        plane.InitFrameData(frame, data);
        EXPECT_EQ(data._shadowsSuspended, moves);
        EXPECT_EQ(data._computeShadows, !moves);
    }
}

TEST_F(Ground, ComputesWhatHasChangedSinceTheFrameBeforeAndNoMore)
{
    ZelVisInfinitePlane& plane = Make();
    for (const bool changes : {true, false}) {
        plane.Invalid(1, 1);
        ZelVisInfinitePlaneUpdateData next;
        ZelFrameData frame; // prepared while the one before is still on its way, and again when that has ended
        frame.SetMainViewpointList(m_support.GetViewpoints());
        Update(plane, [&] {
            if (changes) plane.Invalid(1, 1);
            plane.InitFrameData(frame, next);
        });
        plane.InitFrameData(frame, next);
        EXPECT_EQ(next._computePosition, changes);
        EXPECT_EQ(next._computeShadows, changes);
        EXPECT_EQ(Update(plane)._computeShadows, changes) << "that frame was given up";
    }
}

TEST_F(Ground, TakesOverPlaceAndShadowsOfTheOneBefore)
{
    AddLight({0, 0, -1});
    ZelVisInfinitePlane& first = Make();
    Update(first);
    ASSERT_EQ(first._shadows.size(), 1u);

    ZelVisInfinitePlane& same = Make(&first);
    EXPECT_EQ(same._position, first._position);
    EXPECT_EQ(same._shadows[0].Get(), first._shadows[0].Get());
    EXPECT_FALSE(Update(same)._computePosition);

    AddLight({0, 0.6f, -0.8f});
    ZelVisInfinitePlane& lit = Make(&same);
    ASSERT_EQ(lit._shadows.size(), 2u);
    EXPECT_NE(lit._shadows[0].Get(), same._shadows[0].Get()) << "all are drawn anew";

    m_data._altitudeRatio = 20;
    EXPECT_FALSE(Make(&lit).IsOkToDraw());
}

TEST_F(Ground, IsSeenFromAboveMoreThanAlongIt)
{
    Update(Make());
    const auto from = [&](float x, float z, unsigned int fading) {
        m_data._fadingStrength = fading;
        ZelVisInfinitePlane& plane = Make();
        Update(plane);
        m_viewpoint->SetProjectionType(ZelPerspective);
        m_viewpoint->SetOrigin(plane._position + ZelMathVectorf(x, 0, z));
        return plane.ComputeDrawRatio(*m_viewpoint);
    };
    EXPECT_EQ(from(0, 5, 3), 1);
    EXPECT_EQ(from(0, -5, 3), -1);
    EXPECT_NEAR(from(4, 3, 1), 0.6, 1e-6);
    EXPECT_NEAR(from(4, -3, 3), -(1 - 0.4 * 0.4 * 0.4), 1e-6);
    EXPECT_EQ(from(5, 0, 3), 0);
    EXPECT_EQ(from(0, 5, 0), 0);
}

TEST_F(Ground, HasALimitedGridWithinItsCircle)
{
    struct Case {
        unsigned int main, sub;
        float step;
        size_t mainLines, subLines;
    };
    m_data._positionMode = Plane::ZelVisPositionManual;
    m_data._radius = 10;
    for (const Case& c : {Case{5, 3, 0, 10, 24}, Case{1, 0, 0, 4, 0}, Case{0, 0, 5, 10, 0}, Case{0, 0, 1e-9f, 8192, 0},
                          Case{4095, 4095, 0, 8190, 0}}) {
        m_data._gridNum = c.main;
        m_data._subGridNum = c.sub;
        m_data._gridStepSize = c.step;
        const ZelVisInfinitePlane& plane = Make();
        EXPECT_EQ(plane._mainGrid._weights.size(), c.mainLines) << c.main << " " << c.step;
        EXPECT_EQ(plane._subGrid._weights.size(), c.subLines) << c.main;
        EXPECT_EQ(plane._mainGrid._colors.size(), 12 * plane._mainGrid._weights.size());
    }
}

TEST_F(Ground, HidesLightsThatWouldShineFromBelow)
{
    struct Case {
        float halo; // 0: no sun
        ZelMathDirectionf direction;
        float least, most;
    };
    const auto at = [](double degrees) { // above the horizon
        const double angle = degrees * ZelDegreeToRadian;
        return ZelMathDirectionf(float(std::cos(angle)), 0, float(-std::sin(angle)));
    };
    for (const Case& c : {Case{0, at(1), 1, 1}, Case{0, at(-1), 0, 0}, Case{20, at(11), 1, 1}, Case{20, at(-11), 0, 0},
                          Case{20, at(0), 0.2f, 0.8f}, Case{20, at(9.9), 0.95f, 1}, Case{20, at(-9.9), 0, 0.05f}}) {
        ZelVisLightEnvData light;
        light._direction = c.direction;
        ZelVisLightEnvExtendedData extended(light, ZelVisLightEnvData::ZelVisBasicLight);
        ZelVisSunEnvData sun;
        sun._angleHalo = c.halo;
        if (c.halo > 0) extended.Modify(sun);
        const auto made = ZelRef<ZelVisInfiniteLight>::Take(ZelVisInfiniteLight::Create(extended, m_data, m_bag, 1));
        EXPECT_GE(made->_planeInfluence, c.least) << c.direction.z;
        EXPECT_LE(made->_planeInfluence, c.most) << c.direction.z;
        EXPECT_EQ(made->_lightRep != nullptr, made->_planeInfluence > 0);
    }
    EXPECT_EQ(m_bag.GetChildren()->Count(), 0) << "lights take their sources with them";
}
}
