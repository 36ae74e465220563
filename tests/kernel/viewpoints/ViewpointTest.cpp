// Views by what must hold for all of them: pixels lead to the model and back, the region holds what the window shows,
// a bracket gives one event.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DQuadStripGP.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <random>

using namespace zel;

namespace {
constexpr float Width = 800, Height = 600, Density = 3.6f, Aspect = 1.25f;

class Leaf : public Zel3DRep {
public:
    Leaf(float x, float y, float z, float radius) { m_bounds = Zel3DBoundingSphere(ZelMathPointf(x, y, z), radius, 0); }
};

struct Case {
    const char* name;
    std::function<void(Zel3DViewpoint&)> prepare;
};

class Views3D : public testing::TestWithParam<Case> {
protected:
    Views3D() : rep(5, 3, 2, 4)
    {
        view->AddRep(&rep);
        view->Reframe(Width, Height, Density, Aspect);
        GetParam().prepare(*view);
        view->CreateViewport(Width, Height, Density, Aspect);
    }
    Leaf rep;
    ZelRef<Zel3DViewpoint> view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
};

TEST_P(Views3D, PixelsLeadToTheModelAndBack)
{
    const ZelViewpoint::Rectangle r = view->GetStretchRectangle();
    const float left = r.IsSet() ? float(r.x) : 0, right = r.IsSet() ? float(r.x + r.width) : Width;
    const float top = r.IsSet() ? Height - float(r.y + r.height) : 0, bottom = r.IsSet() ? Height - float(r.y) : Height;
    auto& region = static_cast<Zel3DViewport&>(*view->GetViewport());
    for (float u = 0.01f; u < 1; u += 0.14f)
        for (float v = 0.01f; v < 1; v += 0.14f) {
            const float x = left + u * (right - left), y = top + v * (bottom - top);
            ZelMathPointf nearPoint, farPoint;
            view->ComputeModelFromPixel(x, y, nearPoint, farPoint, Width, Height, Density, Aspect);
            for (const float depth : {0.1f, 0.5f, 0.9f}) {
                const ZelMathPointf point = nearPoint + (farPoint - nearPoint) * depth;
                ZelMathPoint2Df pixel;
                view->ComputePixelFromModel(point, pixel, Width, Height, Density, Aspect);
                EXPECT_NEAR(pixel.x, x, 0.05);
                EXPECT_NEAR(pixel.y, y, 0.05);
                EXPECT_TRUE(region.IsInside(point.Data())) << x << ' ' << y << ' ' << depth;
            }
            const ZelMathPointf behind = nearPoint + (nearPoint - farPoint) * 0.01f;
            EXPECT_FALSE(region.IsInside(behind.Data()));
        }
}

TEST_P(Views3D, TheRegionEndsWhereTheWindowDoes)
{
    if (view->GetStretchRectangle().IsSet()) return; // pixels beside it are drawn into it
    auto& region = static_cast<Zel3DViewport&>(*view->GetViewport());
    const float outside[][2] = {{-9, 300}, {809, 300}, {400, -9}, {400, 609}};
    for (const auto& pixel : outside) {
        ZelMathPointf nearPoint, farPoint;
        view->ComputeModelFromPixel(pixel[0], pixel[1], nearPoint, farPoint, Width, Height, Density, Aspect);
        const ZelMathPointf middle = nearPoint + (farPoint - nearPoint) * 0.5f;
        EXPECT_FALSE(region.IsInside(middle.Data())) << pixel[0] << ' ' << pixel[1];
    }
    ZelMathPointf corners[8];
    view->GetAbsoluteFrustum(corners, Width, Height, Density, Aspect);
    for (const ZelMathPointf& corner : corners) {
        ZelMathPoint2Df pixel;
        view->ComputePixelFromModel(corner, pixel, Width, Height, Density, Aspect);
        EXPECT_NEAR(std::abs(pixel.x - Width / 2), Width / 2, 0.5);
        EXPECT_NEAR(std::abs(pixel.y - Height / 2), Height / 2, 0.5);
    }
}

// The driver draws with the projection matrix: it must put points where picking finds them.
TEST_P(Views3D, TheProjectionMatrixAgreesWithThePixels)
{
    const zel::Screen own = view->GetScreen({Width, Height, Density, Aspect, {}});
    Zel4x4Matrix projection;
    view->ComputeProjectionMatrix(Width, Height, Aspect, projection);
    for (const ZelMathPointf& point : {ZelMathPointf(5, 3, 2), ZelMathPointf(7, 2, 1), ZelMathPointf(4, 5, 3)}) {
        const ZelMathPointf eye = view->GetModelToEyeMatrix() * point;
        float clip[4];
        for (int c = 0; c < 4; ++c)
            clip[c] = eye.x * projection.m[0][c] + eye.y * projection.m[1][c] + eye.z * projection.m[2][c] +
                      projection.m[3][c];
        ZelMathPoint2Df pixel;
        view->ComputePixelFromModel(point, pixel, Width, Height, Density, Aspect);
        EXPECT_NEAR(own.corner.x + (clip[0] / clip[3] + 1) * own.width / 2, pixel.x, 0.05);
        EXPECT_NEAR(own.corner.y + (1 - clip[1] / clip[3]) * own.height / 2, pixel.y, 0.05);
    }
}

void MakeOblique(Zel3DViewpoint& view, float right, float up)
{
    const ZelMathVectorf aside = right * view.GetRightDirection() + up * view.GetUpDirection();
    view.SetProjectionDirectionAs(ZelMathDirectionf(view.GetSightDirection() + aside));
}

const Case s_cases[] = {
    {"Perspective", [](Zel3DViewpoint&) {}},
    {"Parallel", [](Zel3DViewpoint& v) { v.SetProjectionType(ZelParallel); }},
    {"Oblique", [](Zel3DViewpoint& v) { MakeOblique(v, 0.2f, 0.1f); }},
    {"ParallelAfterOblique",
     [](Zel3DViewpoint& v) {
         MakeOblique(v, 0, 0.2f);
         v.SetProjectionType(ZelParallel);
     }},
    {"Mirrored", [](Zel3DViewpoint& v) { v.SetIndirectAxisMode(); }},
    {"Widened", [](Zel3DViewpoint& v) { v.SetStretchFactor(1.7f); }},
    {"InARectangle",
     [](Zel3DViewpoint& v) {
         v.SetStretchRectangle({100, 50, 300, 200});
     }},
    {"Zoomed", [](Zel3DViewpoint& v) { v.SetZoom(v.GetZoom() * 3); }},
};
INSTANTIATE_TEST_SUITE_P(AllKinds, Views3D, testing::ValuesIn(s_cases),
                         [](const auto& info) { return std::string(info.param.name); });

// Whatever the camera and the window: a pixel leads into the model and back, the region holds what the window shows,
// and the driver's matrix puts points where the pixels are.
TEST(Views3DCamera, PixelsOfAnyCameraLeadToTheModelAndBack)
{
    std::mt19937 random(7);
    const auto number = [&](double from, double to) {
        return float(from + (to - from) * double(random()) / 4294967296.0);
    };
    const auto chance = [&](int one) { return random() % unsigned(one) == 0; };
    for (int camera = 0; camera < 1000; ++camera) {
        SCOPED_TRACE(camera);
        View3D view;
        view.eye = {number(-50, 50), number(-50, 50), number(-50, 50)};
        view.sight = ZelMathDirectionf(number(-1, 1), number(-1, 1), number(0.1, 1));
        view.up = ZelMathDirectionf(number(-1, 1), number(0.1, 1), number(-1, 0));
        view.type = chance(3) ? ZelParallel : ZelPerspective;
        view.indirectAxis = chance(4);
        view.focus = number(1, 100);
        view.SetAngle(number(5, 60));
        view.Orthogonalize();
        view.nearDistance = number(1, 10);
        view.farDistance = view.nearDistance * number(2, 20);
        if (chance(3)) {
            view.oblique = true;
            view.projectionDirection =
                ZelMathDirectionf(view.sight + number(-0.5, 0.5) * view.right + number(-0.5, 0.5) * view.up);
            view.ComputeObliqueShift();
        }
        if (chance(3)) view.SetFrustum({number(-8, 1), number(2, 8), number(-8, 1), number(2, 8), number(2, 5), 30});

        zel::Screen screen{number(100, 2000), number(100, 2000), 3, number(0.5, 2), {}};
        if (chance(3)) screen = screen.GetPart({10, 20, 50, 60});
        const ZelMathPoint2Df pixel(screen.corner.x + screen.width * number(0.01, 0.99),
                                    screen.corner.y + screen.height * number(0.01, 0.99));

        ZelMathPointf nearPoint, farPoint;
        view.ToModel(pixel, screen, nearPoint, farPoint);
        const ZelMathPointf point = nearPoint + (farPoint - nearPoint) * number(0.1, 0.9);
        const ZelMathPoint2Df back = view.ToPixel(point, screen);
        EXPECT_NEAR(back.x, pixel.x, 0.1);
        EXPECT_NEAR(back.y, pixel.y, 0.1);
        Zel3DViewport region = view.GetRegion(screen.GetMiddle(), screen.width / 2, screen.height / 2, screen);
        EXPECT_TRUE(region.IsInside(point.Data()));

        Zel4x4Matrix projection;
        view.GetProjection(screen, projection);
        const ZelMathPointf eye = view.modelToEye * point;
        float clip[4];
        for (int c = 0; c < 4; ++c)
            clip[c] = eye.x * projection.m[0][c] + eye.y * projection.m[1][c] + eye.z * projection.m[2][c] +
                      projection.m[3][c];
        EXPECT_NEAR(screen.corner.x + (clip[0] / clip[3] + 1) * screen.width / 2, pixel.x, 0.1);
        EXPECT_NEAR(screen.corner.y + (1 - clip[1] / clip[3]) * screen.height / 2, pixel.y, 0.1);
        EXPECT_LT(std::abs(clip[2] / clip[3]), 1);
    }
}

TEST(Views3DCamera, TheRegionOfAnExplicitFrustumHoldsWhatItShows)
{
    for (const bool isMirrored : {false, true})
        for (const ZelProjectionType type : {ZelPerspective, ZelParallel}) {
            View3D view;
            view.type = type;
            view.indirectAxis = isMirrored;
            view.Orthogonalize();
            EXPECT_EQ(view.GetFrustumRegion().GetPlaneCount(), 0);
            view.SetFrustum({-1, 3, 0, 2, 5, 50});
            const struct {
                ZelMathPointf eye;
                bool isInside;
            } cases[] = {{{1, 1, -6}, true},
                         {{2.9f, 1.9f, -5.1f}, true},
                         {{1, 1, -4}, false},
                         {{1, 1, -51}, false},
                         {{-1.5f, 1, -5.1f}, false},
                         {{1, -0.5f, -5.1f}, false},
                         {{20, 10, -49}, type == ZelPerspective}};
            for (const auto& c : cases)
                EXPECT_EQ(view.GetFrustumRegion().IsInside((view.eyeToModel * c.eye).Data()), c.isInside)
                    << isMirrored << type << ' ' << c.eye.x << ' ' << c.eye.y << ' ' << c.eye.z;
        }
}

// On the screen, what lies before the target moves alike in mirrored views.
TEST(Views3DCamera, MirroredViewsTurnAsOthersDoAndStayLevel)
{
    for (const ZelViewpointGravityMode mode : {ZelNoGravity, ZelGravityAtOnce, ZelGravityInSteps})
        for (const bool isMirrored : {false, true}) {
            View3D view;
            view.sight = ZelMathDirectionf(1, 0, -0.5f);
            view.focus = 10;
            view.indirectAxis = isMirrored;
            view.gravityMode = mode;
            view.Orthogonalize();
            const ZelMathDirectionf up = view.up;
            for (int i = 0; i < 3; ++i) view.ApplyGravity();
            EXPECT_NEAR(view.up * up, 1, 1e-5) << mode << isMirrored;

            const ZelMathPointf front = view.eyeToModel * ZelMathPointf(0, 0, -8);
            view.Rotate({0.02f, 0.03f, 0}, view.GetTarget());
            const ZelMathPointf moved = view.modelToEye * front;
            EXPECT_GT(moved.x, 0.02f) << mode << isMirrored;
            EXPECT_LT(moved.y, -0.02f) << mode << isMirrored;
        }
}

TEST(Views3DCamera, BrokenRepsDoNotTakeThePlanesAway)
{
    constexpr float infinity = std::numeric_limits<float>::infinity(), none = std::numeric_limits<float>::quiet_NaN();
    const float broken[][2] = {{infinity, 1}, {none, 1}, {0, none}, {0, infinity}};
    for (const auto& [x, radius] : broken)
        for (const bool isFirst : {false, true}) {
            const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
            Leaf good(-3000, -3000, -3000, 2), bad(x, 0, 0, radius);
            view->AddRep(isFirst ? &bad : &good);
            view->AddRep(isFirst ? &good : &bad);
            view->CreateViewport(Width, Height, Density, Aspect);
            EXPECT_TRUE(std::isfinite(view->GetNearPlane()));
            EXPECT_TRUE(std::isfinite(view->GetFarPlane()));
            if (radius != infinity) { EXPECT_GT(view->GetFarPlane(), 5000) << x << ' ' << radius << isFirst; }
        }
}

TEST(Views3DCamera, TheNearPlaneFollowsTheSizeAndTheDepthBuffer)
{
    const struct {
        float focus, radius;
        int bits;
        float expected;
    } cases[] = {{50, 1000, 24, 0.1f},       {50.5f, 1000, 24, 1},     {600, 1000, 24, 10},
                 {0.5f, 2000, 24, 0.042f},   {600, 5000, 16, 100},     {60, 5, 16, 1},
                 {0.05f, 0.01f, 24, 0.001f}, {0.5f, 2000, 32, 0.042f}, {0.05f, 0.01f, 32, 0.001f},
                 {8000, 12000, 32, 0.126f},  {2e6f, 1e7f, 32, 105}};
    for (const auto& c : cases) {
        View3D view;
        view.Orthogonalize();
        view.focus = c.focus;
        view.FitPlanes(Zel3DBoundingSphere(view.eye, c.radius, 0), {100, 100, 1, 1, {}}, c.bits);
        EXPECT_FLOAT_EQ(view.minimumNear, c.expected) << c.focus << ' ' << c.bits;
    }

    // A hall in millimetres, 100 metres from the origin: a ray from the eye through the near point hits its pixel.
    View3D view;
    view.eye = {1e5f, 0.3f, 0.7f};
    view.Orthogonalize();
    view.focus = 8000;
    const zel::Screen screen{800, 600, 1, 1, {}};
    view.FitPlanes(Zel3DBoundingSphere(view.GetTarget(), 12000, 0), screen, 32);
    ZelMathPointf nearPoint, farPoint;
    view.ToModel({100, 200}, screen, nearPoint, farPoint);
    const ZelMathPoint2Df pixel = view.ToPixel(view.eye + 1000 * (nearPoint - view.eye), screen);
    EXPECT_NEAR(pixel.x, 100, 3);
    EXPECT_NEAR(pixel.y, 200, 3);
    // In lands in metres a railing stays, however far their origin lies.
    view.eye = {5e6f, 4e5f, 100};
    view.FitPlanes(Zel3DBoundingSphere(view.GetTarget(), 12000, 0), screen, 32);
    EXPECT_LE(view.minimumNear, 1);
}

// Seen from anywhere, in any lens and unit, as large as its sphere fits in.
TEST(Views3DCamera, ReframingShowsAllOfTheScene)
{
    std::mt19937 random(3);
    const auto number = [&](double from, double to) {
        return float(from + (to - from) * double(random()) / 4294967296.0);
    };
    for (int round = 0; round < 400; ++round) {
        SCOPED_TRACE(round);
        const float radius = std::pow(10.0f, number(-3, 6)), far = round % 2 ? 0 : 300 * radius;
        Leaf rep(number(-far, far), number(-far, far), number(-far, far), radius);
        const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        view->AddRep(&rep);
        view->SetSightDirectionAs(ZelMathDirectionf(number(-1, 1), number(-1, 1), number(0.1, 1)));
        view->SetAngle(number(1, 70));
        if (round % 5 == 0) view->SetIndirectAxisMode();
        if (round % 3 == 0) view->SetProjectionType(ZelParallel);
        const bool isOblique = round % 3 == 1, isStretched = round % 7 == 0;
        if (isOblique) MakeOblique(*view, number(-1, 1), number(-1, 1));
        if (isStretched) view->SetStretchFactor(number(0.5, 2));
        const float width = number(100, 1000), height = number(100, 1000), aspect = round % 4 ? 1 : number(0.7, 1.5);
        view->Reframe(width, height, Density, aspect);
        view->CreateViewport(width, height, Density, aspect);

        auto& region = static_cast<Zel3DViewport&>(*view->GetViewport());
        float farthest = 0; // from the middle to the edge of the window
        for (int i = 0; i < 200; ++i) {
            const ZelMathVectorf aside = ZelMathDirectionf(number(-1, 1), number(-1, 1), number(-1, 1));
            const ZelMathPointf point = rep.GetBoundingElement().center + radius * aside;
            EXPECT_TRUE(region.IsInside(point.Data()));
            ZelMathPoint2Df pixel;
            view->ComputePixelFromModel(point, pixel, width, height, Density, aspect);
            farthest = std::max({farthest, std::abs(2 * pixel.x / width - 1), std::abs(2 * pixel.y / height - 1)});
        }
        EXPECT_LE(farthest, 1.001f);
        if (!isOblique && !isStretched && aspect == 1) { EXPECT_GT(farthest, 0.85f); }
    }
}

TEST(Views3DCamera, ReframingMendsAnglesThatShowNothing)
{
    Leaf rep(5, 3, 2, 4);
    const std::function<void(Zel3DViewpoint&)> mistakes[] = {
        [](Zel3DViewpoint& view) { view.SetZoom(0); },       [](Zel3DViewpoint& view) { view.SetZoom(-1); },
        [](Zel3DViewpoint& view) { view.SetAngle(0); },      [](Zel3DViewpoint& view) { view.SetAngle(-1); },
        [](Zel3DViewpoint& view) { view.SetAngle(89.99f); }, [](Zel3DViewpoint& view) { view.SetAngle(120); }};
    for (const auto& mistake : mistakes)
        for (const ZelProjectionType type : {ZelPerspective, ZelParallel}) {
            const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
            view->AddRep(&rep);
            view->SetProjectionType(type);
            view->Reframe(Width, Height, Density, Aspect);
            const float zoom = view->GetZoom();
            mistake(*view);
            view->Reframe(Width, Height, Density, Aspect);
            EXPECT_NEAR(view->GetZoom() / zoom, 1, 0.1) << &mistake - mistakes << type;
            EXPECT_GT(view->GetFocus(), 4) << &mistake - mistakes << type;
        }
}

// Two leaves far from each other: one of them is shown, in a bag that is moved and scaled.
TEST(Views3DCamera, ReframingLeavesOutWhatIsNotShown)
{
    unsigned char visible[1024];
    std::fill(std::begin(visible), std::end(visible), 1);
    visible[7] = 0;
    const auto filter = ZelRef<ZelVisFilter>::Take(ZelVisLayerFilter::Create(visible, ZelVisFilterReplace));
    const struct {
        const char* name;
        std::function<void(Zel3DViewpoint&, Zel3DRep& shown, Zel3DRep& other, Zel3DFilterBagRep&)> leaveOut;
    } cases[] = {{"hidden", [](auto&, auto&, auto& other, auto&) { other.SetShowMode(1, 0); }},
                 {"on a layer that a filter hides",
                  [&](auto&, auto&, auto& other, auto& bag) {
                      other.SetLayerNumber(7);
                      bag.AddFilter(filter.Get());
                  }},
                 {"shown, where only hidden parts are",
                  [](auto& view, auto& shown, auto&, auto&) {
                      shown.SetShowMode(1, 0);
                      view.SetShowSpace(0);
                  }},
                 {"shown beside a hidden assembly",
                  [](auto& view, auto& shown, auto&, auto&) {
                      shown.GetRepParents(0)->SetShowMode(1, 0);
                      view.SetShowSpace(0);
                  }},
                 {"hidden in an assembly whose bounds were asked for while that was hidden, too",
                  [](auto&, auto&, auto& other, auto& bag) {
                      Zel3DBagRep& inner = static_cast<Zel3DBagRep&>(*(*bag.GetChildren())[0]);
                      bag.RemoveChild(other);
                      inner.AddChild(other);
                      other.SetShowMode(1, 0);
                      bag.SetShowMode(1, 0);
                      bag.GetBoundingElement();
                      bag.SetShowMode(0, 0);
                  }},
                 {"hidden, and seen in the space of hidden parts before",
                  [](auto& view, auto&, auto& other, auto&) {
                      other.SetShowMode(1, 0);
                      view.SetShowSpace(0);
                      ZelRepRender(ZelSupport::GetPlain()).DrawViewpoint(&view);
                      view.SetShowSpace(1);
                  }},
                 {"left out by the application", [](auto&, auto&, auto& other, auto&) { other.SetFiltered(1); }}};
    for (const auto& c : cases) {
        Leaf shown(5, 0, 0, 1), other(500, 0, 0, 1);
        Zel3DFilterBagRep outer;
        Zel3DBagRep inner;
        inner.AddChild(shown);
        outer.AddChild(inner);
        outer.AddChild(other);
        outer.SetMatrix({{2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {0, 30, 0}});
        const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        view->AddRep(&outer);
        view->Reframe(Width, Height, Density, 1);
        EXPECT_NEAR(view->GetTarget().x, 505, 0.01f);
        c.leaveOut(*view, shown, other, outer);
        view->Reframe(Width, Height, Density, 1);
        EXPECT_NEAR(view->GetTarget().DistanceTo({10, 30, 0}), 0, 1e-4f) << c.name;
        EXPECT_NEAR(view->GetFocus() * view->GetAngleTangent(), 2.1f, 1e-4f) << c.name;
    }
}

// Filters that keep x below 50, in a bag of their own or in one around it.
TEST(Views3DCamera, ReframingLeavesOutWhatFiltersCutAway)
{
    const float point[] = {50, 0, 0}, normal[] = {-1, 0, 0}, line[] = {50, 10, 0, 50, -10, 0}, centre[] = {0, 0};
    const int mode = 0;
    const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, {0, 0, 1}, 1));
    profile->SetPolygon(2, line);
    const auto sections = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    sections->AddClippingGeom(profile.Get());
    const struct {
        const char* name;
        ZelRef<ZelVisFilter> filter;
    } cuts[] = {{"plane", ZelRef<ZelVisFilter>::Take(ZelVisClippingFilter::Create(1, point, normal, &mode, nullptr))},
                {"section", ZelRef<ZelVisFilter>::Share(sections.Get())},
                {"outline", ZelRef<ZelVisFilter>::Take(ZelVisCircularScissorFilter::Create(
                                centre, 50, {}, {1, 0, 0}, {0, 1, 0}, ZelGraphicAttributeSet()))}};
    for (const auto& outerCut : cuts)
        for (const auto& innerCut : cuts)
            for (const auto type : {ZelPerspective, ZelParallel}) {
                SCOPED_TRACE(testing::Message() << outerCut.name << " around " << innerCut.name << ' ' << type);
                Leaf kept(0, 0, 0, 1), cutInside(100, 0, 0, 1), cutOutside(0, -100, 0, 1), cutInPart(50, 0, 0, 1);
                Zel3DFilterBagRep outer, inner;
                outer.SetMatrix({{0, 0, 2}, {0, 2, 0}, {-2, 0, 0}, {3000, 0, 0}});
                inner.SetMatrix({{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 0}}); // its -y is x outside
                outer.AddFilter(outerCut.filter.Get());
                inner.AddFilter(innerCut.filter.Get());
                outer.AddChild(inner);
                for (Leaf* leaf : {&kept, &cutInside, &cutOutside}) inner.AddChild(*leaf);
                const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
                view->SetSightDirectionAs(ZelMathDirectionf(-1, 0.2f, 0.1f));
                view->SetProjectionType(type);
                view->AddRep(&outer);
                for (int times = 0; times < 2; ++times) {
                    view->Reframe(Width, Height, Density, 1);
                    EXPECT_NEAR(view->GetTarget().DistanceTo({3000, 0, 0}), 0, 1e-2f);
                    EXPECT_NEAR(view->GetFocus() * view->GetAngleTangent(), 2.1f, 1e-2f);
                }
                inner.AddChild(cutInPart);
                view->Reframe(Width, Height, Density, 1);
                EXPECT_NEAR(view->GetTarget().DistanceTo({3000, 50, 0}), 0, 1e-2f);
            }
}

