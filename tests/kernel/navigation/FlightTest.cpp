// Flights and walks through a scene with a floor and a wall.
#include "kernel/navigation/Flight.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "platform/threads/ZelThreads.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tests/support/User.h" // X after the others: it defines common words

#include <X11/keysym.h>

namespace {

class Flight : public testing::TestWithParam<int> {
protected:
    Flight()
    {
        ZelSetFlyCollisionMode(1);
        ZelSetFlyCollisionType(GetParam());
        ZelSetFlyCollisionSphereRadius(2);
        ZelSetFollowGroundAltitude(5);
        viewer->Create(desktop.area);
        desktop.Settle();
        viewer->AddRep(&floor);
        viewer->AddRep(&wall);
        view.SetGravityMode(ZelNoGravity);
        view.SetGravityDirection({0, 0, 1});
    }
    ~Flight() override
    {
        viewer->RemoveRep(&floor);
        viewer->RemoveRep(&wall);
        ZelSetFlyCollisionMode(0);
        ZelSetFollowGroundMode(0);
    }

    Desktop desktop;
    const ZelRef<ZelViz3DViewer> viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 100, 100, 0));
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // The floor's top is z = 0, the wall stands from x = 50 on.
    Zel3DCuboidRep floor{{-500, -500, -10}, {1000, 0, 0}, {0, 1000, 0}, {0, 0, 10}, 253};
    Zel3DCuboidRep wall{{50, -500, 0}, {10, 0, 0}, {0, 1000, 0}, {0, 0, 100}, 253};
};

TEST_P(Flight, SlidesAlongWalls)
{
    view.Set({0, 0, 30}, ZelMathDirectionf(1, 1, 0), {0, 0, 1});
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(3);
    float farthest = 0;
    for (int step = 0; step < 60; ++step) {
        flight.Step();
        farthest = std::max(farthest, view.GetOrigin().x);
    }
    EXPECT_LT(farthest, 50);
    EXPECT_GT(farthest, 30);
    EXPECT_GT(view.GetOrigin().y, farthest + 20); // it went on beside the wall
}

TEST_P(Flight, EndsAtAWallHoweverFast)
{
    view.Set({0, 0, 30}, {1, 0, 0}, {0, 0, 1});
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(70);
    flight.Step();
    EXPECT_NEAR(view.GetOrigin().x, GetParam() ? 48 : 0, 0.1) << "its body comes up to it";

    ZelSetFlyCollisionSphereRadius(1e-4f);
    zel::Flight tiny(*viewer, view, false);
    tiny.GetGlider().SetVelocity(700);
    for (int step = 0; step < 5; ++step) tiny.Step();
    EXPECT_LT(view.GetOrigin().x, 50);
}

TEST_P(Flight, WalksOnTheGround)
{
    ZelSetFollowGroundMode(1);
    view.Set({0, 0, 30}, ZelMathDirectionf(-1, 0, 0.5f), {0, 0, 1}); // it looks up
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(0.5f);
    for (int step = 0; step < 150; ++step) flight.Step();
    EXPECT_NEAR(view.GetOrigin().z, GetParam() ? 7 : 5, 0.5); // its eye, above its body
    EXPECT_LT(view.GetOrigin().x, -10);
}

TEST_P(Flight, KeepsTheAltitudeInMetres)
{
    ZelSetFollowGroundMode(1);
    ZelSetFollowGroundAltitude(1.7f);
    ZelSetFlyCollisionSphereRadius(0.3f);
    view.Set({0, 0, 1.9f}, {-1, 0, 0}, {0, 0, 1});
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(0.02f);
    for (int step = 0; step < 100; ++step) flight.Step();
    EXPECT_NEAR(view.GetOrigin().z, GetParam() ? 2 : 1.7, 0.02);
}

// At the eye's height there is nothing ahead, and below it only the floor.
TEST_P(Flight, FallsIntoNoWall)
{
    ZelSetFollowGroundMode(1);
    view.Set({47, 0, 101}, {1, 0, 0}, {0, 0, 1});
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(3);
    for (int step = 0; step < 60; ++step) {
        flight.Step();
        const ZelMathPointf& eye = view.GetOrigin();
        ASSERT_FALSE(eye.x > 50 && eye.x < 60 && eye.z < 100) << "in step " << step;
    }
}

TEST_P(Flight, WalksThroughWallsWithoutCollisions)
{
    ZelSetFlyCollisionMode(0);
    ZelSetFollowGroundMode(1);
    view.Set({40, 0, 30}, {1, 0, 0}, {0, 0, 1});
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(0.5f);
    for (int step = 0; step < 150; ++step) flight.Step();
    EXPECT_NEAR(view.GetOrigin().z, 5, 0.5) << "the ground holds";
    EXPECT_GT(view.GetOrigin().x, 70);
}

