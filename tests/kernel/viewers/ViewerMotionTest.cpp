// Viewers move their views to new ones by themselves, and offer standard ones.
#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/frames/ZelVizDuration.h"
#include "kernel/interaction/Zel2DIndicator.h"
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz2DWebViewer.h"
#include "kernel/viewers/ZelViz3DWebViewer.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisu2DViewpointAnimation.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"
#include "kernel/viewpoints/ZelViz3DCamera.h"
#include "platform/commands/ZelApplication.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelColl.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "platform/settings/ZelSettingRepository.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <functional>
#include <optional>
#include <thread>

#include "tests/support/User.h" // X after the others: it defines common words

#include <X11/keysym.h>

namespace {
class Solid : public Zel3DRep {
public:
    Solid(const ZelMathPointf& center, float radius) { m_bounds = Zel3DBoundingSphere(center, radius, 0); }
};

class Drawing : public Zel2DBagRep {
public:
    Drawing(float x1, float x2, float y1, float y2) { m_bounds = Zel2DBoundingBox(x1, x2, y1, y2); }
    void ComputeBoundingElement(int) override {}
};

class Listener : public ZelEventSubscriber {
public:
    Listener(ZelBaseUnknown& who, const char* event) { m_callback = AddCallback(&who, event, &Listener::Count); }
    int count = 0;

private:
    void Count(const char*, void*, ZelNotification*, void*, ZelCallback) { ++count; }
    ZelSubscription m_callback;
};

class ViewerMotion : public testing::Test {
protected:
    ViewerMotion() { ZelSetViewpointAnimationMode(1); }
    ~ViewerMotion() override { ZelRecord::SetMain(m_record); }
    template<class Viewer> ZelRef<Viewer> Open()
    {
        auto viewer = ZelRef<Viewer>::Take(new Viewer("Viewer", 200, 100, 0));
        viewer->Create(desktop.area);
        desktop.Settle();
        return viewer;
    }
    Desktop desktop;
    std::optional<ZelApplication> application{desktop.app};

private:
    ZelRecord* const m_record = ZelRecord::GetMain();
};

TEST_F(ViewerMotion, ArrivesAndLeavesOnePageInTheHistory)
{
    const auto viewer = Open<ZelViz3DWebViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
    const auto started =
        ZelRef<Listener>::Take(new Listener(*viewer, ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_ANIMATION()));
    const auto ended = ZelRef<Listener>::Take(new Listener(*viewer, ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION()));

    const auto elsewhere = ZelRef<Zel3DViewpoint>::Take(view.Clone()),
               target = ZelRef<Zel3DViewpoint>::Take(view.Clone());
    elsewhere->SetOrigin({1000, 0, 50});
    target->Set({50, 0, 0}, {-1, 0, 0}, {0, 0, 1});
    viewer->AnimateViewpoint(*elsewhere);
    EXPECT_EQ(viewer->AnimateViewpoint(*target), 0); // the first motion ends where it is
    EXPECT_TRUE(view.IsAnimated());
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    EXPECT_TRUE(view.IsLike(*target));
    EXPECT_GE(started->count, 1);
    EXPECT_EQ(ended->count, 1);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(view.GetOrigin(), ZelMathPointf(0, 0, 50));

    ZelRecord replay(2);
    ZelRecord::SetMain(&replay);
    EXPECT_EQ(viewer->AnimateViewpoint(*target), 1);
    EXPECT_EQ(view.GetOrigin(), target->GetOrigin());
    EXPECT_FALSE(view.IsAnimated());
}

TEST_F(ViewerMotion, SharesItsViewWithOtherWindows)
{
    ZelRef<ZelViz3DViewer> viewers[] = {Open<ZelViz3DViewer>(), Open<ZelViz3DViewer>(), Open<ZelViz3DViewer>(),
                                        Open<ZelViz3DViewer>()};
    Zel3DViewpoint& view = *viewers[0]->GetMain3DViewpoint();
    for (const int other : {1, 2, 3}) {
        view.AddRef(); // the window's
        viewers[other]->AddViewpoint(&view, ZelForegroundPlacement);
    }
    std::vector<ZelRef<Listener>> ended;
    for (const auto& viewer : viewers)
        ended.push_back(ZelRef<Listener>::Take(new Listener(*viewer, ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION())));
    viewers[0]->AnimateViewpoint({0, 0, 0}, {30, 10, 0}, {0, 40, 10});
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    for (const auto& listener : ended) EXPECT_EQ(listener->count, 1);

    const list<ZelRep>& scene = *view.GetMainBag()->GetChildren();
    EXPECT_EQ(scene.Count(), 1);
    viewers[1]->UpdateLights(&view);
    viewers[1] = {};
    EXPECT_EQ(scene.Count(), 1) << "the first one's light is there, and nobody adds his own";
    viewers[0]->RemoveViewpoint(&view); // its light stays there
    view.Release();
    for (const int closed : {0, 2}) {
        viewers[closed] = {};
        EXPECT_EQ(scene.Count(), 1) << "there is still light";
    }
}

// A ruler keeps its scale in a window of another size, for which a flight arrives early.
TEST_F(ViewerMotion, MayGetAnotherRulerWhenItArrives)
{
    const auto viewer = Open<ZelViz3DViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(ZelParallel);
    const list<ZelRep>& scene = *view.GetMainBag()->GetChildren();
    const int before = scene.Count();
    viewer->ActivateScalePlane(1, 1, 60, 40, 1, 10, 10);
    int arrivals = 0;
    const ZelSubscription exchange = ZelSubscribe(
        viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) {
            ++arrivals;
            viewer->ActivateScalePlane(1, 2, 60, 40, 1, 10, 10);
        },
        nullptr);
    viewer->AnimateViewpoint({0, 0, 0}, {30, 10, 0}, {0, 40, 10});
    viewer->Resize(220, 120);
    EXPECT_EQ(arrivals, 1);
    EXPECT_EQ(scene.Count(), before + 1);
}