// Lines of sight spread in perspective: what lies far behind an outline shows beside it.
TEST(Views3DCamera, ReframingLooksThroughOutlines)
{
    const float centre[] = {0, 0};
    const auto outline = ZelRef<ZelVisFilter>::Take(
        ZelVisCircularScissorFilter::Create(centre, 50, {}, {1, 0, 0}, {0, 1, 0}, ZelGraphicAttributeSet()));
    for (const auto type : {ZelPerspective, ZelParallel}) {
        Leaf kept(0, 0, 0, 1), behind(60, 0, -500, 1);
        Zel3DFilterBagRep bag;
        bag.AddFilter(outline.Get());
        bag.AddChild(kept);
        bag.AddChild(behind);
        const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        view->SetSightDirectionAs(ZelMathDirectionf(0, 0, -1));
        view->SetProjectionType(type);
        view->AddRep(&bag);
        view->Reframe(Width, Height, Density, 1);
        EXPECT_NEAR(view->GetTarget().x, type == ZelPerspective ? 30 : 0, 0.1f);
    }
}

TEST(Views3DCamera, ThePlanesLieAroundTheHiddenPartsWhereOnlyTheseAreSeen)
{
    struct Sheet : Zel2DRep {
        Sheet() { m_bounds = Zel2DBoundingBox(-1, 1, -1, 1); }
    };
    Leaf shown(0, 0, 9000, 1), shownInFront(0, 0, -9000, 1), hidden(0, 0, 0, 1), below(0, 0, 10, 1);
    Sheet sheet;
    Zel2DBagRep drawing;
    drawing.AddChild(sheet);
    Zel2DTo3DRep inSpace(&drawing, {0, 0, 20}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    Zel3DBagRep hiddenBag;
    hiddenBag.AddChild(below);
    hidden.SetShowMode(1, 0);
    hiddenBag.SetShowMode(1, 0);
    sheet.SetShowMode(1, 0);
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    view->SetProjectionType(ZelParallel);
    view->SetSightDirectionAs(ZelMathDirectionf(0, 0, 1));
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&shown, &hidden, &hiddenBag, &inSpace}) view->AddRep(rep);
    view->SetAddToDialogFlag(1);
    view->AddRep(&shownInFront);
    view->SetAddToDialogFlag(0);

    const auto expectPlanes = [&](float from, float to) {
        view->CreateViewport(Width, Height, Density, 1);
        float left, right, bottom, top, nearDistance, farDistance;
        view->GetFrustum(Width, Height, Density, 1, &left, &right, &bottom, &top, &nearDistance, &farDistance);
        const float eye = view->GetOrigin().z, room = 0.1f * (to - from);
        EXPECT_NEAR(eye + nearDistance, from, room);
        EXPECT_NEAR(eye + farDistance, to, room);
    };
    expectPlanes(-9001, 9001);
    view->SetShowSpace(0);
    expectPlanes(-1, 21);
}