TEST_P(Flight, GoesOnWhereWallsAreCutAway)
{
    const float point[] = {40, 0, 0}, kept[] = {-1, 0, 0};
    ZelMathPlane seeThrough(ZelMathPoint(40, 0, 0), ZelMathDirection(-1, 0, 0));
    for (const bool seesThrough : {false, true}) {
        if (seesThrough) {
            viewer->RemoveClippingPlane();
            viewer->GetSupport()->SetSeeThruPlane(&seeThrough);
            viewer->GetSupport()->SetSeeThruMode(1);
        } else {
            viewer->AddClippingPlane(1, point, kept, 0);
        }
        view.Set({0, 0, 30}, {1, 0, 0}, {0, 0, 1});
        zel::Flight flight(*viewer, view, false);
        flight.GetGlider().SetVelocity(0.5f);
        for (int step = 0; step < 150; ++step) flight.Step();
        EXPECT_GT(view.GetOrigin().x, 70) << seesThrough;
    }
}

TEST_P(Flight, StartsFromWhereTheViewIsToday)
{
    const auto editor = ZelRef<Zel3DViewpointEditor>::Take(new Zel3DViewpointEditor("Editor", view));
    const auto fly = [&](ZelVizViewer& over, const ZelMathPointf& from, int withDisplay) {
        editor->SetVizViewer(&over);
        view.Set(from, {0, 1, 0}, {0, 0, 1});
        editor->InitFly(withDisplay)->SetVelocity(1);
        editor->StartFly();
        editor->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0);
        EXPECT_LT(view.GetOrigin().DistanceTo(from), 3);
        editor->EndFly();
    };
    fly(*viewer, {0, 0, 30}, 0);
    ZelSleep(150);
    editor->StartFly(); // after a pause
    const ZelMathPointf before = view.GetOrigin();
    editor->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0);
    EXPECT_LT(view.GetOrigin().DistanceTo(before), 3);
    editor->EndFly();

    const int views = viewer->GetSupport()->GetViewpoints().Count();
    fly(*viewer, {-100, -100, 30}, 1);
    EXPECT_EQ(viewer->GetSupport()->GetViewpoints().Count(), views + 1) << "with a display from now on";

    // The viewer may end before the flight, and another one show the same view.
    auto other = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Other", 100, 100, 0));
    fly(*other, {-50, 0, 30}, 1);
    EXPECT_EQ(viewer->GetSupport()->GetViewpoints().Count(), views);
    other = {};
    editor->UpdateFlyRep();
    fly(*viewer, {-50, 50, 30}, 1);
    editor->CleanFly();
}

TEST_P(Flight, GoesOnFromAnyOtherViewThatIsAskedForMeanwhile)
{
    const auto editor = ZelRef<Zel3DViewpointEditor>::Take(new Zel3DViewpointEditor("Editor", view));
    editor->SetVizViewer(viewer.Get());
    view.Set({0, 0, 30}, {0, 1, 0}, {0, 0, 1});
    editor->InitFly(0)->SetVelocity(1);
    editor->StartFly();
    const auto other = ZelRef<Zel3DViewpoint>::Take(view.Clone());
    other->Set({-200, -100, 50}, {-1, 0, 0}, {0, 0, 1});
    for (const bool moves : {false, true}) {
        editor->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0);
        if (moves)
            viewer->AnimateViewpoint(*other);
        else
            view.SetView(other->GetView());
        editor->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0);
        EXPECT_LT(view.GetOrigin().DistanceTo(other->GetOrigin()), 3) << moves;
        EXPECT_LT(view.GetOrigin().x, other->GetOrigin().x) << moves; // it flies that way now
        other->Set({200, 100, 50}, {-1, 0, 0}, {0, 0, 1});
    }
    editor->EndFly();
}

TEST_P(Flight, StaysLevelThroughALoop)
{
    ZelRecord record(1); // each step takes the same time
    ZelRecord* const former = ZelRecord::GetMain();
    ZelRecord::SetMain(&record);
    view.SetGravityMode(ZelGravityAtOnce);
    view.Set({0, 0, 30}, {1, 0, 0}, ZelMathDirectionf(0, 0.3f, 1)); // it leans
    zel::Flight flight(*viewer, view, false);
    flight.Step();
    constexpr int count = 60;
    flight.GetGlider().Pull(2 * float(ZelPI) / count);
    for (int step = 0; step < count; ++step) {
        const float angle = 2 * float(ZelPI) * float(step) / count;
        const ZelMathDirectionf& sight = view.GetSightDirection();
        EXPECT_LT(sight.AngleTo(ZelMathDirectionf(std::cos(angle), 0, std::sin(angle))), 1e-3f) << step;
        EXPECT_NEAR(view.GetRightDirection().y, -1, 1e-3f) << step;
        flight.Step();
    }
    ZelRecord::SetMain(former);
}

