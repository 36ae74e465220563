// Whole frames, with what their passes prepare: shadows and mirrors.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "tests/plugins/opengl/CutBag.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

namespace {
using Effects = FramesOfAScene;

// --- Shadows ---

class Shadows : public Effects {
protected:
    Shadows()
    {
        for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&m_floor, &m_plate, &m_light}) m_viewpoint->AddRep(rep);
        m_support->SetGlobalAmbientLight(0.2f, 0.2f, 0.2f);
    }
    int At(float x, float y) { return Effects::At(x, y)[0]; }
    // A solid that a filter cuts, with hard and with soft shadows
    template<class Check> void CheckCut(Zel3DCuboidRep* solid, const std::vector<float>& line, Check check)
    {
        auto* const bag = new CutBag;
        bag->Cut(line);
        bag->AddChild(*solid);
        m_viewpoint->AddRep(bag);
        m_support->AddShadowingLight(&m_light);
        for (const int version : {4, 5}) {
            SCOPED_TRACE(version);
            m_support->SetShadowVersion(ZelVisShadowVersion(version));
            m_support->SetShadowOnFlag(1);
            Draw();
            check();
        }
        m_viewpoint->RemoveRep(bag);
        bag->Destroy();
    }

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

TEST_F(Shadows, AreThereWhenFacesComeBack)
{
    const auto makeSquare = [](float half, float z) {
        const float corners[] = {-half, -half, z, half, -half, z, half, half, z, -half, half, z}, up[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        ZelGraphicAttributeSet look;
        look.SetGeometryKind(ZelKindSkin);
        auto* const rep = new ZelSurfacicRep;
        rep->AddGeomFace(new Zel3DFaceGP(corners, 12, up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                         new ZelGraphicAttributeSet(look));
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, z}, 2 * half, 0));
        return rep;
    };
    for (Zel3DRep* const rep : {&m_floor, &m_plate}) m_viewpoint->RemoveRep(rep);
    auto* const bag = new Zel3DBagRep;
    bag->AddChild(*makeSquare(4, 0));
    bag->AddChild(*makeSquare(1, 2));
    m_viewpoint->AddRep(bag);
    m_support->AddShadowingLight(&m_light);
    for (const int version : {4, 5}) {
        m_support->SetShadowVersion(ZelVisShadowVersion(version));
        m_support->SetShadowOnFlag(0);
        m_support->SetInMotion(ZelSupport::DetailIsLeftOut, true);
        m_support->SetShadowOnFlag(1);
        Draw();
        m_support->SetInMotion(ZelSupport::DetailIsLeftOut, false);
        Draw();
        EXPECT_LT(At(-1.8f, 0), At(3, 0) * 2 / 3) << version;
    }
    m_viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST_F(Shadows, OfAllLightsFollowWhatIsMoved)
{
    // Half a turn of the bag has its light shine from the left.
    Zel3DLightSourceRep turnedLight(m_light);
    Zel3DBagRep turned, moved;
    turned.SetMatrix(Zel4x4Matrix({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, 0}));
    turned.AddChild(turnedLight);
    m_viewpoint->RemoveRep(&m_plate);
    moved.AddChild(m_plate);
    for (Zel3DRep* rep : {&turned, &moved}) m_viewpoint->AddRep(rep);
    m_support->SetShadowMode(ZelVisShadowMode(4));
    for (Zel3DLightSourceRep* light : {&m_light, &turnedLight}) m_support->AddShadowingLight(light);
    const auto expectShadows = [&](float y, float elsewhere) {
        Draw();
        const int lit = At(3, 0);
        for (const float x : {-1.8f, 1.8f}) {
            EXPECT_LT(At(x, y), lit - 30) << x << ' ' << y;
            EXPECT_EQ(At(x, elsewhere), lit) << x << ' ' << elsewhere;
        }
    };
    expectShadows(0, 2);
    moved.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 2, 0)));
    expectShadows(2, 0);
    m_plate.SetTransparentMode(1);
    Draw();
    EXPECT_EQ(At(1.8f, 2), At(3, 0)) << "glass has none";
    m_plate.SetTransparentMode(0);
    m_viewpoint->RemoveRep(&turned);
    m_viewpoint->RemoveRep(&moved);
}

