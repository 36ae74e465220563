// Viewers with real windows: their ends in any order, lights, motion, and the picture of a scene.
#include "examples/viewer/SampleAssembly.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelGWFrames.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/hiddenlines/ZelComputeHardHLR.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/Zel3DViewpointRep.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewers/ZelVisuRotatePerfo.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisu3DViewpointAnimation.h"
#include "platform/commands/ZelCleaner.h"

#include <algorithm>
#include <array>
#include <functional>
#include <random>
#include <set>
#include <tuple>

#include <gtest/gtest.h>

#include "tests/support/User.h" // X after the others: it defines common words

#include <Xm/Label.h>

namespace {
using Viewer = ZelRef<ZelViz3DViewer>;

// Runs something once, inside an event.
class Reaction : public ZelEventSubscriber {
public:
    Reaction(ZelBaseUnknown* publisher, const char* event, std::function<void()> react) : m_react(std::move(react))
    {
        m_subscription = AddCallback(publisher, event, &Reaction::OnEvent);
    }
    bool HasRun() const { return !m_react; }

private:
    void OnEvent(const char*, void*, ZelNotification*, void*, ZelCallback)
    {
        if (const std::function<void()> react = std::exchange(m_react, nullptr)) react();
    }
    std::function<void()> m_react;
    ZelSubscription m_subscription;
};

class Viewers : public testing::Test {
protected:
    Viewer Open(int width = 120, int height = 90)
    {
        auto viewer = Viewer::Take(new ZelViz3DViewer("Viewer", width, height, 0));
        viewer->SetLocalTransformation(1);
        viewer->Create(desktop.area);
        desktop.Settle();
        return viewer;
    }
    Desktop desktop;
};

// Listeners place things on the overlay, whichever of the two events they wait for.
TEST_F(Viewers, TellTheirNewSizeWhenWindowAndOverlayHaveIt)
{
    const Viewer viewer = Open();
    ZelBaseUnknown* const publishers[] = {viewer->GetSupport(), viewer->GetOverlayViewpoint()};
    const char* const events[] = {ZelGraphicWindow::GRAPHICWINDOW_RESIZE(), ZelViewpoint::VIEWPOINT_MODIFIED()};
    for (int i = 0; i < 2; ++i) {
        ZelMathPointf corner, farPoint;
        const auto told = ZelRef<Reaction>::Take(new Reaction(publishers[i], events[i], [&] {
            viewer->GetViewpointCoordinatesFromPixel(corner, farPoint, *viewer->GetOverlayViewpoint(), 0, 0);
        }));
        const float height = i ? 60 : 80;
        viewer->Resize(100, height);
        EXPECT_TRUE(told->HasRun());
        EXPECT_NEAR(corner.x, 0, 1e-3);
        EXPECT_NEAR(corner.y, height, 1e-3);
    }
}

// As for a text that is edited in place.
TEST_F(Viewers, KeepTheirSizeUnderAWidgetOfTheApplication)
{
    const Viewer viewer = Open();
    const auto expectSize = [&] {
        desktop.Settle();
        float width = 0, height = 0;
        viewer->GetGraphicSize(&width, &height);
        EXPECT_EQ(width, 120);
        EXPECT_EQ(height, 90);
    };
    const Widget label = XmCreateLabel(viewer->GetSupport()->GetWidget(), const_cast<char*>("label"), nullptr, 0);
    XtManageChild(label);
    expectSize();
    XtDestroyWidget(label);
    expectSize();
}

// Each listener does to the other viewer what was done to this one.
TEST_F(Viewers, ComeToRestWhenTheyFollowEachOther)
{
    const Viewer a = Open(), b = Open();
    int events = 0;
    struct Follower : ZelEventSubscriber {
        Follower(ZelVizViewer& leader, const char* event, std::function<void()> follow) : m_follow(std::move(follow))
        {
            AddCallback(&leader, event, &Follower::Follow);
        }
        void Follow(const char*, void*, ZelNotification*, void*, ZelCallback) { m_follow(); }
        std::function<void()> m_follow;
    };
    using Copy = void (*)(ZelViz3DViewer&, ZelViz3DViewer&);
    const struct {
        const char* event;
        Copy copy;
        void (*change)(ZelViz3DViewer&);
    } cases[] = {
        {ZelVizViewer::VIEWER_VIEWMODE_CHANGED(),
         [](ZelViz3DViewer& from, ZelViz3DViewer& to) {
             to.SetViewMode(ZelViewMaterials, from.ViewMode(ZelViewMaterials));
         },
         [](ZelViz3DViewer& viewer) { viewer.SetViewMode(ZelViewMaterials, !viewer.ViewMode(ZelViewMaterials)); }},
        {ZelVizViewer::VIEWER_BACKGROUND_CHANGED(),
         [](ZelViz3DViewer& from, ZelViz3DViewer& to) {
             to.SetInfiniteEnvironment(
                 ZelRef<ZelVisInfiniteEnvironment>::Take(from.GetCloneOfInfiniteEnvironment()).Get());
         },
         [](ZelViz3DViewer& viewer) { viewer.SetInfiniteEnvironment("Summer"); }},
        {ZelVizViewer::VIEWER_BACKGROUND_CHANGED(), // which the surroundings of the other one hide
         [](ZelViz3DViewer& from, ZelViz3DViewer& to) {
             float r = 0, g = 0, b = 0;
             from.GetBackgroundColor(&r, &g, &b);
             to.SetBackgroundColor(r, g, b, 0);
         },
         [](ZelViz3DViewer& viewer) { viewer.SetInfiniteEnvironment("LightBlue"); }},
        {ZelVizViewer::VIEWER_BACKGROUND_CHANGED(),
         [](ZelViz3DViewer& from, ZelViz3DViewer& to) {
             float r = 0, g = 0, b = 0;
             from.GetBackgroundColor(&r, &g, &b);
             to.SetBackgroundColor(r, g, b, 0);
             to.SetInfiniteEnvironment(from.GetInfiniteEnvironmentRootName());
         },
         [](ZelViz3DViewer& viewer) { viewer.SetBackgroundColor(0.5f, 0.25f, 0.125f, 0); }},
        {ZelViz3DViewer::NAVIGATION_GROUND_CHANGE(),
         [](ZelViz3DViewer& from, ZelViz3DViewer& to) { to.SetGround(from.GetVertical(), from.GetNorth()); },
         [](ZelViz3DViewer& viewer) {
             viewer.SetGround({0, 1, 0}, {1, 0, 0});
         }},
        {ZelViz3DViewer::NAVIGATION_WALK_ACTIVATED(),
         [](ZelViz3DViewer& from, ZelViz3DViewer& to) { to.SetNavigationStyle(from.GetNavigationStyle()); },
         [](ZelViz3DViewer& viewer) { viewer.SetNavigationStyle(ZelViz3DViewer::Walk); }},
    };
    for (const auto& [event, copy, change] : cases) {
        events = 0;
        const auto follow = [&](ZelViz3DViewer& from, ZelViz3DViewer& to) {
            return [&events, &from, &to, copy = copy] {
                ASSERT_LT(++events, 6);
                copy(from, to);
            };
        };
        Follower first(*a, event, follow(*a, *b)), second(*b, event, follow(*b, *a));
        change(*a);
        EXPECT_GE(events, 2) << event;
    }
}

// The window keeps its picture, for callbacks, when it is exposed, and below highlights.
TEST_F(Viewers, TheCurrentViewerTellsWhatItsSceneShows)
{
    constexpr unsigned int face = 0x123456FF;
    static const auto grab = [] {
        const auto picture = ZelRef<ZelPixelImage>::Take(
            ZelVizViewer::GetCurrentViewer()->GetSupport()->GrabPixelImage(0, 0, 120, 90, nullptr, 0));
        return std::vector(picture->GetPixelsToRead(), picture->GetPixelsToRead() + 4 * 120 * 90);
    };
    const auto identify = [](ZelRep*, ZelGraphicPrimitive* primitive, Zel4x4Matrix*, void* grabbed) {
        if (auto& picture = *static_cast<std::vector<unsigned char>*>(grabbed); picture.empty()) picture = grab();
        return primitive->IsAKindOf(Zel3DBoundingGP::MetaObject()) ? face : ZelHardHLRCullingRender::NotRecorded;
    };
    const Viewer viewer = Open();
    Zel3DBagRep* const scene = MakeSampleAssembly(1);
    auto* const box = new Zel3DCuboidRep({0, 0, 0}, {40, 0, 0}, {0, 40, 0}, {0, 0, 40}, ZelColorWhite);
    scene->AddChild(*box);
    viewer->AddRep(scene);
    viewer->SetAntiAliasingMode(4);
    viewer->ActivateSprites(1);
    viewer->Reframe();
    viewer->Draw();
    desktop.Settle();

    ZelVizViewer::SetCurrentViewer(viewer.Get());
    ZelRepPath path(viewer->GetMain3DViewpoint());
    path.AddRep(scene, 0);
    path.AddRep(box, 0);
    const auto highlight = [&] {
        viewer->DrawElement(path);
        const auto picture = grab();
        viewer->UndrawElement(path);
        desktop.Settle();
        return picture;
    };
    const auto highlighted = highlight(), shown = grab();
    std::vector<unsigned char> shownMeanwhile;
    ZelComputeHardHLR computation(viewer->GetMain3DViewpoint(), &shownMeanwhile, nullptr);
    computation.SetTransparencyMode(0); // glass hides, too
    computation.Compute(1, 0, identify);
    EXPECT_TRUE(shownMeanwhile == shown);
    EXPECT_TRUE(grab() == shown);
    EXPECT_TRUE(highlight() == highlighted);
    float *depths, width, height;
    unsigned char* colors;
    void** entries;
    int *opcodes, count, seen = 0, wrong = 0;
    computation.GetResult(&depths, &colors, &entries, &opcodes, &count);
    ZelComputeHardHLR::GetWidthAndHeight(width, height);
    ASSERT_TRUE(depths && colors);
    for (int i = 0; i < int(width * height); ++i) {
        const int color = colors[4 * i] << 16 | colors[4 * i + 1] << 8 | colors[4 * i + 2];
        seen += color == 0x123456;
        wrong += (color != 0) != (depths[i] < 1) || (color != 0 && color != 0x123456);
    }
    EXPECT_GT(seen, 500);
    EXPECT_EQ(wrong, 0);
    viewer->RemoveRep(scene);
    scene->Destroy();
}

TEST_F(Viewers, DrawOnceAViewpointHasEndedAndHearOfNoChangeOfIt)
{
    const Viewer viewer = Open();
    auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    viewer->AddViewpoint(viewpoint.Get(), ZelForegroundPlacement);
    viewer->Draw();
    desktop.Settle();
    auto change = ZelRef<Reaction>::Take(new Reaction(viewpoint.Get(), ZelViewpoint::VIEWPOINT_MODIFIED(), [] {}));
    auto frame = ZelRef<Reaction>::Take(new Reaction(viewer.Get(), ZelVizViewer::VIEWER_UPDATE(), [] {}));
    viewpoint = {};
    desktop.Settle();
    EXPECT_FALSE(change->HasRun());
    EXPECT_TRUE(frame->HasRun());
}

TEST_F(Viewers, EndWithTheirViewsThoughNobodyTouchesTheMouse)
{
    Viewer viewer = Open();
    ZelRef<Reaction> ends[2];
    ZelViewpoint* const viewpoints[] = {viewer->GetMain3DViewpoint(), viewer->GetMain2DViewpoint()};
    for (int i = 0; i < 2; ++i)
        ends[i] = ZelRef<Reaction>::Take(new Reaction(viewpoints[i], ZelViewpoint::VIEWPOINT_DESTROYED(), [] {}));
    viewer = {};
    desktop.Settle();
    for (const auto& end : ends) EXPECT_TRUE(end->HasRun());
}

// Parts may come and go all night, each with a manipulator of its own.
TEST_F(Viewers, FreeEndedManipulatorsThoughNobodyTouchesTheMouse)
{
    const Viewer viewer = Open();
    auto* const manipulator = new ZelManipulator(nullptr, "Part", nullptr);
    manipulator->AddRef();
    manipulator->Destroy();
    viewer->Draw();
    desktop.Settle();
    EXPECT_EQ(manipulator->Release(), 0u);
}

TEST_F(Viewers, EndInsideAnyCallbackOfEachOtherAndOfTheirViewpoints)
{
    struct Scene {
        Viewer first, second;
        ZelRef<Zel3DViewpoint> extra; // the application's, in the second viewer
        void CloseSecond() { second = {}; }
        void EndExtra()
        {
            second->RemoveViewpoint(extra.Get());
            extra->Release(); // the window's
            extra = {};
        }
    };
    const struct {
        const char* what;
        std::function<ZelBaseUnknown*(Scene&)> publisher;
        const char* event;
        std::function<void(Scene&)> react;
    } cases[] = {
        {"a frame closes the other viewer", [](Scene& s) { return s.first.Get(); }, ZelVizViewer::VIEWER_UPDATE(),
         [](Scene& s) { s.CloseSecond(); }},
        {"a frame closes its own viewer", [](Scene& s) { return s.second.Get(); }, ZelVizViewer::VIEWER_UPDATE(),
         [](Scene& s) { s.CloseSecond(); }},
        {"a viewer's end closes the other one", [](Scene& s) { return s.first.Get(); },
         ZelVizViewer::VIEWER_DESTROYED(), [](Scene& s) { s.CloseSecond(); }},
        {"a change of the main viewpoint closes the viewer", [](Scene& s) { return s.second.Get(); },
         ZelVizViewer::VIEWER_MAINVIEWPOINT_CHANGED(), [](Scene& s) { s.CloseSecond(); }},
        {"a viewpoint's change closes its viewer", [](Scene& s) { return s.extra.Get(); },
         ZelViewpoint::VIEWPOINT_MODIFIED(), [](Scene& s) { s.CloseSecond(); }},
        {"a viewpoint's motion closes its viewer", [](Scene& s) { return s.extra.Get(); },
         ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(), [](Scene& s) { s.CloseSecond(); }},
        {"a viewpoint's end closes its viewer", [](Scene& s) { return s.extra.Get(); },
         ZelViewpoint::VIEWPOINT_DESTROYED(), [](Scene& s) { s.CloseSecond(); }},
        {"a frame ends the main viewpoint", [](Scene& s) { return s.second.Get(); }, ZelVizViewer::VIEWER_UPDATE(),
         [](Scene& s) { s.EndExtra(); }},
        {"the main viewpoint ends as soon as it is one", [](Scene& s) { return s.second.Get(); },
         ZelVizViewer::VIEWER_MAINVIEWPOINT_CHANGED(), [](Scene& s) { s.EndExtra(); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Scene scene{Open(), Open(), ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint)};
        scene.extra->AddRef();
        scene.second->AddViewpoint(scene.extra.Get(), ZelForegroundPlacement);
        scene.second->GetMain3DViewpoint()->StartAnimation(nullptr);
        auto reaction = ZelRef<Reaction>::Take(new Reaction(c.publisher(scene), c.event, [&] { c.react(scene); }));

        if (scene.second) scene.second->SetMainViewpoint(scene.extra.Get());
        if (scene.extra) scene.extra->StartAnimation(nullptr);
        if (scene.extra) scene.extra->SetAngle(20);
        for (int turn = 0; turn < 20 && !reaction->HasRun(); ++turn) {
            if (scene.first) scene.first->Draw();
            if (scene.second) scene.second->Draw();
            desktop.RunFor(10);
            if (turn == 3 && !reaction->HasRun()) scene.first = {};
            if (turn == 6 && !reaction->HasRun() && scene.extra) scene.EndExtra();
        }
        EXPECT_TRUE(reaction->HasRun());
        if (scene.extra) {
            scene.extra->SetAngle(30); // nobody answers any more, or the viewer that is left
            scene.extra->StopAnimation(nullptr);
        }
        scene = {};
        desktop.RunFor(20);
        EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 0u);
        ZelVizViewer::InitViewerClassList();
        EXPECT_EQ(ZelVizViewer::GetNextClassElement(), nullptr);
        ZelCleaner::Flush(); // editors end later than their viewers
    }
}

// The user takes hold of a view that flies, or chooses surroundings with another kind of view.
TEST_F(Viewers, MayEndAndChangeWhenAFlightIsCutShort)
{
    struct Scene {
        Viewer viewer;
        ZelRef<Zel3DViewpoint> view; // the application's
    };
    const struct {
        const char* what;
        void (*react)(Scene&);
    } reactions[] = {
        {"closes the viewer", [](Scene& s) { s.viewer = {}; }},
        {"takes the view away",
         [](Scene& s) {
             s.viewer->RemoveViewpoint(s.view.Get());
             s.view->Release(); // the window's
             s.view = {};
         }},
        {"chooses another view", [](Scene& s) { s.viewer->SetMainViewpoint(s.viewer->GetMain2DViewpoint()); }},
        {"ends all flights", [](Scene& s) { s.viewer->AbortAllAnimations(1); }},
    };
    void (*const cuts[])(ZelViz3DViewer&) = {[](ZelViz3DViewer& v) { v.ZoomIn(); },
                                             [](ZelViz3DViewer& v) { v.PushInfiniteEnvironment("Summer"); }};
    const char* const events[] = {ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(), ZelViewpoint::VIEWPOINT_MODIFIED(),
                                  ZelViewpoint::VIEWPOINT_ANIMATION_STOPED()};
    for (const auto& [what, react] : reactions)
        for (const auto cut : cuts)
            for (const char* const event : events) {
                SCOPED_TRACE(testing::Message() << what << ' ' << event);
                Scene scene{Open(), ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint)};
                scene.view->SetProjectionType(ZelParallel);
                scene.view->SetMainViewpoint(1);
                scene.view->AddRef();
                scene.viewer->AddViewpoint(scene.view.Get(), ZelForegroundPlacement);
                scene.viewer->SetMainViewpoint(scene.view.Get());
                const auto goal = ZelRef<Zel3DViewpoint>::Take(scene.view->Clone());
                goal->SetOrigin({3, 0, 0});
                const auto reaction = ZelRef<Reaction>::Take(
                    new Reaction(scene.view.Get(), event, [&scene, react = react] { react(scene); }));
                scene.viewer->AnimateViewpoint(*goal);
                if (scene.viewer) cut(*scene.viewer);
                EXPECT_TRUE(reaction->HasRun());
                desktop.Settle();
            }
}