TEST_F(ViewerMotion, GoesForwardsFromTheBeginning)
{
    const auto viewer = Open<ZelViz3DViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.Set({}, {0, 0, -1}, {0, 1, 0});
    ZelVizDuration slow;
    slow.elapsed = 500; // the picture before took half a second
    viewer->SetLastUpdateDuration(&slow);
    const auto target = ZelRef<Zel3DViewpoint>::Take(view.Clone());
    target->SetOrigin({100, 0, 0});
    std::vector<float> way;
    const ZelSubscription steps = ZelSubscribe(
        viewer.Get(), &view, ZelViewpoint::VIEWPOINT_MODIFIED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { way.push_back(view.GetOrigin().x); }, nullptr);
    viewer->AnimateViewpoint(*target);
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    EXPECT_TRUE(std::ranges::is_sorted(way));
    EXPECT_LT(way.at(0), 10);
}

TEST_F(ViewerMotion, DrawsNoMorePicturesThanAScreenShows)
{
    const auto viewer = Open<ZelViz3DViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    const auto target = ZelRef<Zel3DViewpoint>::Take(view.Clone());
    target->SetOrigin({100, 0, 0});
    const auto pictures = ZelRef<Listener>::Take(new Listener(*viewer, ZelVizViewer::VIEWER_UPDATE()));
    const auto start = std::chrono::steady_clock::now();
    viewer->AnimateViewpoint(*target);
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    const std::chrono::duration<double> needed = std::chrono::steady_clock::now() - start;
    constexpr double eventsOfEach = 2, mostInASecond = 120, first = 10;
    EXPECT_LE(pictures->count, eventsOfEach * (mostInASecond * needed.count() + first));
}

// Whatever is asked for while a view moves to another one leads to the same as when it has arrived.
TEST_F(ViewerMotion, CountsWhatIsAskedForOnTheWayFromTheGoal)
{
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 200, 100, 0));
    viewer->SetLocalTransformation(1);
    viewer->Create(desktop.area);
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    Solid solid({1, 2, 3}, 9);
    viewer->AddRep(&solid);
    view.Set({40, 5, 3}, {-1, 0.3f, 0}, {0.2f, 0, 1});
    view.SetFocus(40);
    const zel::View3D start = view.GetView();
    const auto goal = ZelRef<Zel3DViewpoint>::Take(view.Clone());
    goal->Set({0, 0, 70}, {0, 0.2f, -1}, {-1, 0, 0});
    goal->SetFocus(80);
    goal->SetProjectionType(ZelParallel);
    User user(desktop, *viewer);
    user.MoveTo(120, 40);
    user.m_waits = false;

    const struct {
        const char* name;
        std::function<void()> ask;
    } wishes[] = {
        {"the whole scene", [&] { viewer->Reframe(); }},
        {"a sphere",
         [&] {
             viewer->ReframeOn({{3, 2, 1}, 4, 0});
         }},
        {"nearer", [&] { viewer->ZoomIn(); }},
        {"the previous view", [&] { viewer->DisplayPreviousViewpoint(); }},
        {"a standard view",
         [&] {
             ZelUnicodeString front("* front");
             ZelVizApplyStandardCamera(viewer.Get(), front);
         }},
        {"a triangle",
         [&] {
             viewer->AnimateViewpoint({5, 5, 5}, {8, 5, 5}, {5, 9, 5});
         }},
        {"another projection", [&] { view.SetProjectionType(ZelPerspective); }},
        {"another angle", [&] { view.SetAngle(30); }},
        {"another vertical",
         [&] {
             viewer->SetGround({0, 1, 0}, {1, 0, 0});
         }},
        {"another eye",
         [&] {
             view.SetOrigin({50, 0, 7});
         }},
        {"a key", [&] { user.Strike(XK_Up, ShiftMask); }},
        {"the wheel", [&] { user.TurnWheel(1); }},
        {"a click", [&] { user.Press(2), user.Release(2); }},
    };
    setenv("Zel_Phase2_Local_Transfo", "1", 1);
    for (const auto& wish : wishes) {
        SCOPED_TRACE(wish.name);
        zel::View3D ends[2];
        for (const bool isSoon : {false, true}) {
            view.SetView(start);
            ZelSetViewpointAnimationMode(isSoon);
            viewer->AnimateViewpoint(*goal);
            if (!isSoon) EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
            wish.ask();
            EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
            ends[isSoon] = view.GetView();
        }
        EXPECT_LT(ends[0].eye.DistanceTo(ends[1].eye), 1e-3);
        EXPECT_LT((ends[0].sight - ends[1].sight).Norm(), 1e-5);
        EXPECT_LT((ends[0].up - ends[1].up).Norm(), 1e-5);
        EXPECT_NEAR(ends[0].focus, ends[1].focus, 1e-3);
        EXPECT_NEAR(ends[0].angle, ends[1].angle, 1e-4);
        EXPECT_EQ(ends[0].type, ends[1].type);
    }
    unsetenv("Zel_Phase2_Local_Transfo");
    viewer->RemoveRep(&solid);
}

TEST_F(ViewerMotion, WakesAnimationsWhenTheirDelayIsOver)
{
    struct Counted : ZelVisuAnimation {
        explicit Counted(int& ended) : ZelVisuAnimation(0, 0, 1, 200), ended(ended) {}
        ~Counted() override { ++ended; }
        int& ended;
    };
    const auto viewer = Open<ZelViz3DViewer>();
    for (const bool hasApplication : {true, false}) {
        if (!hasApplication) application.reset();
        int ended = 0;
        const auto start = [&] {
            viewer->AddAnimation(ZelRef<ZelVisuAnimationWeakRef>::Take((new Counted(ended))->GetWeakRef()).Get());
        };
        start();
        EXPECT_GT(viewer->AlarmClockForAnimations(), 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(210)); // the application is busy: the first one is late
        start();
        EXPECT_EQ(viewer->AlarmClockForAnimations(), 0); // whoever asks silences nothing
        EXPECT_TRUE(desktop.RunUntil([&] { return ended == 2; })) << hasApplication;
        EXPECT_EQ(viewer->AlarmClockForAnimations(), -1);
    }
}

