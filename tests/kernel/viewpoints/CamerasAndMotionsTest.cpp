// Cameras keep their directions orthogonal; motions lead from one view to the other, whatever both are.
#include "kernel/core/ZelInheritance.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisu2DViewpointAnimation.h"
#include "kernel/viewpoints/ZelVisu3DViewpointAnimation.h"
#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"
#include "kernel/viewpoints/ZelViz3DCamera.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {
template<class T, class... Arguments> ZelRef<T> Make(Arguments&&... arguments)
{
    return ZelRef<T>::Take(new T(std::forward<Arguments>(arguments)...));
}

// b becomes a direction first, so callers may write it at any length: {-1, -1, 2} stands for about
// (-0.41, -0.41, 0.82).
bool IsNear(const ZelMathDirection& a, const ZelMathVector& b) { return (a - ZelMathDirection(b)).Norm() < 1e-9; }

TEST(Cameras3D, KeepTheDirectionThatWasSetLast)
{
    const auto camera =
        Make<ZelViz3DCamera>("view", ZelMathPoint(1, 2, 3), ZelMathDirection(-1, -1, -1), ZelMathDirection(0, 0, 1));
    // The zenith loses its part along the sight: (0, 0, 1) less a third of (1, 1, 1) is (-1, -1,
    // 2) / 3.
    EXPECT_TRUE(IsNear(camera->GetZenith(), {-1, -1, 2}));
    camera->SetZenith(ZelMathDirection(0, 0, 1));
    EXPECT_TRUE(IsNear(camera->GetZenith(), {0, 0, 1}));
    EXPECT_TRUE(IsNear(camera->GetDirection(), {-1, -1, 0}));
    // The target is now 10 from the origin along the zenith, so the zenith has to yield. SetOrigin
    // then keeps sight and distance, which takes the target to (0, 0, 10).
    camera->SetTarget(ZelMathPoint(1, 2, 13));
    EXPECT_TRUE(IsNear(camera->GetDirection(), {0, 0, 1}));
    camera->SetOrigin(ZelMathPoint());
    EXPECT_TRUE(camera->GetTarget() == ZelMathPoint(0, 0, 10));

    camera->SetZenith(ZelMathDirection(1, 0, 0)); // along the sight: the other one gives way all the same
    camera->SetTarget(ZelMathPoint(-5, 0, 0));
    EXPECT_NEAR(camera->GetDirection() * camera->GetZenith(), 0, 1e-9);
    camera->SetTarget(ZelMathPoint(0, 0, 10));

    camera->SetType(ZelCameraParallel); // what stands at the target keeps its size
    const double zoom = camera->GetZoom();
    // At distance 10 an angle of 13.5 degrees spans 10 * tan(13.5 degrees), about 2.40, and the
    // parallel zoom is one over that.
    EXPECT_NEAR(1 / zoom, 10 * std::tan(13.5 * ZelDegreeToRadian), 1e-9);
    // This angle must not survive: the change back to perspective has to work it out from zoom and
    // distance, as atan(2.40 / 10).
    camera->SetViewAngle(1);
    camera->SetType(ZelCameraPerspective);
    EXPECT_NEAR(camera->GetViewAngle(), 13.5, 1e-9);
}

// One step of a motion, at a part of its way.
template<class Animation, class Viewpoint> void MoveTo(float part, Viewpoint& viewpoint, Viewpoint& target)
{
    // Changes viewpoint in place. The animation ends with this function, so callers see what is
    // left after its destructor has run.
    Animation animation(1, &viewpoint, &target);
    animation.FirstValuation(part);
    animation.GoToStep();
}