TEST_F(Viewers, DoNotShowWhatIsTakenAwayWhileItComes)
{
    const Viewer a = Open(), b = Open();
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    const auto goal = ZelRef<Zel3DViewpoint>::Take(view->Clone());
    a->AddViewpoint(view.Get(), ZelForegroundPlacement);
    a->SetMainViewpoint(view.Get());
    goal->SetOrigin({3, 0, 0});
    a->AnimateViewpoint(*goal);
    const auto stop = ZelRef<Reaction>::Take(
        new Reaction(view.Get(), ZelViewpoint::VIEWPOINT_ANIMATION_STOPED(), [&] { b->RemoveViewpoint(view.Get()); }));
    b->AddViewpoint(view.Get(), ZelForegroundPlacement);
    EXPECT_TRUE(stop->HasRun());
    EXPECT_LT(b->GetSupport()->GetViewpoints().Locate(view.Get()), 0);
    EXPECT_EQ(view->GetVizViewer(), a.Get());
    a->RemoveViewpoint(view.Get());
}

TEST_F(Viewers, AWalkOverAllViewersGoesOnWhenOneEnds)
{
    Viewer viewers[] = {Open(), Open(), Open()};
    ZelVizViewer::SetCurrentViewer(viewers[0].Get());
    ZelVizViewer::InitViewerClassList();
    EXPECT_EQ(ZelVizViewer::GetNextClassElement(), viewers[0].Get());
    viewers[0] = {};
    EXPECT_EQ(ZelVizViewer::GetCurrentViewer(), nullptr);
    EXPECT_EQ(ZelVizViewer::GetNextClassElement(), viewers[1].Get());
    EXPECT_EQ(ZelVizViewer::GetNextClassElement(), viewers[2].Get());
    EXPECT_EQ(ZelVizViewer::GetNextClassElement(), nullptr);
}

TEST_F(Viewers, EndTheLightsThatTheyNoLongerShow)
{
    const Viewer viewer = Open();
    Zel3DLightSourceRep* lights[] = {new Zel3DLightSourceRep, new Zel3DLightSourceRep};
    const ZelRep_WR lives[] = {lights[0], lights[1]};
    const struct {
        int first, second; // -1: none
        int shownFirst, shownSecond;
    } cases[] = {{0, 1, 0, 1}, {1, 0, 1, 0}, {-1, 0, 0, -1}, {0, 0, 0, -1}};
    const auto get = [&](int i) { return i < 0 ? nullptr : lights[i]; };
    for (const auto& c : cases) {
        viewer->SetLightSourceReps(get(c.first), get(c.second));
        const Zel3DLightSourceRep *first, *second;
        viewer->GetLightSourceReps(first, second);
        EXPECT_EQ(first, get(c.shownFirst));
        EXPECT_EQ(second, get(c.shownSecond));
        EXPECT_EQ(lights[0]->GetNbParents(), 1);
    }
    EXPECT_EQ(lives[0].GiveRep(), lights[0]);
    EXPECT_EQ(lives[1].GiveRep(), nullptr);
}

