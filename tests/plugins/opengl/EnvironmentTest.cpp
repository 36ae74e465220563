// Whole frames of a scene with an environment.
#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/environment/ZelGroundRep.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/environment/ZelVisPredefinedEnvironments.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

#include <cmath>
#include <functional>
#include <map>
#include <numbers>

#include <epoxy/gl.h>

using namespace zel;

namespace {
// The eye looks along the y axis over a plate that lies one unit above the ground.
class Environment : public FramesOfAScene {
protected:
    Environment()
    {
        m_viewpoint->AddRep(&m_plate);
        m_viewpoint->SetAngle(30);
        LookFrom({0, -20, 5}, {0, 1, 0});
        m_ground._positionMode = ZelVisPlaneEnvData::ZelVisPositionHalfManual;
        m_ground._origin = ZelMathPointf(0, 0, -1);
        m_ground._radialRatioFading = 100;
        m_ground._gridActivation = m_ground._lightColorActivation = m_ground._backgroundGeneration = 0;
        m_ground._colorMode = ZelVisPlaneEnvData::ZelVisColorManual;
        m_ground._color = ZelVisColor(0, 200, 0, 255);
        m_ground._fadingStrength = 15;
        m_ground._radiusRatio = 4;
    }
    ~Environment() override { m_support->SetInfiniteEnvironment(static_cast<ZelVisInfiniteEnvironment*>(nullptr)); }

    void LookFrom(const ZelMathPointf& eye, const ZelMathDirectionf& sight)
    {
        const ZelMathDirectionf up = sight.z < -0.9f ? ZelMathDirectionf(0, 1, 0) : ZelMathDirectionf(0, 0, 1);
        m_viewpoint->Set(eye, sight, up);
    }
    void AddSky()
    {
        ZelVisSkyEnvData sky;
        sky._color = ZelVisColor(0, 0, 255, 255);
        sky._skyLineCol = ZelVisColor(255, 255, 255, 255);
        m_environment->AddSky({}, sky);
    }
    void Show()
    {
        m_support->SetInfiniteEnvironment(m_environment.Get());
        Draw();
    }
    float GetPixelsPerUnit(float distance) const { return Height / 2 / (distance * m_viewpoint->GetAngleTangent()); }
    Color AtPixel(int x, int y) { return FramesOfAScene::At(float(x - Width / 2) / 20, float(y - Height / 2) / 20); }

