// A 3D mouse: its numbers, its buttons, and a viewer that it moves.
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/mouse3d/ZelSpaceCalibration.h"
#include "kernel/mouse3d/ZelSpaceDaemon.h"
#include "kernel/mouse3d/ZelSpaceDevice.h"
#include "kernel/mouse3d/ZelSpaceExamine.h"
#include "kernel/mouse3d/ZelSpaceListenerBase.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DWebViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>
#include <string>

#include "tests/support/Desktop.h" // X after the others: it defines common words
#include "tests/support/SpaceDaemon.h"

#include <X11/Shell.h>
#include <Xm/BulletinB.h>

namespace {

TEST(SpaceMouse, RotationsAreMatricesQuaternionsAndTurns)
{
    std::mt19937 random(9);
    const auto number = [&] { return float(double(random()) / 2147483648.0 - 1); };
    for (int i = 0; i < 500; ++i) {
        const ZelMathDirectionf axis(number(), number(), number());
        const float angle = i % 5 ? float(ZelPI) * std::abs(number()) : float(ZelPI) * float(i % 3) / 2;
        const Zel4x4Matrix matrix(ZelMathVectorf(1, 2, 3), -(axis * angle), ZelMathPointf()); // those turn clockwise
        ZelMathVectorf translation, found;
        float quaternion[4], turn = 0;
        ZelSpaceDevice::Zel4x4MatrixToQuaternion(matrix, translation, quaternion);
        EXPECT_GE(quaternion[3], 0);
        EXPECT_EQ(ZelSpaceDevice::QuaternionToRotation(quaternion, found, turn), 1);
        const Zel4x4Matrix back(-(found * turn), ZelMathPointf());
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column) EXPECT_NEAR(back.m[row][column], matrix.m[row][column], 2e-3);
    }
}

TEST(SpaceMouse, CalibrationKeepsWhatTheUserWants)
{
    const auto calibration = ZelRef<ZelSpaceCalibration>::Take(ZelSpaceCalibration::GetInstance());
    const short raw[] = {100, 0, -30, 0, 200, 0};
    double m[16];
    calibration->Calibrate(raw, m);
    EXPECT_NEAR(m[12], 100 * 8.0 / 300, 1e-9);
    EXPECT_NEAR(m[0], std::cos(0.157), 1e-6);
    calibration->SetDominant(1);
    calibration->Calibrate(raw, m);
    EXPECT_EQ(m[12], 0);
    EXPECT_LT(m[0], 1);
    calibration->SetRotationOff(1);
    calibration->Calibrate(raw, m);
    EXPECT_GT(m[12], 0);
    EXPECT_EQ(m[14], 0);
    calibration->OnButton(2, nullptr); // no translation: the rotation comes back
    EXPECT_TRUE(calibration->GetTranslationOff());
    EXPECT_FALSE(calibration->GetRotationOff());
}

TEST(SpaceMouse, EachDeviceHasItsButtons)
{
    const auto calibration = ZelRef<ZelSpaceCalibration>::Take(ZelSpaceCalibration::GetInstance());
    const struct {
        int device, button, code;
    } cases[] = {{29, 1, 101}, {29, 6, 2},      {29, 15, 4}, {29, 16, 16}, {32, 1, 0},
                 {32, 2, 4},   {32, 17, 8},     {32, 18, 0}, {32, 26, 0},  {32, 27, 3},
                 {32, 31, 7},  {50729, 12, 16}, {32, 99, 0}, {0, 31, 4},   {0, 19, 19}};
    for (const auto& c : cases) {
        calibration->SetSpaceDeviceID(c.device, 0);
        EXPECT_EQ(calibration->RemapButton(c.button), c.code) << c.device << ' ' << c.button;
    }
}