TEST(Motions, LeadFromAnyViewToAnyOther)
{
    // The fixed seed repeats the same views on every run of a build, so the number in the trace is
    // enough to find a failing pair again.
    std::mt19937 random(3);
    const auto number = [&](double from, double to) {
        return float(from + (to - from) * double(random()) / 4294967296.0);
    };
    const auto makeView = [&] {
        // Sight and up are drawn apart from each other, so they are seldom given at right angles;
        // the motion has to deliver them orthogonal all the same.
        auto view = Make<Zel3DViewpoint>(ZelMathPointf(number(-9, 9), number(-9, 9), number(-9, 9)),
                                         ZelMathDirectionf(number(-1, 1), number(-1, 1), number(-1, 1)),
                                         ZelMathDirectionf(number(-1, 1), number(-1, 1), number(-1, 1)), 1.f, 100.f,
                                         random() % 2 ? ZelPerspective : ZelParallel, number(1, 50));
        view->SetAngle(number(5, 60));
        // About a third of the views project askew, some 17 degrees from the sight towards up, so
        // pairs with and without a projection direction both occur.
        if (random() % 3 == 0)
            view->SetProjectionDirectionAs(
                ZelMathDirectionf(view->GetSightDirection() + 0.3f * view->GetUpDirection()));
        return view;
    };
    for (int i = 0; i < 200; ++i) {
        SCOPED_TRACE(i);
        // The mode is static and outlives the test, so it is set back to Linear after the loop.
        // Even rounds take 0 and odd ones 1.
        ZelVisu3DViewpointAnimation::SetAnimationMode(i % 2);
        const auto from = makeView(), to = makeView();
        for (const float part : {0.2f, 0.7f}) {
            // The motion overwrites its viewpoint, so each part starts from a fresh copy.
            const auto view = ZelRef<Zel3DViewpoint>::Take(from->Clone());
            MoveTo<ZelVisu3DViewpointAnimation>(part, *view, *to);
            EXPECT_NEAR(view->GetSightDirection() * view->GetUpDirection(), 0, 1e-5);
            const ZelMathPointf expected = from->GetTarget() + (to->GetTarget() - from->GetTarget()) * part;
            EXPECT_LT(view->GetTarget().DistanceTo(expected), 1e-3); // the target glides
        }
        const auto view = ZelRef<Zel3DViewpoint>::Take(from->Clone());
        // At the end origin and zoom are compared without tolerance, while the directions may
        // carry some rounding.
        MoveTo<ZelVisu3DViewpointAnimation>(1, *view, *to);
        EXPECT_EQ(view->GetOrigin(), to->GetOrigin());
        EXPECT_LT((view->GetSightDirection() - to->GetSightDirection()).Norm(), 1e-6);
        EXPECT_LT((view->GetUpDirection() - to->GetUpDirection()).Norm(), 1e-5);
        EXPECT_EQ(view->GetZoom(), to->GetZoom());
        EXPECT_EQ(view->GetProjectionType(), to->GetProjectionType());
        EXPECT_EQ(view->IsProjectionDirection(), to->IsProjectionDirection());
        EXPECT_EQ(view->GetProjectionDirection() == to->GetProjectionDirection(), true);
    }
    ZelVisu3DViewpointAnimation::SetAnimationMode(ZelVisu3DViewpointAnimation::Linear);
}

// Both views look at (0, 0, 0) from opposite sides. Opposite sights name no axis to turn about, so
// the up direction has to supply it; a straight blend of the origins would pass through the target
// itself.
TEST(Motions, TurnRoundAboutTheUpDirection)
{
    const ZelMathDirectionf up(0, 0, 1);
    const auto view = Make<Zel3DViewpoint>(ZelMathPointf(10, 0, 0), ZelMathDirectionf(-1, 0, 0), up, 1.f, 100.f,
                                           ZelPerspective, 10.f);
    const auto back = Make<Zel3DViewpoint>(ZelMathPointf(-10, 0, 0), ZelMathDirectionf(1, 0, 0), up, 1.f, 100.f,
                                           ZelPerspective, 10.f);
    ZelVisu3DViewpointAnimation::SetAnimationMode(ZelVisu3DViewpointAnimation::NonLinear);
    MoveTo<ZelVisu3DViewpointAnimation>(0.5f, *view, *back);
    ZelVisu3DViewpointAnimation::SetAnimationMode(ZelVisu3DViewpointAnimation::Linear);
    EXPECT_NEAR(std::abs(view->GetOrigin().y), 10, 1e-4); // half way round the target, at the same distance
    EXPECT_NEAR(view->GetOrigin().z, 0, 1e-4);
    EXPECT_NEAR(view->GetUpDirection().z, 1, 1e-5);
}