// Applications follow it with their buttons for the way back.
TEST_F(Viewers, SaveEachNewViewWhereApplicationsHearOfIt)
{
    struct Follower : ZelViz3DViewer {
        using ZelViz3DViewer::ZelViz3DViewer;
        void SaveViewpoint() override
        {
            ++views;
            ZelViz3DViewer::SaveViewpoint();
            if (closed) *closed = {};
        }
        int views = 0;
        ZelRef<Follower>* closed = nullptr;
    };
    auto viewer = ZelRef<Follower>::Take(new Follower("Viewer", 120, 90, 0));
    viewer->Create(desktop.area);
    desktop.Settle();
    const int before = viewer->views;
    for (const float angle : {20, 20, 30}) viewer->GetMain3DViewpoint()->SetAngle(angle);
    EXPECT_EQ(viewer->views, before + 2);

    const auto viewpoint = ZelRef<Zel3DViewpoint>::Share(viewer->GetMain3DViewpoint());
    viewer->closed = &viewer; // it may ask the user, who closes the window
    viewpoint->SetAngle(40);
    EXPECT_FALSE(viewer);
}

TEST_F(Viewers, DrawFasterWhileTheirViewMoves)
{
    const Viewer viewer = Open();
    const ZelGraphicWindow& window = *viewer->GetSupport();
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
    viewer->SetViewMode(ZelViewHiddenLineRemoval, 1);
    const float sag = window.GetModelSag();
    viewpoint.SetAngle(10);

    viewpoint.StartAnimation(nullptr);
    viewpoint.StartAnimation(nullptr);
    EXPECT_GT(window.GetModelSag(), sag);
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 1u);
    for (float angle = 11; angle < 15; ++angle) viewpoint.SetAngle(angle);
    viewpoint.StopAnimation(nullptr);
    EXPECT_TRUE(viewpoint.IsAnimated());
    viewpoint.StopAnimation(nullptr);
    EXPECT_EQ(window.GetModelSag(), sag);
    EXPECT_TRUE(window.ViewMode(ZelViewHiddenLineRemoval));
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 0u);

    // The history works as that of a browser.
    viewpoint.SetAngle(20);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(viewpoint.GetAngle(), 14);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(viewpoint.GetAngle(), 10); // the steps of the motion have no pages
    viewer->DisplayNextViewpoint();
    viewer->DisplayNextViewpoint();
    EXPECT_EQ(viewpoint.GetAngle(), 20);
    viewpoint.SetAngle(40);
    EXPECT_FALSE(viewer->IsNextViewpoint());
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(viewpoint.GetAngle(), 20);

    viewpoint.StartAnimation(nullptr);
    EXPECT_TRUE(viewer->IsNextViewpoint());
    viewpoint.StopAnimation(nullptr); // where it was
    EXPECT_TRUE(viewer->IsNextViewpoint());

    viewpoint.StartAnimation(nullptr);
    viewpoint.SetAngle(30);
    viewer->DisplayPreviousViewpoint(); // in the middle of a drag, which goes on
    EXPECT_EQ(viewpoint.GetAngle(), 20);
    viewpoint.SetAngle(25);
    viewpoint.StopAnimation(nullptr);
    for (const float angle : {20, 14}) {
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(viewpoint.GetAngle(), angle);
    }

    // Later viewers begin with the quality that the session has by then.
    float usual = 0;
    int cullingSize = 0;
    ZelVizViewer::GetSessionDynamicQuality(usual, cullingSize);
    ZelVizViewer::SetSessionDynamicQuality(3 * usual, cullingSize);
    const Viewer later = Open();
    ZelVizViewer::SetSessionDynamicQuality(usual, cullingSize);
    for (const Viewer& each : {viewer, later}) {
        each->GetMain3DViewpoint()->StartAnimation(nullptr);
        EXPECT_EQ(each->GetSupport()->GetModelSag(), each.Get() == later.Get() ? 3 * usual : usual);
        each->GetMain3DViewpoint()->StopAnimation(nullptr);
    }
}

TEST_F(Viewers, KeepWhatIsSetWhileTheirViewMoves)
{
    const Viewer viewer = Open();
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
    viewer->SetViewMode(ZelViewHiddenLineRemoval, 1);
    ZelSetMinimumFPSMode(1);
    viewpoint.StartAnimation(nullptr);
    EXPECT_TRUE(viewer->GetSupport()->IsInMotion());
    ZelSetMinimumFPSMode(0);
    viewpoint.StopAnimation(nullptr);
    EXPECT_FALSE(viewer->GetSupport()->IsInMotion());
    viewpoint.StartAnimation(nullptr);
    viewer->SetViewMode(ZelViewFaces, 1);
    viewer->SetStaticQuality(0.3f, 1);
    EXPECT_GT(viewer->GetSupport()->GetModelSag(), 0.3f);
    viewpoint.StopAnimation(nullptr);
    EXPECT_TRUE(viewer->ViewMode(ZelViewFaces));
    EXPECT_FALSE(viewer->ViewMode(ZelViewHiddenLineRemoval));
    EXPECT_EQ(viewer->GetSupport()->GetModelSag(), 0.3f);
}

TEST_F(Viewers, GetTheirViewModeBackAndAreForgottenByCopiesOfTheirViewpoints)
{
    Viewer viewer = Open();
    constexpr int shown = ZelViewFaces | ZelViewAnyEdge;
    const int before = ZelGetAnimationEdgeMode();
    ZelSetAnimationEdgeMode(1);
    viewer->SetViewMode(shown, 0);
    const auto copy = ZelRef<Zel3DViewpoint>::Take(viewer->GetMain3DViewpoint()->FullClone());
    viewer->GetMain3DViewpoint()->StartAnimation(nullptr);
    EXPECT_TRUE(viewer->ViewMode(ZelViewFaces));
    viewer->GetMain3DViewpoint()->StopAnimation(nullptr);
    EXPECT_FALSE(viewer->ViewMode(shown));
    ZelSetAnimationEdgeMode(before);

    EXPECT_EQ(copy->GetVizViewer(), viewer.Get());
    viewer = {};
    EXPECT_EQ(copy->GetVizViewer(), nullptr);
    copy->StartAnimation(nullptr);
    copy->SetProjectionDirectionAs(ZelMathDirectionf(1, 0, 0));
    EXPECT_FALSE(copy->IsAnimated());
}

TEST_F(Viewers, RestWhenAViewpointEndsWhileItMoves)
{
    const Viewer viewer = Open();
    const ZelGraphicWindow& window = *viewer->GetSupport();
    const int before = ZelGetAnimationEdgeMode(), shown = window.GetViewMode();
    ZelSetAnimationEdgeMode(1);
    auto moving = ZelRef<Zel3DViewpoint>::Take(viewer->GetMain3DViewpoint()->Clone());
    moving->StartAnimation(nullptr);
    const auto copy = ZelRef<Zel3DViewpoint>::Take(moving->FullClone());
    EXPECT_TRUE(window.GetLetter()->IsViewpointAnimated());
    moving = {};
    EXPECT_FALSE(window.GetLetter()->IsViewpointAnimated());
    EXPECT_EQ(window.GetViewMode(), shown);
    viewer->GetMain3DViewpoint()->StartAnimation(nullptr);
    copy->StopAnimation(nullptr); // it began nothing
    EXPECT_TRUE(window.GetLetter()->IsViewpointAnimated());
    viewer->GetMain3DViewpoint()->StopAnimation(nullptr);
    ZelSetAnimationEdgeMode(before);
}

TEST_F(Viewers, AreCoarseUntilTheLastOfTheirViewsStops)
{
    const Viewer viewer = Open();
    const ZelGraphicWindow& window = *viewer->GetSupport();
    const float sag = window.GetModelSag();
    viewer->SetViewMode(ZelViewHiddenLineRemoval, 1);
    auto* left = new Zel3DViewpoint;
    left->SetStretchRectangle({0, 0, 60, 90});
    viewer->AddViewpoint(left, ZelForegroundPlacement);
    left->SetStretchRectangle({0, 0, 60, 90});

    ZelViewpoint* const right = viewer->GetMain3DViewpoint();
    right->StartAnimation(nullptr);
    viewer->SetMainViewpoint(left);
    left->StartAnimation(nullptr);
    right->StopAnimation(nullptr);
    EXPECT_GT(window.GetModelSag(), sag);
    left->StopAnimation(nullptr);
    EXPECT_EQ(window.GetModelSag(), sag);
    EXPECT_TRUE(window.ViewMode(ZelViewHiddenLineRemoval));
}

// Such as a graph of the application: the viewer's own drawing covers the scene, and leaves it out while it moves.
TEST_F(Viewers, ShowTheWholeSceneWhileADrawingBesideItMoves)
{
    const Viewer viewer = Open();
    auto* const graph = new Zel2DViewpoint;
    viewer->AddViewpoint(graph, ZelForegroundPlacement);
    graph->SetStretchRectangle({0, 0, 40, 90});
    for (Zel2DViewpoint* const drawing : {graph, viewer->GetMain2DViewpoint()}) {
        viewer->SetMainViewpoint(drawing);
        drawing->StartAnimation(nullptr);
        EXPECT_EQ(viewer->ViewMode(ZelViewFaces) != 0, drawing == graph);
        drawing->StopAnimation(nullptr);
        EXPECT_TRUE(viewer->ViewMode(ZelViewFaces));
    }
}

TEST_F(Viewers, ShowEdgesAgainAfterTheLastOfTheirViewsStops)
{
    const Viewer viewer = Open();
    const int before = ZelGetAnimationEdgeMode();
    ZelSetAnimationEdgeMode(1);
    viewer->SetViewMode(ZelViewEdges, 1);
    auto* left = new Zel3DViewpoint;
    viewer->AddViewpoint(left, ZelForegroundPlacement);
    ZelViewpoint* const right = viewer->GetMain3DViewpoint();
    right->StartAnimation(nullptr);
    left->StartAnimation(nullptr);
    EXPECT_FALSE(viewer->ViewMode(ZelViewEdges));
    right->StopAnimation(nullptr);
    left->StopAnimation(nullptr);
    EXPECT_TRUE(viewer->ViewMode(ZelViewEdges));
    ZelSetAnimationEdgeMode(before);
}

// What a rectangle of the window frames at the depth of the target then fills the window.
TEST_F(Viewers, SmoothBordersWithAsManySamplesAsTheirModeSays)
{
    EXPECT_EQ(Open()->GetSupport()->GetNbJitteringSamples(), 1);
    ZelSetFullSceneAntiAliasingMode(2);
    const Viewer viewer = Open();
    ZelSetFullSceneAntiAliasingMode(0);
    EXPECT_EQ(viewer->GetSupport()->GetNbJitteringSamples(), 2);
    const struct {
        int mode, samples;
    } cases[] = {{1, 4}, {0, 1}, {3, 4}, {8, 8}, {99, 16}};
    for (const auto& [mode, samples] : cases) {
        viewer->SetAntiAliasingMode(mode);
        EXPECT_EQ(viewer->GetAntiAliasingMode(), mode);
        EXPECT_EQ(viewer->GetSupport()->GetNbJitteringSamples(), samples) << mode;
    }
}