TEST_F(Shadows, OfALampAreThereHoweverNearItStandsAndWhateverItsCone)
{
    m_light.SetType(ZelSpotLight);
    for (const float cone : {40.f, 90.f, 360.f})
        for (const float distance : {8.f, 4.f, 3.f}) { // the last one is half a unit above the plate
            m_light.SetSpotLightParameters(cone, 0);
            m_light.SetLocationParameters(ZelMathPointf(0.6f * distance, 0, 0.8f * distance),
                                          ZelMathDirectionf(-0.6f, 0, -0.8f));
            m_support->SetShadowOnFlag(0);
            Draw();
            const int lit = At(-3.5f, 0);
            m_support->SetShadowOnFlag(1);
            m_support->AddShadowingLight(&m_light);
            for (const auto fitting : {ZelFitLightViewToSphere, ZelFitLightViewToBox, ZelFitLightViewToVisibleBox}) {
                m_support->SetLightViewFitting(fitting);
                Draw();
                EXPECT_LT(At(-3.5f, 0), lit * 2 / 3) << cone << ' ' << distance << ' ' << fitting;
            }
        }
}

TEST_F(Shadows, LeaveFacesBrightThatLookStraightIntoTheLight)
{
    Plate below(ZelMathPointf(0, 0, -3), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 255, 255});
    m_viewpoint->RemoveRep(&m_plate);
    m_viewpoint->AddRep(&below);
    m_viewpoint->Set(ZelMathPointf(250, -350, 375), ZelMathDirectionf(-0.5f, 0.7f, -0.75f), ZelMathDirectionf(0, 0, 1));
    m_viewpoint->SetAngle(0.45739213f);
    const ZelMathPointf lamp(0.37f, 0.21f, 7.13f);
    m_light.SetLocationParameters(lamp, ZelMathDirectionf(0, 0, 1));
    m_support->AddShadowingLight(&m_light);
    for (const ZelLightSourceType type : {ZelDirectionalLight, ZelSpotLight}) {
        m_light.SetType(type);
        m_light.SetSpotLightParameters(60, 0);
        if (type == ZelSpotLight) m_light.SetLocationParameters(lamp, ZelMathDirectionf(0, 0, -1));
        for (const int version : {4, 5}) {
            m_support->SetShadowVersion(ZelVisShadowVersion(version));
            std::array<std::vector<int>, 2> pictures;
            for (const bool shadows : {false, true}) {
                m_support->SetShadowOnFlag(shadows);
                Draw();
                for (float y = -2; y <= 2; y += 0.2f)
                    for (const float x : {-3.f, -1.2f, 0.3f, 2.5f}) pictures[shadows].push_back(At(x, y));
            }
            EXPECT_EQ(pictures[0], pictures[1]) << type << ' ' << version;
        }
    }
    m_viewpoint->RemoveRep(&below);
}

TEST_F(Shadows, StandAsFarOffAsTheyWereAskedToWhereverTheyFall)
{
    Plate nearLight(ZelMathPointf(40, 0, 60), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 255, 255});
    m_viewpoint->RemoveRep(&m_plate);
    m_viewpoint->AddRep(&nearLight);
    Draw();
    const int lit = At(0, 0);
    m_support->AddShadowingLight(&m_light);
    m_support->SetShadowPolygonOffset(0, 40);
    m_support->SetShadowOnFlag(1);
    Draw();
    int dark = 0;
    for (float x = -3; x < 3; x += 0.05f) dark += At(x, 0) != lit;
    EXPECT_EQ(dark, 0);
    m_viewpoint->RemoveRep(&nearLight);
}

