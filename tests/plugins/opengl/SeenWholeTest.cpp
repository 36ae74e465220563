// Nothing is lost of a scene, whatever its bounds are worth.
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/plugins/opengl/DrawnPixels.h"

#include <cmath>
#include <functional>
#include <random>

#include <gtest/gtest.h>

namespace {
constexpr int Width = 120, Height = 90;

class SeenWhole : public DrawnPixels {
protected:
    SeenWhole() : DrawnPixels(Width, Height) {}
    // How many pixels show something of the scene, which ends.
    int Count(Zel3DRep* scene, ZelProjectionType type, float angle = 15, bool reframed = false)
    {
        auto* const view = new Zel3DViewpoint({0, 0, 60}, {0, 0, -1}, {0, 1, 0}, 1, 1000, type, 60);
        view->SetAngle(angle);
        if (reframed) {
            view->AddRep(scene);
            view->Reframe(Width, Height, 1, 1);
            view->RemoveRep(scene);
        }
        return Draw(view, scene);
    }
};

// Lines and symbols come nearer than what they lie on, but never before the near plane, which fits the scene.
TEST_F(SeenWhole, InFrontOfTheScene)
{
    const auto make = [](bool isLine, float depth) {
        const float points[] = {-2, 0, -depth, 2, 0, depth};
        ZelGraphicAttributeSet look;
        look.SetThickness(8);
        ZelGraphicPrimitive* const element =
            isLine ? static_cast<ZelGraphicPrimitive*>(new Zel3DLineGP(points, 2, 1, ZelLineOpen))
                   : new Zel3DMarkerGP(points, 2, FULLCIRCLE, 1);
        auto* const rep = new Zel3DCustomRep(element, look);
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, std::hypot(2.0f, depth), 0));
        return rep;
    };
    for (const float depth : {2.0f, 4.0f})
        for (const bool isLine : {false, true})
            EXPECT_NEAR(Count(make(isLine, depth), ZelParallel), Count(make(isLine, 0), ZelParallel), 3)
                << isLine << depth;
}

// Each line once below a bag that stretches and slants it, and once where that puts it.
TEST_F(SeenWhole, BelowStretchedBags)
{
    std::mt19937 random(3);
    const auto number = [&](double from, double to) {
        return float(from + (to - from) * double(random()) / 4294967296.0);
    };
    const auto stretch = [&] { return std::pow(10.0f, number(-1, 1)); };
    const auto point = [&] { return ZelMathPointf(number(-9, 9), number(-9, 9), number(-9, 9)); };
    for (int i = 0; i < 300; ++i) {
        Zel4x4Matrix matrix({stretch(), 0, 0}, {i % 2 ? number(-1, 1) : 0, stretch(), 0}, {0, 0, stretch()}, {0, 0, 0});
        matrix *= Zel4x4Matrix(ZelMathVectorf(number(-2, 2), number(-2, 2), number(-2, 2)), ZelMathPointf());
        const ZelMathPointf from = point(), to = point();
        auto *const outer = new Zel3DBagRep, *const inner = new Zel3DBagRep;
        outer->SetMatrix(matrix);
        outer->AddChild(*inner);
        inner->AddChild(*new Zel3DLineRep(from, to));
        const ZelProjectionType type = i % 3 ? ZelPerspective : ZelParallel;
        const int placed = Count(new Zel3DLineRep(matrix * from, matrix * to), type, 5), below = Count(outer, type, 5);
        EXPECT_NEAR(below, placed, 2) << i;

        // An arrow of a size on the screen, once with bounds and once without.
        int counts[2];
        for (const bool isBounded : {false, true}) {
            auto *const bag = new Zel3DBagRep, *const around = new Zel3DBagRep;
            auto* const arrow = new Zel3DCustomRep(new Zel3DFixedArrowGP(from, {1, 1, 1}, 9, 3, 0), {});
            if (isBounded) arrow->SetBoundingElement(Zel3DBoundingSphere(from, 0, 9));
            bag->SetMatrix(matrix);
            bag->AddChild(*arrow);
            around->AddChild(*bag);
            counts[isBounded] = Count(around, type, 5);
        }
        EXPECT_EQ(counts[1], counts[0]) << i;
    }
}