TEST_F(Viewers, ZoomIntoARectangle)
{
    const Viewer viewer = Open(200, 100);
    const ZelGraphicWindow& window = *viewer->GetSupport();
    const float width = window.GetWidth(), height = window.GetHeight();
    const float density = window.GetPixelDensity(), aspect = window.GetPixelAspect();
    const std::function<void(Zel3DViewpoint&)> cameras[] = {
        [](Zel3DViewpoint&) {},
        [](Zel3DViewpoint& v) { v.SetProjectionType(ZelParallel); },
        [](Zel3DViewpoint& v) {
            v.SetProjectionDirectionAs(ZelMathDirectionf(v.GetSightDirection() + 0.2f * v.GetUpDirection()));
        },
        [](Zel3DViewpoint& v) { v.SetIndirectAxisMode(); },
    };
    for (const auto& prepare : cameras) {
        SCOPED_TRACE(&prepare - cameras);
        const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        view->SetFocus(50);
        prepare(*view);
        view->SetViewer(viewer.Get());
        const ZelMathPoint2Df corners[] = {{20, 10}, {60, 10}, {60, 60}, {20, 60}};
        ZelMathPointf framed[4];
        for (int i = 0; i < 4; ++i) {
            ZelMathPointf nearPoint, farPoint;
            view->ComputeModelFromPixel(corners[i].x, corners[i].y, nearPoint, farPoint, width, height, density,
                                        aspect);
            const float start = (nearPoint - view->GetOrigin()) * view->GetSightDirection();
            const float end = (farPoint - view->GetOrigin()) * view->GetSightDirection();
            framed[i] = nearPoint + (farPoint - nearPoint) * ((view->GetFocus() - start) / (end - start));
        }
        view->Stretch(20, 10, 60, 60);
        for (int i = 0; i < 4; ++i) {
            ZelMathPoint2Df pixel;
            view->ComputePixelFromModel(framed[i], pixel, width, height, density, aspect);
            EXPECT_NEAR(pixel.x, i == 0 || i == 3 ? 0 : width, 0.1);
            EXPECT_NEAR(pixel.y, i < 2 ? 0 : height, 0.1);
        }
    }
}

TEST_F(Viewers, KeepTheHistoriesOfTheirViewsApart)
{
    const Viewer viewer = Open();
    Zel2DViewpoint& drawing = *viewer->GetMain2DViewpoint();
    viewer->SetMainViewpoint(&drawing);
    drawing.SetZoom(2);
    drawing.SetZoom(3);
    for (float angle = 10; angle < 40; ++angle) viewer->GetMain3DViewpoint()->SetAngle(angle);
    drawing.SetZoomBounds(1, 4);
    drawing.SetTranslationBounds(-50, 50, -60, 60);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(drawing.GetZoom(), 2);
    EXPECT_EQ(drawing.GetMaximumZoomBound(), 4) << "no page takes the limits of the application away";
    float xmin, xmax, ymin, ymax;
    drawing.GetTranslationBounds(xmin, xmax, ymin, ymax);
    EXPECT_EQ(std::tuple(xmin, xmax, ymin, ymax), std::tuple(-50, 50, -60, 60));

    viewer->SetMainViewpoint(viewer->GetMain3DViewpoint());
    viewer->SetGround({0, 1, 0}, {1, 0, 0});
    viewer->GetMain3DViewpoint()->SetOrigin({1, 2, 3});
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(viewer->GetVertical(), ZelMathDirectionf(0, 1, 0)) << "as it was asked for there";
}

namespace {
struct KindOfView {
    ZelProjectionType type;
    ZelViewpointGravityMode gravity;
    bool operator==(const KindOfView&) const = default;
};
KindOfView GetKind(const Zel3DViewpoint& view) { return {view.GetProjectionType(), view.GetGravityMode()}; }
}

// Surroundings cover it, as long as they are there.
TEST_F(Viewers, KeepTheKindOfViewThatWasAskedForInTheirHistory)
{
    for (const char* surroundings : {"LightBlue", "Summer"})
        for (const ZelProjectionType asked : {ZelPerspective, ZelParallel}) {
            SCOPED_TRACE(testing::Message() << surroundings << ' ' << asked);
            const Viewer viewer = Open();
            Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
            view.SetProjectionType(asked);
            const KindOfView own = GetKind(view);
            view.SetOrigin({1, 0, 0});
            viewer->SetInfiniteEnvironment(surroundings);
            const KindOfView imposed = GetKind(view);
            EXPECT_EQ(imposed == own, asked == ZelParallel && imposed.gravity == own.gravity);
            view.SetOrigin({2, 0, 0});
            viewer->DisplayPreviousViewpoint();
            EXPECT_EQ(view.GetOrigin().x, 1) << "surroundings are no view of their own";
            EXPECT_TRUE(GetKind(view) == imposed);
            viewer->SetInfiniteEnvironment("None");
            EXPECT_TRUE(GetKind(view) == own);
            viewer->DisplayNextViewpoint(); // which was chosen in the surroundings
            EXPECT_EQ(view.GetOrigin().x, 2);
            EXPECT_TRUE(GetKind(view) == own);
            for (const char* const others : {surroundings, "None"}) { // another kind ends flights
                const auto goal = ZelRef<Zel3DViewpoint>::Take(view.Clone());
                goal->SetOrigin({3, 0, 0});
                viewer->AnimateViewpoint(*goal);
                viewer->SetInfiniteEnvironment(others);
            }
            EXPECT_TRUE(GetKind(view) == own);
            viewer->DisplayPreviousViewpoint();
            EXPECT_EQ(view.GetOrigin().x, 2);
            EXPECT_TRUE(GetKind(view) == own);
        }
}

TEST_F(Viewers, KeepTheKindOfViewThatIsAskedForInSurroundings)
{
    for (const char* const last : {"Summer", "Shiny"}) { // both in perspective
        const Viewer viewer = Open();
        Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
        viewer->SetInfiniteEnvironment("Summer");
        view.SetOrigin({1, 0, 0});
        view.SetProjectionType(ZelParallel);
        viewer->SetInfiniteEnvironment(last);
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(view.GetProjectionType(), ZelPerspective) << last;
        viewer->DisplayNextViewpoint();
        EXPECT_EQ(view.GetProjectionType(), ZelParallel) << last;
        viewer->SetInfiniteEnvironment("None");
        EXPECT_EQ(view.GetProjectionType(), ZelParallel) << last;
    }
}

// Whoever hears that surroundings change the view may choose others at once.
TEST_F(Viewers, HaveTheKindOfViewOfTheSurroundingsThatWereSetLast)
{
    for (const char* const event : {ZelViewpoint::VIEWPOINT_MODIFIED(), ZelViewpoint::VIEWPOINT_ANIMATION_STOPED()})
        for (const char* const first : {"None", "Summer"})
            for (const char* const last : {"None", "Summer", "Shiny"}) { // the last two in perspective
                SCOPED_TRACE(testing::Message() << event << ' ' << first << ' ' << last);
                const Viewer viewer = Open();
                Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
                view.SetProjectionType(ZelParallel);
                viewer->SetInfiniteEnvironment(first);
                const auto goal = ZelRef<Zel3DViewpoint>::Take(view.Clone());
                goal->SetOrigin({3, 0, 0});
                viewer->AnimateViewpoint(*goal);
                const auto others =
                    ZelRef<Reaction>::Take(new Reaction(&view, event, [&] { viewer->SetInfiniteEnvironment(last); }));
                viewer->SetInfiniteEnvironment(std::string_view(first) == "None" ? "Summer" : "None");
                EXPECT_TRUE(others->HasRun());
                EXPECT_EQ(view.GetProjectionType(), std::string_view(last) == "None" ? ZelParallel : ZelPerspective);
                viewer->SetInfiniteEnvironment("None");
                EXPECT_EQ(view.GetProjectionType(), ZelParallel);
            }
}

TEST_F(Viewers, MayBeDrawnWheneverSurroundingsChangeTheirView)
{
    struct Overview : ZelEventSubscriber {
        explicit Overview(ZelVizViewer& viewer) : m_viewer(viewer)
        {
            AddCallback(viewer.GetMain3DViewpoint(), ZelViewpoint::VIEWPOINT_MODIFIED(), &Overview::Draw);
        }
        void Draw(const char*, void*, ZelNotification*, void*, ZelCallback)
        {
            ASSERT_LT(++m_changes, 10);
            m_viewer.GrabPixelImage()->Release();
        }
        ZelVizViewer& m_viewer;
        int m_changes = 0;
    };
    const Viewer viewer = Open();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(ZelParallel);
    const auto overview = ZelRef<Overview>::Take(new Overview(*viewer));
    viewer->SetInfiniteEnvironment("Summer");
    EXPECT_EQ(view.GetProjectionType(), ZelPerspective);
    viewer->SetInfiniteEnvironment("None");
    EXPECT_EQ(view.GetProjectionType(), ZelParallel);
}

// A message box, say, has the window drawn once more as it was.
TEST_F(Viewers, ShowNewSurroundingsWhateverIsDrawnWhileTheyCome)
{
    const Viewer viewer = Open();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(ZelParallel);
    viewer->SetInfiniteEnvironment("Summer");
    const auto box =
        ZelRef<Reaction>::Take(new Reaction(&view, ZelViewpoint::VIEWPOINT_MODIFIED(), [&] { desktop.Settle(); }));
    viewer->SetInfiniteEnvironment("LightBlue");
    EXPECT_TRUE(box->HasRun());
    const auto frame = ZelRef<Reaction>::Take(new Reaction(viewer.Get(), ZelVizViewer::VIEWER_UPDATE(), [] {}));
    desktop.Settle();
    EXPECT_TRUE(frame->HasRun());
}

TEST_F(Viewers, AskForNoFrameWhenTheirSurroundingsStay)
{
    const Viewer viewer = Open();
    ZelGraphicWindow& window = *viewer->GetSupport();
    const auto overload =
        ZelRef<ZelVisInfiniteEnvDeactivationOverload>::Take(ZelVisInfiniteEnvDeactivationOverload::Create());
    window.SetInfiniteEnvironment("Summer");
    window.PushOverloadInfiniteEnvironment(overload.Get());
    const ZelFrameManager& frames = *ZelVisualizationScheduler::GetInstance()->GetFrameManager();
    ASSERT_TRUE(desktop.RunUntil([&] { return !frames.GetGWIteratorList(&window); }));
    window.PushOverloadInfiniteEnvironment(overload.Get()); // is there already
    window.PopInfiniteEnvironment();                        // none was pushed
    window.ModifyGridPlane(1, {}, 10);                      // isn't seen
    EXPECT_FALSE(frames.GetGWIteratorList(&window));
}