TEST(Views3DCamera, KeepsItsFrameAndRefusesNonsense)
{
    auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    EXPECT_NEAR(view->GetUpDirection().z, 2 / std::sqrt(6.0f), 1e-6);
    EXPECT_NEAR(view->GetRightDirection().x, -1 / std::sqrt(2.0f), 1e-6);
    view->SetOrigin(ZelMathPointf(1, std::numeric_limits<float>::quiet_NaN(), 0));
    EXPECT_EQ(view->GetOrigin().x, 0);
    Leaf broken(std::numeric_limits<float>::infinity(), 0, 0, 1);
    view->AddRep(&broken);
    view->Reframe(Width, Height, Density, Aspect);
    EXPECT_EQ(view->GetFocus(), 1);
    view->SetZoomBounds(1e-3f, 1e3f);
    EXPECT_EQ(view->GetAngle(), 15);

    const ZelMathDirectionf vertical(0, 0, 1);
    view->SetGravityMode(ZelGravityAtOnce);
    view->SetSightDirection(ZelMathDirectionf(1, 0, 0));
    view->SetUpDirection(ZelMathDirectionf(0, 0.2f, 1));
    view->ApplyGravity();
    EXPECT_NEAR(view->GetTwist(vertical), 0, 1e-5);
    view->Rotate(ZelMathVectorf(0.3f, 0.4f, 0), ZelMathPointf(5, 5, 5));
    EXPECT_NEAR(view->GetSightDirection() * view->GetUpDirection(), 0, 1e-5);
    EXPECT_NEAR(view->GetTwist(vertical), 0, 1e-4);
}