TEST_F(Shadows, LeaveFacesBrightFarFromTheOrigin)
{
    m_viewpoint->RemoveRep(&m_floor);
    m_viewpoint->RemoveRep(&m_plate);
    m_support->AddShadowingLight(&m_light);
    const ZelMathDirectionf sight(ZelMathVectorf(-0.5f, 0.7f, -0.75f)), right(sight ^ ZelMathVectorf(0, 0, 1));
    for (int i = 0; i < 40; ++i) {
        const float side = i % 2 ? 1 : -1;
        const ZelMathPointf place(20000 * side, -10000 * side, 500 * side * float(i));
        m_viewpoint->Set(place - 50.0f * sight, sight, ZelMathDirectionf(right ^ sight));
        const ZelMathDirectionf toLight(ZelMathVectorf(0.3f, -0.4f, 0.1f * float(i + 1)));
        m_light.SetLocationParameters({0, 0, 0}, toLight);
        const ZelMathDirectionf x(toLight ^ ZelMathVectorf(1, 0, 0)), y(toLight ^ x);
        // Moved there by a bag, or standing there itself.
        const ZelMathPointf middle = i % 4 < 2 ? ZelMathPointf() : place;
        Plate plate(middle, x, y, {255, 255, 255}), below(middle - 2.0f * toLight, x, y, {255, 255, 255});
        Zel3DBagRep bag;
        bag.SetMatrix(Zel4x4Matrix(place - middle));
        bag.AddChild(plate);
        bag.AddChild(below);
        m_viewpoint->AddRep(&bag);
        for (const int version : {4, 5}) {
            m_support->SetShadowVersion(ZelVisShadowVersion(version));
            int pictures[2];
            for (const bool shadows : {false, true}) {
                m_support->SetShadowOnFlag(shadows);
                Draw();
                pictures[shadows] = At(0, 0);
            }
            EXPECT_GT(pictures[0], 100);
            EXPECT_NEAR(pictures[0], pictures[1], 5) << i << ' ' << version;
        }
        m_viewpoint->RemoveRep(&bag);
    }
}

// Its facets are finer where the light looks from than in the picture.
TEST_F(Shadows, LeaveThinPipesBright)
{
    auto* const pipe = new Zel3DCylinderRep(ZelMathPointf(-1, -2, 0), ZelMathPointf(1, 2, 1), 0.3f, nullptr);
    pipe->SetColorRGBA(255, 255, 255, 255);
    for (Zel3DRep* const rep : {&m_floor, &m_plate}) m_viewpoint->RemoveRep(rep);
    m_viewpoint->AddRep(pipe);
    const auto getBrightness = [&] {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        int sum = 0;
        for (int i = 0; i < Width * Height; ++i) sum += image->GetPixelsToRead()[4 * i];
        return sum;
    };
    const int bright = getBrightness();
    m_support->AddShadowingLight(&m_light);
    m_support->SetShadowMode(ZelVisShadowMode(4));
    EXPECT_GT(getBrightness(), 0.99 * bright);
    m_viewpoint->RemoveRep(pipe);
    pipe->Destroy();
}