// A driver with settings of its own.
class Driver final : public ZelSpaceListenerBase {
public:
    int GetDriverButtonAssignment(int button) override { return functions[button]; }
    void SetDriverButtonAssignment(int button, int function) override { functions[button] = function; }
    void SetDriverButtonRestoreDefault(int button) override { functions[button] = button; }
    void SetDriverSensitivity(float sensitivity) override { wanted = sensitivity; }
    void SetDriverButtonText(int, ZelUnicodeString& text) override { titled += !text.IsEmpty(); }
    void SetDriverInfoLineText(const ZelUnicodeString& text) override { line = text; }
    void GetDriverFunction(int index) override { GetCalibration().AddFunction(index, 10 * index, "own"); }
    int functions[33] = {}, titled = 0;
    ZelUnicodeString line;
    float wanted = 0;
};

TEST(SpaceMouse, SensitivityGoesInStepsHereOrInItsDriver)
{
    const auto driver = ZelRef<Driver>::Take(new Driver);
    EXPECT_EQ(ZelRef<ZelSpaceListenerBase>::Take(ZelSpaceListenerBase::GetInstance()).Get(), driver.Get());
    ZelSpaceCalibration& calibration = driver->GetCalibration();
    constexpr int more = 6, less = 7, usual = 8;
    const struct {
        float before;
        int step;
        float after;
    } own[] = {
        {200, more, 400}, {256, more, 256}, {0.005f, less, 0.0025f}, {1 / 256.f, less, 1 / 256.f}, {9, usual, 1}};
    for (const auto& c : own) {
        calibration.SetSensitivity(c.before);
        calibration.OnButton(c.step, nullptr);
        EXPECT_FLOAT_EQ(calibration.GetSensitivity(), c.after) << c.before;
    }
    EXPECT_EQ(driver->wanted, 0);

    const struct {
        float reported;
        int step;
        float wanted; // 0: the driver isn't asked
    } drivers[] = {{0.01f, more, 0.03f}, {64, more, 0}, {2, less, 1}, {1 / 64.f, less, 0}, {5, usual, 1}};
    for (const auto& c : drivers) {
        driver->wanted = 0;
        calibration.SetSyncSensitivity(c.reported);
        calibration.OnButton(c.step, nullptr);
        EXPECT_FLOAT_EQ(driver->wanted, c.wanted) << c.reported;
    }
    calibration.SetSyncSensitivity(0);

    calibration.SetDriverButtonAssignment(3, 7);
    calibration.SetDriverButtonAssignment(4, -1);
    EXPECT_EQ(calibration.GetDriverButtonAssignment(3), 7);
    EXPECT_EQ(calibration.GetDriverButtonAssignment(4), 0);
    calibration.SetDriverButtonRestoreDefault(4);
    EXPECT_EQ(calibration.GetDriverButtonAssignment(4), 4);
}