TEST_F(SeenWhole, WithoutBounds)
{
    const auto draw = [](Zel2DRep* rep, float z) {
        auto* const drawing = new Zel2DBagRep;
        drawing->AddChild(*rep);
        return new Zel2DTo3DRep(drawing, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    };
    const struct {
        const char* name;
        std::function<Zel3DRep*(float z)> make;
    } cases[] = {
        {"line",
         [](float z) {
             const float points[] = {-1, 0, z, 2, 0, z + 4};
             return new Zel3DCustomRep(new Zel3DLineGP(points, 2, 1, ZelLineOpen), {});
         }},
        {"text",
         [](float z) {
             return new Zel3DCustomRep(new Zel3DAnnotationTextGP({0, 0, z}, "Text", ZelAnchorBaseLeft, 0, 0), {});
         }},
        {"arrow",
         [](float z) {
             return new Zel3DCustomRep(new Zel3DFixedArrowGP({0, 0, z}, {1, 0, 1}, 9, 3, 0), {});
         }},
        {"line of a drawing",
         [&](float z) {
             const float points[] = {-1, 0, 2, 3};
             return draw(new Zel2DCustomRep(new Zel2DLineGP(points, 2, 1, ZelLineOpen), {}), z);
         }},
        {"text of a drawing", [&](float z) {
             const float position[] = {0, 0};
             return draw(new Zel2DAnnotationTextRep(position, "Text", ZelAnchorBaseLeft, 0, 0, nullptr, nullptr), z);
         }}};
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel})
        for (const auto& c : cases)
            for (const float z : {-80.0f, 0.0f, 30.0f}) {
                auto *const deep = new Zel3DBagRep, *const shallow = new Zel3DBagRep;
                deep->AddChild(*c.make(z)); // where planes are far apart anyway
                deep->AddChild(*new Zel3DLineRep(ZelMathPointf(900, 0, 55), ZelMathPointf(900, 0, -300)));
                shallow->AddChild(*c.make(z));
                shallow->AddChild(*new Zel3DLineRep(ZelMathPointf(900, 0, 7), ZelMathPointf(900, 0, 8)));
                const int whole = Count(deep, type);
                EXPECT_GT(whole, 2) << c.name << type << ' ' << z;
                EXPECT_EQ(Count(shallow, type), whole) << c.name << type << ' ' << z;
                EXPECT_EQ(Count(c.make(z), type), whole) << c.name << type << ' ' << z;
            }
}

// A short line in a drawing, and something far beside it that nobody sees.
TEST_F(SeenWhole, FramedWithoutWhatIsCutAwayOrHidden)
{
    const auto logo = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(4, 2, ZelPixelImageRGB));
    logo->SetXPixelSize(1);
    logo->SetYPixelSize(1);
    enum Other { None, Line, Image };
    enum Way { CutByPlane, CutByScissors, Hidden };
    const auto getZoom = [&](Other other, Way way, bool isInAssembly) {
        const float corner[] = {500, 0}, outline[] = {-5, -5, 5, -5, 5, 5, -5, 5};
        auto* const drawing = new Zel2DScissorBagRep(4, outline, 0);
        drawing->ActivateScissor(way == CutByScissors);
        drawing->AddChild(*new Zel2DLineRep({0, 0}, {4, 2}));
        Zel2DRep* rep = nullptr;
        if (other == Line) rep = new Zel2DLineRep({500, 0}, {504, 2});
        if (other == Image) rep = new Zel2DImagePixelRep(corner, logo.Get(), 1, 0, 0, 1);
        auto* const sheet = new Zel2DBagRep; // what is cut lies on a plane of its own
        if (rep) (way == CutByPlane ? sheet : drawing)->AddChild(*rep);
        if (rep && way == Hidden) rep->SetShowMode(1, 0);
        auto* const scene = new Zel3DFilterBagRep;
        for (Zel2DBagRep* const each : {static_cast<Zel2DBagRep*>(drawing), sheet}) {
            Zel3DRep* plane = new Zel2DTo3DRep(each, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
            if (isInAssembly) {
                auto* const assembly = new Zel3DBagRep;
                assembly->AddChild(*plane);
                assembly->SetShowMode(1, 0);
                assembly->ComputeBoundingElement(0); // as for a highlight of what is hidden
                assembly->SetShowMode(0, 0);
                plane = assembly;
            }
            scene->AddChild(*plane);
        }
        const float point[] = {30, 0, 0}, normal[] = {-1, 0, 0};
        const int mode = 0;
        const auto cut =
            ZelRef<ZelVisClippingFilter>::Take(ZelVisClippingFilter::Create(1, point, normal, &mode, nullptr));
        if (way == CutByPlane) scene->AddFilter(cut.Get());
        const auto view = ZelRef<Zel3DViewpoint>::Take(
            new Zel3DViewpoint({0, 0, 60}, {0, 0, -1}, {0, 1, 0}, 1, 1000, ZelParallel, 60));
        view->AddRep(scene);
        view->SetMainViewpoint(1);
        m_support->AddViewpoint(view.Get(), 1);
        view->Reframe(Width, Height, 1, 1);
        const float zoom = view->GetZoom();
        m_support->RemoveViewpoint(view.Get());
        view->RemoveRep(scene);
        scene->Destroy();
        return zoom;
    };
    for (const Way way : {CutByPlane, CutByScissors, Hidden})
        for (const bool isInAssembly : {false, true}) {
            const float expected = getZoom(None, way, isInAssembly);
            for (const Other other : {Line, Image})
                EXPECT_NEAR(getZoom(other, way, isInAssembly), expected, 0.01f * expected)
                    << way << other << isInAssembly;
        }
}

TEST_F(SeenWhole, InAnyUnit)
{
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel})
        for (const float size : {20.0f, 0.02f, 0.0005f, 20000.0f, 2e7f}) {
            auto* const box = new Zel3DCuboidRep({5 * size, 0, 0}, {size, 0, 0}, {0, size, 0}, {0, 0, size}, 5);
            EXPECT_NEAR(Count(box, type, 15, true), type == ZelPerspective ? 3364 : 2500, 150) << type << ' ' << size;
        }
}
}