TEST_F(Shadows, AreBlendedOverThePictureWithSoftBorders)
{
    Draw();
    const int lit = At(3, 0);
    m_support->SetShadowVersion(ZelVisShadowVersion(5));
    m_support->SetShadowOnFlag(1);
    m_support->AddShadowingLight(&m_light);
    const auto expectShadow = [&](const char* where) {
        Draw();
        EXPECT_NEAR(At(-1.8f, 0), lit * 105 / 255, 3) << where; // as dark as its colour
        EXPECT_EQ(At(3, 0), lit) << where;
        EXPECT_EQ(At(0, 0), lit) << where << ": the plate itself";
        const int border = At(-1.8f, 1);
        EXPECT_LT(border, lit - 10) << where;
        EXPECT_GT(border, At(-1.8f, 0) + 10) << where;
    };
    expectShadow("in a perspective view");
    EXPECT_EQ(At(-1.8f, 1.3f), lit);
    m_support->SetShadowMapSize(64);
    Draw();
    EXPECT_LT(At(-1.8f, 1.3f), lit - 10) << "small maps have wide borders";
    m_support->SetShadowMapSize(512);
    m_support->ActivateSprites(1);
    for (const char* frame : {"in a picture to keep", "in a kept picture"}) expectShadow(frame);
    m_plate.SetCollectPath(1);
    m_support->SetUpdateSpritesMapsFlag(1);
    Draw();
    EXPECT_EQ(At(-1.8f, 0), lit) << "what may move leaves no shadow in it";
    m_plate.SetCollectPath(0);
    m_support->ActivateSprites(0);
    m_viewpoint->SetProjectionType(ZelParallel);
    m_viewpoint->SetZoom(2 * 20.f / Height);
    expectShadow("in a parallel view");

    // A light that is fixed to the eye casts it where the eye sees it fall, however the eye is turned.
    m_light.SetMode(ZelLightAtEye);
    m_viewpoint->Set(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(1, 0, 0));
    expectShadow("from the eye");

    // Each light has its own. They are seen through glass, which has none.
    Zel3DLightSourceRep other{ZelDirectionalLight, ZelLightAtEye, ZelMathPointf(0, 0, 0),
                              ZelMathDirectionf(-0.6f, 0, 0.8f), 0};
    Plate glass(ZelMathPointf(0, 0, 4), ZelMathVectorf(4, 0, 0), ZelMathVectorf(0, 4, 0), {0, 0, 0});
    ZelGraphicAttributeSet transparent = glass.GetGraphicAttributes();
    transparent.SetTransparentMode(1);
    transparent.SetColorRGBA(0, 0, 0, 64);
    glass.SetGraphicAttributes(transparent);
    m_viewpoint->AddRep(&other);
    m_viewpoint->AddRep(&glass);
    m_support->SetShadowOnFlag(0);
    Draw();
    const int both = At(3, 0);
    m_support->SetShadowOnFlag(1);
    m_support->AddShadowingLight(&other);
    Draw();
    EXPECT_EQ(At(3, 0), both);
    for (const float x : {-1.8f, 1.8f}) EXPECT_NEAR(At(x, 0), both * 105 / 255, 4) << x;

    m_support->SetAllowAdvancedDrawingCapabilities(0);
    Draw();
    EXPECT_EQ(At(-1.8f, 0), both);
    m_support->SetAllowAdvancedDrawingCapabilities(1);

    // What is cut away casts none.
    const float point[] = {0, 0, 1}, down[] = {0, 0, -1};
    m_viewpoint->RemoveRep(&glass);
    m_support->AddClippingPlane(1, point, down, 0);
    Draw();
    EXPECT_EQ(At(-1.8f, 0), At(3, 0));
    m_support->RemoveClippingPlane();
    Draw();
    EXPECT_LT(At(-1.8f, 0), At(3, 0) / 2);
    m_viewpoint->RemoveRep(&other);
}

TEST_F(Shadows, OfALightAtTheEyeAreThoseOfEachPane)
{
    m_light.SetMode(ZelLightAtEye);
    m_support->AddShadowingLight(&m_light);
    const auto turned = ZelRef<Zel3DViewpoint>::Take(m_viewpoint->Clone());
    turned->Set(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(1, 0, 0));
    m_viewpoint->SetStretchRectangle({0, 0, Width / 2, Height});
    turned->SetStretchRectangle({Width / 2, 0, Width / 2, Height});
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&m_floor, &m_plate, &m_light}) turned->AddRep(rep);
    const auto look = [&] {
        Draw();
        const auto pane =
            ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(Width / 2, 0, Width / 2, Height, nullptr, 0));
        const unsigned char* const pixels = pane->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + Width / 2 * Height * pane->GetbytesPerPixel());
    };
    m_support->AddViewpoint(turned.Get(), 1);
    const auto bright = look();
    for (const int version : {4, 5}) {
        m_support->SetShadowVersion(ZelVisShadowVersion(version));
        m_support->SetShadowOnFlag(1);
        const auto second = look();
        m_support->RemoveViewpoint(m_viewpoint);
        const auto alone = look();
        EXPECT_NE(alone, bright) << version;
        EXPECT_TRUE(second == alone) << version;
        m_support->RemoveViewpoint(turned.Get());
        m_support->AddViewpoint(m_viewpoint, 1);
        m_support->AddViewpoint(turned.Get(), 1);
    }
    m_support->RemoveViewpoint(turned.Get());
}