TEST_F(ViewerMotion, WhatStartsWhileAViewerEndsDoesntLookForIt)
{
    struct Successive : ZelVisuAnimation { // for ever
        explicit Successive(ZelVizViewer& viewer) : ZelVisuAnimation(1, 0, 1, 1), viewer(viewer) {}
        void GoToStep() override { Start(viewer); }
        static void Start(ZelVizViewer& viewer)
        {
            viewer.AddAnimation(ZelRef<ZelVisuAnimationWeakRef>::Take((new Successive(viewer))->GetWeakRef()).Get());
        }
        ZelVizViewer& viewer;
    };
    application.reset();
    auto viewer = Open<ZelVizViewer>();
    const auto window = ZelRef<ZelGraphicWindow>::Share(viewer->GetSupport()); // its alarms ring after that, too
    Successive::Start(*viewer);
    viewer = {};
    desktop.RunFor(20);
}

TEST_F(ViewerMotion, ToursStopAlthoughTheNextFlightStartsWhenOneHasStopped)
{
    const auto viewer = Open<ZelVizViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    const auto fly = [&] { viewer->AnimateViewpoint({0, 0, 0}, {30, 10, 0}, {0, 40, 10}); };
    const ZelSubscription tour = ZelSubscribe(
        viewer.Get(), &view, ZelViewpoint::VIEWPOINT_ANIMATION_STOPED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { fly(); }, nullptr);
    fly();
    viewer->AbortAllAnimations(1);
    EXPECT_FALSE(view.IsAnimated());
    fly(); // others may follow
    EXPECT_TRUE(view.IsAnimated());
    viewer->AbortAllAnimations(1);
}

TEST_F(ViewerMotion, LooksStraightAtATriangle)
{
    const auto viewer = Open<ZelViz3DViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetAngle(30);
    ZelSetViewpointAnimationMode(0);
    viewer->AnimateViewpoint({5, 5, 5}, {8, 5, 5}, {5, 9, 5});
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    ZelMathPoint2Df corner, top;
    const zel::Screen s = viewer->GetSupport()->GetScreen();
    view.ComputePixelFromModel({5, 5, 5}, corner, s.width, s.height, s.density, s.aspect);
    view.ComputePixelFromModel({5, 9, 5}, top, s.width, s.height, s.density, s.aspect);
    EXPECT_NEAR(corner.x, 100, 0.1);
    EXPECT_NEAR(corner.y, 50, 0.1);
    EXPECT_NEAR(top.y, 0, 0.1);
}

// --- Standard views ---

struct Standard {
    const char* name;
    ZelMathVector direction, zenith;
};

void ExpectCameras(const Standard (&expected)[7])
{
    ZelRawCollPV list;
    ASSERT_EQ(ZelVizCreateStandardCameraList3DViewer(list), S_OK);
    ASSERT_EQ(list.Size(), 7);
    EXPECT_EQ(ZelVizCreateStandardCameraList3DViewer(list), E_FAIL); // cameras only go into empty lists
    for (int i = 0; i < 7; ++i) {
        const auto camera = ZelRef<ZelViz3DCamera>::Take(static_cast<ZelViz3DCamera*>(list[i + 1]));
        EXPECT_STREQ(camera->GetName().ConvertToChar(), expected[i].name);
        EXPECT_LT((camera->GetDirection() - ZelMathDirection(expected[i].direction)).Norm(), 1e-6) << expected[i].name;
        EXPECT_LT((camera->GetZenith() - ZelMathDirection(expected[i].zenith)).Norm(), 1e-6) << expected[i].name;
    }
}

TEST(StandardViews, FollowTheSettings)
{
    const TemporaryFolder folder;
    ZelSetSettingFolders(folder.Path().c_str(), nullptr);
    const Standard usual[] = {{"* iso", {-1, -1, -1}, {-1, -1, 2}}, {"* front", {-1, 0, 0}, {0, 0, 1}},
                              {"* back", {1, 0, 0}, {0, 0, 1}},     {"* left", {0, 1, 0}, {0, 0, 1}},
                              {"* right", {0, -1, 0}, {0, 0, 1}},   {"* top", {0, 0, -1}, {-1, 0, 0}},
                              {"* bottom", {0, 0, 1}, {1, 0, 0}}};
    ExpectCameras(usual);

    const auto set = [](const char* repository, const char* key, int value) {
        ZelSettingRepository::GetRepository(repository)->WriteSetting(key, &value, 1);
    };
    set("NamedViews", "FrontView_Sight", 2);
    set("NamedViews", "FrontView_Right", 4);
    set("NamedViews", "FrontView_Up", 0);
    const Standard turned[] = {{"* iso", {-1, -1, -1}, {2, -1, -1}}, {"* front", {0, -1, 0}, {1, 0, 0}},
                               {"* back", {0, 1, 0}, {1, 0, 0}},     {"* left", {0, 0, 1}, {1, 0, 0}},
                               {"* right", {0, 0, -1}, {1, 0, 0}},   {"* top", {-1, 0, 0}, {0, -1, 0}},
                               {"* bottom", {1, 0, 0}, {0, 1, 0}}};
    ExpectCameras(turned);

    set("ZelStandardViewSetting", "Iso_Sight", 13);
    set("ZelStandardViewSetting", "Front_Sight", 99); // no such direction: the usual one
    const Standard other[] = {
        {"* iso", {-1, 1, 1}, {1, -1, 2}}, usual[1], usual[2], usual[3], usual[4], usual[5], usual[6]};
    ExpectCameras(other);

    set("ZelStandardViewSetting", "UseLocalAxis", 0);
    const double first[] = {0, 1, 0}, second[] = {-1, 0, 0}; // a quarter turn about z
    ZelSettingRepository::GetRepository("ZelStandardViewSetting")->WriteSetting("FirstAxis", first, 3);
    ZelSettingRepository::GetRepository("ZelStandardViewSetting")->WriteSetting("SecondAxis", second, 3);
    const Standard local[] = {{"* iso", {-1, -1, 1}, {1, 1, 2}}, {"* front", {0, -1, 0}, {0, 0, 1}},
                              {"* back", {0, 1, 0}, {0, 0, 1}},  {"* left", {-1, 0, 0}, {0, 0, 1}},
                              {"* right", {1, 0, 0}, {0, 0, 1}}, {"* top", {0, 0, -1}, {0, -1, 0}},
                              {"* bottom", {0, 0, 1}, {0, 1, 0}}};
    ExpectCameras(local);
    ZelSetSettingFolders(nullptr, nullptr);
}