    ZelRef<ZelVisInfiniteEnvironment> m_environment =
        ZelRef<ZelVisInfiniteEnvironment>::Take(new ZelVisInfiniteEnvironment("Test"));
    ZelVisPlaneEnvData m_ground;
    Plate m_plate{ZelMathPointf(0, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 0, 0}};
};

TEST_F(FramesOfAScene, DashesOfAGridStayWhereTheyAreWhenTheEyeMoves)
{
    Plate plate({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {255, 0, 0});
    m_viewpoint->AddRep(&plate);
    const auto grid = ZelRef<ZelVisInfiniteEnvGridOverload>::Take(
        ZelVisInfiniteEnvGridOverload::Create({0.1f, 0.1f, 0}, {0, 0, 1}, {1, 0, 0}, 300, 0));
    grid->SetGridStepSize(3, 0);
    grid->SetLineType(4, 4);
    m_support->PushOverloadInfiniteEnvironment(grid.Get());
    const auto getPixels = [this] {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + 4 * Width * Height);
    };
    const std::vector<unsigned char> before = getPixels();
    m_viewpoint->SetOrigin({1, 0, 50}); // 20 pixels to the right
    const std::vector<unsigned char> after = getPixels();
    int drawn = 0, different = 0;
    for (size_t i = 0; i < Width * Height; ++i) {
        if (i % Width >= Width - 20) continue;
        drawn += before[4 * (i + 20)] != before[0];
        different += std::abs(before[4 * (i + 20)] - after[4 * i]) > 8;
    }
    EXPECT_GT(drawn, 200);
    EXPECT_LT(different, 10);
    m_support->PopOverloadInfiniteEnvironment(grid.Get());
    m_viewpoint->RemoveRep(&plate);
}

TEST_F(FramesOfAScene, AGridIsWholeOnItsGround)
{
    Plate floor({0, 0, 0}, {3, 0, 0}, {0.1f, 2, 0}, {255, 0, 0}), plate({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {255, 0, 0});
    m_viewpoint->AddRep(&plate);
    m_viewpoint->Set({15, -21, 22.5f}, {-0.5f, 0.7f, -0.75f}, {0, 0, 1});
    m_support->SetBackgroundColor(1, 1, 1);
    std::vector<bool> areLines;
    int missing = 0, count = 0;
    enum { Alone, OnGround, OnFloor };
    for (const int place : {Alone, OnGround, OnFloor}) {
        const auto grid = ZelRef<ZelVisInfiniteEnvGridOverload>::Take(
            ZelVisInfiniteEnvGridOverload::Create({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 50, 0));
        if (place == OnFloor) m_viewpoint->AddRep(&floor);
        grid->SetGridStepNum(41, 4);
        grid->SetColor({0, 0, 0, 255}, {0, 0, 0, 255}, {255, 255, 255, 255});
        grid->SetGroundActivation(place == OnGround);
        m_support->PushOverloadInfiniteEnvironment(grid.Get());
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        for (size_t i = 0; i < Width * Height; ++i) {
            const bool isLine = image->GetPixelsToRead()[4 * i] < 128;
            if (place == Alone) areLines.push_back(isLine);
            count += isLine;
            missing += areLines[i] && !isLine;
        }
        m_support->PopOverloadInfiniteEnvironment(grid.Get());
    }
    EXPECT_GT(count, 1000);
    EXPECT_EQ(missing, 0);
    for (Plate* const part : {&plate, &floor}) m_viewpoint->RemoveRep(part);
}

TEST_F(Environment, HasItsHorizonAtTheHeightOfTheEye)
{
    AddSky();
    m_environment->SetPlane(m_ground);
    Show();
    EXPECT_GT(AtPixel(5, Height / 2 + 2)[0], 230) << "white at the sky line";
    EXPECT_LT(AtPixel(5, Height - 2)[0], AtPixel(5, Height / 2 + 20)[0]);
    EXPECT_EQ(AtPixel(5, Height - 2)[2], 255);
    EXPECT_GT(AtPixel(Width / 2, 20)[1] - AtPixel(Width / 2, 20)[2], 190) << "the ground below";

    m_viewpoint->SetProjectionType(ZelParallel);
    Draw();
    EXPECT_GT(AtPixel(5, Height / 2 + 2)[0], 230);
    EXPECT_LT(AtPixel(5, Height - 2)[0], AtPixel(5, Height / 2 + 20)[0]);

    m_viewpoint->SetProjectionType(ZelPerspective);
    LookFrom({0, -20, 5}, {0, -1, 0}); // away from the scene
    Draw();
    EXPECT_GT(AtPixel(5, Height / 2 + 2)[0], 230);
    EXPECT_LT(AtPixel(5, Height - 2)[0], AtPixel(5, Height / 2 + 20)[0]);
    m_viewpoint->SetProjectionType(ZelParallel);

    // A wide ground doesn't hide the horizon of a parallel view that looks down a little.
    m_ground._radiusRatio = 40;
    m_environment->SetPlane(m_ground);
    LookFrom({0, -20, 5}, {0, 1, -0.1f});
    Show();
    int brightest = 0;
    for (int row = Height / 2; row < Height; ++row) brightest = std::max(brightest, AtPixel(Width / 2, row)[0]);
    EXPECT_GT(brightest, 250);
}

TEST_F(Environment, ShowsShadowsOnTheGroundAwayFromTheLight)
{
    ZelVisLightEnvData light;
    light._direction = ZelMathDirectionf(-2, 0, -1); // from the right, so the shadow lies two units to the left
    light._shadowColor = ZelVisColor(0, 0, 0, 255);
    light._shadowBlurSize = 0;
    m_environment->AddLight(light);
    m_environment->SetPlane(m_ground);
    LookFrom({0, 0, 20}, {0, 0, -1});
    Show();
    const auto at = [this](float x, float y) { // on the ground
        const float scale = GetPixelsPerUnit(21);
        return AtPixel(int(Width / 2 + x * scale), int(Height / 2 + y * scale));
    };
    EXPECT_EQ(at(-2, 0), (Color{0, 0, 0}));
    EXPECT_EQ(at(-2, 0.6f), (Color{0, 0, 0}));
    EXPECT_EQ(at(-2, 1.3f), (Color{0, 200, 0}));
    EXPECT_EQ(at(2, 0), (Color{0, 200, 0}));
    EXPECT_FALSE(m_support->IsEnvironmentActivated("Update")) << "shadows are drawn again only after a change";

    Plate other(ZelMathPointf(0, -3, 0), ZelMathVectorf(0.5f, 0, 0), ZelMathVectorf(0, 0.5f, 0), {255, 0, 0});
    m_viewpoint->AddRep(&other);
    m_viewpoint->RemoveRep(&m_plate);
    Draw();
    EXPECT_EQ(at(-2, 0), (Color{0, 200, 0})) << "what has gone casts no shadow";
    EXPECT_EQ(at(-2, -3), (Color{0, 0, 0}));

    m_ground._positionMode = ZelVisPlaneEnvData::ZelVisPositionManual; // a place that it has without a scene, too
    m_ground._origin = ZelMathPointf(0, 0, -1);
    m_ground._radius = 8;
    m_environment->SetPlane(m_ground);
    Draw();
    EXPECT_EQ(at(-2, -3), (Color{0, 0, 0}));
    m_viewpoint->RemoveRep(&other);
    Draw();
    EXPECT_EQ(at(-2, -3), (Color{0, 200, 0}));
}

TEST_F(Environment, ReceivesTheBlendedShadowsOfTheScene)
{
    Zel3DLightSourceRep light{ZelDirectionalLight, ZelLightInScene, ZelMathPointf(0, 0, 0), ZelMathDirectionf(2, 0, 1),
                              0};
    m_viewpoint->AddRep(&light);
    m_support->SetShadowVersion(ZelVisShadowVersion(5));
    m_support->SetShadowOnFlag(1);
    m_support->AddShadowingLight(&light);
    LookFrom({0, 0, 20}, {0, 0, -1});
    for (const auto mode :
         {ZelVisPlaneEnvData::ZelVisPositionHalfManual, ZelVisPlaneEnvData::ZelVisPositionHalfManualWithZBuffer}) {
        m_ground._positionMode = mode;
        m_environment->SetPlane(m_ground);
        Show();
        const float scale = GetPixelsPerUnit(21);
        EXPECT_NEAR(AtPixel(int(Width / 2 - 2 * scale), Height / 2)[1], 200 * 105 / 255, 3) << mode;
        EXPECT_EQ(AtPixel(int(Width / 2 + 2 * scale), Height / 2)[1], 200) << mode;
        EXPECT_EQ(AtPixel(int(Width / 2 - 2 * scale), int(Height / 2 + 1.5f * scale))[1], 200) << mode;
    }
    m_support->RemoveShadowingLight(&light);
    m_viewpoint->RemoveRep(&light);
}

TEST_F(Environment, TakesThePlaceOfTheViewersOwnLights)
{
    Zel3DLightSourceRep own{ZelDirectionalLight, ZelLightInScene, ZelMathPointf(0, 0, 0), ZelMathDirectionf(0, 0, 1),
                            0};
    own.SetApplicativeMode(1); // as viewers mark theirs
    m_viewpoint->AddRep(&own);
    m_support->SetGlobalAmbientLight(0, 0, 0);
    LookFrom({0, 0, 20}, {0, 0, -1});
    Draw();
    EXPECT_GT(AtPixel(Width / 2, Height / 2)[0], 50);
    m_environment->ActivateGlobalIllumination(0);
    m_ground._activation = 0;
    m_environment->SetPlane(m_ground);
    Show();
    EXPECT_EQ(AtPixel(Width / 2, Height / 2)[0], 0);
    m_environment->SetOverloadLights(0);
    Draw();
    EXPECT_GT(AtPixel(Width / 2, Height / 2)[0], 50);
    m_viewpoint->RemoveRep(&own);
}

TEST_F(Environment, GivesShadersOfApplicationsTheirParameters)
{
    ZelVisInfiniteEnvMaterialsManager::Get()->DeclareShaderMaterial(
        "Tint.fx",
        "uniform vec4 tint; uniform float strength; void main() { result = vec4(tint.rgb * strength, 1.0); }");
    ZelVisShaderBackgroundEnvData shader;
    shader._shaderFile = "Tint.fx";
    m_environment->AddShaderBackground({}, shader);
    m_environment->ModifyShaderBackground(0, "tint", ZelVisColorf(1, 0.4f, 0, 1));
    m_environment->ModifyShaderBackground(0, "strength", 1.f);
    m_environment->ModifyShaderBackground(0, "note", "for people");
    Show();
    EXPECT_EQ(AtPixel(5, Height - 2), (Color{255, 102, 0}));
    m_environment->ModifyShaderBackground(0, "strength", 0.5f);
    Draw();
    EXPECT_NEAR(AtPixel(5, Height - 2)[1], 51, 1) << "from the next frame on";

    // So do those that skies are drawn with.
    shader._shaderFile = "shaderInfiniteEnv.fx";
    m_environment->AddShaderBackground({}, shader);
    for (const char* name : {"invSkyLineRatio", "skyIntensity"}) m_environment->ModifyShaderBackground(1, name, 1.f);
    for (const char* name : {"skyColor", "skyLineColor"})
        m_environment->ModifyShaderBackground(1, name, ZelVisColorf(0, 0, 1, 1));
    Show();
    EXPECT_EQ(AtPixel(5, Height - 2), (Color{0, 0, 255}));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(Environment, WithoutItsFilesLeavesTheSceneAsItIs)
{
    ZelVisShaderBackgroundEnvData shader;
    shader._shaderFile = "NobodyKnows.fx";
    m_environment->AddShaderBackground({}, shader);
    ZelVisTexturedBackgroundEnvData files;
    for (ZelString& file : files._textureFiles) file = "none.png";
    m_environment->AddTexturedBackground({}, files);
    m_ground._activation = 0;
    m_environment->SetPlane(m_ground);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    LookFrom({0, 0, 20}, {0, 0, -1});
    Show();
    EXPECT_GT(AtPixel(Width / 2, Height / 2)[0], 50);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST_F(Environment, ReachesAsFarBelowHiddenParts)
{
    m_ground._positionMode = ZelVisPlaneEnvData::ZelVisPositionHalfManualWithZBuffer;
    m_environment->SetPlane(m_ground);
    float farDistances[2];
    for (const int showSpace : {0, 1}) {
        m_plate.SetShowMode(!showSpace, 0);
        m_viewpoint->SetShowSpace(showSpace);
        Show();
        m_viewpoint->SetNearFar(Width, Height, 1);
        float other[5];
        m_viewpoint->GetFrustum(Width, Height, 1, 1, other, other + 1, other + 2, other + 3, other + 4,
                                &farDistances[showSpace]);
    }
    EXPECT_GT(farDistances[1], 22) << "behind the plate";
    EXPECT_FLOAT_EQ(farDistances[0], farDistances[1]);
}

TEST_F(Environment, MayBeAPieceOfGroundWhoseAxesAreSeenFromAllSides)
{
    ZelGroundRep ground({0, 0, 0}, {0, 0, 1}, 20, 0, 1, 2, 1, 0);
    m_viewpoint->RemoveRep(&m_plate);
    m_viewpoint->AddRep(&ground);
    m_support->SetBackgroundColor(0, 0, 0);
    for (const float x : {-1.f, 1.f})
        for (const float y : {-1.f, 1.f}) {
            LookFrom({30 * x, 20 * y, 20}, {-1.5f * x, -y, -1});
            Draw();
            int white = 0;
            for (int row = 0; row < Height; ++row)
                for (int column = 0; column < Width; ++column) white += AtPixel(column, row)[0] > 200;
            EXPECT_GT(white, 40) << x << " " << y;
        }
    m_viewpoint->RemoveRep(&ground);
}

TEST_F(Environment, StandsBehindThePictureOfWhatStays)
{
    AddSky();
    m_environment->SetPlane(m_ground);
    const int plate = Height / 2 - int(5 * GetPixelsPerUnit(20));
    const auto look = [&] { // at the sky, the ground and the red plate
        return std::array{AtPixel(5, Height - 2), AtPixel(Width / 2, 20), AtPixel(Width / 2, plate)};
    };
    for (const int mode : {ZelViewFaces, ZelViewOutlines, ZelViewHiddenLineCulling}) {
        m_support->SetViewMode(mode, 1);
        m_support->ActivateSprites(0);
        Show();
        const auto anew = look();
        m_support->ActivateSprites(1);
        for (int frame = 0; frame < 3; ++frame) {
            Draw();
            EXPECT_EQ(look(), anew) << mode << " in frame " << frame;
        }
        m_support->EmptySprites();
        Draw();
        EXPECT_EQ(look(), anew) << mode << " once the picture has gone";
        m_support->SetSize(Width + 40, Height);
        m_support->SetUpdateSpritesMapsFlag(1);
        Draw();
        m_support->SetSize(Width, Height);
        Draw();
        EXPECT_EQ(look(), anew) << mode << " where the window was wider";
    }
}

TEST_F(Environment, ReflectsTheSceneInItsGround)
{
    m_ground._mirrorCoef = 1;
    m_environment->SetPlane(m_ground);
    ZelVisGlobalIlluminationEnvData bright;
    bright._automaticColor = 0;
    bright._color = ZelVisColor(255, 255, 255, 255);
    m_environment->SetGlobalIllumination(bright, ZelVisUniformGIEnvData());
    m_support->ActivateMirroring(1);
    Show();
    Draw();
    // The plate is seen 5 below the eye, and its image 7.
    const auto row = [this](int below) { return Height / 2 - int(float(below) * GetPixelsPerUnit(20)); };
    EXPECT_GT(AtPixel(Width / 2, row(5))[0], 200);
    EXPECT_GT(AtPixel(Width / 2, row(7))[0], 200);
    EXPECT_LT(AtPixel(Width / 2 + 30, row(7))[0], 20);
}

TEST_F(Environment, LeavesTheScenesMirrorsTheirOwnReflections)
{
    m_ground._mirrorCoef = 1;
    m_environment->SetPlane(m_ground);
    AddSky();
    // It shows what stands on the right, outside the picture, and hides the ground behind it.
    const float vertices[] = {-1, -1, 3, 1, 1, 3, 1, 1, 7, -1, -1, 7}, normal[] = {1, -1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DMirrorRep mirror(vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    Plate aside(ZelMathPointf(12, 0, 7), ZelMathVectorf(0, 8, 0), ZelMathVectorf(0, 0, 8), {255, 0, 0});
    LookFrom({0, -20, 12}, {0, 20, -7});
    m_viewpoint->AddRep(&mirror);
    m_viewpoint->AddRep(&aside);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    Show();
    Draw();
    const Color inMirror = AtPixel(Width / 2, Height / 2 + 5);
    EXPECT_GT(inMirror[0], 100);
    EXPECT_LT(inMirror[2], 100) << "the sky";
    m_viewpoint->RemoveRep(&aside);
    m_viewpoint->RemoveRep(&mirror);
}

TEST_F(Environment, IsSeenThroughPartsThatOnlyHideLines)
{
    AddSky();
    m_environment->SetPlane(m_ground);
    const float vertices[] = {-3, 0, 3, -2, 0, 3, -2, 0, 7, -3, 0, 7}, normal[] = {0, -1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DMirrorRep mirror(vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    ZelGraphicAttributeSet solid;
    solid.SetGeometryKind(ZelKindSkin);
    mirror.SetGraphicAttributes(solid);
    m_viewpoint->AddRep(&mirror);
    m_support->ActivateMirroring(1);
    const std::pair<int, int> places[] = {{Width / 2, Height / 2 - int(5 * GetPixelsPerUnit(20))},
                                          {Width / 2 - int(2.5f * GetPixelsPerUnit(20)), Height / 2}};
    for (const int mode : {ZelViewHiddenLineRemoval, ZelViewHiddenLineCulling}) {
        m_support->SetViewMode(0xFFFF, 0);
        m_support->SetViewMode(mode, 1);
        Show();
        for (const auto& [x, y] : places) {
            const Color within = AtPixel(x, y), beside = AtPixel(x + int(2 * GetPixelsPerUnit(20)), y);
            for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(within[i], beside[i], 3) << mode << " at " << x;
            EXPECT_GT(within[1], 100) << mode << " at " << x;
        }
    }
    m_viewpoint->RemoveRep(&mirror);
}

TEST_F(Environment, ReflectsNoLinesBehindPartsThatOnlyHideThem)
{
    AddSky();
    m_ground._mirrorCoef = 1;
    m_environment->SetPlane(m_ground);
    m_support->ActivateMirroring(1);
    // Its image is seen 8 below the eye. Of the plates before it, the left one lies below the ground.
    Zel3DLineRep line({-9, 0, 1}, {9, 0, 1});
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 0, 0, 255);
    look.SetGeometryKind(ZelKindEdge);
    look.SetThickness(5);
    line.SetGraphicAttributes(look);
    const ZelMathVectorf wide(1.5f, 0, 0), high(0, 0, 0.3f);
    Plate below(ZelMathPointf(-3.2f, -4, -1.4f), wide, high, {}), above(ZelMathPointf(2.4f, -8, 0.2f), wide, high, {});
    m_viewpoint->AddRep(&below);
    m_viewpoint->AddRep(&above);
    const int row = Height / 2 - int(8 * GetPixelsPerUnit(20)), aside = int(4 * GetPixelsPerUnit(20));
    for (const bool isPane : {false, true}) {
        if (isPane) m_viewpoint->SetStretchRectangle({0, 0, Width, Height});
        for (const int mode : {ZelViewHiddenLineRemoval, ZelViewHiddenLineCulling}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << (isPane ? " in a pane" : ""));
            m_support->SetViewMode(0xFFFF, 0);
            m_support->SetViewMode(mode, 1);
            Show();
            const Color sky = AtPixel(Width / 2 + aside, row);
            m_viewpoint->AddRep(&line);
            Show();
            EXPECT_EQ(AtPixel(Width / 2 + aside, row), sky);
            EXPECT_GT(AtPixel(Width / 2 - aside, row)[0], 200);
            EXPECT_LT(AtPixel(Width / 2 - aside, row)[2], 50);
            m_viewpoint->RemoveRep(&line);
        }
    }
    m_viewpoint->RemoveRep(&above);
    m_viewpoint->RemoveRep(&below);
}

TEST_F(Environment, LooksAfterEachChangeAsIfMadeSo)
{
    using Kind = ZelVisInfiniteEnvironment;
    ZelVisBackgroundEnvData plain;
    ZelVisSkyEnvData sky;
    ZelVisLightEnvData light;
    ZelVisSunEnvData sun;
    ZelVisPlaneBasicTextureEnvData texture;
    ZelVisTexturedBackgroundEnvData walls;
    light._direction = {0.1f, -1, -0.3f}; // from the front
    const struct {
        const char* name;
        std::function<void(Kind&)> act;
    } changes[] = {
        {"a sky", [&](Kind& e) { e.AddSky(plain, sky); }},
        {"another sky",
         [&](Kind& e) {
             sky._color = {90, 0, 0, 255}, e.ModifySky(0, sky);
         }},
        {"a light", [&](Kind& e) { e.AddLight(light); }},
        {"a weak one", [&](Kind& e) { light._intensity = 0.4f, e.ModifyLight(0, light); }},
        {"a sun", [&](Kind& e) { sun._angle = 25, e.ModifySun(0, sun); }},
        {"a ground", [&](Kind& e) { e.SetPlane(m_ground); }},
        {"a texture on it", [&](Kind& e) { texture._texture = "Playground_top.png", e.SetPlaneTexture(texture); }},
        {"a turned one", [&](Kind& e) { texture._rotate = 30, e.SetPlaneTexture(texture); }},
        {"no texture", [&](Kind& e) { e.RemovePlaneTexture(); }},
        {"another ground",
         [&](Kind& e) {
             m_ground._color = {0, 90, 90, 255}, e.SetPlane(m_ground);
         }},
        {"a lower ground",
         [&](Kind& e) {
             m_ground._origin = {0, 0, -2}, e.SetPlane(m_ground);
         }},
        {"one at a place of its own",
         [&](Kind& e) {
             m_ground._positionMode = ZelVisPlaneEnvData::ZelVisPositionManual, m_ground._radius = 4;
             e.SetPlane(m_ground);
         }},
        {"below the scene",
         [&](Kind& e) { m_ground._positionMode = ZelVisPlaneEnvData::ZelVisPositionAutomatic, e.SetPlane(m_ground); }},
        {"a light from elsewhere",
         [&](Kind& e) {
             light._direction = {0.5f, -1, -1}, e.ModifyLight(0, light);
         }},
        {"occlusion", [&](Kind& e) { e.SetGlobalIllumination({}, ZelVisSSAOGIEnvData()); }},
        {"further lights", [&](Kind& e) { e.SetGlobalIllumination({}, ZelVisFacticeLightsGIEnvData()); }},
        {"no illumination", [&](Kind& e) { e.ActivateGlobalIllumination(0); }},
        {"no ground", [&](Kind& e) { e.RemovePlane(); }},
        {"no lights", [&](Kind& e) { e.RemoveAllLights(); }},
        {"no sky", [&](Kind& e) { e.RemoveAllBackgrounds(); }},
        {"a plain background", [&](Kind& e) { e.AddBasicBackground(plain); }},
        {"a green one",
         [&](Kind& e) {
             plain._color = {0, 90, 0, 255}, e.ModifyBackground(0, plain);
         }},
        {"pictures all around",
         [&](Kind& e) {
             for (ZelString& file : walls._textureFiles) file = "Playground_front.png";
             e.ModifyTexturedBackground(0, walls);
         }},
        {"others",
         [&](Kind& e) {
             for (ZelString& file : walls._textureFiles) file = "Playground_left.png";
             e.ModifyTexturedBackground(0, walls);
         }},
    };
    const auto getPicture = [&](Kind* environment) {
        m_support->SetInfiniteEnvironment(environment);
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + 4 * Width * Height);
    };
    std::vector<unsigned char> before = getPicture(m_environment.Get());
    for (const auto& [name, act] : changes) {
        act(*m_environment);
        const std::vector<unsigned char> after = getPicture(m_environment.Get());
        EXPECT_TRUE(after != before) << name;
        getPicture(nullptr);
        EXPECT_TRUE(getPicture(ZelRef<Kind>::Take(m_environment->Clone()).Get()) == after) << name;
        before = getPicture(m_environment.Get());
        EXPECT_TRUE(before == after) << name;
    }
}

TEST_F(Environment, OfEachNameHasItsSkyAndLightsTheScene)
{
    const std::map<std::string_view, Color> skyLines = {{"Shiny", {0, 0, 0}},        {"LightBlue", {237, 250, 255}},
                                                        {"DarkBlue", {22, 72, 115}}, {"DarkGrey", {127, 127, 127}},
                                                        {"Icy", {255, 255, 255}},    {"CleanSpace", {220, 220, 220}}};
    size_t found = 0;
    for (const VisPredefinedEnvironment& predefined : ZelGetPredefinedEnvironments()) {
        m_support->SetInfiniteEnvironment(predefined.name);
        m_viewpoint->SetProjectionType(ZelPerspective);
        Draw();
        const Color plate = AtPixel(Width / 2, Height / 2 - int(5 * GetPixelsPerUnit(20)));
        EXPECT_GT(plate[0], 50) << predefined.name;
        EXPECT_LT(plate[1] + plate[2], 10) << predefined.name << " is too bright";

        const Color sky = AtPixel(Width / 2, Height - 5), horizon = AtPixel(5, Height / 2 + 3);
        if (const auto line = skyLines.find(predefined.name); line != skyLines.end()) {
            ++found;
            for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(horizon[i], line->second[i], 4) << predefined.name;
        }
        if (std::string_view("Summer Heat Playground").find(predefined.name) != std::string_view::npos)
            EXPECT_GT(sky[2], sky[0] + 20) << predefined.name << " has no picture";
    }
    EXPECT_EQ(found, skyLines.size());
}
}