// Up says nothing there: what was before decides, as when a head nods.
TEST(Views3DCamera, LookAlongTheirOwnUpDirection)
{
    const ZelMathDirectionf level(1, 0, 0), up(0, 0, 1), down(0, 0, -1);
    const struct {
        const char* name;
        std::function<void(Zel3DViewpoint&)> turn;
        ZelMathDirectionf sight, up;
    } cases[] = {
        {"down", [&](Zel3DViewpoint& v) { v.SetSightDirection(down); }, down, level},
        {"up", [&](Zel3DViewpoint& v) { v.SetSightDirection(up); }, up, -level},
        {"nearly", [&](Zel3DViewpoint& v) { v.SetSightDirection(ZelMathDirectionf(1e-8f, 0, -1)); }, down, level},
        {"as it was",
         [&](Zel3DViewpoint& v) {
             v.SetSightDirection(down);
             v.Set({1, 2, 3}, down, up);
         },
         down, level},
        {"back",
         [&](Zel3DViewpoint& v) {
             v.SetSightDirection(down);
             v.SetSightDirection(level);
         },
         level, up},
        {"up direction", [&](Zel3DViewpoint& v) { v.SetUpDirection(level); }, level, up},
        {"oblique", [&](Zel3DViewpoint& v) { v.SetProjectionDirection(down); }, down, level},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        view->Set({}, level, up);
        c.turn(*view);
        EXPECT_GT(view->GetSightDirection() * c.sight, 0.999999f);
        EXPECT_GT(view->GetUpDirection() * c.up, 0.999999f);
        const ZelMathVectorf inEye = view->GetModelToEyeMatrix() * ZelMathVectorf(c.sight); // the inverse, too
        EXPECT_NEAR(inEye.z, -1, 1e-6);
        EXPECT_NEAR(view->GetRightDirection() * view->GetUpDirection(), 0, 1e-6);
    }
    const auto first = ZelRef<Zel3DViewpoint>::Take(
        new Zel3DViewpoint(ZelMathPointf(), down, up, 1, 100, ZelParallel, 10)); // nothing was before
    EXPECT_NEAR(first->GetUpDirection() * first->GetSightDirection(), 0, 1e-6);
    EXPECT_NEAR(first->GetRightDirection() * first->GetUpDirection(), 0, 1e-6);
}