TEST_F(ViewerMotion, TurnsToStandardViewsAboutTheTarget)
{
    const auto viewer = Open<ZelViz3DViewer>();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(ZelParallel);
    for (const float distance : {0.01f, 10.f}) { // the unit may be a metre
        view.Set({1 + distance, 2, 3}, {-1, 0, 0}, {0, 0, 1});
        view.SetFocus(distance);
        const float zoom = view.GetZoom();
        ZelSetViewpointAnimationMode(distance == 10);
        ZelUnicodeString top("* top"), front("* front"), none("* none");
        EXPECT_EQ(ZelVizApplyStandardCamera(viewer.Get(), none), S_OK);
        EXPECT_EQ(ZelVizApplyStandardCamera(viewer.Get(), top), S_OK);
        EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
        EXPECT_LT(view.GetOrigin().DistanceTo({1, 2, 3 + distance}), 1e-5 * distance + 1e-6);
        EXPECT_LT((view.GetUpDirection() - ZelMathVectorf(-1, 0, 0)).Norm(), 1e-5);
        EXPECT_FALSE(view.IsPerspective());
        EXPECT_NEAR(view.GetZoom(), zoom, 1e-4 * zoom);
        EXPECT_EQ(ZelVizApplyStandardCamera(viewer.Get(), front), S_OK);
        EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
        EXPECT_LT(view.GetOrigin().DistanceTo({1 + distance, 2, 3}), 1e-5 * distance + 1e-6);
    }

    // A captured view comes back; one of the other kind isn't taken.
    ZelVizCamera* captured = nullptr;
    ASSERT_EQ(ZelVizCreateCameraFromViewer(viewer.Get(), captured), S_OK);
    const auto camera = ZelRef<ZelVizCamera>::Take(captured);
    ZelSetViewpointAnimationMode(0);
    view.Set({}, {0, 1, 0}, {0, 0, 1});
    EXPECT_EQ(ZelVizApplyCameraToViewer(viewer.Get(), camera.Get()), S_OK);
    EXPECT_LT(view.GetOrigin().DistanceTo({11, 2, 3}), 1e-4);
    Solid solid({100, 200, 300}, 9);
    viewer->AddRep(&solid);
    camera->SetReframe(1); // as it looks, but at all that there is
    for (const bool reframe : {false, true}) {
        EXPECT_EQ(ZelVizApplyCameraToViewpoint(&view, camera.Get(), reframe), S_OK);
        EXPECT_EQ(view.GetTarget().DistanceTo({100, 200, 300}) < 1, reframe);
        EXPECT_LT((view.GetSightDirection() - ZelMathVectorf(-1, 0, 0)).Norm(), 1e-5);
    }
    viewer->RemoveRep(&solid);
    EXPECT_EQ(ZelVizApplyCameraToViewpoint(viewer->GetMain2DViewpoint(), camera.Get(), 0), E_FAIL);
    static_cast<ZelViz3DCamera&>(*camera).SetType(ZelCamera2D);
    EXPECT_EQ(ZelVizApplyCameraToViewpoint(viewer->GetMain2DViewpoint(), camera.Get(), 0), E_FAIL);
}

// --- Keys ---

// Who has put a viewer into a window of his own may end it at a key.
struct Father : ZelCommand {
    void AnalyseNotification(ZelCommand*, ZelNotification* notification) override
    {
        const auto& key = static_cast<ZelKeybdEvent&>(*notification);
        if (key._type == ZelKeybdPress) keys.push_back(key._keyCode);
        if (key._keyCode == ZelKeybdEscape) viewer = {};
    }
    ZelRef<ZelVizViewer> viewer;
    std::vector<unsigned int> keys;
};

TEST_F(ViewerMotion, HandsOnTheKeysThatMoveIt)
{
    for (const bool is3D : {true, false}) {
        const auto father = ZelRef<Father>::Take(new Father);
        using Any = ZelRef<ZelVizViewer>;
        father->viewer =
            is3D ? Any::Share(Open<ZelViz3DWebViewer>().Get()) : Any::Share(Open<ZelViz2DWebViewer>().Get());
        father->viewer->SetFather(father.Get());
        ZelViewpoint& view = *father->viewer->GetMainViewpoint();
        EXPECT_EQ(view.Is3D(), is3D);
        int changes = 0;
        const ZelSubscription steps = ZelSubscribe(
            father->viewer.Get(), &view, ZelViewpoint::VIEWPOINT_MODIFIED(),
            [&](const char*, void*, ZelNotification*, void*, ZelCallback) { ++changes; }, nullptr);
        User user(desktop, *father->viewer);
        user.Strike(XK_Left, ControlMask);
        EXPECT_GT(changes, 0) << is3D;
        user.Strike(XK_Escape);
        EXPECT_EQ(father->keys, (std::vector<unsigned int>{ZelKeybdLeft, ZelKeybdEscape}));
        EXPECT_FALSE(father->viewer);
    }
}

// --- Drawings ---

TEST_F(ViewerMotion, FramesPartsOfADrawing)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    Drawing drawing(0, 40, 0, 20);
    viewer->AddRep(&drawing);
    constexpr double border = 0.41; // a pixel, for the lines along it
    for (const int animated : {0, 1}) {
        ZelSetViewpointAnimationMode(animated);
        viewer->ReframeAllViewpoints();
        float left, right, bottom, top;
        viewer->GetViewport(left, right, bottom, top);
        EXPECT_NEAR(left, 0, border);
        EXPECT_NEAR(top, 20, border);
        ZelUnicodeString name("* top-right");
        EXPECT_EQ(ZelVizApplyStandardCamera(viewer.Get(), name), S_OK);
        EXPECT_TRUE(desktop.RunUntil([&] { return !viewer->GetMain2DViewpoint()->IsAnimated(); }));
        viewer->GetViewport(left, right, bottom, top);
        EXPECT_NEAR(left, 20, 1e-3);
        EXPECT_NEAR(right, 40, 1e-3);
        EXPECT_NEAR(bottom, 10, 1e-3);
    }
    const ZelMathPoint2Df pixel = viewer->GetPixelCoordinates({20, 20});
    EXPECT_NEAR(pixel.x, 0, 0.1);
    EXPECT_NEAR(pixel.y, 0, 0.1);
    viewer->RemoveRep(&drawing);
}