TEST(SpaceMouse, KnowsTheFunctionsOfItsDriver)
{
    const auto driver = ZelRef<Driver>::Take(new Driver);
    ZelSpaceCalibration& calibration = driver->GetCalibration();
    int lists = 0, button = 0;
    const ZelSubscription complete = ZelSubscribe(
        driver.Get(), &calibration, ZelSpaceCalibration::SYNC_FUNCTION_LIST_EVENT(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { ++lists; }, nullptr);
    const ZelSubscription assigned = ZelSubscribe(
        driver.Get(), &calibration, ZelSpaceCalibration::SYNC_BUTTON_EVENT(),
        [&](const char*, void*, ZelNotification* n, void*, ZelCallback) {
            button = static_cast<ZelSpaceSyncNotification*>(n)->_button;
        },
        nullptr);
    calibration.SetFunctionCount(3);
    EXPECT_EQ(lists, 1);
    calibration.AddFunction(2, 20, "renamed");
    EXPECT_EQ(calibration.GetFunctionCount(), 3);
    ZelUnicodeString title;
    int code = 0;
    EXPECT_EQ(calibration.GetFunctionTitle(20, title), 2);
    EXPECT_TRUE(title == "renamed");
    calibration.GetFunctionData(3, &code, title);
    EXPECT_EQ(code, 30);
    EXPECT_TRUE(title == "own");
    calibration.GetFunctionData(4, &code, title);
    EXPECT_EQ(code, 0);

    calibration.SetButtonAssignment(32, 20);
    calibration.SetButtonAssignment(33, 30); // there is none
    EXPECT_EQ(calibration.GetButtonAssignment(32), 20);
    EXPECT_EQ(calibration.GetButtonAssignment(33), 0);
    EXPECT_EQ(button, 32);
    calibration.SetSpaceDeviceID(29, 0);
    driver->InitBase();
    EXPECT_GT(driver->titled, 10);
    EXPECT_TRUE(driver->line == "Default");
}

TEST(SpaceMouse, MovesAViewerUntilItsDaemonDies)
{
    ZelSetViewpointAnimationMode(0);
    Desktop desktop;
    auto daemon = std::make_unique<SpaceDaemon>(XtWindow(desktop.shell), 32);
    EXPECT_TRUE(ZelSpaceIsDriverInstalled(desktop.display));
    auto viewer = ZelRef<ZelViz3DWebViewer>::Take(new ZelViz3DWebViewer("Viewer", 100, 100, 0));
    viewer->Create(desktop.area);
    desktop.Settle();
    Zel3DCuboidRep cuboid({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, 253);
    viewer->AddRep(&cuboid);
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetGravityMode(ZelNoGravity);
    view.Set({0, 0, 10}, {0, 0, -1}, {0, 1, 0});
    view.SetFocus(10);

    EXPECT_TRUE(daemon->IsAsked());
    ZelSetMinimumSpaceFPSMode(1);
    daemon->Push(0, 0, 0, 0, 200, 0); // turns about the vertical, and goes on as long as it is pushed
    EXPECT_TRUE(desktop.RunUntil([&] { return std::abs(view.GetOrigin().x) > 3; }));
    EXPECT_NEAR(view.GetOrigin().DistanceTo({}), 10, 1e-2); // about the target
    EXPECT_NEAR(view.GetOrigin().y, 0, 1e-2);
    EXPECT_TRUE(viewer->GetSupport()->IsInMotion()) << "frames keep their rate";
    daemon->Push(0, 0, 0, 0, 0, 0);
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    EXPECT_FALSE(viewer->GetSupport()->IsInMotion());
    EXPECT_FALSE(ZelGetMinimumFPSMode());
    ZelSetMinimumSpaceFPSMode(0);

    // Another application takes the mouse, which tells nothing here any more.
    daemon->Push(0, 0, 0, 0, 200, 0);
    EXPECT_TRUE(desktop.RunUntil([&] { return view.IsAnimated(); }));
    XEvent event = {};
    event.xfocus.type = FocusOut;
    const auto listener = ZelRef<ZelSpaceListenerBase>::Take(ZelSpaceListenerBase::GetInstance());
    for (const int mode : {NotifyGrab, NotifyNormal}) {
        event.xfocus.mode = mode;
        ZelSpaceListenerBase::SpaceCallback(desktop.shell, listener.Get(), &event);
        EXPECT_EQ(view.IsAnimated(), mode == NotifyGrab);
    }

    view.SetFocus(1000);
    daemon->Press(2); // fits all in
    daemon->Release(2);
    EXPECT_TRUE(desktop.RunUntil([&] { return view.GetFocus() < 100; }));

    const auto press = [&](short button, const auto& hasAnswered) {
        daemon->Press(button);
        daemon->Release(button);
        EXPECT_TRUE(desktop.RunUntil(hasAnswered)) << button;
    };
    std::set<int> modes;
    for (int i = 0; i < 6; ++i) {
        const int mode = viewer->GetSupport()->GetViewMode();
        press(13, [&] { return viewer->GetSupport()->GetViewMode() != mode; });
        modes.insert(viewer->GetSupport()->GetViewMode());
    }
    EXPECT_EQ(modes.size(), 6u);

    const ZelMathDirectionf up = view.GetUpDirection(), right = view.GetRightDirection();
    const struct {
        short button;
        ZelMathDirectionf sight, up;
    } turns[] = {{9, view.GetSightDirection(), -right},
                 {10, view.GetSightDirection(), up},
                 {3, {0, 0, -1}, {-1, 0, 0}}, // the top view
                 {12, {1, 1, -1}, {1, 1, 2}},
                 {15, {0, 0, -1}, {-1, 0, 0}}, // the previous one
                 {16, {1, 1, -1}, {1, 1, 2}}};
    for (const auto& turn : turns)
        press(turn.button, [&] {
            return turn.sight.AngleTo(view.GetSightDirection()) < 1e-3f &&
                   turn.up.AngleTo(view.GetUpDirection()) < 1e-3f;
        });

    // It moves and turns the scene, or in the other styles the user himself, who walks upright.
    const struct {
        int style;
        const char *moved, *turned; // the eye; the sight to the right and up, and the top to the right
    } styles[] = {{ZelViz3DViewer::TurnAround, "--+", "+--"},
                  {ZelViz3DViewer::Walk, "++-", "-00"},
                  {ZelViz3DViewer::Fly, "++-", "-++"}};
    const auto getSigns = [](float x, float y, float z) {
        std::string signs;
        for (const float value : {x, y, z}) signs += value > 1e-4f ? '+' : value < -1e-4f ? '-' : '0';
        return signs;
    };
    for (const auto& [style, moved, turned] : styles) {
        SCOPED_TRACE(style);
        EXPECT_EQ(viewer->GetNavigationStyle(), style);
        const ZelMathPointf &eye = view.GetOrigin(), start(0, 0, 10);
        const ZelMathDirectionf &sight = view.GetSightDirection(), &up = view.GetUpDirection();
        const auto rest = [&] {
            daemon->Push(0, 0, 0, 0, 0, 0);
            EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
            view.Set(start, {0, 0, -1}, {0, 1, 0});
            view.SetFocus(10);
        };
        rest();
        daemon->Push(20, 20, 20, 0, 0, 0);
        EXPECT_TRUE(desktop.RunUntil([&] { return eye != start; }));
        EXPECT_EQ(getSigns(eye.x, eye.y, eye.z - 10), moved);
        rest();
        daemon->Push(0, 0, 0, 20, 20, 20);
        EXPECT_TRUE(desktop.RunUntil([&] { return sight.x != 0; }));
        EXPECT_EQ(getSigns(sight.x, sight.y, up.x), turned);
        rest();
        press(14, [&] { return viewer->GetNavigationStyle() != style; });
    }

    daemon = {};
    EXPECT_FALSE(ZelSpaceIsDriverInstalled(desktop.display));
    auto second = ZelRef<ZelViz3DWebViewer>::Take(new ZelViz3DWebViewer("Second", 100, 100, 0));
    second->Create(desktop.area);
    desktop.Settle();
    viewer->RemoveRep(&cuboid);
    viewer = {};
    desktop.Settle();
}

TEST(SpaceMouse, MovesTheViewerThatTheUserWorksIn)
{
    Desktop desktop;
    struct Window {
        Widget shell;
        ZelRef<ZelViz3DWebViewer> viewer;
    };
    const auto open = [&] {
        Window window;
        window.shell = XtVaAppCreateShell("other", "Test", applicationShellWidgetClass, desktop.display, XtNwidth, 100,
                                          XtNheight, 100, nullptr);
        const Widget area = XtCreateManagedWidget("area", xmBulletinBoardWidgetClass, window.shell, nullptr, 0);
        XtRealizeWidget(window.shell);
        window.viewer = ZelRef<ZelViz3DWebViewer>::Take(new ZelViz3DWebViewer("Viewer", 100, 100, 0));
        window.viewer->Create(area);
        desktop.Settle();
        window.viewer->GetMain3DViewpoint()->Set({0, 0, 10}, {0, 0, -1}, {0, 1, 0});
        return window;
    };
    SpaceDaemon announced(XtWindow(desktop.shell)); // before the windows look for it
    Window first = open(), second = open();
    ZelVizViewer::SetCurrentViewer(second.viewer.Get());
    const auto push = [&](float x, int button) { // as the listener hands it on
        for (const Window& window : {first, second}) {
            Zel4x4Matrix motion(ZelMathVectorf(x, 0, 0));
            if (window.viewer) window.viewer->GetSupport()->HandleSpaceEvent(motion, button, 1, button ? 2 : 1);
        }
    };
    push(1, 0);
    EXPECT_FALSE(first.viewer->GetMain3DViewpoint()->IsAnimated());
    EXPECT_TRUE(second.viewer->GetMain3DViewpoint()->IsAnimated());
    push(0, 0);
    EXPECT_FALSE(second.viewer->GetMain3DViewpoint()->IsAnimated());

    const auto calibration = ZelRef<ZelSpaceCalibration>::Take(ZelSpaceCalibration::GetInstance());
    calibration->SetSpaceDeviceID(0, 0);
    calibration->SetSensitivity(1);
    push(0, 6); // more sensitive, once
    EXPECT_EQ(calibration->GetSensitivity(), 2);
    EXPECT_EQ(ZelVizViewer::GetCurrentViewer(), second.viewer.Get());
    calibration->SetSensitivity(1);
    ZelVizViewer::SetCurrentViewer(nullptr); // nobody has clicked anywhere yet
    push(1, 0);
    EXPECT_TRUE(first.viewer->GetMain3DViewpoint()->IsAnimated());
    EXPECT_FALSE(second.viewer->GetMain3DViewpoint()->IsAnimated());
    ZelVizViewer::SetCurrentViewer(second.viewer.Get()); // in the middle of it
    EXPECT_FALSE(first.viewer->GetMain3DViewpoint()->IsAnimated());

    // The mouse goes on with the windows that are left.
    SpaceDaemon daemon(XtWindow(second.shell));
    first.viewer = {};
    XtDestroyWidget(first.shell);
    desktop.Settle();
    EXPECT_TRUE(daemon.IsAsked());
    Zel3DViewpoint& view = *second.viewer->GetMain3DViewpoint();
    daemon.Push(200, 0, 0, 0, 0, 0);
    EXPECT_TRUE(desktop.RunUntil([&] { return view.GetOrigin().x != 0; }));
    daemon.Push(0, 0, 0, 0, 0, 0);
    EXPECT_TRUE(desktop.RunUntil([&] { return !view.IsAnimated(); }));
    second.viewer = {};
    XtDestroyWidget(second.shell);
    desktop.Settle();
}

TEST(SpaceMouse, TurnsAboutTheVerticalByWhatIsTurnedAboutIt)
{
    Desktop desktop;
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 100, 100, 0));
    viewer->Create(desktop.area);
    desktop.Settle();
    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    const auto step = [&](const ZelMathVectorf& translation, const ZelMathVectorf& rotation) {
        const auto examine = ZelRef<ZelSpaceExamine>::Take(new ZelSpaceExamine(&view, viewer.Get()));
        examine->SetData(translation, rotation);
        examine->StartSpaceExamine();
        examine->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0);
    };
    const ZelMathDirectionf vertical(0, 0, 1);
    view.SetGravityMode(ZelGravityAtOnce);
    view.SetGravityDirection(vertical);
    for (const float down : {0.0f, 80.0f}) // degrees
        for (const ZelMathVectorf& turn : {ZelMathVectorf(0, 0.1f, 0), ZelMathVectorf(0, 0, 0.1f)}) {
            const float slope = down * float(ZelDegreeToRadian);
            view.Set({0, 0, 50}, ZelMathDirectionf(std::cos(slope), 0, -std::sin(slope)), vertical);
            view.SetFocus(10);
            const float expected = turn * (view.GetModelToEyeMatrix() * ZelMathVectorf(vertical));
            step({}, turn);
            const ZelMathDirectionf& sight = view.GetSightDirection();
            EXPECT_NEAR(std::abs(std::atan2(sight.y, sight.x)), expected, 1e-4) << down << ' ' << turn.z;
            EXPECT_NEAR(sight.z, -std::sin(slope), 1e-5);
        }

    // Fast zooms leave what lies under the pointer where it is.
    ZelSpaceExamine::_fastzoom = 1;
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel}) {
        view.SetProjectionType(type);
        view.Set({0, 0, 50}, {1, 0, 0}, vertical);
        view.SetFocus(10);
        int x = 0, y = 0;
        viewer->GetMousePosition(&x, &y);
        const zel::Screen screen = viewer->GetSupport()->GetScreen();
        const ZelMathPoint2Df pointer{float(x), float(y)};
        const ZelMathPointf under = view.GetView().ToModel(pointer, screen, 10);
        step({1, 1, 8}, {1, 1, 1});
        EXPECT_NEAR(view.GetView().ToPixel(under, screen).x, pointer.x, 0.5) << type;
        EXPECT_NEAR(view.GetView().ToPixel(under, screen).y, pointer.y, 0.5) << type;
        EXPECT_LT(view.GetFocus(), 9.9f);
    }
    ZelSpaceExamine::_fastzoom = 0;
}