TEST_F(Shadows, FallOnTheSurfacesOfCuts)
{
    // The cut through the middle of a cuboid lies where the floor was.
    m_viewpoint->RemoveRep(&m_floor);
    auto* const solid = new Zel3DCuboidRep({-3, -3, -3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, ZelColorWhite);
    CheckCut(solid, {10, 0, 0, -10, 0, 0}, [this] {
        const int lit = At(2.5f, 0);
        EXPECT_GT(lit, 100);
        EXPECT_EQ(At(-2.8f, 0), lit);
        EXPECT_LT(At(-1.8f, 0), lit - 30);
    });
}

TEST_F(Shadows, OfCutSolidsAreWhole)
{
    // The half that looks to the light is gone, and with it all faces that do.
    m_viewpoint->RemoveRep(&m_plate);
    auto* const solid = new Zel3DCuboidRep({-1, -1, 1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    CheckCut(solid, {8, 0, -4, -8, 0, 8}, [this] {
        const int lit = At(3, 0);
        EXPECT_LT(At(-2, 0), lit - 30);
        EXPECT_EQ(At(-2, 2), lit);
        const int onCut = At(0, 0);
        for (const float x : {-0.6f, -0.3f, 0.3f, 0.6f}) EXPECT_NEAR(At(x, 0.5f), onCut, 2);
        EXPECT_GT(onCut, lit) << "the cut looks to the light";
    });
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

TEST_F(Effects, DullSidesAreEvenWhereALightOnlyGrazesThem)
{
    const float grey[] = {0.6f, 0.6f, 0.6f}, white[] = {1, 1, 1};
    auto* const material = new ZelGraphicMaterial(grey, grey, white, 0, 0.5f, 0.8f, 0.5f, 0, 0);
    material->SetMaterialPropertiesActivation(1);
    auto* const box = new Zel3DCuboidRep({-6, -3, -3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, ZelColorWhite);
    box->SetGraphicMaterial(material);
    box->SetMaterialInheritance(1);
    auto* const above = new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightInScene, {0, 0, 0}, {0, 0, 1}, 180);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{box, above}) m_viewpoint->AddRep(rep);
    m_support->SetViewMode(ZelViewMaterials, 1);
    const ZelMathDirectionf sight(-1, 1.3f, -0.7f);
    m_viewpoint->Set(ZelMathPointf() - sight * 50.f, sight, {0, 0, 1});
    Draw();
    const Color color = At(0, 0);
    int different = 0;
    for (float x = -0.5f; x < 0.6f; x += 0.05f)
        for (float y = -0.5f; y < 0.6f; y += 0.05f) different += std::abs(At(x, y)[0] - color[0]) > 2;
    EXPECT_EQ(different, 0);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{box, above}) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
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

    // In a copy of the support, behind what stands before it.
    const auto size = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(Width, Height, ZelPixelImageRGBA));
    auto copy = ZelRef<ZelSupport>::Take(createSupport(m_support.Get(), size.Get()));
    std::swap(copy, m_support);
    Plate before(ZelMathPointf(1.5f, 0, 4), ZelMathVectorf(0.5f, 0, 0), ZelMathVectorf(0, 0.2f, 0), {0, 0, 255});
    m_viewpoint->AddRep(&before);
    Draw();
    expect(1.5f, 0, {0, 0, 1});
    expect(1.5f, 0.6f, {1, 0, 0});
    m_viewpoint->RemoveRep(&before);
    std::swap(copy, m_support);
    copy = {};

    // What a filter cuts stays within its mirror: here by an outline that leaves the lower half.
    const float outline[] = {-9, -9, 9, -9, 9, 0, -9, 0};
    auto* const scissor = ZelVisPolygonalScissorFilter::Create(
        4, outline, ZelMathPointf(8, 0, 0), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0), {});
    Zel3DFilterBagRep bag;
    bag.AddFilter(scissor);
    scissor->Release();
    m_viewpoint->RemoveRep(&red);
    bag.AddChild(red);
    m_viewpoint->AddRep(&bag);
    Draw();
    expect(1.5f, 0.5f, {0, 0, 0});
    expect(1.5f, -0.5f, {1, 0, 0});
    expect(-1.5f, 0.5f, {0, 1, 0});
    expect(-1.5f, -0.5f, {0, 0, 0});
    m_viewpoint->RemoveRep(&bag);

    for (Zel3DMirrorRep* const mirror : {left, right}) {
        m_viewpoint->RemoveRep(mirror);
        mirror->Destroy();
    }
}