// Only the up direction differs, from +x to -x. Half way their plain blend is the null vector, so
// the motion has to turn about the sight, which brings up to +y or -y.
TEST(Motions, RollByHalfATurnAboutTheSight)
{
    const ZelMathDirectionf down(0, 0, -1);
    const ZelMathPointf eye(0, 0, 10);
    const auto to = Make<Zel3DViewpoint>(eye, down, ZelMathDirectionf(-1, 0, 0), 1.f, 100.f, ZelPerspective, 10.f);
    // Linear comes last, so the static mode is left at Linear for the tests that follow.
    for (const int mode : {ZelVisu3DViewpointAnimation::NonLinear, ZelVisu3DViewpointAnimation::Linear}) {
        const auto view = Make<Zel3DViewpoint>(eye, down, ZelMathDirectionf(1, 0, 0), 1.f, 100.f, ZelPerspective, 10.f);
        ZelVisu3DViewpointAnimation::SetAnimationMode(mode);
        MoveTo<ZelVisu3DViewpointAnimation>(0.5f, *view, *to);
        EXPECT_NEAR(std::abs(view->GetUpDirection().y), 1, 1e-5);
        EXPECT_NEAR(view->GetSightDirection().z, -1, 1e-5);
    }
}

TEST(Motions, CarryDrawings)
{
    const auto view = Make<Zel2DViewpoint>(ZelMathPoint2Df(0, 0), 1.f),
               to = Make<Zel2DViewpoint>(ZelMathPoint2Df(4, 8), 3.f);
    MoveTo<ZelVisu2DViewpointAnimation>(0.5f, *view, *to);
    EXPECT_EQ(view->GetOrigin(), ZelMathPoint2Df(2, 4));
    EXPECT_EQ(view->GetZoom(), 2);
    to->SetZoomType(ZelZoomHalfSides);
    view->SetZoomType(ZelZoomHalfSides);
    // The box is ten times as wide as high and the window only twice, yet pixel (0, 0) must meet
    // the corner (0, 10) of the box.
    to->ReframeOn(0, 100, 0, 10, 200, 100, 1, 1);
    MoveTo<ZelVisu2DViewpointAnimation>(1, *view, *to);
    ZelMathPoint2Df corner;
    view->ComputeModelFromPixel(0, 0, corner.x, corner.y, 200, 100, 1, 1);
    EXPECT_NEAR(corner.x, 0, 1e-3);
    EXPECT_NEAR(corner.y, 10, 1e-3);
    view->SetZoom(2);
    // Without a target there is nowhere to go, and even cutting the motion short must leave the
    // zoom alone.
    ZelVisu2DViewpointAnimation nowhere(1, view.Get(), nullptr);
    nowhere.CutShortImmediately();
    EXPECT_EQ(view->GetZoom(), 2);
}

TEST(Motions, GiveRepsTheirAttributesBackOnceTheyHaveAppeared)
{
    auto* rep = new Zel3DBagRep;
    rep->SetInheritanceMode(ZelInheritColor);
    const ZelGraphicAttributeSet before = rep->GetGraphicAttributes();
    ZelRepWeakRef* reference = rep->GetRepWeakRef();
    {
        ZelVisuRepAppearAnimation animation(1, 0, 1, 0, reference);
        EXPECT_EQ(rep->GetGraphicAttributes().GetAlpha(), 0);
        animation.FirstValuation(0.5f);
        animation.GoToStep();
        EXPECT_EQ(rep->GetGraphicAttributes().GetAlpha(), 100);
        EXPECT_TRUE(rep->GetInheritanceMode() & ZelInheritTransparency);
    }
    EXPECT_EQ(rep->GetGraphicAttributes(), before);
    EXPECT_EQ(rep->GetInheritanceMode(), unsigned(ZelInheritColor));
    { // shown once more before it has appeared
        ZelVisuRepAppearAnimation first(1, 0, 1, 0, reference);
        first.FirstValuation(0.5f);
        first.GoToStep();
        // second starts while first has the rep partly shown. From then on steps of first must
        // change nothing, and second must not take the faded look it found for the rep's own.
        // second is destroyed before first, so the end of first must not disturb what was given
        // back either.
        ZelVisuRepAppearAnimation second(1, 0, 1, 0, reference);
        first.GoToStep();
        EXPECT_EQ(rep->GetGraphicAttributes().GetAlpha(), 0);
    }
    EXPECT_EQ(rep->GetGraphicAttributes(), before);
    EXPECT_EQ(rep->GetInheritanceMode(), unsigned(ZelInheritColor));
    {
        ZelVisuRepAppearAnimation animation(1, 0, 1, 0, reference);
        // The rep goes away in the middle of its motion; both the cut and the destructor have to
        // cope with a reference whose rep is gone.
        rep->Destroy();
        animation.CutShortImmediately();
    }
    reference->Release();
}

