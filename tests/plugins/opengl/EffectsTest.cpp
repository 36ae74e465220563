// Whole frames, with what their passes prepare: shadows and mirrors.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <array>

#include <gtest/gtest.h>

namespace {
constexpr int Width = 200, Height = 160;

using Color = std::array<int, 3>;

// A square around a point, along two half sides.
class Plate : public Zel3DRep {
public:
    Plate(const ZelMathPointf& middle, const ZelMathVectorf& a, const ZelMathVectorf& b, const Color& color)
    {
        const ZelMathPointf corners[] = {middle - a - b, middle + a - b, middle + a + b, middle - a + b};
        const ZelMathVectorf normal = a ^ b;
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        m_face = new Zel3DFaceGP(corners[0].Data(), 12, (normal / normal.Norm()).Data(), 3, triangles, 2, nullptr, 0,
                                 nullptr, nullptr, 0, nullptr, nullptr, 0, 7, nullptr);
        EditAttributes().SetGeometryKind(ZelKindSkin);
        m_bounds = Zel3DBoundingSphere(middle, (a + b).Norm(), 0);
        SetColorRGBA(unsigned(color[0]), unsigned(color[1]), unsigned(color[2]), 255);
    }
    ~Plate() override { ZelGraphicPrimitive::Destroy(m_face); }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_face->Draw(render);
    }

private:
    Zel3DFaceGP* m_face;
};

// The eye looks down the z axis; the picture has 20 pixels a unit around the origin.
class Effects : public testing::Test {
protected:
    Effects()
        : m_viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50))
    {
        m_viewpoint->SetAngle(4.5739213f);
        m_viewpoint->SetMainViewpoint(1);
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(Width, Height, ZelPixelImageRGBA));
        ZelSupport reference{Width, Height, nullptr};
        m_support = ZelRef<ZelSupport>::Take(createSupport(&reference, image.Get()));
        m_support->AddViewpoint(m_viewpoint, 1);
        m_support->SetBackgroundColor(0, 0, 0);
    }
    ~Effects() override
    {
        m_support->SetShadowMode(ZelVisShadowMode(0));
        m_support->ActivateMirroring(0);
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
    }
    void Draw()
    {
        if (m_support->GetUpdatePassAlgoFlag() || !m_support->GetPassContainer()) m_support->UpdateAlgo();
        m_support->UncachePassContainer();
        m_support->Draw();
    }
    void ShowInAnotherViewpoint()
    {
        auto* const other = new Zel3DViewpoint(*m_viewpoint);
        other->SetMainViewpoint(1);
        const list<ZelRep> reps = *m_viewpoint->GetMainBag()->GetChildren();
        for (int i = 0; i < reps.Count(); ++i) {
            m_viewpoint->RemoveRep(static_cast<Zel3DRep*>(reps[i]));
            other->AddRep(static_cast<Zel3DRep*>(reps[i]));
        }
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
        m_support->AddViewpoint(m_viewpoint = other, 1);
    }
    Color At(float x, float y)
    {
        const auto image = ZelRef<ZelPixelImage>::Take(
            m_support->GrabPixelImage(Width / 2 + int(20 * x), Height / 2 + int(20 * y), 1, 1, nullptr, 0));
        const unsigned char* const pixel = image->GetPixelsToRead();
        return {pixel[0], pixel[1], pixel[2]};
    }

    Zel3DViewpoint* m_viewpoint;
    ZelRef<ZelSupport> m_support;
};

// --- Shadows ---

class Shadows : public Effects {
protected:
    Shadows()
    {
        for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&m_floor, &m_plate, &m_light}) m_viewpoint->AddRep(rep);
        m_support->SetGlobalAmbientLight(0.2f, 0.2f, 0.2f);
    }
    int At(float x, float y) { return Effects::At(x, y)[0]; }

    Plate m_floor{ZelMathPointf(0, 0, 0), ZelMathVectorf(4, 0, 0), ZelMathVectorf(0, 4, 0), {255, 255, 255}};
    Plate m_plate{ZelMathPointf(0, 0, 2), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 255, 255}};
    // From the right, so the plate's shadow lies 1.5 units to its left.
    Zel3DLightSourceRep m_light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                                ZelMathDirectionf(0.6f, 0, 0.8f), 0};
};

TEST_F(Shadows, FallOnTheSideAwayFromTheLight)
{
    Draw();
    const int lit = At(3, 0);
    EXPECT_GT(lit, 100);
    EXPECT_EQ(At(-1.8f, 0), lit) << "without shadows";

    m_support->SetShadowMode(ZelVisShadowMode(4));
    ASSERT_EQ(m_support->GetShadowOnFlag(), 1);
    m_support->AddShadowingLight(&m_light);
    Draw();
    ASSERT_TRUE(m_support->GetShadowMappingData(0));
    EXPECT_EQ(m_support->GetShadowMappingData(0)->GetNothingInLightFlag(), 0);
    const int dark = At(-1.8f, 0);
    EXPECT_LT(dark, lit / 2);
    EXPECT_GT(dark, 20) << "other light still arrives";
    EXPECT_EQ(At(-1.8f, 0.8f), dark);
    EXPECT_EQ(At(-1.8f, 1.2f), lit);
    EXPECT_EQ(At(-2.7f, 0), lit);
    EXPECT_EQ(At(3, 0), lit);
    EXPECT_EQ(At(0, 0), lit) << "the plate itself, without stripes";
    EXPECT_EQ(At(0.5f, -0.3f), lit);

    // It follows the light.
    m_light.SetLocationParameters(ZelMathPointf(0, 0, 0), ZelMathDirectionf(-0.6f, 0, 0.8f));
    Draw();
    EXPECT_EQ(At(1.8f, 0), dark);
    EXPECT_EQ(At(-1.8f, 0), lit);

    // And the main viewpoint, when another one takes its place.
    ShowInAnotherViewpoint();
    Draw();
    EXPECT_EQ(At(1.8f, 0), dark);
}