// Whichever window gives its surroundings up first, and whatever else is chosen under them.
TEST_F(Viewers, GiveTheKindOfViewBackFromUnderTheSurroundingsOfTwoWindows)
{
    for (const bool choosesBetween : {false, true})
        for (const bool firstGoesFirst : {false, true}) {
            SCOPED_TRACE(testing::Message() << choosesBetween << ' ' << firstGoesFirst);
            const Viewer a = Open(), b = Open();
            Zel3DViewpoint& view = *a->GetMain3DViewpoint();
            view.SetProjectionType(ZelParallel);
            KindOfView asked = GetKind(view);
            view.AddRef();
            b->AddViewpoint(&view, ZelForegroundPlacement);
            b->SetMainViewpoint(&view);
            a->SetInfiniteEnvironment("Summer");
            if (choosesBetween) view.SetGravityMode(asked.gravity = ZelGravityAtOnce);
            b->SetInfiniteEnvironment("Shiny");
            ZelViz3DViewer &first = firstGoesFirst ? *a : *b, &last = firstGoesFirst ? *b : *a;
            first.SetInfiniteEnvironment("None");
            last.SetInfiniteEnvironment("None");
            EXPECT_TRUE(GetKind(view) == asked);
            b->RemoveViewpoint(&view);
            view.Release();
        }
}

TEST_F(Viewers, WriteTheGravityOfTheUserIntoHeadersOfFiles)
{
    const Viewer viewer = Open();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    const ZelViewpointGravityMode own = view.GetGravityMode();
    viewer->SetInfiniteEnvironment("Summer");
    ASSERT_NE(view.GetGravityMode(), own);
    for (const ZelProjectionType chosen : {ZelPerspective, ZelParallel}) {
        view.SetProjectionType(chosen);
        const auto header = ZelRef<ZelWqsHeader>::Take(new ZelWqsHeader);
        header->SetViewpoint(&view);
        const auto saved = ZelRef<Zel3DViewpoint>::Take(header->GetViewpoint());
        EXPECT_EQ(saved->GetGravityMode(), own);
        EXPECT_EQ(saved->GetProjectionType(), chosen);
    }
}

TEST_F(Viewers, KeepTheirViewWhilePicturesShowItInOtherSurroundings)
{
    const Viewer viewer = Open();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    Zel3DCuboidRep cuboid({0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}, ZelColorRed);
    viewer->AddRep(&cuboid);
    viewer->Reframe();
    viewer->SetGraduatedBackground(0); // which the viewer takes away where there are surroundings
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(120, 90, ZelPixelImageRGBA));
    const auto draw = [&](const char* surroundings) {
        const auto picture = ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()));
        if (surroundings) picture->SetInfiniteEnvironment(surroundings);
        picture->Draw();
        const unsigned char* const pixels = image->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + 4 * 120 * 90);
    };
    const char* const all[] = {"None", "LightBlue", "Summer"};
    std::vector<unsigned char> own[std::size(all)];
    for (size_t i = 0; i < std::size(all); ++i) {
        viewer->SetInfiniteEnvironment(all[i]);
        desktop.Settle();
        own[i] = draw(nullptr);
    }
    for (const char* const shown : all) {
        viewer->SetInfiniteEnvironment(shown);
        desktop.Settle();
        const KindOfView before = GetKind(view);
        const auto changed = ZelRef<Reaction>::Take(new Reaction(&view, ZelViewpoint::VIEWPOINT_MODIFIED(), [] {}));
        for (size_t i = 0; i < std::size(all); ++i) {
            const std::vector<unsigned char> pixels = draw(all[i]);
            int different = 0;
            for (size_t at = 0; at < pixels.size(); at += 4)
                different += !std::equal(&pixels[at], &pixels[at] + 3, &own[i][at]);
            EXPECT_LE(different, 10) << all[i] << " in " << shown;
            EXPECT_TRUE(GetKind(view) == before);
        }
        EXPECT_FALSE(changed->HasRun());
    }
    viewer->RemoveRep(&cuboid);
}

TEST_F(Viewers, GoOnAfterAnotherOneHasShownTheirViewForAWhile)
{
    const Viewer viewer = Open();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    for (const bool ends : {false, true}) {
        SCOPED_TRACE(ends);
        Viewer other = Open();
        other->AddViewpoint(&view, ZelForegroundPlacement);
        view.AddRef(); // the other window's
        if (!ends) {
            other->RemoveViewpoint(&view);
            view.Release();
        }
        other = {};
        EXPECT_EQ(view.GetVizViewer(), viewer.Get());
        view.SetOrigin({1, 0, 0});
        view.StartAnimation(nullptr);
        EXPECT_TRUE(viewer->GetSupport()->GetLetter()->IsViewpointAnimated());
        view.SetOrigin({2, 0, 0});
        view.SetOrigin({3, 0, 0});
        view.StopAnimation(nullptr);
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(view.GetOrigin().x, 1);
    }
}

// A second camera or sheet that fills the window, and may show what is hidden
TEST_F(Viewers, BrowseTheViewThatIsInUse)
{
    const Viewer viewer = Open();
    auto* const camera = new Zel3DViewpoint;
    auto* const sheet = new Zel2DViewpoint({0, 0}, 1);
    for (ZelViewpoint* const viewpoint : {static_cast<ZelViewpoint*>(camera), static_cast<ZelViewpoint*>(sheet)})
        viewer->AddViewpoint(viewpoint, ZelForegroundPlacement);
    Zel3DViewpoint& first = *viewer->GetMain3DViewpoint();
    for (const float x : {10.f, 20.f}) first.SetOrigin({x, 0, 0});
    viewer->SetMainViewpoint(camera);
    desktop.Settle(); // its history begins with the first picture
    for (const float x : {1.f, 2.f, 3.f}) camera->SetOrigin({x, 0, 0});
    camera->SetShowSpace(0);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(camera->GetOrigin().x, 2);
    EXPECT_FALSE(camera->IsShowSpace());

    viewer->SetMainViewpoint(sheet);
    const float own = viewer->GetMain2DViewpoint()->GetZoom();
    viewer->ZoomIn();
    viewer->ZoomIn();
    EXPECT_NEAR(sheet->GetZoom(), 2, 1e-3);
    viewer->DisplayPreviousViewpoint();
    EXPECT_NEAR(sheet->GetZoom(), 1.414, 1e-3);
    EXPECT_EQ(viewer->GetMain2DViewpoint()->GetZoom(), own);

    viewer->SetMainViewpoint(&first);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(first.GetOrigin().x, 10) << "each has pages of its own";

    const auto goal = ZelRef<Zel3DViewpoint>::Take(camera->Clone());
    goal->SetOrigin({4, 0, 0});
    auto* const flight = new ZelVisu3DViewpointAnimation(1, camera, goal.Get());
    viewer->AddAnimation(ZelRef<ZelVisuAnimationWeakRef>::Take(flight->GetWeakRef()).Get());
    const auto fitting =
        ZelRef<Reaction>::Take(new Reaction(viewer.Get(), ZelVizViewer::VIEWER_MAINVIEWPOINT_CHANGED(), [&] {
            camera->SetOrigin({5, 0, 0});
        }));
    viewer->SetMainViewpoint(camera);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(camera->GetOrigin().x, 4) << "as it was chosen, before the application fitted it";
}

TEST_F(Viewers, DimTheLightForDrawingsAndPutItBack)
{
    const Viewer viewer = Open();
    ZelGraphicWindow& window = *viewer->GetSupport();
    window.SetGlobalAmbientLight(0.7f, 0.6f, 0.5f);
    window.SetAmbientActivation(0);
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    EXPECT_EQ(window.GetGlobalAmbientLight()[0], 0.1f);
    EXPECT_TRUE(viewer->IsFogOn());

    // The editor in use is replaced: the devices get the new one, and its end takes it out again.
    auto* editor = new Zel2DViewpointEditor("Own", *viewer->GetMain2DViewpoint(), Zel2DViewpointEditor::Everything);
    viewer->SetDefault2DViewpointEditor(editor);
    EXPECT_EQ(viewer->GetMouseDevice()->GetViewpointEditor(), editor);
    viewer->SetDefault2DViewpointEditor(nullptr);
    EXPECT_EQ(viewer->GetMouseDevice()->GetViewpointEditor(), nullptr);

    viewer->RestoreLastMainViewpoint();
    EXPECT_EQ(window.GetGlobalAmbientLight()[2], 0.5f);
    EXPECT_FALSE(viewer->IsFogOn());
}

// Whoever chooses other light or surroundings in between gets them, and his own light after them.
TEST_F(Viewers, KeepTheLightOfTheUserThroughAllSurroundings)
{
    const Viewer viewer = Open();
    ZelGraphicWindow& window = *viewer->GetSupport();
    const struct {
        const char *before, *during;
        float chosen; // meanwhile; 0: none
    } visits[] = {{"Neon", "Neon", 0}, {"Neon", "None", 0}, {"None", "Neon", 0}, {"None", "None", 0.25f}};
    for (const auto& visit : visits) {
        SCOPED_TRACE(std::string(visit.before) + " " + visit.during);
        viewer->SetInfiniteEnvironment(visit.before);
        window.SetGlobalAmbientLight(0.7f, 0.6f, 0.5f);
        viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
        viewer->SetInfiniteEnvironment(visit.during);
        if (std::string_view(visit.during) == "None") { EXPECT_EQ(window.GetGlobalAmbientLight()[0], 0.1f); }
        if (visit.chosen > 0) window.SetGlobalAmbientLight(visit.chosen, 0, 0);
        viewer->RestoreLastMainViewpoint();
        viewer->SetInfiniteEnvironment("None");
        EXPECT_EQ(window.GetGlobalAmbientLight()[0], visit.chosen > 0 ? visit.chosen : 0.7f);
    }
}

TEST_F(Viewers, ShowInTheEndWhatWasAskedForLast)
{
    const Viewer viewer = Open();
    std::mt19937 random(1);
    for (int run = 0; run < 30; ++run) {
        float light = 0.5f;
        int fog = 0;
        viewer->SetGlobalAmbientLight(light, 0, 0);
        viewer->SetFogMode(fog);
        for (int step = 0; step < 8; ++step) {
            constexpr const char* names[] = {"Summer", "Neon", "Unknown", "None"};
            switch (random() % 5) {
            case 0: viewer->SetInfiniteEnvironment(names[random() % 4]); break;
            case 1: viewer->SetMainViewpoint(viewer->GetMain2DViewpoint()); break;
            case 2: viewer->SetMainViewpoint(viewer->GetMain3DViewpoint()); break;
            case 3: viewer->SetGlobalAmbientLight(light = float(random() % 4) / 4, 0, 0); break;
            case 4: viewer->SetFogMode(fog = int(random() % 2)); break;
            }
        }
        viewer->SetMainViewpoint(viewer->GetMain3DViewpoint());
        viewer->SetInfiniteEnvironment("None");
        EXPECT_EQ(viewer->GetSupport()->GetGlobalAmbientLight()[0], light) << run;
        EXPECT_EQ(viewer->IsFogOn(), fog) << run;
    }
}