struct Counter : ZelEventSubscriber {
    int events = 0;
    void Count(const char*, void*, ZelNotification*, void*, ZelCallback) { ++events; }
};

TEST(Viewpoints, OneEventForEachOutermostBracket)
{
    auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    Counter modified, destroyed;
    modified.AddCallback(view.Get(), ZelViewpoint::VIEWPOINT_MODIFIED(), &Counter::Count);
    destroyed.AddCallback(view.Get(), ZelViewpoint::VIEWPOINT_DESTROYED(), &Counter::Count);
    destroyed.AddCallback(view.Get(), Zel3DViewpoint::VIEWPOINT3D_DESTROYED(), &Counter::Count);
    view->EndModification(1); // one too many is harmless
    view->BeginModification();
    view->SetFocus(3);
    view->BeginModification();
    view->SetAngle(20);
    view->EndModification(1);
    EXPECT_EQ(modified.events, 0);
    view->EndModification(1);
    EXPECT_EQ(modified.events, 1);
    view->SetAngle(20);
    EXPECT_EQ(modified.events, 1);

    ZelViewpoint* frozen = nullptr;
    view->Clone(&frozen);
    ZelRef<ZelViewpoint> frame = ZelRef<ZelViewpoint>::Take(frozen);
    Leaf rep(0, 0, 0, 1);
    view->AddRep(&rep);
    EXPECT_EQ(frame->GetRepList()->Count(), 1); // the same reps, also those that come later
    view = {};
    EXPECT_EQ(destroyed.events, 2);
    EXPECT_EQ(rep.GetNbParents(), 0);
    EXPECT_EQ(frame->GetRepList()->Count(), 0); // and the frame may end when it likes
}