// --- Mirrors ---

// Upright, and turned by 45 degrees to the right (1) or to the left (-1): it shows what stands on that side.
Zel3DMirrorRep* MakeMirror(float x, float side)
{
    const float vertices[] = {x - 1, -1, side, x + 1, -1, -side, x + 1, 1, -side, x - 1, 1, side},
                normal[] = {side, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    return new Zel3DMirrorRep(vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
}

TEST_F(Effects, EachMirrorShowsItsOwnReflection)
{
    // Both stand beside the picture and are seen in the mirrors only.
    Plate red(ZelMathPointf(8, 0, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 6, 0), {255, 0, 0});
    Plate green(ZelMathPointf(-8, 2.9f, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 3, 0), {0, 255, 0});
    Zel3DMirrorRep* const right = MakeMirror(1.5f, 1);
    Zel3DMirrorRep* const left = MakeMirror(-1.5f, -1);
    m_viewpoint->AddRep(&red);
    m_viewpoint->AddRep(&green);
    m_viewpoint->AddRep(right);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    Draw();
    const auto expect = [this](float x, float y, const Color& color) {
        const Color pixel = At(x, y);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(pixel[i] > 100, color[i] > 0) << x << " " << y << " channel " << i;
    };
    expect(1.5f, 0, {1, 0, 0});
    expect(0.7f, 0.8f, {1, 0, 0});
    expect(-1.5f, 0.5f, {0, 0, 0});

    m_viewpoint->AddRep(left);
    Draw();
    expect(1.5f, 0, {1, 0, 0});
    expect(-1.5f, 0.5f, {0, 1, 0});
    expect(-1.5f, -0.5f, {0, 0, 0}); // the right way up: below the plate there is nothing
    expect(0, 0, {0, 0, 0});

    // In frames that only keep the reflections, and in another viewpoint.
    ZelVisDynamicRenderingQualityData quality;
    quality._mirror._noRedraw = true;
    m_support->SetDynamicRenderingQuality(quality);
    m_support->GetLetter()->StartManipulation();
    for (int frame = 0; frame < 3; ++frame) {
        Draw();
        expect(1.5f, 0, {1, 0, 0});
    }
    m_support->GetLetter()->StopManipulation();
    ShowInAnotherViewpoint();
    Draw();
    expect(1.5f, 0, {1, 0, 0});

    for (Zel3DMirrorRep* const mirror : {left, right}) {
        m_viewpoint->RemoveRep(mirror);
        mirror->Destroy();
    }
}

// --- Sections ---

// A closed box from -2 to 2.
class Box : public Zel3DRep {
public:
    Box()
    {
        float points[72], normals[72];
        int triangles[36], *index = triangles;
        for (int side = 0; side < 6; ++side)
            for (int corner = 0; corner < 4; ++corner) {
                const int axis = side / 2, sign = side % 2 ? 1 : -1, at = 12 * side + 3 * corner;
                const int u = corner == 1 || corner == 2 ? 1 : -1, v = corner >= 2 ? 1 : -1;
                points[at + axis] = 2.f * float(sign);
                points[at + (axis + 1) % 3] = 2.f * float(u * sign);
                points[at + (axis + 2) % 3] = 2.f * float(v);
                for (int i = 0; i < 3; ++i) normals[at + i] = i == axis ? float(sign) : 0;
                if (corner == 3)
                    for (const int offset : {0, 3, 6, 0, 6, 9}) *index++ = 12 * side + offset;
            }
        m_face = new Zel3DFaceGP(points, 72, normals, 72, triangles, 12, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                 nullptr, 0, 7, nullptr);
        EditAttributes().SetGeometryKind(ZelKindVolume);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 4, 0);
        SetColorRGBA(255, 255, 255, 255);
    }
    ~Box() override { ZelGraphicPrimitive::Destroy(m_face); }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_face->Draw(render);
    }

private:
    Zel3DFaceGP* m_face;
};