// What a viewer shows beside the scene: where the picture changes when it comes.
class Overlays : public Viewers {
protected:
    using Picture = ZelRef<ZelPixelImage>;
    struct Extent {
        int left = Width, right = -1, bottom = Height, top = -1;
        bool operator==(const Extent&) const = default;
    };
    static constexpr int Width = 400, Height = 300;

    Picture Grab() { return Picture::Take(viewer->GrabPixelImage(0, 0, Width, Height, nullptr)); }
    static Extent Compare(ZelPixelImage& a, ZelPixelImage& b)
    {
        Extent extent;
        int width = 0, height = 0;
        a.GetSize(width, height);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                unsigned first[4], second[4];
                a.GetColorAtPixel(unsigned(x), unsigned(y), &first[0], &first[1], &first[2], &first[3]);
                b.GetColorAtPixel(unsigned(x), unsigned(y), &second[0], &second[1], &second[2], &second[3]);
                if (std::equal(first, first + 3, second)) continue;
                extent = {std::min(extent.left, x), std::max(extent.right, x), std::min(extent.bottom, y),
                          std::max(extent.top, y)};
            }
        return extent;
    }

    Viewer viewer = Open(Width, Height);
};

TEST_F(Overlays, StandInTheirCornersWhereverTheViewGoes)
{
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    main.SetProjectionType(ZelParallel);
    for (const float angle : {15.0f, 20.0f}) {
        main.SetAngle(angle);
        const Picture with = Grab();
        viewer->SetReferenceAxis(0);
        const Picture without = Grab();
        viewer->SetReferenceAxis(1);
        const Extent axis = Compare(*with, *without);
        EXPECT_GT(axis.left, Width * 4 / 5);
        EXPECT_GE(axis.right, axis.left + 10);
        EXPECT_LT(axis.top, Height / 4);

        viewer->SetCurrentScaleDisplay(1);
        const Extent scale = Compare(*with, *Grab());
        viewer->SetCurrentScaleDisplay(0);
        EXPECT_GE(scale.right, scale.left + 5);
        EXPECT_TRUE(scale.right < Width / 4 || scale.left > Width * 3 / 4);
        EXPECT_EQ(Compare(*with, *Grab()), Extent());
    }
}

TEST_F(Overlays, StandInTheirCornersOfPrintsOfAnyShape)
{
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    main.SetProjectionType(ZelParallel);
    viewer->SetReferenceAxis(0);
    for (const auto show : {&ZelViz3DViewer::SetReferenceAxis, &ZelViz3DViewer::SetCurrentScaleDisplay})
        for (const int end : {Width, Width * 3 / 4}) { // of the view
            main.SetStretchRectangle({0, 0, end, Height});
            const auto measure = [&](int width, int height) { // how far from there, in heights of the print
                const auto print = [&](int on) {
                    (viewer.Get()->*show)(on);
                    Picture image = Picture::Take(new ZelPixelImage(width, height, ZelPixelImageRGBA));
                    ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()))->Draw();
                    return image;
                };
                const Extent extent = Compare(*print(1), *print(0));
                EXPECT_GT(extent.right, extent.left) << width << " x " << height;
                return (float(end) * float(width) / Width - float(extent.right)) / float(height);
            };
            const float usual = measure(Width, Height);
            EXPECT_NEAR(measure(Width / 2, Height), usual, 0.02);
            EXPECT_NEAR(measure(Width, Height / 2), usual, 0.02);
        }
}

TEST_F(Overlays, FollowWhateverTheViewAndTheWindowDo)
{
    viewer->SetReferenceAxis(0);
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    viewer->SetCurrentScaleDisplay(1); // perspective views have none
    main.SetProjectionType(ZelParallel);
    for (int step = 0; step < 4; ++step) {
        SCOPED_TRACE(step);
        const Picture with = Grab();
        viewer->SetCurrentScaleDisplay(0);
        const Extent scale = Compare(*with, *Grab());
        viewer->SetCurrentScaleDisplay(1);
        EXPECT_GT(scale.right, scale.left);
        EXPECT_LT(scale.top, Height / 4);
        if (step == 0) main.SetOrigin({5, 6, 7});
        if (step == 1) viewer->ZoomIn();
        if (step == 2) viewer->ActivateScalePlane(1, 1, 60, 40, 1, 10, 10);
    }

    // The ruler's scale is that of the picture, also before the view moves again.
    const auto getScale = [&] {
        const zel::Screen screen = viewer->GetSupport()->GetScreen();
        return main.GetFocus() * main.GetScaleFactor(screen.width, screen.height, screen.density, screen.aspect) *
               screen.density;
    };
    for (const float scale : {1 / 50.f, 1 / 1000.f, 3.f}) {
        const ZelMathPointf place = main.GetTarget();
        viewer->ActivateScalePlane(1, scale, 60, 40, 1, 10, 10);
        EXPECT_NEAR(getScale() * scale, 1, 1e-5);
        EXPECT_LT(main.GetTarget().DistanceTo(place), 0.1f) << "it stands where the user looks";
    }
    viewer->ActivateScalePlane(1, 1, 60, 40, 1, 10, 10); // it hears of the size after the text
    const float scale = getScale();
    viewer->Resize(Width * 0.75f, Height * 0.75f);
    EXPECT_NEAR(getScale(), scale, 1e-3 * scale);
    const Picture told = Grab();
    viewer->RefreshCurrentScaleTextRep();
    EXPECT_EQ(Compare(*told, *Grab()), Extent()) << "the text tells the new one";

    const auto measureText = [&] {
        const Picture with = Grab();
        viewer->SetCurrentScaleDisplay(0);
        const Extent text = Compare(*with, *Grab());
        viewer->SetCurrentScaleDisplay(1);
        return text.right - text.left;
    };
    const int whole = measureText();
    main.SetStretchRectangle({20, 10, Width / 2, Height / 2});
    EXPECT_EQ(measureText(), whole) << "the ruler keeps the scale, which reads the same in a part of the window";
    main.SetStretchRectangle({});
    viewer->ActivateScalePlane(0, 0, 0, 0, 0, 0, 0);

    // Whoever asks before there is a window gets it with the window.
    for (const int on : {0, 1}) {
        ZelSetDisplayCurrentScale(!on);
        const auto early = Viewer::Take(new ZelViz3DViewer("Early", 100, 100, 0));
        early->GetMain3DViewpoint()->SetProjectionType(ZelParallel);
        early->SetLocalTransformation(1);
        early->SetCurrentScaleDisplay(on);
        const int without = early->GetSupport()->GetViewpoints().Count() - on;
        early->SetReferenceAxis(0);
        early->Create(desktop.area);
        desktop.Settle();
        EXPECT_EQ(early->GetSupport()->GetViewpoints().Count(), without + on);
    }
    ZelSetDisplayCurrentScale(0);
}

TEST_F(Overlays, HaveTheRulerInTheMainView)
{
    Zel3DViewpoint &first = *viewer->GetMain3DViewpoint(), &second = *new Zel3DViewpoint;
    viewer->AddViewpoint(&second, ZelForegroundPlacement);
    const auto count = [](Zel3DViewpoint& view) { return view.GetMainBag()->GetChildren()->Count(); };
    const int before = count(first);
    viewer->SetCurrentScaleDisplay(1);
    viewer->ActivateScalePlane(1, 1, 60, 40, 1, 10, 10);
    EXPECT_EQ(count(first), before + 1);
    second.SetProjectionType(ZelParallel);
    viewer->SetMainViewpoint(&second);
    EXPECT_EQ(count(first), before);
    EXPECT_EQ(count(second), 1);
    const Picture told = Grab();
    viewer->RefreshCurrentScaleTextRep();
    EXPECT_EQ(Compare(*told, *Grab()), Extent()) << "the text tells the scale that the ruler has given it";
    viewer->ActivateScalePlane(0, 0, 0, 0, 0, 0, 0);
    EXPECT_EQ(count(second), 0);
}

TEST_F(Overlays, HaveTheRulerOfAParallelViewBeforeTheScene)
{
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    Zel3DCuboidRep block({0, 0, 0}, {90, 0, 0}, {0, 90, 0}, {0, 0, 90}, ZelColorRed);
    viewer->AddRep(&block);
    main.SetProjectionType(ZelParallel);
    viewer->Reframe();
    const auto measure = [&] {
        viewer->ActivateScalePlane(1, 1, 60, 40, 1, 10, 10); // which sets the scale
        const Picture with = Grab();
        viewer->ActivateScalePlane(0, 0, 0, 0, 0, 0, 0);
        return Compare(*with, *Grab());
    };
    const Extent before = measure();
    constexpr float middle[] = {45, 45, 45}, up[] = {0, 0, 1};
    viewer->AddClippingPlane(1, middle, up, 0);
    EXPECT_EQ(before, measure()) << "what is left of the block hid it";
    viewer->RemoveClippingPlane();
    viewer->RemoveRep(&block);
    EXPECT_EQ(before, measure()) << "the block hid it";
}

// Its scale brings the eye of the parallel view so near that it may be inside a solid.
TEST_F(Overlays, GivePerspectiveItsDistanceBackAfterARuler)
{
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    Zel3DCuboidRep block({0, 0, 0}, {9000, 0, 0}, {0, 9000, 0}, {0, 0, 9000}, ZelColorRed);
    const auto showRuler = [&](float scale) { viewer->ActivateScalePlane(scale > 0, scale, 60, 40, 1, 10, 10); };
    main.SetProjectionType(ZelParallel);
    showRuler(1);
    viewer->AddRep(&block); // the first one may come after it
    viewer->Reframe();
    main.SetProjectionType(ZelPerspective);
    const zel::View3D whole = main.GetView();
    EXPECT_GT(whole.focus, 9000);

    main.SetProjectionType(ZelParallel);
    showRuler(2);
    viewer->ZoomIn();
    showRuler(0);
    main.SetProjectionType(ZelPerspective);
    EXPECT_LT(main.GetOrigin().DistanceTo(whole.eye), 1e-3f * whole.focus);

    main.SetProjectionType(ZelParallel);
    showRuler(1);
    main.Set({100, 200, 300}, {0, 1, 0}, {0, 0, 1});
    main.SetProjectionType(ZelPerspective);
    EXPECT_LT(main.GetOrigin().DistanceTo({100, 200, 300}), 0.1f) << "who puts the eye somewhere finds it there";
    viewer->RemoveRep(&block);
}