TEST_F(ViewerMotion, FramesADrawingInOneStep)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    Drawing drawing(0, 40, 0, 20);
    viewer->AddRep(&drawing);
    ZelSetViewpointAnimationMode(0);
    Zel2DViewpoint& view = *viewer->GetMain2DViewpoint();
    viewer->Reframe();
    view.SetZoom(5 * view.GetZoom());
    const float before = view.GetZoom();
    int steps = 0;
    const ZelSubscription told = ZelSubscribe(
        viewer.Get(), &view, ZelViewpoint::VIEWPOINT_MODIFIED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { ++steps; }, nullptr);
    viewer->Reframe();
    EXPECT_EQ(steps, 1);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(view.GetZoom(), before);
    viewer->RemoveRep(&drawing);
}

TEST_F(ViewerMotion, FramesADrawingAgainWithoutAnotherPageInTheHistory)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    ZelSetViewpointAnimationMode(0);
    Zel2DViewpoint& view = *viewer->GetMain2DViewpoint();
    for (const auto type : {ZelZoomMillimetres, ZelZoomHalfSides})
        for (const float width : {11.f, 23.f, 35.f, 47.f, 59.f, 110.f}) {
            Drawing drawing(-60, width - 60, -20, 20);
            viewer->AddRep(&drawing);
            view.SetZoomType(type);
            view.SetZoom(width);
            for (int i = 0; i < 4; ++i) viewer->Reframe(); // whose last digits are the same
            viewer->DisplayPreviousViewpoint();
            EXPECT_EQ(view.GetZoom(), width) << type;
            viewer->RemoveRep(&drawing);
        }
}

TEST_F(ViewerMotion, MarksAPartInTheWindowWhereTheUserWorks)
{
    const auto viewer = Open<ZelViz2DWebViewer>(), other = Open<ZelViz2DWebViewer>();
    Zel2DViewpoint& view = *viewer->GetMain2DViewpoint();
    view.AddRef(); // the other window's
    other->AddViewpoint(&view, ZelForegroundPlacement);
    const auto pictures =
        ZelRef<Listener>::Take(new Listener(*viewer->GetSupport(), ZelGraphicWindow::GRAPHICWINDOW_SWAP()));
    User user(desktop, *viewer);
    user.Hold(ShiftMask);
    user.MoveTo(50, 50);
    user.Press(2);
    user.MoveTo(60, 60);
    const int before = pictures->count;
    user.MoveTo(70, 80);
    EXPECT_GT(pictures->count, before);
    user.Release(2);
    other->RemoveViewpoint(&view);
    view.Release();
}

TEST_F(ViewerMotion, KeepsTheViewOfTheDrawingInUseAsACamera)
{
    const auto viewer = Open<ZelViz2DViewer>();
    ZelSetViewpointAnimationMode(0);
    Zel2DViewpoint& other = *new Zel2DViewpoint({1000, 7}, 3);
    viewer->AddViewpoint(&other, ZelForegroundPlacement);
    viewer->SetMainViewpoint(&other);
    ZelVizCamera* captured = nullptr;
    ASSERT_EQ(ZelVizCreateCameraFromViewer(viewer.Get(), captured), S_OK);
    const auto camera = ZelRef<ZelVizCamera>::Take(captured);
    other.SetOrigin({1100, 70});
    EXPECT_EQ(ZelVizApplyCameraToViewer(viewer.Get(), camera.Get()), S_OK);
    EXPECT_EQ(other.GetOrigin().x, 1000);
    EXPECT_EQ(other.GetZoom(), 3);
}

// An application may move several at once.
TEST_F(ViewerMotion, LeadsBackToWhereTheDrawingInUseWas)
{
    const auto viewer = Open<ZelViz2DViewer>();
    Zel2DViewpoint &own = *viewer->GetMain2DViewpoint(), &other = *new Zel2DViewpoint;
    viewer->AddViewpoint(&other, ZelForegroundPlacement);
    viewer->SetMainViewpoint(&other);
    viewer->Draw();
    desktop.Settle(); // histories begin with the first picture
    for (const float zoom : {70.f, 80.f}) other.SetZoom(zoom);
    viewer->SetMainViewpoint(&own);

    own.SetZoom(10);
    own.StartAnimation(nullptr);
    other.StartAnimation(nullptr);
    other.StopAnimation(nullptr);
    for (const float zoom : {10.1f, 10.2f, 10.3f}) own.SetZoom(zoom);
    own.StopAnimation(nullptr);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(own.GetZoom(), 10);

    const float sag = viewer->GetSupport()->GetModelSag();
    own.StartAnimation(nullptr);
    EXPECT_GT(viewer->GetSupport()->GetModelSag(), sag);
    viewer->SetMainViewpoint(&other); // nobody would hear its end any more
    own.StopAnimation(nullptr);
    EXPECT_EQ(viewer->GetSupport()->GetModelSag(), sag);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(other.GetZoom(), 70);

    other.StartAnimation(nullptr); // and goes on, as a scene on a turntable does
    viewer->SetMainViewpoint(&own);
    own.SetZoom(20);
    viewer->DisplayPreviousViewpoint();
    viewer->DisplayNextViewpoint();
    EXPECT_EQ(own.GetZoom(), 20);
    own.SetZoom(30);
    other.StopAnimation(nullptr);
    own.SetZoom(40);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(own.GetZoom(), 30);

    const auto goal = ZelRef<Zel2DViewpoint>::Take(other.Clone());
    goal->SetZoom(50);
    auto* const flight = new ZelVisu2DViewpointAnimation(1, &other, goal.Get());
    viewer->AddAnimation(ZelRef<ZelVisuAnimationWeakRef>::Take(flight->GetWeakRef()).Get());
    const ZelSubscription fitting = ZelSubscribe(
        viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_MAINVIEWPOINT_CHANGED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { other.SetZoom(60); }, nullptr);
    viewer->SetMainViewpoint(&other);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(other.GetZoom(), 50) << "as it was chosen, before the application fitted it";

    viewer->RemoveViewpoint(&other);
    other.Release();
    for (const float zoom : {2.f, 3.f}) own.SetZoom(zoom);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(own.GetZoom(), 2);
}