// Each change is made to two equal reps, to expected at rest and to changed in the middle of a
// motion; both must look the same once the motion is gone.
TEST(Motions, LeaveRepsWhatTheirApplicationDoesToThemMeanwhile)
{
    const struct {
        const char* name;
        void (*change)(ZelRep&);
    } changes[] = {
        {"nothing", [](ZelRep&) {}},
        {"hidden", [](ZelRep& rep) { rep.SetShowMode(1, 0); }},
        {"lit", [](ZelRep& rep) { rep.SetHighlightMode(1, 0); }},
        {"thicker", [](ZelRep& rep) { rep.SetThickness(5); }},
        {"painted", [](ZelRep& rep) { rep.SetColorRGBA(255, 0, 0, 255); }},
        {"painted white", [](ZelRep& rep) { rep.SetColorRGBA(255, 255, 255, 255); }},
        {"painted by number", [](ZelRep& rep) { rep.SetColor(ZelColorBlack); }},
        {"made of glass",
         [](ZelRep& rep) {
             rep.SetColorRGBA(0, 0, 255, 90);
             rep.SetTransparentMode(1);
             rep.SetInheritanceMode(ZelInheritTransparency);
         }},
    };
    for (const auto& change : changes)
        for (const bool isGlass : {false, true}) {
            SCOPED_TRACE(testing::Message() << change.name << (isGlass ? ", glass" : ""));
            Zel3DBagRep changed, expected;
            for (Zel3DBagRep* rep : {&changed, &expected}) {
                // The glass rep is transparent and inherits transparency from the start, so the
                // motion may not simply clear these when it ends.
                rep->SetColorRGBA(0, 255, 0, isGlass ? 100 : 255);
                if (!isGlass) continue;
                rep->SetTransparentMode(1);
                rep->SetInheritanceMode(ZelInheritTransparency);
            }
            change.change(expected);
            ZelRepWeakRef* const reference = changed.GetRepWeakRef();
            {
                ZelVisuRepAppearAnimation animation(1, 0, 1, 0, reference);
                animation.FirstValuation(0.2f);
                animation.GoToStep();
                change.change(changed);
                for (const float part : {0.4f, 0.6f}) {
                    // The rep's own look must be known during the motion too: first straight after
                    // the change, then after one more step on top of it.
                    EXPECT_EQ(ZelVisuRepAppearAnimation::GetOwnLook(changed).attributes, // for files
                              expected.GetGraphicAttributes());
                    animation.FirstValuation(part);
                    animation.GoToStep();
                }
            }
            // The last step was at 0.6, so it is the destructor that has to give the attributes
            // back.
            EXPECT_EQ(changed.GetGraphicAttributes(), expected.GetGraphicAttributes());
            EXPECT_EQ(changed.GetInheritanceMode(), expected.GetInheritanceMode());
            reference->Release();
        }
}

TEST(Motions, TakeNoLookThatWasKeptMeanwhileForPaint)
{
    for (const int alpha : {255, 100}) {
        Zel3DBagRep rep;
        rep.SetColorRGBA(0, 255, 0, alpha);
        if (alpha < 255) rep.SetTransparentMode(1);
        const ZelGraphicAttributeSet own = rep.GetGraphicAttributes();
        ZelRepWeakRef* const reference = rep.GetRepWeakRef();
        {
            ZelVisuRepAppearAnimation animation(1, 0, 1, 0, reference);
            ZelGraphicAttributeSet kept;
            for (const float part : {0.2f, 0.4f, 0.6f, 0.8f}) { // the pointer comes, and leaves two steps later
                animation.FirstValuation(part);
                animation.GoToStep();
                if (part == 0.2f) {
                    // kept holds a faded look made by the motion. When it returns after the step
                    // at 0.6 it is older than what that step set, and still it must not count as
                    // paint of the application.
                    kept = rep.GetGraphicAttributes();
                    rep.SetColorRGBA(255, 128, 0, 255);
                }
                if (part == 0.6f) rep.SetGraphicAttributes(kept);
            }
        }
        EXPECT_EQ(rep.GetGraphicAttributes(), own);
        reference->Release();
    }
}
}