TEST_F(Overlays, LeavePerspectiveWhereTheUserHasChosenToLookFromWithARuler)
{
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    const auto showRuler = [&](float scale) { viewer->ActivateScalePlane(scale > 0, scale, 60, 40, 1, 10, 10); };
    main.SetProjectionType(ZelParallel);
    showRuler(0.01f);
    const float scale = main.GetFocus();
    main.SetProjectionType(ZelPerspective);
    EXPECT_FLOAT_EQ(main.GetFocus(), scale) << "the ruler alone shows something";

    const Zel3DBoundingSphere hall({0, 0, 0}, 9000, 0), detail({4000, 0, 0}, 90, 0);
    viewer->ReframeOn(hall);
    const float whole = main.GetFocus();
    ZelUnicodeString top("* top");
    const struct {
        const char* name;
        std::function<void()> act;
        float focus;
    } cases[] = {
        {"turned by the application",
         [&] {
             main.Set(main.GetTarget() - ZelMathDirectionf(0, 1, 0) * main.GetFocus(), {0, 1, 0}, {0, 0, 1});
         },
         whole},
        {"on the way to a standard view", [&] { ZelVizApplyStandardCamera(viewer.Get(), top); }, whole},
        {"kept for later",
         [&] {
             const auto kept = ZelRef<Zel3DViewpoint>::Take(main.Clone());
             showRuler(0);
             main.SetProjectionType(ZelPerspective);
             viewer->AnimateViewpoint(*kept);
             EXPECT_TRUE(desktop.RunUntil([&] { return !main.IsAnimated(); }));
         },
         whole},
        {"after a smaller scale", [&] { showRuler(0.001f), viewer->ZoomIn(), showRuler(1); }, whole},
        {"on a detail", [&] { viewer->ReframeOn(detail); }, whole / 100},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        viewer->ReframeOn(hall);
        main.SetProjectionType(ZelParallel);
        showRuler(1);
        test.act();
        main.SetProjectionType(ZelPerspective);
        EXPECT_TRUE(desktop.RunUntil([&] { return !main.IsAnimated(); }));
        EXPECT_NEAR(main.GetFocus(), test.focus, 1e-3 * test.focus);
    }
}

TEST_F(Overlays, ShowTheCameraOfAnotherViewInTheShapeOfItsPicture)
{
    Zel3DViewpoint& main = *viewer->GetMain3DViewpoint();
    main.SetProjectionType(ZelParallel);
    main.Set({0, 0, 9}, {0, 0, -1}, {0, 1, 0});
    main.SetZoom(0.5f);
    const Picture without = Grab();
    const auto other = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    other->Set({0, 0, 5}, {0, 0, -1}, {0, 1, 0});
    other->SetFocus(5);
    Zel3DViewpointRep symbol(other.Get(), viewer.Get());
    viewer->AddRep(&symbol);
    for (const bool hasPart : {false, true}) {
        if (hasPart) other->SetStretchRectangle({0, 0, Width / 4, Height});
        const Extent frame = Compare(*without, *Grab());
        EXPECT_NEAR(float(frame.right - frame.left) / float(frame.top - frame.bottom), hasPart ? 1 / 3. : 4 / 3., 0.03);
    }
    viewer->RemoveRep(&symbol);
}