// Its window never leaves them, but what was asked for counts.
TEST_F(ViewerMotion, GoesOnWithDrawingsThatWereSentPastTheirBounds)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    Zel2DViewpoint &view = *viewer->GetMain2DViewpoint(), &other = *new Zel2DViewpoint;
    viewer->AddViewpoint(&other, ZelForegroundPlacement);
    view.SetTranslationBounds(0, 100, 0, 100);
    const ZelMathPoint2Df detail{80, 80};
    const std::function<void()> ways[] = {
        [&] { view.SetZoom(9), view.SetOrigin(detail); },
        [&] { view.SetOrigin(detail), view.SetZoom(9); },
        [&] {
            view.BeginModification();
            view.SetOrigin(detail);
            view.SetZoom(9);
            view.EndModification(1);
        },
    };
    for (const auto& go : ways) {
        viewer->ReframeOn(0, 100, 0, 100);
        go();
        EXPECT_EQ(view.GetOrigin(), detail) << &go - ways;
    }

    User user(desktop, *viewer);
    const auto drag = [&](std::initializer_list<int> places) {
        user.MoveTo(0, 50);
        user.Press(2);
        for (const int x : places) user.MoveTo(x, 50);
        user.Release(2);
    };
    struct Ruler : ZelEventSubscriber {
        explicit Ruler(ZelViz2DViewer& viewer) : m_viewer(viewer)
        {
            AddCallback(viewer.GetMain2DViewpoint(), ZelViewpoint::VIEWPOINT_MODIFIED(), &Ruler::Follow);
        }
        void Follow(const char*, void*, ZelNotification*, void*, ZelCallback)
        {
            float bottom, top;
            m_viewer.GetViewport(left, right, bottom, top);
            told = m_viewer.GetMain2DViewpoint()->GetOrigin();
        }
        ZelViz2DViewer& m_viewer;
        float left = 0, right = 0;
        ZelMathPoint2Df told;
    } ruler(*viewer);
    drag({-9000, 0});
    EXPECT_NEAR(view.GetOrigin().x, 80, 1e-2) << "back the way it went";
    drag({-9000});
    const float end = view.GetOrigin().x;
    EXPECT_GT(end, 80);
    EXPECT_LT(end, 100);
    EXPECT_EQ(ruler.told, view.GetOrigin());
    EXPECT_NEAR(ruler.right, 100, 1e-3);
    viewer->SetMainViewpoint(&other);
    viewer->SetMainViewpoint(&view);
    viewer->DisplayPreviousViewpoint();
    EXPECT_NEAR(view.GetOrigin().x, 80, 1e-2);
    viewer->DisplayNextViewpoint();
    drag({1});
    EXPECT_LT(view.GetOrigin().x, end) << "the next drag takes hold of what is seen";
}

TEST_F(ViewerMotion, BeginsHistoriesWithWhatHasBeenSeen)
{
    const auto viewer = Open<ZelViz2DViewer>(), beside = Open<ZelViz2DViewer>();
    Drawing drawing(5000, 5200, 10, 80);
    auto& sheet = *new Zel2DViewpoint;
    sheet.AddRep(&drawing);
    viewer->AddViewpoint(&sheet, ZelForegroundPlacement);
    viewer->SetMainViewpoint(&sheet);
    sheet.SetZoom(3);
    viewer->Reframe();
    EXPECT_FALSE(viewer->IsPreviousViewpoint());
    auto& unplaced = *new Zel2DViewpoint;
    viewer->AddViewpoint(&unplaced, ZelForegroundPlacement);
    viewer->SetMainViewpoint(&unplaced);
    desktop.Settle();
    viewer->ZoomIn();
    EXPECT_TRUE(viewer->IsPreviousViewpoint());
    viewer->RemoveViewpoint(&unplaced);
    unplaced.Release();
    viewer->SetMainViewpoint(&sheet);

    const ZelMathPoint2Df start = sheet.GetOrigin();
    const auto goal = ZelRef<Zel2DViewpoint>::Take(sheet.Clone());
    goal->SetOrigin({0, 0});
    auto* const flight = new ZelVisu2DViewpointAnimation(100, &sheet, goal.Get());
    viewer->AddAnimation(ZelRef<ZelVisuAnimationWeakRef>::Take(flight->GetWeakRef()).Get());
    const auto flyOn = [&] {
        const ZelMathPoint2Df here = sheet.GetOrigin();
        EXPECT_TRUE(desktop.RunUntil([&] { return sheet.GetOrigin() != here; }));
        EXPECT_TRUE(sheet.IsOnItsWay() && sheet.IsAnimated()) << "another window only looks on";
    };
    flyOn();
    sheet.AddRef();
    beside->AddViewpoint(&sheet, ZelForegroundPlacement);
    beside->SetMainViewpoint(&sheet);
    flyOn();
    beside->RemoveViewpoint(&sheet);
    sheet.Release();
    flyOn();
    sheet.Arrive();
    EXPECT_FALSE(sheet.IsAnimated());
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(sheet.GetOrigin(), start) << "nobody has asked for what lies on the way";
    sheet.RemoveRep(&drawing);
    viewer->RemoveViewpoint(&sheet);
    sheet.Release();
}

