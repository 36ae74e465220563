// Parts and drawings that are dragged: the grabbed point stays under the pointer, whoever ends meanwhile.
#include "kernel/interaction/Zel2DIndicator.h"
#include "kernel/interaction/Zel2DManipulator.h"
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "tests/support/User.h" // X after the others: it defines common words

namespace {
// Does to a point what manipulators tell it to do to their parts.
class Father : public ZelCommand {
public:
    void AnalyseNotification(ZelCommand* manipulator, ZelNotification* n) override
    {
        if (then) std::exchange(then, nullptr)();
        const bool begins = n->IsAKindOf(ZelBeginManipulate::MetaObject());
        if (const ZelPickPath* const path = begins ? static_cast<ZelVueNotification*>(n)->GetPickPath() : nullptr)
            point = ZelMathPoint(path->GetGlobalIntersection());
        if (!n->IsAKindOf(ZelManipulate::MetaObject())) return;
        ++steps;
        auto* const sender = static_cast<ZelManipulator*>(manipulator);
        if (const auto step = ZelRef<ZelBaseUnknown>::Take(
                sender->SendCommandSpecificObject(ZelTransformationNotification::ClassName(), n)))
            point = static_cast<ZelTransformationNotification&>(*step).GetTransformation() * point;
        if (const auto step = ZelRef<ZelBaseUnknown>::Take(
                sender->SendCommandSpecificObject(ZelTransformation2DNotification::ClassName(), n)))
            place = static_cast<ZelTransformation2DNotification&>(*step).GetTransformation() * place;
    }
    ZelMathPoint point;
    ZelMathPoint2D place;
    int steps = 0;
    std::function<void()> then;
};

class Dragging : public testing::Test {
protected:
    Dragging()
    {
        m_viewer->Create(m_desktop.area);
        m_desktop.Settle();
    }
    ~Dragging() override
    {
        m_viewer = {};
        ZelCleaner::Flush();
    }
    int Tell(ZelManipulator& manipulator, int (ZelManipulator::*step)(ZelNotification*, ZelManipulator*),
             const ZelMathPoint2Df& pixel, unsigned int modifiers = 0)
    {
        m_mouse->_position = pixel;
        m_mouse->_modifiers = modifiers;
        ZelViewerEvent event(m_mouse.Get(), &m_path);
        event.SetVizViewer(m_viewer.Get());
        return (manipulator.*step)(&event, nullptr);
    }
    void Grab(ZelManipulator& manipulator, const ZelMathPoint2Df& pixel)
    {
        Tell(manipulator, &ZelManipulator::Preactivate, pixel);
        Tell(manipulator, &ZelManipulator::Activate, pixel);
        EXPECT_EQ(Tell(manipulator, &ZelManipulator::BeginManipulate, pixel), 1);
    }
    ZelMathPoint2Df ToPixel(ZelViewpoint& viewpoint, const ZelMathPointf& point) const
    {
        const ZelGraphicWindow& window = *m_viewer->GetSupport();
        ZelMathPoint2Df pixel;
        viewpoint.ComputePixelFromModel(point, pixel, window.GetWidth(), window.GetHeight(), window.GetPixelDensity(),
                                        window.GetPixelAspect());
        return pixel;
    }