TEST_F(Overlays, LeaveNothingOfPartsThatGoTogether)
{
    const auto check = [&]<class Rep>(const std::array<Rep*, 3>& reps, void (ZelVizViewer::*add)(Rep*),
                                      void (ZelVizViewer::*remove)(Rep*), void (ZelVizViewer::*end)()) {
        const auto frame = [&] { return viewer->Reframe(), Grab(); };
        (*viewer.*add)(reps[0]);
        const Picture alone = frame();
        for (const int i : {1, 2}) (*viewer.*add)(reps[i]);
        EXPECT_NE(Compare(*alone, *frame()), Extent());
        for (const int i : {1, 2}) (*viewer.*remove)(reps[i]);
        (*viewer.*end)();
        EXPECT_EQ(Compare(*alone, *frame()), Extent());
        (*viewer.*remove)(reps[0]);
        (*viewer.*end)();
        EXPECT_NE(Compare(*alone, *frame()), Extent());
    };
    std::array<Zel3DRep*, 3> solids;
    std::array<Zel2DRep*, 3> areas;
    for (const size_t i : {0, 1, 2}) {
        const float x = 40 * float(i), corners[] = {x, 0, x + 10, 0, x + 10, 10, x, 10};
        solids[i] = new Zel3DCuboidRep({x, 0, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
        areas[i] = new Zel2DPolygonRep(corners, 4, 1);
    }
    using V = ZelVizViewer;
    check(solids, &V::AddRep, &V::RemoveReps, &V::EndRemoveReps);
    check(solids, &V::AddRepFurtive, &V::RemoveRepsFurtive, &V::EndRemoveRepsFurtive);
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    check(areas, &V::AddRep, &V::RemoveReps, &V::End2DRemoveReps);
    check(areas, &V::AddRepFurtive, &V::RemoveRepsFurtive, &V::End2DRemoveRepsFurtive);
    for (Zel3DRep* const rep : solids) rep->Destroy();
    for (Zel2DRep* const rep : areas) rep->Destroy();
}

TEST_F(Overlays, LetTemporaryPartsGoAfterAnotherViewHasBecomeTheMainOne)
{
    auto* const second = new Zel3DViewpoint;
    viewer->AddViewpoint(second, ZelForegroundPlacement);
    Zel3DCuboidRep part({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1);
    viewer->AddRepFurtive(&part);
    viewer->SetMainViewpoint(second);
    viewer->RemoveRepFurtive(&part);
    EXPECT_EQ(part.GetNbParents(), 0);
}

TEST_F(Overlays, ShowElementsBetweenFrames)
{
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    view.SetFocus(100);
    viewer->Draw();
    const auto getMiddleRow = [&] { // as the user sees it
        desktop.Settle();
        XImage* const row =
            XGetImage(desktop.display, viewer->GetSupport()->GetWindow(), 0, Height / 2, Width, 1, AllPlanes, ZPixmap);
        std::array<unsigned long, Width> pixels;
        for (int x = 0; x < Width; ++x) pixels[size_t(x)] = XGetPixel(row, x, 0);
        XDestroyImage(row);
        return pixels;
    };
    const auto frame = getMiddleRow();

    constexpr int count = 4; // each in a quarter of the window
    Zel3DRep* parts[count];
    ZelRepPath paths[count];
    for (int i = 0; i < count; ++i) {
        parts[i] = new Zel3DCuboidRep({18.f * float(i) - 28, -1, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, 1);
        paths[i].AddRep(parts[i], 0);
        paths[i].SetFurtive(1);
    }
    auto& [a, b, c, d] = paths;
    auto* const mark = new Zel3DLineRep({26, -1, 0}, {28, 1, 0});
    list<ZelRepPath> pair;
    pair.Append(&a);
    pair.Append(&c);
    const struct {
        std::function<void()> act;
        const char* shown;
    } steps[] = {
        {[&] { viewer->DrawElement(b); }, "b"},
        {[&] { viewer->DrawElements(pair); }, "ac"}, // in its place
        {[&] { viewer->UndrawElements(pair); }, ""},
        {[&] { viewer->BeginDrawElement(), viewer->DrawElement(a), viewer->DrawElement(b); }, ""},
        {[&] { viewer->EndDrawElement(0); }, "ab"},
        {[&] { viewer->BeginDrawElement(), viewer->DrawElement(c), viewer->EndDrawElement(1); }, "c"}, // to stay
        {[&] { viewer->DrawElement(d); }, "cd"},
        {[&] { viewer->UndrawElement(d); }, "c"},
        {[&] { viewer->Draw(); }, ""},
        {[&] { viewer->AddRepFurtive(mark), viewer->Draw(); }, "d"}, // stays with all others
        {[&] { viewer->DrawElement(b); }, "bd"},
        {[&] { viewer->BeginDrawElement(), viewer->DrawElement(a), viewer->EndDrawElement(0); }, "ad"},
        {[&] { viewer->UndrawElement(a); }, "d"},
    };
    for (const auto& step : steps) {
        step.act();
        const auto row = getMiddleRow();
        std::string shown;
        for (int i = 0; i < count; ++i) {
            const auto start = row.begin() + i * Width / count;
            if (!std::equal(start, start + Width / count, frame.begin() + i * Width / count)) shown += char('a' + i);
        }
        EXPECT_EQ(shown, step.shown) << &step - steps;
    }

    // Arrows come and go with each step of the pointer, which a frame for each would hold up in a large scene.
    ZelRepPath arrow(&view);
    arrow.AddRep(mark, 0);
    arrow.SetFurtive(1);
    ZelFrameManager& frames = *ZelVisualizationScheduler::GetInstance()->GetFrameManager();
    viewer->Draw();
    frames.DoDrawJob();
    const ZelGWFrames* const started = frames.GetGWIteratorList(viewer->GetSupport());
    ASSERT_TRUE(started);
    viewer->UndrawElement(arrow);
    EXPECT_EQ(started->GetNbFrames(), 1);

    viewer->RemoveRepFurtive(mark);
    mark->Destroy();
    for (Zel3DRep* const part : parts) part->Destroy();
}

TEST_F(Overlays, FillTheBackgroundWithItsColour)
{
    viewer->SetReferenceAxis(0);
    viewer->SetBackgroundColor(0.2f, 0.4f, 0.6f, 0);
    const Picture gradient = Grab();
    viewer->SetGraduatedBackground(0);
    const Picture plain = Grab();
    unsigned r, g, b, a, below;
    gradient->GetColorAtPixel(200, 0, &r, &g, &b, &a);
    gradient->GetColorAtPixel(200, Height - 1, &below, &g, &b, &a);
    EXPECT_GT(std::max(r, below), 150u); // light at the bottom
    plain->GetColorAtPixel(200, 0, &r, &g, &b, &a);
    EXPECT_NEAR(r, 51, 1);
    EXPECT_NEAR(g, 102, 1);
    viewer->SetGraduatedBackground(1);
    viewer->SetGraduatedBackground(1);
    EXPECT_EQ(Compare(*gradient, *Grab()), Extent());
}

TEST_F(Overlays, GiveWayToAnEnvironment)
{
    viewer->SetReferenceAxis(0);
    viewer->SetBackgroundColor(0.2f, 0.4f, 0.6f, 0);
    const Picture gradient = Grab();
    int changes = 0;
    const ZelSubscription subscription = ZelSubscribe(
        viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_BACKGROUND_CHANGED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { ++changes; }, nullptr);
    viewer->SetInfiniteEnvironment("Shiny");
    EXPECT_TRUE(viewer->GetInfiniteEnvironmentRootName() == "Shiny");
    const Picture shiny = Grab();
    unsigned r, g, b, a;
    for (const int y : {0, Height - 1}) {
        shiny->GetColorAtPixel(200, y, &r, &g, &b, &a);
        EXPECT_EQ(r, b) << "grey all over";
    }
    viewer->SetInfiniteEnvironment(nullptr);
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(Compare(*gradient, *Grab()), Extent());
}

TEST_F(Overlays, SwitchBetweenTheViewsByAClickOnTheAxis)
{
    User user(desktop, *viewer);
    const ZelViewpoint* const main = viewer->GetMainViewpoint();
    const auto click = [&] {
        user.MoveTo(10, 10);
        user.MoveTo(Width - 35, Height - 30);
        user.Press(1);
        user.Release(1);
    };
    click();
    EXPECT_EQ(viewer->GetMainViewpoint(), main);
    viewer->SetAxisPickable(1);
    click();
    EXPECT_EQ(viewer->GetMainViewpoint(), viewer->GetMain2DViewpoint());
    click();
    EXPECT_EQ(viewer->GetMainViewpoint(), main);
}

TEST_F(Viewers, DrawWithTheirOwnLineTypesWhoeverHasTheFocus)
{
    constexpr int width = 120, height = 90;
    constexpr unsigned int type = 3, thickness = 2;
    const float points[] = {10, 45, 110, 45};
    ZelGraphicAttributeSet red;
    red.SetColorRGBA(255, 0, 0, 255);
    red.SetLineType(type);
    red.SetThickness(thickness);
    auto* const line = new Zel2DCustomRep(new Zel2DLineGP(points, 2, 1, 0), red);

    struct View {
        Viewer viewer;
        int thickness, least, most; // red pixels
        bool dashed;
    };
    View views[] = {{Open(width, height), 5, 495, 510, false}, {Open(width, height), 1, 40, 60, true}};
    for (View& view : views) {
        unsigned short pixels[55];
        const unsigned short visibility[55] = {};
        const float millimetres[55] = {};
        std::fill_n(pixels, 55, static_cast<unsigned short>(view.thickness));
        const auto context = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext); // the window keeps it
        context->SetThicknessTable(pixels, millimetres, visibility);
        context->SetLinetype(type, view.dashed ? 0x3333 : 0xFFFF, 1, 1);
        view.viewer->SetDisplayContext(context.Get());
        view.viewer->AddRepOverlay(line);
    }
    for (ZelVizViewer* const current :
         {(ZelVizViewer*)nullptr, (ZelVizViewer*)views[0].viewer.Get(), (ZelVizViewer*)views[1].viewer.Get()}) {
        ZelVizViewer::SetCurrentViewer(current);
        for (const View& view : views) {
            const auto picture = ZelRef<ZelPixelImage>::Take(view.viewer->GrabPixelImage(0, 0, width, height, nullptr));
            int count = 0;
            for (unsigned i = 0; i < width * height; ++i) {
                unsigned r, g, b, a;
                picture->GetColorAtPixel(i % width, i / width, &r, &g, &b, &a);
                count += r > 200 && g < 50 && b < 50;
            }
            EXPECT_GE(count, view.least);
            EXPECT_LE(count, view.most);
        }
    }
    for (const View& view : views) view.viewer->RemoveRepOverlay(line);
    line->Destroy();
}

TEST_F(Viewers, ReframeOnWhatTheirBoxHolds)
{
    const Viewer viewer = Open();
    const auto makeLine = [](float x) {
        return new Zel3DLineRep(ZelMathPointf(x - 1, 0, 0), ZelMathPointf(x + 1, 0, 0));
    };
    auto *const alone = makeLine(-50), *const small = makeLine(500);
    auto *const assembly = new Zel3DBagRep, *const part = new Zel3DBagRep;
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{makeLine(0), makeLine(10), part}) assembly->AddChild(*rep);
    part->AddChild(*makeLine(10));
    part->SetMatrix(Zel4x4Matrix(ZelMathVectorf(10, 0, 0))); // it lies at 20
    auto* const layered = new Zel3DFilterBagRep;
    auto *const off = makeLine(9000), *const offInside = makeLine(7000);
    auto* const inner = new Zel3DBagRep; // it lies beside the box
    inner->AddChild(*offInside);
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{makeLine(5000), off, inner}) layered->AddChild(*rep);
    unsigned char visible[1024];
    std::fill_n(visible, 1024, 1);
    for (Zel3DRep* rep : {off, offInside}) rep->SetLayerNumber(7);
    visible[7] = 0;
    layered->AddFilter(ZelRef<ZelVisFilter>::Take(ZelVisLayerFilter::Create(visible, ZelVisFilterUnite)).Get());
    Zel3DRep* const scene[] = {alone, small, assembly, layered};
    for (Zel3DRep* rep : scene) viewer->AddRep(rep);

    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    const auto lookAt = [&](float x, float size) {
        const float points[] = {x - size, 0, 0, x + size, 0, 0, 0, -5, 0, 0, 5, 0, 0, 0, -5, 0, 0, 5};
        const float normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
        viewer->AddCullingBox(6, points, normals);
        viewer->Reframe();
        return (view.GetOrigin() + view.GetSightDirection() * view.GetFocus()).x;
    };
    const struct {
        const char* what;
        float x, size, target;
    } cases[] = {{"a rep in no assembly", -50, 3, -50},         {"one that the view before doesn't show", 500, 3, 500},
                 {"nothing: the view stays", 200, 20, 500},     {"an assembly, by its first part", 0, 3, 10},
                 {"a part in its own place", 20, 3, 20},        {"all", 0, 1000, 225},
                 {"without a layer that is off", 5000, 3, 5000}};
    for (const auto& c : cases) EXPECT_NEAR(lookAt(c.x, c.size), c.target, 0.5) << c.what;

    viewer->RemoveCullingBox();
    for (Zel3DRep* rep : scene) {
        viewer->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(Viewers, NeverZoomOutToReframeACutScene)
{
    const Viewer viewer = Open();
    auto* const cube = new Zel3DCuboidRep({-20, -20, -20}, {40, 0, 0}, {0, 40, 0}, {0, 0, 40}, 5);
    viewer->AddRep(cube);
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    viewer->Reframe();
    const float whole = view.GetFocus(), normal[] = {0, 0, 1};
    const struct {
        float z, least, most;
    } cases[] = {{-100, 1, 1}, {0, 0.5f, 1}, {19, 0.3f, 1}, {33, 0.1f, 0.6f}};
    for (const auto& c : cases) {
        const float point[] = {0, 0, c.z};
        viewer->GetSupport()->AddClippingPlane(1, point, normal, 0);
        viewer->Reframe();
        EXPECT_GE(view.GetFocus(), c.least * whole * 0.9999f) << c.z;
        EXPECT_LE(view.GetFocus(), c.most * whole * 1.0001f) << c.z;
        viewer->ReframeOn(cube->GetBoundingElement());
        EXPECT_LE(view.GetFocus(), c.most * whole * 1.0001f) << c.z;
        viewer->GetSupport()->RemoveClippingPlane();
    }
    viewer->RemoveRep(cube);
    cube->Destroy();
}

TEST_F(Viewers, MoveTheirGroundWhenAMotionInAnotherOneEnds)
{
    const Viewer still = Open(), busy = Open();
    const auto part = ZelRef<ZelManipulator>::Take(new ZelManipulator(nullptr, "part", nullptr));
    Zel3DViewpoint& view = *busy->GetMain3DViewpoint();
    User user(desktop, *busy);
    const std::pair<std::function<void()>, std::function<void()>> motions[] = {
        {[&] { busy->Manipulate(part.Get(), busy->GetMouseDevice()); },
         [&] { busy->EndManipulate(part.Get(), busy->GetMouseDevice()); }},
        {[&] { view.StartAnimation(nullptr); }, [&] { view.StopAnimation(nullptr); }},
        {[&] { user.Press(2); }, [&] { user.Release(2); }},
    };
    still->SetInfiniteEnvironment("LightBlue");
    Zel3DCuboidRep first({0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}, 1); // grounds don't wait for their first place
    still->AddRep(&first);
    still->Draw();
    desktop.Settle();
    for (const auto& [start, end] : motions) {
        SCOPED_TRACE(&end - &motions[0].second);
        EXPECT_FALSE(still->GetSupport()->IsEnvironmentActivated("Update"));
        start();
        auto* const cube = new Zel3DCuboidRep({0, 0, -500}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}, 1);
        still->AddRep(cube);
        still->Draw();
        desktop.Settle();
        EXPECT_TRUE(still->GetSupport()->IsEnvironmentActivated("Update"));
        end();
        desktop.Settle();
        EXPECT_FALSE(still->GetSupport()->IsEnvironmentActivated("Update"));
        still->RemoveRep(cube);
        cube->Destroy();
        still->Draw();
        desktop.Settle();
    }
    still->RemoveRep(&first);
}

TEST_F(Viewers, TurnTheirViewWhileTheirFramesAreMeasured)
{
    const Viewer viewer = Open();
    viewer->GetSupport()->Draw();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    const ZelMathPointf target = view.GetTarget();
    const ZelMathVectorf up = view.GetUpDirection(), sight = view.GetSightDirection();
    const auto benchmark = ZelRef<ZelVisuRotatePerfo>::Take(new ZelVisuRotatePerfo(viewer.Get()));
    const auto ended =
        ZelRef<Reaction>::Take(new Reaction(benchmark.Get(), ZelVisuRotatePerfo::END_ROTATE_PERFO(), [] {}));
    benchmark->InitRotatePerfo(4, 45, ZelVisuRotatePerfo::AroundUp, 1);
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 1u);
    ASSERT_TRUE(desktop.RunUntil([&] { return ended->HasRun(); }));
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 0u);
    EXPECT_LT((view.GetSightDirection() + sight).Norm(), 1e-3f);
    EXPECT_LT((view.GetUpDirection() - up).Norm(), 1e-3f);
    EXPECT_LT(view.GetTarget().DistanceTo(target), 1e-3f);

    ZelVizDuration* times = nullptr;
    int count = 0;
    benchmark->GetValues(&times, count);
    ASSERT_GT(count, 1);
    EXPECT_STREQ(times[0].GetName(), "Visualization Time");
    delete[] times;
}

TEST_F(Viewers, ShowTheSampleScene)
{
    const Viewer viewer = Open(400, 300);
    viewer->SetLightSourceTexture();
    viewer->SetViewMode(ZelViewMaterials, 1);
    ASSERT_TRUE(viewer->GetTexture()->GetTextureImage());
    Zel3DBagRep* scene = MakeSampleAssembly();
    viewer->AddRep(scene);
    viewer->Reframe();
    const auto drawn =
        ZelRef<Reaction>::Take(new Reaction(viewer->GetSupport(), ZelGraphicWindow::GRAPHICWINDOW_SWAP(), [] {}));
    EXPECT_TRUE(desktop.RunUntil([&] { return drawn->HasRun(); }));

    const auto picture = ZelRef<ZelPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, 400, 300, nullptr, 0));
    ASSERT_TRUE(picture);
    std::set<unsigned> colors;
    for (unsigned y = 0; y < 300; ++y)
        for (unsigned x = 0; x < 400; ++x) {
            unsigned r, g, b, a;
            picture->GetColorAtPixel(x, y, &r, &g, &b, &a);
            colors.insert(r << 16 | g << 8 | b);
        }
    EXPECT_GT(colors.size(), 200u); // shaded surfaces
    viewer->RemoveRep(scene);
    scene->Destroy();
}
}