TEST_P(Flight, BringsParallelViewsNearer)
{
    ZelSetFlyCollisionMode(0);
    view.SetProjectionType(ZelParallel);
    view.Set({0, 0, 30}, {1, 0, 0}, {0, 0, 1});
    view.SetFocus(100);
    const float zoom = view.GetZoom();
    zel::Flight flight(*viewer, view, false);
    flight.GetGlider().SetVelocity(10);
    flight.Step();
    EXPECT_NEAR(view.GetZoom() / zoom, 1.1, 1e-3);
}

TEST_P(Flight, FindsTheNearestSurfaceThatFacesIt)
{
    const auto editor = ZelRef<Zel3DViewpointEditor>::Take(new Zel3DViewpointEditor("Editor", view));
    float distance = -1;
    EXPECT_EQ(editor->CollisionPick({1, 0, 0}, 1, {0, 0, 30}, distance), nullptr) << "it has no viewer";
    editor->SetVizViewer(viewer.Get());
    const auto found = ZelRef<ZelPickPath>::Take(editor->CollisionPick({1, 0, 0}, 1, {0, 0, 30}, distance));
    ASSERT_TRUE(found);
    EXPECT_NEAR(distance, 50, 1e-2);
    EXPECT_EQ((*found)[found->Size() - 1], &wall);
    EXPECT_EQ(editor->CollisionPick({-1, 0, 0}, 1, {0, 0, 30}, distance), nullptr);
    EXPECT_EQ(distance, 0);
}

TEST_P(Flight, BeginsAndEndsWithTheMouse)
{
    const auto flown = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Flown", 100, 100, 0));
    flown->SetLocalTransformation(1);
    flown->Create(desktop.area);
    desktop.Settle();
    flown->SetNavigationStyle(ZelViz3DViewer::Fly);
    flown->AddRep(&floor);
    Zel3DViewpoint& camera = *flown->GetMain3DViewpoint();
    camera.Set({0, 0, 30}, {1, 0, 0}, {0, 0, 1});
    camera.SetFocus(100);
    const int views = flown->GetSupport()->GetViewpoints().Count();

    User user(desktop, *flown);
    user.MoveTo(50, 50);
    user.Press(2);
    user.Press(1); // a second button in passing lets it fly
    user.m_waits = false;
    user.Release(1);
    user.MoveTo(65, 50); // to the right
    EXPECT_TRUE(desktop.RunUntil([&] { return camera.GetOrigin().x > 1 && camera.GetSightDirection().y < -0.01f; }));
    EXPECT_GT(flown->GetSupport()->GetViewpoints().Count(), views); // with its display
    if (GetParam()) {                                               // somebody closes the viewer
        flown->RemoveRep(&floor);
        return;
    }
    const auto getSpeed = [&] {
        return static_cast<Zel3DViewpointEditor*>(flown->Get3DViewpointEditor())->InitFly(1)->GetVelocity();
    };
    const float speed = getSpeed();
    user.Strike(XK_Prior);
    EXPECT_GT(getSpeed(), speed);
    user.Strike(XK_Next);
    EXPECT_LT(getSpeed(), speed);
    user.Hold(ShiftMask);
    user.MoveTo(66, 50); // it leans over
    EXPECT_TRUE(desktop.RunUntil([&] { return std::abs(camera.GetRightDirection().z) > 0.01f; }));
    user.Hold(0);
    user.MoveTo(50, 50); // straight on
    user.Press(1);       // once more in passing: it goes backwards
    user.Release(1);
    EXPECT_TRUE(desktop.RunUntil([&] { return camera.GetOrigin().x < 0; }));
    user.Release(2);
    EXPECT_FALSE(camera.IsAnimated());
    EXPECT_EQ(flown->GetSupport()->GetViewpoints().Count(), views);

    user.m_waits = true;
    camera.Set({0, 0, 30}, {1, 0, -1}, {1, 0, 1});
    user.MoveTo(50, 50);
    user.Press(2); // a click goes half the way
    user.Release(2);
    EXPECT_TRUE(desktop.RunUntil([&] { return !camera.IsAnimated(); }));
    EXPECT_NEAR(camera.GetOrigin().z, 15, 0.5);
    flown->RemoveRep(&floor);
}

INSTANTIATE_TEST_SUITE_P(WithAndWithoutABody, Flight, testing::Values(0, 1));
}