TEST_F(ViewerMotion, ZoomsAboutWhatIsShownOfADrawingWithinBounds)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    Zel2DViewpoint& view = *viewer->GetMain2DViewpoint();
    User user(desktop, *viewer);
    user.MoveTo(100, 50);
    const auto push = [&](float way) {
        Zel4x4Matrix motion(ZelMathVectorf(way, 0, 0));
        viewer->GetSupport()->HandleSpaceEvent(motion, 0, 0, 1);
    };
    const struct {
        const char* what;
        std::function<void()> act; // leads to the bounds, or past them
    } cases[] = {
        {"the wheel shows all", [&] { user.Hold(ControlMask), user.TurnWheel(-30), user.TurnWheel(10), user.Hold(0); }},
        {"the wheel scrolls", [&] { user.TurnWheel(90); }},
        {"keys",
         [&] {
             for (int i = 0; i < 90; ++i) user.Strike(XK_Right, ControlMask);
         }},
        {"a drag", [&] { user.Press(2), user.MoveTo(-9000, 50), user.Release(2); }},
        {"a 3D mouse",
         [&] {
             for (const float way : {-9000.f, 0.f}) push(way);
         }},
        {"a window that was larger", [&] { viewer->Resize(3000, 3000), viewer->Resize(200, 100); }},
        {"without a word",
         [&] {
             view.BeginModification(), view.SetOrigin({9000, 50}), view.EndModification(0);
         }},
    };
    for (const auto& [what, act] : cases) {
        view.SetTranslationBounds(0, 100, 0, 100);
        view.SetZoom(2);
        view.SetOrigin({70, 60});
        act();
        const ZelMathPoint2Df shown = view.GetOrigin();
        viewer->ZoomIn();
        EXPECT_EQ(view.GetOrigin(), shown) << what;
        view.SetZoom(view.GetZoom() * 2); // as applications do
        EXPECT_EQ(view.GetOrigin(), shown) << what;
    }
    view.SetZoomBounds(1, view.GetZoom());
    const auto news = ZelRef<Listener>::Take(new Listener(view, ZelViewpoint::VIEWPOINT_MODIFIED()));
    viewer->ZoomIn();
    EXPECT_EQ(news->count, 0) << "at its limit";
    for (int i = 0; i < 9; ++i) push(-50);
    const float end = view.GetOrigin().x;
    push(5);
    EXPECT_NE(view.GetOrigin().x, end) << "it comes back at once";
    push(0);
}

TEST_F(ViewerMotion, KeepsADrawingWithinBoundsForEachWindowByItself)
{
    const auto small = Open<ZelViz2DViewer>(), large = Open<ZelViz2DViewer>();
    large->Resize(600, 600);
    const auto view = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint);
    view->SetTranslationBounds(-30, 30, -30, 30);
    for (const auto& viewer : {small, large}) {
        view->AddRef();
        viewer->AddViewpoint(view.Get(), ZelForegroundPlacement);
        viewer->SetMainViewpoint(view.Get());
    }
    desktop.Settle();
    const zel::Screen window = small->GetSupport()->GetScreen();
    const auto getMiddle = [&] {
        ZelMathPoint2Df middle;
        view->ComputeModelFromPixel(100, 50, middle.x, middle.y, window.width, window.height, window.density,
                                    window.aspect);
        return middle;
    };
    view->Step({-9000, 0}, 1, window);
    const ZelMathPoint2Df end = getMiddle();
    EXPECT_GT(end.x, 1);
    User(desktop, *large).MoveTo(300, 300); // which looks for what lies there
    EXPECT_EQ(getMiddle(), end);
    const auto detail = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(*view));
    small->DisplayPreviousViewpoint();
    EXPECT_EQ(getMiddle(), ZelMathPoint2Df());
    small->AnimateViewpoint(*detail);
    EXPECT_LT(getMiddle().x, end.x);
    EXPECT_TRUE(desktop.RunUntil([&] { return getMiddle() == end; })) << "a journey there";
}

TEST_F(ViewerMotion, DoesWhatWasChosenForOneDrag)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    const Zel2DViewpoint& view = *viewer->GetMain2DViewpoint();
    const auto ended =
        ZelRef<Listener>::Take(new Listener(*viewer, ZelViz2DWebViewer::NAVIGATION_VIEWPOINT_ACTION_ENDED()));
    User user(desktop, *viewer);
    viewer->SetViewpointManipulation(ZelViz2DWebViewer::Zoom);
    viewer->SetViewpointManipulation(ZelViz2DWebViewer::Pan); // in its place
    const float zoom = view.GetZoom();
    Zel2DViewpoint& other = *new Zel2DViewpoint;
    viewer->AddViewpoint(&other, ZelForegroundPlacement);
    for (const int drag : {0, 1, 2}) {
        if (drag == 2) { // chosen for a view that isn't in use any more
            viewer->SetViewpointManipulation(ZelViz2DWebViewer::Pan);
            viewer->SetMainViewpoint(&other);
        }
        const ZelMathPoint2Df before = view.GetOrigin();
        user.MoveTo(50, 51);
        user.Press(1);
        user.MoveTo(70, 51);
        user.MoveTo(90, 51);
        user.Release(1);
        EXPECT_EQ(view.GetOrigin() == before, drag > 0);
        EXPECT_EQ(ended->count, 1);
    }
    EXPECT_EQ(view.GetZoom(), zoom);

    auto* const own =
        new Zel2DIndicator(viewer.Get(), "Own", other, Zel2DIndicator::Translation, Zel2DIndicator::Translation);
    viewer->SetViewpointManipulation(ZelViz2DWebViewer::Pan);
    viewer->SetIndicator(own, ZelForegroundPlacement); // in its place
    viewer->SetViewpointManipulation(ZelViz2DWebViewer::Zoom);
    viewer->SetViewpointManipulation(ZelViz2DWebViewer::NoManipulation);
    EXPECT_EQ(viewer->SetIndicator(nullptr, ZelForegroundPlacement), own);
    own->Destroy();
}