TEST_F(Effects, ACutSolidLooksSolid)
{
    Box box;
    Zel3DLightSourceRep light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                              ZelMathDirectionf(0, 0, 1), 0};
    auto* const filter = ZelVisClippingSectionsFilter::Create();
    auto* const bag = new Zel3DFilterBagRep;
    bag->AddFilter(filter);
    bag->AddChild(box);
    m_viewpoint->AddRep(bag);
    m_viewpoint->AddRep(&light);
    m_support->SetGlobalAmbientLight(0, 0, 0);
    Draw();
    const Color front = At(0, 0);
    EXPECT_GT(front[0], 100);
    EXPECT_EQ(At(-1, 1), front);

    // Along a line through the middle, upright and slanted: what lies on one side goes.
    const auto cut = [&](float fromX, float fromZ, float toX, float toZ) {
        auto* const profile = ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 1, 0), 1);
        const float line[] = {fromX, 0, fromZ, toX, 0, toZ};
        profile->SetPolygon(2, line);
        filter->RemoveAllClippingGeom();
        EXPECT_EQ(filter->AddClippingGeom(profile), S_OK);
        profile->Release();
        Draw();
    };
    cut(0, -10, 0, 10);
    const Color left = At(-1, 0), right = At(1, 0);
    EXPECT_NE(left[0] > 100, right[0] > 100) << "one half is there";

    // Now the front half goes: the cut faces the eye and is as bright as the front was.
    cut(-10, 0, 10, 0);
    if (At(0, 0) != front) cut(10, 0, -10, 0);
    EXPECT_EQ(At(0, 0), front);
    EXPECT_EQ(At(-1.5f, 1.5f), front);

    // Turned by 45 degrees, the cut reflects less of the light.
    cut(-10, -10, 10, 10);
    if (At(-1, 0) == front) cut(10, 10, -10, -10);
    EXPECT_GT(At(-1, 0)[0], 50);
    EXPECT_LT(At(-1, 0)[0], front[0] - 50);
    EXPECT_EQ(At(-0.5f, 1), At(-1, 0));

    // Two cuts that each leave the other's half leave nothing.
    cut(0, -10, 0, 10);
    auto* const opposite = ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 1, 0), 1);
    const float back[] = {0, 0, 10, 0, 0, -10};
    opposite->SetPolygon(2, back);
    EXPECT_EQ(filter->AddClippingGeom(opposite), S_OK);
    opposite->Release();
    Draw();
    for (const float x : {-1.f, 1.f}) EXPECT_EQ(At(x, 0), (Color{0, 0, 0})) << x;

    bag->RemoveChild(box);
    m_viewpoint->RemoveRep(bag);
    m_viewpoint->RemoveRep(&light);
    bag->Destroy();
    filter->Release();
}

// --- Planes and outlines ---

TEST_F(Effects, FiltersCutWhatLiesBelowThem)
{
    Plate red(ZelMathPointf(0, 0, 0), ZelMathVectorf(3, 0, 0), ZelMathVectorf(0, 3, 0), {255, 0, 0});
    Plate green(ZelMathPointf(0, 0, -1), ZelMathVectorf(4, 0, 0), ZelMathVectorf(0, 4, 0), {0, 255, 0}); // behind it
    Zel3DFilterBagRep bag;
    bag.AddChild(red);
    m_viewpoint->AddRep(&bag);
    m_viewpoint->AddRep(&green);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    const auto shows = [this](float x, float y) { return Effects::At(x, y)[0] > 100 ? 'r' : 'g'; };
    const auto getPicture = [&] {
        Draw();
        return std::string{shows(-2, 1.5f),  shows(0, 1.5f),  shows(2, 1.5f),
                           shows(-2, -1.5f), shows(0, -1.5f), shows(2, -1.5f)};
    };
    EXPECT_EQ(getPicture(), "rrrrrr");

    // The right half, then its upper part: each plane keeps the side of its normal.
    const float points[] = {-1, 0, 0, 0, 0, 0}, normals[] = {1, 0, 0, 0, 1, 0};
    const int modes[] = {0, 0};
    auto* const planes = ZelVisClippingFilter::Create(1, points, normals, modes, nullptr);
    bag.AddFilter(planes);
    EXPECT_EQ(getPicture(), "grrgrr");
    planes->SetClippingPlane(2, points, normals, modes, nullptr);
    EXPECT_EQ(getPicture(), "grrggg");

    // A circle around the right end, within the planes
    const float centre[] = {2, 0};
    ZelGraphicAttributeSet outline;
    auto* const circle = ZelVisCircularScissorFilter::Create(
        centre, 1.8f, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), outline);
    bag.AddFilter(circle);
    EXPECT_EQ(getPicture(), "ggrggg");
    planes->SetClippingPlane(0, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(getPicture(), "ggrggr");

    // A polygon says the same in a file.
    const float square[] = {-3, -3, 1, -3, 1, 3, -3, 3};
    auto* const polygon = ZelVisPolygonalScissorFilter::Create(
        4, square, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), outline);
    ZelStreamer file;
    EXPECT_EQ(polygon->Stream(file, 0), S_OK);
    file.Reset();
    circle->UnStream(file);
    EXPECT_EQ(getPicture(), "rrgrrg");

    m_viewpoint->RemoveRep(&bag);
    for (ZelVisFilter* filter : std::initializer_list<ZelVisFilter*>{planes, circle}) {
        bag.RemoveFilter(filter);
        filter->Release();
    }
    polygon->Release();
}
}