// Each gives its view on to the other one, whatever moves it.
TEST(Viewpoints, ComeToRestWhenTheyFollowEachOther)
{
    struct Follower : ZelEventSubscriber {
        Follower(ZelViewpoint& leader, std::function<void()> follow) : m_follow(std::move(follow))
        {
            AddCallback(&leader, ZelViewpoint::VIEWPOINT_MODIFIED(), &Follower::Follow);
        }
        void Follow(const char*, void*, ZelNotification*, void*, ZelCallback)
        {
            ASSERT_LT(++events, 3); // the change itself, and perhaps a correction by rounding
            m_follow();
        }
        int events = 0;
        std::function<void()> m_follow;
    };
    std::mt19937 random(8);
    const auto any = [&] { return float(random()) / 2147483648.0f - 1; };
    const auto a = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint),
               b = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    const auto copy = [](Zel3DViewpoint& from, Zel3DViewpoint& to) {
        to.BeginModification();
        to.Set(from.GetOrigin(), from.GetSightDirection(), from.GetUpDirection());
        to.SetFocus(from.GetFocus());
        to.SetZoom(from.GetZoom());
        to.EndModification(1);
    };
    Follower first(*a, [&] { copy(*a, *b); }), second(*b, [&] { copy(*b, *a); });
    for (int i = 0; i < 300; ++i) {
        first.events = second.events = 0;
        Zel3DViewpoint &moved = i % 2 ? *a : *b, &other = i % 2 ? *b : *a;
        if (i % 3 == 0) moved.SetFocus(2 + any());
        if (i % 3 == 1) moved.SetZoom(2 + any());
        if (i % 3 == 2) moved.Set({any(), 100 * any(), any()}, {any(), any(), 2}, {any(), 1, any()});
        EXPECT_GT(first.events * second.events, 0) << i;
        EXPECT_EQ(moved.GetOrigin(), other.GetOrigin()) << i;
        EXPECT_GT(moved.GetSightDirection() * other.GetSightDirection(), 0.999999f) << i;
        EXPECT_NEAR(moved.GetZoom() / other.GetZoom(), 1, 1e-4) << i;
    }

    const auto c = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint), d = ZelRef<Zel2DViewpoint>::Take(c->Clone());
    Follower third(*c, [&] { d->SetOrigin(c->GetOrigin()); }), fourth(*d, [&] { c->SetOrigin(d->GetOrigin()); });
    c->SetOrigin({10, 20});
    EXPECT_EQ(d->GetOrigin(), ZelMathPoint2Df(10, 20));
    EXPECT_EQ(third.events + fourth.events, 2);

    // One that corrects itself.
    const auto e = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    Follower upright(*e, [&] { e->SetUpDirection({0, 0, 1}); });
    e->Set({1, 2, 3}, {1, 0, 0}, {0, 1, 0});
    EXPECT_EQ(upright.events, 2);
    EXPECT_NEAR(e->GetUpDirection().z, 1, 1e-6);

    // Later listeners may look from elsewhere for a moment: those who follow hear of the way back.
    const auto f = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint),
               g = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    bool isMeasuring = false;
    Follower fifth(*f, [&] { g->SetView(f->GetView()); }), measuring(*f, [&] {
        if (std::exchange(isMeasuring, true)) return;
        const zel::View3D view = f->GetView();
        f->Set({0, 0, 500}, {0, 0, -1}, {0, 1, 0});
        fifth.events = measuring.events = 0;
        f->SetView(view);
    });
    f->SetOrigin({100, 20, 30});
    EXPECT_EQ(g->GetOrigin(), f->GetOrigin());
}

TEST(Viewpoints, SnapshotsLeaveConstructedOnesTheirReps)
{
    const auto take = [](auto* viewpoint) { return ZelRef<ZelViewpoint>::Take(viewpoint); };
    const auto from3D = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint),
               to3D = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    Leaf seen(1, 0, 0, 1), other(2, 0, 0, 1);
    from3D->AddRep(&seen);
    to3D->AddRep(&other);
    from3D->SetFocus(7);
    ZelViewpoint* target = to3D.Get();
    EXPECT_EQ(from3D->Clone(&target), to3D.Get());
    EXPECT_EQ(to3D->GetFocus(), 7);
    EXPECT_EQ((*to3D->GetRepList())[0], &other);
    EXPECT_EQ((*from3D->GetRepList())[0], &seen);
    EXPECT_NE(to3D->GetViewport(), from3D->GetViewport());

    // One of the other kind gives way, whoever made it.
    const auto drawing = take(new Zel2DViewpoint(ZelMathPoint2Df(3, 4), 2));
    for (ZelViewpoint* const made :
         {static_cast<ZelViewpoint*>(new Zel2DViewpoint), drawing->Clone(&(target = nullptr))}) {
        target = made;
        const auto frozen = take(from3D->Clone(&target));
        EXPECT_EQ(frozen.Get(), target);
        EXPECT_TRUE(frozen->Is3D());
        EXPECT_EQ((*frozen->GetRepList())[0], &seen);
        target = frozen.Get();
        target->AddRef();
        const auto flat = take(drawing->Clone(&target));
        EXPECT_FALSE(flat->Is3D());
        EXPECT_EQ(flat->GetZoom(), 2);
    }
    EXPECT_EQ(from3D->GetRepList()->Count(), 1);
}

TEST(Viewpoints, CanTakeOverOneOfTheirOwnEyes)
{
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    auto* const eye = new Zel3DViewpoint;
    eye->SetFocus(7);
    view->SetStereoViewpoint(eye, new Zel3DViewpoint);
    *view = *eye; // which ends with it
    EXPECT_EQ(view->GetFocus(), 7);
}