// Whoever hears that a drag is over, or a flight, may close the window.
TEST_F(ViewerMotion, MayEndWithItsViewerWhenItIsCutShort)
{
    const auto check = [&](auto viewer, const char* ended, const auto& choose, const auto& cut) {
        User user(desktop, *viewer);
        choose(*viewer);
        user.MoveTo(50, 50);
        user.Press(1);
        user.MoveTo(70, 50);
        const ZelSubscription close = ZelSubscribe(
            viewer.Get(), viewer.Get(), ended,
            [&](const char*, void*, ZelNotification*, void*, ZelCallback) { viewer = {}; }, nullptr);
        cut(*viewer);
        EXPECT_FALSE(viewer);
    };
    const auto takeClicks = [](ZelVizViewer& viewer) { viewer.SetForegroundIndicator(nullptr); };
    const auto pan = [](ZelViz2DWebViewer& viewer) { viewer.SetViewpointManipulation(ZelViz2DWebViewer::Pan); };
    const auto pan3D = [](ZelViz3DViewer& viewer) { viewer.StartViewpointManipulation(ZelPanViewpoint); };
    check(Open<ZelViz2DWebViewer>(), ZelViz2DWebViewer::NAVIGATION_VIEWPOINT_ACTION_ENDED(), pan, takeClicks);
    check(Open<ZelViz2DWebViewer>(), ZelViz2DWebViewer::NAVIGATION_VIEWPOINT_ACTION_ENDED(), pan, pan);
    check(Open<ZelViz3DViewer>(), ZelViz3DViewer::NAVIGATION_VIEWPOINT_ACTION_ENDED(), pan3D, takeClicks);
    const auto measure = [](ZelViz3DViewer& viewer) { // the ruler ends a flight
        viewer.GetMain3DViewpoint()->SetProjectionType(ZelParallel);
        viewer.AnimateViewpoint({0, 0, 0}, {30, 10, 0}, {0, 40, 10});
        viewer.ActivateScalePlane(1, 1, 100, 100, 0, 10, 10);
    };
    check(Open<ZelViz3DViewer>(), ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION(), pan3D, measure);
    unsigned char reframes = 0;
    const auto frame = [&](ZelViz3DViewer& viewer) { // so does a camera
        viewer.AnimateViewpoint({0, 0, 0}, {30, 10, 0}, {0, 40, 10});
        ZelVizCamera* camera = nullptr;
        ZelVizCreateCameraFromViewer(&viewer, camera);
        const auto kept = ZelRef<ZelVizCamera>::Take(camera);
        camera->SetReframe(1);
        ZelVizApplyCameraToViewpoint(viewer.GetMain3DViewpoint(), camera, reframes);
    };
    for (reframes = 0; reframes < 2; ++reframes)
        check(Open<ZelViz3DViewer>(), ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION(), pan3D, frame);
}

TEST_F(ViewerMotion, MayEndWithItsViewerWhenItsEditorIsTakenOut)
{
    using Viewer = ZelViz3DWebViewer;
    const std::function<void(Viewer&)> ways[] = {
        [](Viewer& viewer) { viewer.GetMouseDevice()->SetViewpointEditor(nullptr); },
        [](Viewer& viewer) { viewer.SetDefault2DViewpointEditor(nullptr); }};
    for (const auto& takeOut : ways) {
        auto viewer = Open<Viewer>();
        viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
        User user(desktop, *viewer);
        user.MoveTo(50, 50);
        user.Press(2);
        user.MoveTo(70, 50);
        const ZelSubscription close = ZelSubscribe(
            viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION(),
            [&](const char*, void*, ZelNotification*, void*, ZelCallback) { viewer = {}; }, nullptr);
        takeOut(*viewer);
        EXPECT_FALSE(viewer);
    }
}

TEST_F(ViewerMotion, LosesTheViewThatItLaysOverAPlane)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    auto* const view = new Zel3DViewpoint;
    viewer->AddViewpoint(view, ZelForegroundPlacement);
    viewer->SetMainViewpoint(view);
    viewer->AnimateViewpoint({0, 0, 0}, {30, 10, 0}, {0, 40, 10});
    bool isThere = true;
    const ZelSubscription arrived = ZelSubscribe(
        viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) {
            if (!std::exchange(isThere, false)) return;
            viewer->RemoveViewpoint(view);
            view->Release();
        },
        nullptr);
    viewer->SetPlane(ZelMathPlane());
    EXPECT_FALSE(isThere);
}

TEST_F(ViewerMotion, KeepsThe3DViewOverThePlaneOfTheDrawing)
{
    const auto viewer = Open<ZelViz2DWebViewer>();
    viewer->SetPlane(ZelMathPlane(ZelMathPoint(0, 0, 7), ZelMathVector(0, 1, 0), ZelMathVector(0, 0, 1)));
    viewer->SetPlane(ZelMathPlane(ZelMathPoint(1, 0, 0), ZelMathVector(0, 1, 0), ZelMathVector(0, 0, 1)));
    viewer->ReframeOn(-3, 5, 2, 6);
    // A point of the drawing and its place on the plane stand at the same pixel, also in a window of another size and
    // in a part of it.
    const struct {
        float width, height;
        ZelViewpointZoomType zoom;
        ZelViewpoint::Rectangle part;
    } windows[] = {{300, 200, ZelZoomMillimetres, {}},
                   {400, 150, ZelZoomMillimetres, {}},
                   {400, 150, ZelZoomHalfHeight, {50, 20, 200, 60}}};
    for (const auto& [width, height, zoom, part] : windows) {
        static_cast<ZelGraphicWindow*>(viewer->GetSupport())->ResizeWindow(width, height);
        viewer->GetMain3DViewpoint()->SetStretchRectangle(part);
        viewer->GetMain2DViewpoint()->SetStretchRectangle(part);
        viewer->GetMain2DViewpoint()->SetZoomType(zoom);
        const zel::Screen s = viewer->GetSupport()->GetScreen();
        for (const ZelMathPoint2Df& point : {ZelMathPoint2Df(-3, 2), ZelMathPoint2Df(1, 4), ZelMathPoint2Df(5, 3)}) {
            ZelMathPoint2Df pixel;
            viewer->GetMain3DViewpoint()->ComputePixelFromModel({1, point.x, point.y}, pixel, s.width, s.height,
                                                                s.density, s.aspect);
            const ZelMathPoint2Df drawn = viewer->GetPixelCoordinates(point);
            EXPECT_NEAR(pixel.x, drawn.x, 0.1) << width << " " << part.width;
            EXPECT_NEAR(pixel.y, drawn.y, 0.1) << width << " " << part.width;
        }
    }
    EXPECT_EQ(ZelGetWebViewerByName("Viewer"), viewer.Get());
    EXPECT_EQ(ZelGetWebViewerByName("Another"), nullptr);
}
}