TEST(SpaceMouse, RestsWhenItIsLetGoWhileTheViewIsLocked)
{
    Desktop desktop;
    const auto viewer = ZelRef<ZelViz3DWebViewer>::Take(new ZelViz3DWebViewer("Viewer", 100, 100, 0));
    viewer->Create(desktop.area);
    const auto push = [&](float x) {
        Zel4x4Matrix motion(ZelMathVectorf(x, 0, 0));
        viewer->GetSupport()->HandleSpaceEvent(motion, 0, 0, 1);
    };
    for (ZelViewpoint* const view : {static_cast<ZelViewpoint*>(viewer->GetMain3DViewpoint()),
                                     static_cast<ZelViewpoint*>(viewer->GetMain2DViewpoint())}) {
        SCOPED_TRACE(view->Is3D());
        viewer->SetMainViewpoint(view);
        ZelViewpointEditor& editor = *viewer->GetSpaceDevice()->GetViewpointEditor();
        push(1);
        EXPECT_TRUE(view->IsAnimated());
        editor.SetTransformationsEventsLocks(ZelZoomLocked | ZelRotationLocked | ZelTranslationLocked); // as traps do
        push(0);
        EXPECT_FALSE(view->IsAnimated());
        push(1);
        EXPECT_FALSE(view->IsAnimated());
        editor.SetTransformationsEventsLocks(0);
    }
}

TEST(SpaceMouse, MayLeaveAViewThatTellsOfItsMotion)
{
    Desktop desktop;
    struct Application : ZelEventSubscriber {
        void OnMotion(const char*, void*, ZelNotification*, void*, ZelCallback)
        {
            viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
        }
        ZelRef<ZelViz3DWebViewer> viewer = ZelRef<ZelViz3DWebViewer>::Take(new ZelViz3DWebViewer("V", 100, 100, 0));
    } application;
    application.viewer->Create(desktop.area);
    Zel3DViewpoint& view = *application.viewer->GetMain3DViewpoint();
    application.AddCallback(&view, ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(), &Application::OnMotion);
    Zel4x4Matrix push(ZelMathVectorf(1, 2, 3));
    application.viewer->GetSupport()->HandleSpaceEvent(push, 0, 0, 1);
    EXPECT_EQ(application.viewer->GetMainViewpoint(), application.viewer->GetMain2DViewpoint());
    EXPECT_FALSE(view.IsAnimated());
    application.viewer = {};
    desktop.Settle();
}
}