// Also of a sheet that is turned, and in a part of the window.
TEST(Views2D, PixelsLeadToTheModelAndBack)
{
    const zel::Screen window{Width, Height, Density, Aspect, {}};
    for (const auto type : {ZelZoomMillimetres, ZelZoomHalfHeight, ZelZoomHalfSides})
        for (const int anchor : {0, 1, 2, 4, 5, 6, 8, 9, 10})
            for (const float turn : {0.0f, 0.5f, 1.570796f})
                for (const bool isInPart : {false, true}) {
                    SCOPED_TRACE(testing::Message() << type << ' ' << anchor << ' ' << turn << ' ' << isInPart);
                    auto view = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(3, 4), 2));
                    view->SetZoomType(type);
                    view->SetAnchor(Zel2DViewpoint::Anchor(anchor));
                    const float c = std::cos(turn), s = std::sin(turn);
                    *view *= Zel3x3Matrix(ZelMathVector2Df(c, s), ZelMathVector2Df(-s, c), ZelMathPoint2Df(2, 1));
                    if (isInPart) view->SetStretchRectangle({100, 50, 300, 200});
                    const zel::Screen own = view->GetScreen(window);
                    const auto getPixel = [&](float x, float y) {
                        ZelMathPoint2Df pixel;
                        view->ComputePixelFromModel(x, y, pixel.x, pixel.y, Width, Height, Density, Aspect);
                        return pixel;
                    };

                    view->ReframeOn(10, 30, 5, 11, Width, Height, Density, Aspect);
                    view->CreateViewport(Width, Height, Density, Aspect);
                    const auto& region = static_cast<const Zel2DViewport&>(*view->GetViewport());
                    const ZelMathPoint2Df first = getPixel(10, 5);
                    float left = first.x, right = first.x, top = first.y, bottom = first.y;
                    for (const auto& [x, y] : {std::pair(10, 5), {30, 5}, {30, 11}, {10, 11}}) {
                        const ZelMathPoint2Df pixel = getPixel(float(x), float(y));
                        left = std::min(left, pixel.x), right = std::max(right, pixel.x);
                        top = std::min(top, pixel.y), bottom = std::max(bottom, pixel.y);
                        EXPECT_TRUE(region.xmin < float(x) + 0.01f && float(x) < region.xmax + 0.01f &&
                                    region.ymin < float(y) + 0.01f && float(y) < region.ymax + 0.01f);
                    }
                    EXPECT_GT(left, own.corner.x - 0.5f);
                    EXPECT_GT(top, own.corner.y - 0.5f);
                    EXPECT_LT(right, own.corner.x + own.width + 0.5f);
                    EXPECT_LT(bottom, own.corner.y + own.height + 0.5f);
                    const bool fillsWidth = right - left > own.width - 1, fillsHeight = bottom - top > own.height - 1;
                    EXPECT_TRUE(type == ZelZoomHalfSides ? fillsWidth && fillsHeight : fillsWidth || fillsHeight);

                    const ZelMathPoint2Df before = getPixel(12, 7);
                    float x, y;
                    view->ComputeModelFromPixel(before.x, before.y, x, y, Width, Height, Density, Aspect);
                    EXPECT_NEAR(x, 12, 1e-3);
                    EXPECT_NEAR(y, 7, 1e-3);
                    view->Pan({20, -10}, window);
                    EXPECT_NEAR(getPixel(12, 7).x, before.x + 20, 0.01);
                    EXPECT_NEAR(getPixel(12, 7).y, before.y - 10, 0.01);
                }
}

TEST(Views2D, TheWindowStaysInsideItsBounds)
{
    auto view = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(95, 0), 1));
    view->SetZoomType(ZelZoomHalfHeight);
    view->SetZoom(0.1f); // 20 units high
    view->SetTranslationBounds(-100, 100, -50, 50);
    view->CreateViewport(Width, Height, Density, 1);
    auto& region = static_cast<Zel2DViewport&>(*view->GetViewport());
    EXPECT_NEAR(region.xmax, 100, 1e-3);
    EXPECT_NEAR(region.ymax, 10, 1e-3);
    view->CreateViewportFrom(10, 10, 3, 3, Width, Height, Density, 1); // a pick moves nothing
    EXPECT_NEAR(view->GetOrigin().x, 100 - 10 * Width / Height, 1e-3);
    view->Reframe(Width, Height, Density, 1); // nor does a frame around nothing
    EXPECT_EQ(view->GetZoom(), 0.1f);

    view->SetOrigin({-300, 0});
    view->CreateViewport(Width, Height, Density, 1);
    EXPECT_NEAR(region.xmin, -100, 1e-3);
    view->SetZoom(0.001f); // it shows more than there is
    view->CreateViewport(Width, Height, Density, 1);
    EXPECT_NEAR(region.xmin, -region.xmax, 1e-3);
    EXPECT_NEAR(region.ymin, -region.ymax, 1e-3);

    view->SetTranslationBounds(0, 1e10f, -1e10f, 1e10f); // such as a time line
    view->SetOrigin({-300, 7});
    view->CreateViewport(Width, Height, Density, 1);
    EXPECT_NEAR(region.xmin, 0, 1e-3);
    EXPECT_EQ(view->GetOrigin().y, 7);
}

TEST(Views2D, GraphsFillBothSidesWhateverTheirUnits)
{
    struct Curve : Zel2DRep {
        Curve(float x, float y) { m_bounds = Zel2DBoundingBox(0, x, 0, y); }
    };
    // Nanoseconds and millionths of a volt, and a value that never changes.
    for (const auto& [x, y] : {std::pair(0.02f, 400.f), {1e-8f, 5e-7f}, {300.f, 0.f}}) {
        Curve curve(x, y);
        const auto view = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint);
        view->SetZoomType(ZelZoomHalfSides);
        view->AddRep(&curve);
        view->Reframe(Width, Height, Density, 1);
        ZelMathPoint2Df corner;
        view->ComputePixelFromModel(x, y, corner.x, corner.y, Width, Height, Density, 1);
        EXPECT_NEAR(corner.x, Width - 1, 0.1f);
        EXPECT_NEAR(corner.y, y > 0 ? 1 : Height / 2, 0.1f);
        view->RemoveRep(&curve);
    }
}

TEST(Views2D, ReframingShowsWhatIsShownAndComesToRest)
{
    struct Mark : Zel2DRep { // keeps its size on the screen
        Mark(float x, float y) { m_bounds = Zel2DBoundingBox(x, y, 1); }
    };
    for (const auto type : {ZelZoomMillimetres, ZelZoomHalfHeight, ZelZoomHalfSides})
        for (const int count : {1, 2, 3}) {
            SCOPED_TRACE(testing::Message() << type << ' ' << count);
            Mark marks[] = {{10, 20}, {30, 20}, {30, 90}}, elsewhere(-5000, 0);
            Zel2DBagRep bag;
            bag.SetMatrix(Zel3x3Matrix(ZelMathVector2Df(1, 2)));
            const auto view = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(3, 4), 2));
            view->SetZoomType(type);
            view->AddRep(&bag);
            bag.AddChild(elsewhere);
            elsewhere.SetShowMode(1, 0);
            for (int i = 0; i < count; ++i) bag.AddChild(marks[i]);

            view->Reframe(Width, Height, Density, 1);
            const float zoom = view->GetZoom(), x = view->GetOrigin().x;
            EXPECT_EQ(x, count == 1 ? 11 : 21);
            view->Reframe(Width, Height, Density, 1);
            EXPECT_NEAR(view->GetZoom(), zoom, 1e-4f * zoom);

            view->SetShowSpace(0); // of hidden parts
            view->Reframe(Width, Height, Density, 1);
            EXPECT_EQ(view->GetOrigin().x, -4999);
            view->RemoveRep(&bag);
            bag.Empty();
        }
}