TEST_F(Effects, AMirrorThatIsLimitedToAllPartsShowsTheSame)
{
    // Beside the picture, under a matrix and a colour of their own.
    auto* const bag = new Zel3DBagRep;
    bag->SetMatrix(Zel4x4Matrix(ZelMathVectorf(8, 0, 0)));
    bag->SetColorRGBA(255, 100, 0, 255);
    bag->SetInheritanceMode(ZelInheritColor);
    auto* const plate = new Plate({0, -2, 0}, {0, 0, 2}, {0, 1, 0}, {0, 0, 255});
    auto* const tube = new Zel3DCylinderRep({0, 0, 0}, {0, 4, 0}, 2, nullptr);
    for (ZelRep* const part : std::initializer_list<ZelRep*>{plate, tube}) bag->AddChild(*part);
    m_viewpoint->AddRep(bag);
    Zel3DMirrorRep* const mirror = MakeMirror(1.5f, 1);
    m_viewpoint->AddRep(mirror);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    const auto draw = [&] {
        Draw();
        const auto picture = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        return std::vector<unsigned char>(picture->GetPixelsToRead(), picture->GetPixelsToRead() + 4 * Width * Height);
    };
    const auto whole = draw();
    EXPECT_GT(At(1.5f, 0.5f)[0], 100);
    for (ZelRep* const part : std::initializer_list<ZelRep*>{plate, tube}) {
        ZelRepPath path(m_viewpoint);
        path.AddRep(bag, 0);
        path.AddRep(part, 0);
        mirror->AddMirroredRep(path);
        if (part == plate) EXPECT_NE(draw(), whole);
    }
    EXPECT_EQ(draw(), whole);
    ZelRepPath path(m_viewpoint);
    path.AddRep(bag, 0);
    mirror->DefineMirroredRep(path);
    EXPECT_EQ(draw(), whole);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{mirror, bag}) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