    static constexpr int Width = 200, Height = 150;
    Desktop m_desktop;
    ZelRef<ZelViz3DViewer> m_viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", Width, Height, 0));
    const ZelRef<Father> m_father = ZelRef<Father>::Take(new Father);
    const ZelRef<ZelMouseEvent> m_mouse = ZelRef<ZelMouseEvent>::Take(new ZelMouseEvent);
    ZelPickPath m_path;
    std::mt19937 m_random{5};
};

TEST_F(Dragging, KeepsTheGrabbedPointUnderThePointer)
{
    using Manipulator = Zel3DManipulator;
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    m_path.SetViewpoint(&viewpoint);
    const auto any = [this](double from, double to) { return std::uniform_real_distribution(from, to)(m_random); };
    for (const auto style : {Manipulator::TranslationOnPlane, Manipulator::SlideAndTurnOnPlane,
                             Manipulator::TranslationOnFacingPlane, Manipulator::RotationAroundPoint})
        for (int run = 0; run < 30; ++run) {
            viewpoint.SetProjectionType(run % 2 ? ZelParallel : ZelPerspective);
            viewpoint.Set(ZelMathPointf(float(any(-20, 20)), float(any(-20, 20)), 100),
                          ZelMathDirectionf(float(any(-0.2, 0.2)), float(any(-0.2, 0.2)), -1),
                          ZelMathDirectionf(float(any(-1, 1)), 1, 0));
            // A point before the rotation point, on a sphere that reaches well beyond the drag.
            const ZelMathPoint target = ZelMathPoint(viewpoint.GetOrigin()) +
                                        100 * ZelMathVector(viewpoint.GetSightDirection()),
                               center = target + 60 * ZelMathVector(viewpoint.GetSightDirection());
            m_path.SetIntersection(ZelMathPointf(target));
            m_father->point = target;

            auto* const manipulator = new Manipulator(m_father.Get(), "m", nullptr, style, Manipulator::NoMotion);
            manipulator->SetFeedbackMode(run % 3);
            manipulator->SetRotationPoint(center);
            const ZelMathPoint2Df start = ToPixel(viewpoint, ZelMathPointf(target));
            Grab(*manipulator, start);
            for (int step = 0; step < 4; ++step) {
                const ZelMathPoint2Df pixel(start.x + float(any(-15, 15)), start.y + float(any(-15, 15)));
                EXPECT_EQ(Tell(*manipulator, &ZelManipulator::Manipulate, pixel), 1) << style << " " << run;
                const ZelMathPoint2Df shown = ToPixel(viewpoint, ZelMathPointf(m_father->point));
                EXPECT_NEAR(shown.x, pixel.x, 0.5) << style << " " << run;
                EXPECT_NEAR(shown.y, pixel.y, 0.5) << style << " " << run;
            }
            Tell(*manipulator, &ZelManipulator::EndManipulate, start);
            manipulator->Destroy();
            ZelCleaner::Flush();
        }
}

// The plane that was best at the press serves until the release.
TEST_F(Dragging, LeadsBackToWhereItBegan)
{
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.Set({0, 0, 0}, {1, 0.9f, 0}, {0, 0, 1});
    viewpoint.SetAngle(40);
    m_path.SetViewpoint(&viewpoint);
    const ZelMathPoint target(100, 90, 0);
    m_path.SetIntersection(ZelMathPointf(target));
    m_father->point = target;
    auto* const manipulator = new Zel3DManipulator(
        m_father.Get(), "m", nullptr, Zel3DManipulator::TranslationOnFacingPlane, Zel3DManipulator::NoMotion);
    const ZelMathPoint2Df start = ToPixel(viewpoint, ZelMathPointf(target));
    Grab(*manipulator, start);
    for (const float x : {-20.f, -40.f, -60.f, -30.f, 0.f, 30.f, 60.f, 0.f})
        EXPECT_EQ(Tell(*manipulator, &ZelManipulator::Manipulate, {start.x + x, start.y + x / 2}), 1);
    EXPECT_LT((m_father->point - target).Norm(), 1e-2);
    manipulator->Destroy();
}

// Whatever the view, also one that turns meanwhile: the grabbed point follows the pointer, or it moves hardly further
// than the hand does.
TEST_F(Dragging, NeverRunsAwayFromTheHand)
{
    using Manipulator = Zel3DManipulator;
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    m_path.SetViewpoint(&viewpoint);
    const auto any = [this](double from, double to) { return std::uniform_real_distribution(from, to)(m_random); };
    const ZelMathPoint start(10, 5, 3);
    const auto look = [&](double tilt, double turn) { // at the part, from 200 away
        const ZelMathVector sight(std::sin(tilt) * std::cos(turn), std::sin(tilt) * std::sin(turn), -std::cos(tilt));
        const ZelMathPoint eye = m_father->point - 200 * sight;
        viewpoint.Set(ZelMathPointf(eye), ZelMathDirectionf(ZelMathDirection(sight)),
                      ZelMathDirectionf(float(std::sin(turn)), -float(std::cos(turn)), 0));
        viewpoint.SetFocus(200); // which tells the scale of parallel views
    };
    for (const auto style : {Manipulator::TranslationOnLine, Manipulator::TranslationOnFacingPlane,
                             Manipulator::RotationAroundLine, Manipulator::RotationAroundPoint})
        for (const double tilt : {0.0, 0.01, 0.03, 0.4, 0.8, 1.2, 1.45, 1.56, M_PI / 2, 1.7})
            for (const ZelProjectionType projection : {ZelParallel, ZelPerspective})
                for (const bool turns : {false, true}) {
                    m_father->point = start;
                    viewpoint.SetProjectionType(projection);
                    look(tilt, 0.3);
                    m_path.SetIntersection(ZelMathPointf(start));
                    auto* const manipulator =
                        new Manipulator(m_father.Get(), "m", nullptr, style, Manipulator::NoMotion);
                    manipulator->SetTranslationDirection(ZelMathDirection(0, 0, 1));
                    manipulator->SetRotationPoint({0, 0, 0});
                    if (style == Manipulator::RotationAroundLine)
                        manipulator->SetRotationLine(ZelMathLine(ZelMathPoint(), ZelMathDirection(0, 0, 1)));
                    ZelMathPoint2Df pointer = ToPixel(viewpoint, ZelMathPointf(start));
                    Grab(*manipulator, pointer);
                    for (int step = 0; step < 12; ++step) {
                        if (turns && step % 4 == 3) look(tilt + 0.13 * step, 0.3 + 0.2 * step);
                        const ZelMathPoint before = m_father->point;
                        const ZelMathPoint2Df shown = ToPixel(viewpoint, ZelMathPointf(before));
                        if (turns) pointer = shown;
                        pointer = {pointer.x + float(any(-3, 3)), pointer.y + float(any(-3, 3))};
                        const ZelMathPoint2Df side = ToPixel(
                            viewpoint, ZelMathPointf(before + 1.0 * ZelMathVector(viewpoint.GetRightDirection())));
                        const double unit = std::hypot(side.x - shown.x, side.y - shown.y);
                        const double hand = std::hypot(pointer.x - shown.x, pointer.y - shown.y) / unit;
                        Tell(*manipulator, &ZelManipulator::Manipulate, pointer);
                        const double moved = (m_father->point - before).Norm();
                        const ZelMathPoint2Df now = ToPixel(viewpoint, ZelMathPointf(m_father->point));
                        if (std::hypot(now.x - pointer.x, now.y - pointer.y) > 0.5)
                            EXPECT_LT(moved, 15 * hand) << "style " << style << ", tilt " << tilt << ", projection "
                                                        << projection << (turns ? ", turns" : "");
                    }
                    manipulator->Destroy();
                    ZelCleaner::Flush();
                }
}

// A window that hasn't heard that the pointer has left goes on telling what lies under it there.
TEST_F(Dragging, TakesNothingFromOtherWindowsWhileThePartIsHeld)
{
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    const auto other = ZelRef<Zel3DViewpoint>::Take(viewpoint.Clone());
    other->Set({100, 0, 0}, {-1, 0, 0}, {0, 0, 1});
    auto* const manipulator = new Zel3DManipulator(m_father.Get(), "m", nullptr, Zel3DManipulator::TranslationOnPlane,
                                                   Zel3DManipulator::NoMotion);
    m_path.SetViewpoint(&viewpoint);
    m_father->point = {};
    Grab(*manipulator, ToPixel(viewpoint, {}));
    m_path.SetViewpoint(other.Get());
    m_path.SetIntersection({0, 7, 7});
    for (const auto step : {&ZelManipulator::Preactivate, &ZelManipulator::MoveOver, &ZelManipulator::Move})
        EXPECT_EQ(Tell(*manipulator, step, {20, 20}), 0);
    Tell(*manipulator, &ZelManipulator::Manipulate, ToPixel(viewpoint, {5, 3, 0}));
    EXPECT_LT((m_father->point - ZelMathPoint(5, 3, 0)).Norm(), 1e-3);
    manipulator->Destroy();
}

TEST_F(Dragging, TellsDerivedClassesWhatLiesUnderThePointer)
{
    class Own : public Zel3DManipulator {
    public:
        explicit Own(ZelCommand* father) : Zel3DManipulator(father, "m", nullptr, TranslationOnPlane, NoMotion) {}
        int MouseManipulate(ZelDeviceEvent* event, ManipulationStyle) override
        {
            const ZelMathPoint middle(0, 0, 0);
            EXPECT_EQ(GetPlaneIntersection(event, {0, 0, 1}, middle, onPlane), 1);
            GetLineIntersection(event, {1, 0, 0}, middle, onLine);
            GetSphereIntersection(event, middle, 10, -1, nearer);
            GetSphereIntersection(event, middle, 10, 1, farther);
            return 1;
        }
        ZelMathPoint onPlane, onLine, nearer, farther;
    };
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.SetProjectionType(ZelParallel);
    viewpoint.Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    viewpoint.SetFocus(100);
    m_path.SetViewpoint(&viewpoint);
    auto* const own = new Own(m_father.Get());
    Grab(*own, {100, 75});
    EXPECT_EQ(Tell(*own, &ZelManipulator::Manipulate, ToPixel(viewpoint, {6, 0, 0})), 1);
    const auto expect = [](const ZelMathPoint& point, const ZelMathPoint& expected) {
        EXPECT_LT((point - expected).Norm(), 1e-3) << point.x << ' ' << point.y << ' ' << point.z;
    };
    expect(own->onPlane, {6, 0, 0});
    expect(own->onLine, {6, 0, 0});
    expect(own->nearer, {6, 0, 8});
    expect(own->farther, {6, 0, -8});
    own->Destroy();
}

TEST_F(Dragging, ShowsAsLargeAnArcAsThePartTurns)
{
    Zel3DViewpoint& viewpoint = *new Zel3DViewpoint; // where the pointer is, though another one is the main view
    m_viewer->AddViewpoint(&viewpoint, ZelForegroundPlacement);
    m_path.SetViewpoint(&viewpoint);
    m_path.SetIntersection({30, 0, 0});
    auto* const manipulator = new Zel3DManipulator(m_father.Get(), "m", nullptr, Zel3DManipulator::RotationAroundLine,
                                                   Zel3DManipulator::NoMotion);
    manipulator->SetRotationLine(ZelMathLine(ZelMathPoint(), ZelMathDirection(0, 0, 1)));
    manipulator->SetFeedbackMode(1);
    Tell(*manipulator, &ZelManipulator::Preactivate, {100, 75});
    ASSERT_EQ(viewpoint.GetFurtiveRepList()->Count(), 1);
    std::vector<float> radii;
    const list<ZelRep>& symbols = *static_cast<Zel3DBagRep*>((*viewpoint.GetFurtiveRepList())[0])->GetChildren();
    for (int i = 0; i < symbols.Count(); ++i)
        if (const auto* arc = dynamic_cast<Zel3DArcEllipseGP*>(static_cast<Zel3DCustomRep*>(symbols[i])->GetGP(0)))
            radii.push_back(arc->GetLargerRadius());
    EXPECT_EQ(radii, std::vector<float>{30});
    manipulator->Destroy();
}

TEST_F(Dragging, FollowsChangesInItsMidst)
{
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.Set(ZelMathPointf(0, 0, 100), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    m_path.SetViewpoint(&viewpoint);
    const int before = viewpoint.GetFurtiveRepList()->Count();
    auto* const manipulator = new Zel3DManipulator(m_father.Get(), "m", nullptr, Zel3DManipulator::RotationAroundPoint,
                                                   Zel3DManipulator::NoMotion);
    manipulator->SetFeedbackMode(1);
    manipulator->SetRotationPoint({0, 0, -30});
    Grab(*manipulator, {100, 75});
    manipulator->SetRotationPoint({0, 0, 30}); // from behind the grabbed point to before it
    manipulator->ConnectReferencesAxis(Zel3DManipulator::RotationAroundPoint);
    Tell(*manipulator, &ZelManipulator::Manipulate, {101, 75});
    EXPECT_LT((m_father->point - ZelMathPoint()).Norm(), 5) << "it has turned over";

    manipulator->Feedback(0);
    EXPECT_EQ(viewpoint.GetFurtiveRepList()->Count(), before);
    Tell(*manipulator, &ZelManipulator::Manipulate, {102, 75});
    EXPECT_EQ(viewpoint.GetFurtiveRepList()->Count(), before + 1) << "each step shows it";
    manipulator->Feedback(1);
    EXPECT_EQ(viewpoint.GetFurtiveRepList()->Count(), before + 1);
    manipulator->Destroy();
}

TEST_F(Dragging, RestsWithThePointerWhileTheSecondButtonGoesDownOrUp)
{
    using Manipulator = Zel3DManipulator;
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.SetProjectionType(ZelParallel);
    viewpoint.Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    viewpoint.SetFocus(100);
    m_path.SetViewpoint(&viewpoint);
    m_path.SetIntersection({10, 0, 0});
    const std::pair<Manipulator::ManipulationStyle, Manipulator::ManipulationStyle> pairs[] = {
        {Manipulator::TranslationOnFacingPlane, Manipulator::RotationAroundPoint},
        {Manipulator::TranslationOnLine, Manipulator::RotationAroundLine},
        {Manipulator::RotationAroundLine, Manipulator::RotationAroundPoint}};
    for (const auto& [style, other] : pairs) {
        auto* const manipulator = new Manipulator(m_father.Get(), "m", nullptr, style, other);
        manipulator->SetRotationLine(ZelMathLine(ZelMathPoint(), ZelMathDirection(0, 0.6, 0.8)));
        m_father->point = {10, 0, 0};
        ZelMathPointf hand(10, 0, 0);
        Grab(*manipulator, ToPixel(viewpoint, hand));
        for (const bool isDown : {true, false, true, false}) {
            hand = {hand.x + 4, hand.y + 9, 0};
            Tell(*manipulator, &ZelManipulator::Manipulate, ToPixel(viewpoint, hand));
            const ZelMathPoint before = m_father->point;
            m_mouse->_flags = isDown ? ZelMouseEvent::FirstChord : 0;
            Tell(*manipulator, &ZelManipulator::Manipulate, ToPixel(viewpoint, hand));
            EXPECT_LT((m_father->point - before).Norm(), 1e-3) << style << ' ' << other << ' ' << isDown;
        }
        manipulator->Destroy();
    }
}

// As a chair that has been turned with the pointer near the horizon, where a pixel is a long way.
TEST_F(Dragging, SlidesAsFarAsThePointerGoesAfterATurn)
{
    using Manipulator = Zel3DManipulator;
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.SetProjectionType(ZelPerspective);
    viewpoint.Set({0, 0, 1.6f}, {0, 1, -0.3f}, {0, 0, 1});
    m_path.SetViewpoint(&viewpoint);
    m_path.SetIntersection({0, 3.7f, 0.9f});
    auto* const manipulator =
        new Manipulator(m_father.Get(), "m", nullptr, Manipulator::TranslationOnPlane, Manipulator::RotationAroundLine);
    manipulator->SetRotationLine(ZelMathLine(ZelMathPoint(0, 4, 0), ZelMathDirection(0, 0, 1)));
    const ZelMathPoint2Df start = ToPixel(viewpoint, {0, 3.7f, 0.9f}), far = ToPixel(viewpoint, {9, 60, 0.9f});
    Grab(*manipulator, start);
    m_mouse->_flags = ZelMouseEvent::FirstChord;
    Tell(*manipulator, &ZelManipulator::Manipulate, far);
    m_mouse->_flags = 0;
    const ZelMathPoint2Df turned = ToPixel(viewpoint, ZelMathPointf(m_father->point));
    Tell(*manipulator, &ZelManipulator::Manipulate, start);
    const ZelMathPoint2Df end = ToPixel(viewpoint, ZelMathPointf(m_father->point));
    EXPECT_NEAR(end.x - turned.x, start.x - far.x, 0.1);
    EXPECT_NEAR(end.y - turned.y, start.y - far.y, 0.1);
    manipulator->Destroy();
}

TEST_F(Dragging, EndsWhereTheUserLetsGo)
{
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    auto* const part = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    auto* const manipulator = new Zel3DManipulator(
        m_father.Get(), "m", part, Zel3DManipulator::TranslationOnFacingPlane, Zel3DManipulator::NoMotion);
    m_viewer->AddRep(part);
    m_viewer->Reframe();
    User user(m_desktop, *m_viewer);
    user.MoveTo(100, 75);
    user.Press(1);
    for (int step = 1; step <= 4; ++step) user.MoveTo(100 + 12 * step, 75 - 7 * step);
    user.Release(1);
    ZelMathPoint2Df shown = ToPixel(viewpoint, ZelMathPointf(m_father->point));
    EXPECT_GT(m_father->steps, 0);
    EXPECT_NEAR(shown.x, 148, 1);
    EXPECT_NEAR(shown.y, 47, 1);

    // Small steps aren't noticed, but where the button goes down counts: nothing jumps.
    user.MoveTo(100, 75);
    user.MoveTo(103, 75);
    user.Press(1);
    const ZelMathPoint2Df grabbed = ToPixel(viewpoint, ZelMathPointf(m_father->point));
    user.MoveTo(113, 75);
    user.Release(1);
    shown = ToPixel(viewpoint, ZelMathPointf(m_father->point));
    EXPECT_NEAR(shown.x, grabbed.x + 10, 0.2);
    manipulator->Destroy();
    m_viewer->RemoveRep(part);
    part->Destroy();
}

TEST_F(Dragging, StaysWhereItMayGo)
{
    using Manipulator = Zel3DManipulator;
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    viewpoint.Set(ZelMathPointf(0, 0, 100), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    m_path.SetViewpoint(&viewpoint);
    m_path.SetIntersection({10, 0, 0});
    const struct {
        Manipulator::ManipulationStyle style;
        std::function<bool(const ZelMathPoint&)> isRight;
        std::function<void(Manipulator&)> prepare = [](Manipulator&) {};
    } cases[] = {
        {Manipulator::NoMotion, [](const ZelMathPoint& p) { return p == ZelMathPoint(10, 0, 0); }},
        {Manipulator::TranslationOnLine,
         [](const ZelMathPoint& p) { return p.x > 11 && std::abs(p.y) < 1e-6 && std::abs(p.z) < 1e-6; }},
        {Manipulator::RotationAroundLine,
         [](const ZelMathPoint& p) {
             return p.y > 1 && std::abs(p.z) < 1e-6 && std::abs(std::hypot(p.x, p.y) - 10) < 1e-6;
         },
         [](Manipulator& m) { m.SetRotationLine(ZelMathLine(ZelMathPoint(), ZelMathDirection(0, 0, 1))); }},
        {Manipulator::TranslationOnLine,
         [](const ZelMathPoint& p) { return p.y > 4 && std::abs(p.x - 10) < 1e-6 && std::abs(p.z) < 1e-6; },
         [](Manipulator& m) {
             m.SetTranslationDirection({0, 1, 0});
         }},
        {Manipulator::TranslationOnPlane,
         [](const ZelMathPoint& p) { return p.x > 13 && p.y > 4 && std::abs(p.y + p.z) < 1e-6; },
         [](Manipulator& m) { m.SetTranslationPlane(ZelMathPlane(ZelMathPoint(7, 7, 7), ZelMathVector(0, 1, 1))); }},
    };
    for (const auto& [style, isRight, prepare] : cases) {
        auto* const manipulator = new Manipulator(m_father.Get(), "m", nullptr, style, style);
        prepare(*manipulator);
        m_father->point = {10, 0, 0};
        const ZelMathPoint2Df start = ToPixel(viewpoint, {10, 0, 0});
        Grab(*manipulator, start);
        const ZelMathPoint2Df end = ToPixel(viewpoint, {14, 5, 0});
        EXPECT_EQ(Tell(*manipulator, &ZelManipulator::Manipulate, end), 1);
        EXPECT_TRUE(isRight(m_father->point))
            << style << ": " << m_father->point.x << " " << m_father->point.y << " " << m_father->point.z;
        manipulator->Destroy();
    }
}

TEST_F(Dragging, WorksInDrawings)
{
    Zel2DViewpoint& viewpoint = *m_viewer->GetMain2DViewpoint();
    m_path.SetViewpoint(&viewpoint);
    auto* const manipulator = new Zel2DManipulator(m_father.Get(), "m", nullptr, Zel2DManipulator::TranslationOnPlane,
                                                   Zel2DManipulator::NoMotion);
    Zel2DIndicator indicator(m_father.Get(), "i", viewpoint, Zel2DIndicator::Translation,
                             Zel2DIndicator::RotationWithScaling);
    const auto distance = [&](const ZelMathPoint2D& from, const ZelMathPoint2Df& pixel) {
        const ZelMathPoint2Df shown = ToPixel(viewpoint, {float(from.x), float(from.y), 0});
        return std::hypot(shown.x - pixel.x, shown.y - pixel.y);
    };
    ZelKeyboardEvent key;
    ZelViewerEvent struck(&key, &m_path);
    Tell(*manipulator, &ZelManipulator::Preactivate, {100, 75});
    Tell(*manipulator, &ZelManipulator::Activate, {100, 75});
    EXPECT_EQ(manipulator->BeginManipulate(&struck, nullptr), 0) << "keys drag nothing";
    manipulator->ResetState();

    const ZelMathPoint2Df start = ToPixel(viewpoint, {0, 0, 0}), end(start.x + 20, start.y - 30);
    m_father->place = {0, 0};
    Grab(*manipulator, start);
    Grab(indicator, start);
    EXPECT_EQ(Tell(*manipulator, &ZelManipulator::Manipulate, end), 1);
    EXPECT_LT(distance(m_father->place, end), 0.1);
    EXPECT_EQ(Tell(indicator, &ZelManipulator::Manipulate, end), 1);
    EXPECT_LT(distance(indicator.GetIndication() * ZelMathPoint2D(), end), 0.1);

    EXPECT_EQ(Tell(indicator, &ZelManipulator::Manipulate, start, ZelShiftHeld), 1);
    EXPECT_LT(distance(indicator.GetIndication() * ZelMathPoint2D(), end), 0.1) << "it turns about its place";
    EXPECT_EQ(Tell(indicator, &ZelManipulator::Manipulate, end), 1);
    m_mouse->_position = start;
    const ZelMathPoint2D before = indicator.GetIndication() * ZelMathPoint2D();
    EXPECT_EQ(indicator.MouseManipulate(m_mouse.Get(), Zel2DIndicator::Translation), 1);
    EXPECT_GT((indicator.GetIndication() * ZelMathPoint2D() - before).Norm(), 1);
    manipulator->Destroy();

    // About a point, which goes along when the father moves the part himself; with a second button along a line.
    const auto turning = ZelRef<Zel2DManipulator>::Take(new Zel2DManipulator(
        m_father.Get(), "t", nullptr, Zel2DManipulator::RotationAroundPoint, Zel2DManipulator::TranslationOnLine));
    turning->SetTranslationDirection(ZelMathDirection2D(1, 0));
    turning->SetRotationPoint({3, 4});
    turning->SetPosition(ZelMathAxis2D(ZelMathPoint2D(-3, -4), ZelMathVector2D(1, 0), ZelMathVector2D(0, 1)));
    const auto at = [&](double distance, double degrees) {
        const double angle = degrees * ZelDegreeToRadian;
        return ZelMathPoint2D(distance * std::cos(angle), distance * std::sin(angle));
    };
    const auto toPixel = [&](const ZelMathPoint2D& p) { return ToPixel(viewpoint, {float(p.x), float(p.y), 0}); };
    m_father->place = at(10, 0);
    Grab(*turning, toPixel(m_father->place));
    for (const double degrees : {60, 150, 290, 200, 0}) {
        Tell(*turning, &ZelManipulator::Manipulate, toPixel(at(30, degrees)));
        EXPECT_LT((m_father->place - at(10, degrees)).Norm(), 1e-3) << degrees;
    }
    m_mouse->_flags = ZelMouseEvent::FirstChord;
    Tell(*turning, &ZelManipulator::Manipulate, toPixel({35, 20}));
    EXPECT_LT((m_father->place - ZelMathPoint2D(35, 0)).Norm(), 1e-3);
}

TEST_F(Dragging, SurvivesTheEndOfWhateverTakesPart)
{
    using Manipulator = Zel3DManipulator;
    Zel3DViewpoint& viewpoint = *m_viewer->GetMain3DViewpoint();
    for (const char* const ending : {"rep", "manipulator", "viewer"}) {
        auto* rep = new Zel3DBagRep;
        m_viewer->AddRep(rep);
        m_path.SetViewpoint(&viewpoint);
        auto* const manipulator =
            new Manipulator(m_father.Get(), "m", rep, Manipulator::TranslationOnPlane, Manipulator::TranslationOnPlane);
        manipulator->SetFeedbackMode(1);
        const auto held = ZelRef<ZelManipulator>::Share(manipulator);
        Grab(*manipulator, {50, 50});
        const int furtive = viewpoint.GetFurtiveRepList()->Count();
        EXPECT_GT(furtive, 0) << "the feedback";
        m_father->then = [&, what = std::string(ending)] {
            if (what == "rep") std::exchange(rep, nullptr)->Destroy();
            if (what == "manipulator") manipulator->Destroy();
            if (what == "viewer") m_viewer = {};
        };
        Tell(*manipulator, &ZelManipulator::Manipulate, {60, 60});
        Tell(*manipulator, &ZelManipulator::Manipulate, {70, 70});
        Tell(*manipulator, &ZelManipulator::EndManipulate, {70, 70});
        if (m_viewer) { EXPECT_EQ(viewpoint.GetFurtiveRepList()->Count(), furtive - 1) << "no symbol stays behind"; }
        if (std::string(ending) != "manipulator") manipulator->Destroy();
        if (rep) rep->Destroy();
        ZelCleaner::Flush();
    }
}
}
