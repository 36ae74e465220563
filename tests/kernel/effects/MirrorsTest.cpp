#include "kernel/core/Screen.h"
#include "kernel/effects/Zel3DMirrorData.h"
#include "kernel/effects/Zel3DMirroring.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <memory>

#include <gtest/gtest.h>

namespace {
using Viewpoint = ZelRef<Zel3DViewpoint>;

struct DestroyRep {
    void operator()(ZelRep* rep) const { rep->Destroy(); }
};
using Mirror = std::unique_ptr<Zel3DMirrorRep, DestroyRep>;

// In the plane z = 0.
Mirror MakeMirror(const float* normal)
{
    const float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0};
    const int triangles[] = {0, 3, 6};
    return Mirror(new Zel3DMirrorRep(vertices, 9, normal, triangles, 1, nullptr, 0, nullptr, nullptr, 0, nullptr));
}

void ExpectPoint(const ZelMathPointf& point, float x, float y, float z)
{
    EXPECT_NEAR(point.x, x, 1e-4);
    EXPECT_NEAR(point.y, y, 1e-4);
    EXPECT_NEAR(point.z, z, 1e-4);
}

constexpr float up[] = {0, 0, 2}, none[] = {0, 0, 0};

TEST(MirrorData, ReflectsTheEyeAboutThePlaneInTheScene)
{
    Mirror mirror = MakeMirror(up);
    const auto viewpoint = Viewpoint::Take(new Zel3DViewpoint);
    viewpoint->Set(ZelMathPointf(0, 0, 5), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    const struct {
        Zel4x4Matrix matrix;
        ZelMathPointf eye;
        ZelMathVectorf sight;
    } cases[] = {
        {Zel4x4Matrix(), {0, 0, -5}, {0, 0, 1}},
        {Zel4x4Matrix(ZelMathVectorf(7, 7, 1)), {0, 0, -3}, {0, 0, 1}},
        // Sheared to the plane x = z: the normal follows the plane, not the matrix.
        {Zel4x4Matrix(ZelMathVectorf(1, 0, 1), ZelMathVectorf(0, 1, 0), ZelMathVectorf(0, 0, 1), ZelMathVectorf()),
         {5, 0, 0},
         {-1, 0, 0}},
    };
    for (const auto& c : cases) {
        const auto data = ZelRef<Zel3DMirrorData>::Take(Zel3DMirrorData::Create(mirror.get(), nullptr, &c.matrix));
        const auto behind = Viewpoint::Take(data->CreateMirrorViewpoint(*viewpoint, nullptr));
        ASSERT_TRUE(behind);
        ExpectPoint(behind->GetOrigin(), c.eye.x, c.eye.y, c.eye.z);
        const ZelMathDirectionf& sight = behind->GetSightDirection();
        ExpectPoint(ZelMathPointf(sight.x, sight.y, sight.z), c.sight.x, c.sight.y, c.sight.z);
        // What lies in the mirror's frame comes back from its image.
        const ZelMathPointf point(1, 2, 3), seen = data->GetMirrorMatrix() * (c.matrix * point);
        const ZelMathPointf back = data->GetMirrorMatrix() * seen;
        ExpectPoint(back, (c.matrix * point).x, (c.matrix * point).y, (c.matrix * point).z);
    }
    const Zel4x4Matrix flat(ZelMathVectorf(0, 0, 0), ZelMathVectorf(0, 0, 0), ZelMathVectorf(0, 0, 0), {});
    const auto data = ZelRef<Zel3DMirrorData>::Take(Zel3DMirrorData::Create(mirror.get(), nullptr, &flat));
    EXPECT_EQ(data->CreateMirrorViewpoint(*viewpoint, nullptr), nullptr);

    data->Update(nullptr);
    mirror->SetBlurring(0, 5);
    EXPECT_EQ(data->IsBlurred(), 0);
    mirror->SetBlurring(2, 3);
    EXPECT_EQ(data->IsBlurred(), 3);
    EXPECT_EQ(data->IsLinkToGP(mirror->GetSurface()), 1);
    mirror.reset();
    EXPECT_EQ(data->IsBlurred(), 0);
    EXPECT_EQ(data->CreateMirrorViewpoint(*viewpoint, nullptr), nullptr);
    EXPECT_EQ(MakeMirror(none)->GetPlaneNormal(), ZelMathVectorf(1, 0, 0));
}

// In the mirrored view the image of a point lies where the point itself lies in the other one.
TEST(MirrorData, ReflectsObliqueViewsAndPartsOfAWall)
{
    Mirror mirror = MakeMirror(up);
    const auto data = ZelRef<Zel3DMirrorData>::Take(Zel3DMirrorData::Create(mirror.get(), nullptr, nullptr));
    const auto viewpoint = Viewpoint::Take(new Zel3DViewpoint);
    viewpoint->Set(ZelMathPointf(1, 2, 50), ZelMathDirectionf(0.1f, -0.3f, -1), ZelMathDirectionf(0, 1, 0.2f));
    const zel::Screen screen{200, 100, 1, 1, {}};
    const auto expectSame = [&](const char* name) {
        const auto behind = Viewpoint::Take(data->CreateMirrorViewpoint(*viewpoint, nullptr));
        for (const ZelMathPointf& point : {ZelMathPointf(), ZelMathPointf(5, -4, 3)}) {
            const ZelMathPoint2Df expected = viewpoint->GetView().ToPixel(point, screen),
                                  found = behind->GetView().ToPixel(data->GetMirrorMatrix() * point, screen);
            EXPECT_NEAR(found.x, expected.x, 0.01) << name;
            EXPECT_NEAR(found.y, expected.y, 0.01) << name;
        }
    };
    expectSame("plain");
    viewpoint->SetProjectionDirectionAs(ZelMathDirectionf(0.4f, 0.2f, -1));
    expectSame("oblique");
    viewpoint->SetFrustum(-3, 1, 2, 4, 10, 100);
    expectSame("part of a wall");
}

TEST(Mirroring, FindsTheMirrorsAgainWhenTheSceneChanges)
{
    const auto viewpoint = Viewpoint::Take(new Zel3DViewpoint);
    const Mirror clear = MakeMirror(up), blurred = MakeMirror(up);
    blurred->SetBlurring(1, 4);
    Zel3DLightSourceRep light;
    Zel3DBagRep outer, inner;
    outer.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 10)));
    inner.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 5)));
    outer.AddChild(inner);
    inner.AddChild(*clear);
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{blurred.get(), &outer, &light}) viewpoint->AddRep(rep);
    viewpoint->SetMainViewpoint(1);
    viewpoint->AddRepForHighlight(clear.get()); // which makes no more mirrors

    Zel3DMirroring* const mirroring = Zel3DMirroring::Create(viewpoint.Get());
    const auto letter = ZelRef<l_Zel3DMirroring>::Share(mirroring->GenerateLetter());
    ASSERT_EQ(letter->Update(viewpoint.Get(), nullptr), 2);
    EXPECT_EQ(letter->Update(viewpoint.Get(), nullptr), 2);
    EXPECT_EQ(letter->HasBlurredMirror(), 1);
    EXPECT_EQ(letter->GetMaxBlurNumPass(), 4);
    ZelMathPointf point;
    ZelMathVectorf normal;
    letter->SetCurrentID(2);
    letter->GetCurrentClippingPlane(point, normal);
    ExpectPoint(point, 0, 0, 15);

    const struct {
        unsigned int mask, id, value;
    } cases[] = {{0b10110, 3, 0b00110}, {0b10110, 5, 0b10010}, {0b11, 2, 2}, {0, 1, 0}, {0b11, 4, 0}};
    for (const auto& [mask, id, value] : cases) {
        letter->SetStencilMask(mask);
        EXPECT_EQ(letter->GetStencilID(id), value) << mask << " " << id;
    }
    letter->SetStencilMask(3);
    EXPECT_EQ(letter->GetStencilID(*clear->GetSurface()), 2u);

    EXPECT_EQ(mirroring->GenerateLetter(), letter.Get());
    inner.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 6)));
    const auto moved = ZelRef<l_Zel3DMirroring>::Share(mirroring->GenerateLetter());
    EXPECT_NE(moved.Get(), letter.Get());
    mirroring->SetFastUpdateMode(1);
    EXPECT_NE(mirroring->GenerateLetter(), moved.Get());

    mirroring->Destroy(); // and not the scene with it
    viewpoint->EmptyHighlightBag();
    inner.RemoveChild(*clear);
    outer.RemoveChild(inner);
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{blurred.get(), &outer, &light}) viewpoint->RemoveRep(rep);
}
}