TEST(Views3DCamera, HiddenPartsWithoutBoundsAreSeenWhole)
{
    const float ends[] = {0, 0, -300, 0, 0, 300};
    Zel3DCustomRep open(new Zel3DLineGP(ends, 2, 1, 1), {});
    Leaf shown(0, 0, 0, 1);
    Zel3DBagRep bag;
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&open, &shown}) bag.AddChild(*rep);
    open.SetShowMode(1, 0);
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    view->SetProjectionType(ZelParallel);
    view->Set({0, 0, 1000}, {0, 0, -1}, {0, 1, 0});
    view->AddRep(&bag);
    for (const int showSpace : {1, 0}) { // the first frame measures the bag without it
        view->SetShowSpace(showSpace);
        view->CreateViewport(Width, Height, Density, 1);
    }
    EXPECT_LE(view->GetNearPlane(), 700);
    EXPECT_GE(view->GetFarPlane(), 1300);
}

TEST(Views3DCamera, PartsWithoutBoundsAreBeforeTheFarPlane)
{
    const float corners[] = {0, 0, 0, 9, 0, 0, 0, 9, 0};
    const int triangle[] = {0, 3, 6};
    const auto face =
        ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                                  nullptr, nullptr, 0, ZelCopyVertices, nullptr));
    Zel3DCustomRep edge(new Zel3DEdgeGP(face.Get(), nullptr, triangle, 3), {});
    Zel2DCustomRep strip(new Zel2DQuadStripGP(corners, 3, corners), {});
    Zel2DTo3DRep drawing;
    drawing.AddChild(strip);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&edge, &drawing}) {
        Zel3DBagRep bag;
        bag.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, -3000)));
        bag.AddChild(*rep);
        Leaf near(0, 0, 0, 1);
        const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        view->Set({0, 0, 1000}, {0, 0, -1}, {0, 1, 0});
        view->AddRep(&bag);
        view->AddRep(&near);
        view->CreateViewport(Width, Height, Density, 1);
        EXPECT_GE(view->GetFarPlane(), 4000) << rep->IsA();
        view->RemoveRep(&near);
        view->RemoveRep(&bag);
        bag.Empty();
    }
    drawing.Empty();
}

// Bounds that a frame of shown parts has left behind leave the hidden ones out.
TEST(Views3DCamera, HiddenPartsAppearWhereverTheShownOnesBesideThemAre)
{
    struct Drawn : Leaf {
        using Leaf::Leaf;
        void DrawShading(ZelRender& render, int inside) override { count += OkToDraw(render, &inside); }
        int count = 0;
    };
    Drawn shown(0, 0, 0, 1), hidden(0, 0, 500, 1);
    Zel3DBagRep outer, inner;
    outer.AddChild(inner);
    inner.AddChild(shown);
    inner.AddChild(hidden);
    hidden.SetShowMode(1, 0);
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    view->AddRep(&outer);
    const ZelSupport support(int(Width), int(Height), reinterpret_cast<void*>(-1));
    for (const int showSpace : {1, 0, 1}) {
        view->SetShowSpace(showSpace);
        view->Reframe(Width, Height, Density, 1);
        view->CreateViewport(Width, Height, Density, 1);
        shown.count = hidden.count = 0;
        ZelRepRender(support).DrawViewpoint(view.Get());
        EXPECT_EQ(shown.count, showSpace);
        EXPECT_EQ(hidden.count, !showSpace);
    }
}

// Scissors inside each other, in bags that are turned and scaled: a triangle inside a rectangle.
TEST(Views2D, ReframingLeavesOutWhatScissorsCutAway)
{
    struct Box : Zel2DRep {
        Box(float x1, float x2, float y1, float y2) { m_bounds = Zel2DBoundingBox(x1, x2, y1, y2); }
    };
    const float rectangle[] = {-5, -50, 50, -50, 50, 50, -5, 50}, triangle[] = {0, 0, 40, 0, 0, 40};
    Zel2DScissorBagRep outer(4, rectangle, 0), inner(3, triangle, 0);
    outer.SetMatrix(Zel3x3Matrix({0, 1}, {-1, 0}, {10, 0}));
    inner.SetMatrix(Zel3x3Matrix({2, 0}, {0, 2}, {0, 0}));
    outer.AddChild(inner);
    Box kept(1, 2, 1, 2), besideTriangle(15, 16, 15, 16), besideRectangle(2, 2.5f, 15, 15.5f), cutInPart(1, 2, 1, 100);
    for (Box* box : {&kept, &besideTriangle, &besideRectangle}) inner.AddChild(*box);
    const auto view = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(3, 4), 2));
    view->AddRep(&outer);
    const auto expectMiddle = [&](float x, float y) {
        view->Reframe(Width, Height, Density, 1);
        EXPECT_NEAR(view->GetOrigin().x, x, 1e-4f);
        EXPECT_NEAR(view->GetOrigin().y, y, 1e-4f);
    };
    expectMiddle(-7, 17); // they don't cut yet
    inner.ActivateScissor(1);
    expectMiddle(-6.5f, 3.5f);
    outer.ActivateScissor(1);
    expectMiddle(7, 3);
    inner.AddChild(cutInPart);
    expectMiddle(1.5f, 3);
    inner.SetBorderVisible(1);
    expectMiddle(2.5f, 20);
    view->RemoveRep(&outer);
}

TEST(Viewpoint3D, TheTargetOfAnObliqueViewLiesOnTheFocusPlane)
{
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(
        ZelMathPointf(1, 2, 3), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0), 1, 100, ZelParallel, 10));
    ZelMathPointf target;
    GetVizAssymTarget(*viewpoint, target);
    EXPECT_EQ(target, ZelMathPointf(1, 2, -7));

    viewpoint->SetProjectionDirectionAs(ZelMathDirectionf(std::sqrt(3.0f), 0, -1)); // 60 degrees from the sight
    GetVizAssymTarget(*viewpoint, target);
    EXPECT_NEAR(target.x, 1 + 10 * std::sqrt(3.0f), 1e-4);
    EXPECT_NEAR(target.z, -7, 1e-4);

    viewpoint->SetProjectionDirectionAs(ZelMathDirectionf(1, 0, 0));
    target = {};
    GetVizAssymTarget(*viewpoint, target);
    EXPECT_EQ(target, ZelMathPointf());
}
}