// Assemblies use one part more than once.
TEST_F(Effects, AMirrorInTwoPlacesShowsTwoReflections)
{
    Plate red(ZelMathPointf(8, 0, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 6, 0), {255, 0, 0});
    Plate green(ZelMathPointf(-8, 0, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 6, 0), {0, 255, 0});
    Zel3DMirrorRep* const mirror = MakeMirror(0, 1);
    Zel3DBagRep places[2];
    places[0].SetMatrix(Zel4x4Matrix(ZelMathVectorf(1.5f, 0, 0)));
    places[1].SetMatrix(Zel4x4Matrix({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {-1.5f, 0, 0})); // turned to the other side
    for (Zel3DBagRep& place : places) {
        place.AddChild(*mirror);
        m_viewpoint->AddRep(&place);
    }
    for (Plate* const plate : {&red, &green}) m_viewpoint->AddRep(plate);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    Draw();
    EXPECT_GT(At(1.5f, 0)[0], 100);
    EXPECT_EQ(At(1.5f, 0)[1], 0);
    EXPECT_GT(At(-1.5f, 0)[1], 100);
    EXPECT_EQ(At(-1.5f, 0)[0], 0);
    for (Plate* const plate : {&red, &green}) m_viewpoint->RemoveRep(plate);
    for (Zel3DBagRep& place : places) {
        m_viewpoint->RemoveRep(&place);
        place.RemoveChild(*mirror);
    }
    mirror->Destroy();
}

TEST_F(Effects, MirrorsShowWhatTheWindowHasBehindTheScene)
{
    m_support->SetBackgroundColor(0, 0, 1);
    Zel2DPolygonRep upperHalf(std::array{-200.f, 0.f, 200.f, 0.f, 200.f, 100.f, -200.f, 100.f}.data(), 4, 1);
    upperHalf.SetColorRGBA(0, 255, 0, 255);
    auto* const background = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2.f / Height);
    background->SetZoomType(ZelZoomHalfHeight);
    background->SetPriority(ZelVPBottom);
    background->AddRep(&upperHalf);
    m_support->AddViewpoint(background, 1);
    Plate red(ZelMathPointf(8, 0, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 0.3f, 0), {255, 0, 0});
    m_viewpoint->AddRep(&red);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    Zel3DMirrorRep* const mirrors[] = {MakeMirror(1.5f, 1), MakeMirror(-1.5f, -1)};
    for (Zel3DMirrorRep* const mirror : mirrors) {
        m_viewpoint->AddRep(mirror);
        Draw();
        const float x = mirror == mirrors[0] ? 1.5f : -1.5f;
        EXPECT_EQ(At(x, 0.6f), (Color{0, 255, 0})) << x;
        EXPECT_EQ(At(x, -0.6f), (Color{0, 0, 255})) << x;
        EXPECT_GT(At(1.5f, 0)[0], 100) << "the plate";
    }
    for (Zel3DMirrorRep* const mirror : mirrors) {
        m_viewpoint->RemoveRep(mirror);
        mirror->Destroy();
    }
    m_viewpoint->RemoveRep(&red);
    m_support->RemoveViewpoint(background);
    background->RemoveRep(&upperHalf);
    background->Release();
}

TEST_F(Effects, KeptPicturesLeaveTheOtherViewsOfTheWindow)
{
    Plate plate({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {200, 200, 200});
    ZelRef<Zel3DViewpoint> views[] = {ZelRef<Zel3DViewpoint>::Share(m_viewpoint),
                                      ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*m_viewpoint)),
                                      ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*m_viewpoint))};
    for (int i = 0; i < 3; ++i) {
        views[i]->SetMainViewpoint(1);
        if (i > 0) m_support->AddViewpoint(views[i].Get(), 1);
        views[i]->SetStretchRectangle({70 * i, 0, 60, Height});
        views[i]->AddRep(&plate);
    }
    for (int frame = 0; frame < 4; ++frame) {
        m_support->ActivateSprites(frame > 0);
        Draw();
        for (const float x : {-3.5f, 0.0f, 3.5f}) EXPECT_GT(At(x, 0)[0], 0) << frame << ' ' << x;
    }
    m_support->ActivateSprites(0);
    for (int i = 0; i < 3; ++i) {
        views[i]->RemoveRep(&plate);
        if (i > 0) m_support->RemoveViewpoint(views[i].Get());
    }
}

TEST_F(Effects, PartsThatLeaveAKeptSceneHideTheirBacks)
{
    Plate back({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 255, 0}), front({0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {255, 0, 0});
    Zel3DBagRep moves;
    for (Plate* const plate : {&back, &front}) moves.AddChild(*plate);
    moves.SetCollectPath(1);
    m_viewpoint->AddRep(&moves);
    m_support->ActivateSprites(1);
    for (const float z : {0.f, 4.f, -4.f}) {
        moves.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, z)));
        Draw();
        EXPECT_EQ(At(0, 0)[1], 0) << z;
    }
    m_support->ActivateSprites(0);
    m_viewpoint->RemoveRep(&moves);
    for (Plate* const plate : {&back, &front}) moves.RemoveChild(*plate);
}

// --- Transparency ---

TEST_F(Effects, ATransparentSceneIsAnOpaquePicture)
{
    // One corner of the large plate lies nearer than the small one, its middle farther away.
    Plate large(ZelMathPointf(0, 0, 0), ZelMathVectorf(4, 0, -4), ZelMathVectorf(0, 3, 0), {255, 0, 0}),
        small(ZelMathPointf(0, 0, 2), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {0, 255, 0});
    for (Plate* const plate : {&small, &large}) m_viewpoint->AddRep(plate);
    Zel3DMirrorRep* const mirror = MakeMirror(1.5f, 1);
    ZelGraphicAttributeSet solid;
    solid.SetGeometryKind(ZelKindSkin);
    mirror->SetGraphicAttributes(solid);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->SetViewMode(ZelViewTransparentScene, 1);
    Draw();
    const Color both = At(0, 0);
    EXPECT_GT(both[1], both[0] + 20) << "the nearer one counts more";
    EXPECT_GT(both[0], 20);

    m_viewpoint->AddRep(mirror);
    m_support->ActivateMirroring(1);
    Draw();
    EXPECT_GT(At(2.5f, 0)[0], 20) << "the large plate behind the mirror";
    const auto picture = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    int holes = 0;
    for (int i = 0; i < Width * Height; ++i) holes += picture->GetPixelsToRead()[4 * i + 3] != 255;
    EXPECT_EQ(holes, 0);
    for (Plate* const plate : {&small, &large}) m_viewpoint->RemoveRep(plate);
    m_viewpoint->RemoveRep(mirror);
    mirror->Destroy();
}

// By its path, as when somebody chooses it.
TEST_F(Effects, AHighlightedAssemblyLeavesAllElseAsItIs)
{
    Plate plate(ZelMathPointf(0, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {120, 120, 120});
    Plate inBag(ZelMathPointf(3, 0, 0), ZelMathVectorf(0.5f, 0, 0), ZelMathVectorf(0, 0.5f, 0), {120, 120, 120});
    Zel3DLightSourceRep lamp(ZelDirectionalLight, ZelLightInScene, {}, ZelMathDirectionf(0.9f, 0, 0.4f), 0);
    Zel3DBagRep bag;
    bag.AddChild(inBag);
    bag.AddChild(lamp);
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&plate, &bag}) m_viewpoint->AddRep(rep);
    m_support->SetGlobalAmbientLight(0.2f, 0.2f, 0.2f);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    path->AddRep(&bag, 0);
    for (const bool isHidden : {false, true}) { // hidden parts of a shown bag, seen in their own space
        if (isHidden) bag.RemoveChild(lamp);    // which has no bounds
        inBag.SetShowMode(isHidden, 0);
        plate.SetShowMode(isHidden, 0);
        Draw(); // which measures what is shown
        m_viewpoint->SetShowSpace(!isHidden);
        Draw();
        const Color before = At(0, 0), beforeInBag = At(3, 0);
        auto* const highlight = new ZelVizBasePathElementRep(path.Get(), 1);
        highlight->SetHighlightMode(1, 0);
        m_viewpoint->AddRepForHighlight(highlight);
        Draw();
        EXPECT_EQ(At(0, 0), before) << isHidden;
        EXPECT_NE(At(3, 0), beforeInBag) << isHidden;
        m_viewpoint->EmptyHighlightBag();
        highlight->Destroy();
    }
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&plate, &bag}) m_viewpoint->RemoveRep(rep);
}
}
