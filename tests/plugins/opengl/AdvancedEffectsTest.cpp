// Effects that need a pass of their own: with it they change the picture, without it the ordinary one stays.
#include "kernel/core/ZelViewMode.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/passes/ZelPassAdvancedEffetOnMirroring.h"
#include "kernel/passes/ZelPassGlowing.h"
#include "kernel/passes/ZelPassSSAO.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/supports/l_ZelSupport.h"
#include "tests/plugins/opengl/FramesWithEffects.h"

#include <utility>

namespace {
class WithEnvironment : public FramesWithEffects {
protected:
    WithEnvironment()
    {
        ZelVisPlaneEnvData noGround;
        noGround._activation = 0;
        m_environment->SetPlane(noGround);
    }
    ~WithEnvironment() override { m_support->SetInfiniteEnvironment(static_cast<ZelVisInfiniteEnvironment*>(nullptr)); }
    void Show()
    {
        m_support->SetInfiniteEnvironment(m_environment.Get());
        Draw();
    }
    ZelRef<ZelVisInfiniteEnvironment> m_environment =
        ZelRef<ZelVisInfiniteEnvironment>::Take(new ZelVisInfiniteEnvironment("Test"));
};

// --- Ambient occlusion ---

TEST_F(WithEnvironment, CornersAreDarkerThanOpenFaces)
{
    // A valley, and a plate apart.
    Plate left(ZelMathPointf(-1, 0, 1), ZelMathVectorf(1, 0, -1), ZelMathVectorf(0, 2, 0), {255, 255, 255});
    Plate right(ZelMathPointf(1, 0, 1), ZelMathVectorf(1, 0, 1), ZelMathVectorf(0, 2, 0), {255, 255, 255});
    Plate open(ZelMathPointf(4, 0, 0), ZelMathVectorf(0.8f, 0, 0), ZelMathVectorf(0, 2, 0), {255, 255, 255});
    for (Plate* const plate : {&left, &right, &open}) m_viewpoint->AddRep(plate);
    ZelVisGlobalIlluminationEnvData light;
    light._activation = 1;
    light._coef = 1;
    light._automaticColor = 0;
    light._color = ZelVisColor(255, 255, 255, 255);
    ZelVisSSAOGIEnvData occlusion;
    occlusion._radiusType = ZelVisSSAOGIEnvData::FixedRadius;
    occlusion._radius = 1;
    m_environment->SetGlobalIllumination(light, occlusion);
    Show();
    const Color ordinary = At(0.1f, 0);
    EXPECT_GT(ordinary[0], 100);
    const auto isOrdinary = [&] { return At(0.1f, 0) == ordinary && At(-0.1f, 1) == ordinary; };
    EXPECT_TRUE(isOrdinary()) << "no pass for it";

    AddPass([](ZelSupport* support) { return new ZelPassSSAO(support, "Ambient Occlusion"); });
    for (const ZelProjectionType projection : {ZelPerspective, ZelParallel})
        for (const unsigned int blur : {0u, 1u}) {
            m_viewpoint->SetProjectionType(projection);
            occlusion._blur = blur;
            m_environment->SetGlobalIllumination(light, occlusion);
            Show();
            SCOPED_TRACE(testing::Message() << "projection " << projection << ", blur " << blur);
            EXPECT_LT(At(0.1f, 0)[0], ordinary[0] * 9 / 10);
            EXPECT_LT(At(-0.1f, 1)[0], ordinary[0] * 9 / 10);
            for (const float x : {-1.5f, 1.5f, 4.f}) EXPECT_EQ(At(x, 0), ordinary) << x;
            EXPECT_EQ(At(0, 3), (Color{0, 0, 0}));
        }

    // From so far that no ray leaves its pixel, even slanted faces are open.
    const float radius = std::exchange(occlusion._radius, 1e-3f);
    m_environment->SetGlobalIllumination(light, occlusion);
    Show();
    for (const float x : {-1.5f, 0.1f, 1.5f}) EXPECT_EQ(At(x, 0), ordinary) << x;
    occlusion._radius = radius;
    m_environment->SetGlobalIllumination(light, occlusion);
    Show();

    // What is cut away hides no corner.
    Plate cutAway(ZelMathPointf(0, 0, 4), ZelMathVectorf(3, 0, 0), ZelMathVectorf(0, 3, 0), {255, 255, 255});
    const float point[] = {0, 0, 3}, down[] = {0, 0, -1};
    const Color corner = At(0.1f, 0);
    m_viewpoint->AddRep(&cutAway);
    m_support->AddClippingPlane(1, point, down, 0);
    Draw();
    EXPECT_EQ(At(0.1f, 0), corner);
    m_support->RemoveClippingPlane();
    m_viewpoint->RemoveRep(&cutAway);

    // It belongs to a kept picture, too.
    m_support->ActivateSprites(1);
    for (int frame = 0; frame < 2; ++frame) {
        Draw();
        EXPECT_EQ(At(0.1f, 0), corner) << frame;
    }
    m_support->ActivateSprites(0);

    // While the view moves, it may be left out.
    ZelVisDynamicRenderingQualityData quality;
    quality._ssao._deactivated = true;
    m_support->SetDynamicRenderingQuality(quality);
    m_support->GetLetter()->StartManipulation();
    Draw();
    EXPECT_TRUE(isOrdinary());
    m_support->GetLetter()->StopManipulation();
    Draw();
    EXPECT_FALSE(isOrdinary());
    for (Plate* const plate : {&left, &right, &open}) m_viewpoint->RemoveRep(plate);
}

// --- Glow ---

class Glow : public WithEnvironment {
protected:
    void Show(const ZelVisGlowingData& glow)
    {
        m_environment->SetGlow(glow);
        WithEnvironment::Show();
    }
};

TEST_F(Glow, SpreadsFromTheHighlightsOfTheScene)
{
    Plate plate(ZelMathPointf(0, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 0, 0});
    m_viewpoint->AddRep(&plate);
    ZelVisLightEnvData light;
    light._direction = ZelMathDirectionf(0, 0, -1);
    light._kSpec = 1;
    m_environment->AddLight(light);
    ZelVisGlowingData glow;
    glow._activationOnScene = 1;
    Show(glow);
    EXPECT_EQ(At(1.3f, 0), (Color{0, 0, 0})) << "no pass for it";

    AddPass([](ZelSupport* support) { return new ZelPassGlowing(support, "Glow"); });
    Draw();
    const Color beside = At(1.3f, 0);
    EXPECT_GT(beside[1], 10);
    EXPECT_EQ(beside[0], beside[1]) << "the colour of the light";
    EXPECT_LT(At(1.5f, 0)[1], beside[1]);
    EXPECT_EQ(At(3, 0), (Color{0, 0, 0}));
    const Color first = At(1.3f, 0);
    Draw();
    EXPECT_EQ(At(1.3f, 0), first);

    // While the view moves, it may be left out.
    ZelVisDynamicRenderingQualityData quality;
    quality._glowOnScene._maxNumPass = 0;
    m_support->SetDynamicRenderingQuality(quality);
    m_support->GetLetter()->StartManipulation();
    Draw();
    EXPECT_EQ(At(1.3f, 0), (Color{0, 0, 0}));
    m_support->GetLetter()->StopManipulation();
    Draw();
    EXPECT_EQ(At(1.3f, 0), first);

    Show({});
    EXPECT_EQ(At(1.3f, 0), (Color{0, 0, 0}));
    m_viewpoint->RemoveRep(&plate);
}

// As applications do it that pay only for what they show
TEST_F(Glow, ComesOnInAnEnvironmentThatIsShown)
{
    Plate plate(ZelMathPointf(0, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 0, 0});
    m_viewpoint->AddRep(&plate);
    ZelVisLightEnvData light;
    light._direction = ZelMathDirectionf(0, 0, -1);
    light._kSpec = 1;
    m_environment->AddLight(light);
    AddPass([](ZelSupport* support) -> ZelPass* {
        if (support->IsGlowingActivated()) return new ZelPassGlowing(support, "Glow");
        return new ZelPassContainerAtomic(support, "None");
    });
    Show({});
    Draw();
    ZelVisGlowingData glow;
    for (const bool on : {true, false}) {
        glow._activationOnScene = on;
        m_environment->SetGlow(glow);
        Draw();
        EXPECT_EQ(At(1.3f, 0)[1] > 10, on);
    }
    m_viewpoint->RemoveRep(&plate);
}

TEST_F(Glow, OfASkyRisesWithoutSteps)
{
    ZelVisBackgroundEnvData background;
    background._direction = ZelMathDirectionf(0, -1, 0);
    ZelVisSkyEnvData sky;
    sky._color = ZelVisColor(100, 100, 100, 255);
    sky._skyLineCol = ZelVisColor(0, 0, 0, 255);
    sky._skyLineRatio = 40;
    m_environment->AddSky(background, sky);
    ZelVisGlowingData glow;
    glow._activationOnBackground = 1;
    glow._effectCoefOnBackground = 12;
    AddPass([](ZelSupport* support) { return new ZelPassGlowing(support, "Glow"); });
    Show(glow);
    const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    const auto getMean = [&](int row) {
        int sum = 0;
        for (int i = row * Width; i < (row + 4) * Width; ++i) sum += image->GetPixelsToRead()[4 * i];
        return float(sum) / (4 * Width);
    };
    constexpr int horizon = Height / 2, top = Height - 14, step = 10;
    const float rise = (getMean(top) - getMean(horizon)) * step / (top - horizon);
    EXPECT_GT(rise, 1);
    for (int row = horizon + step; row < top; row += step)
        EXPECT_LT(getMean(row + step) - getMean(row), 1.6f * rise) << row;
}

TEST_F(Glow, SpreadsFromTheBackgroundOverTheScene)
{
    Plate plate(ZelMathPointf(0, 0, 0), ZelMathVectorf(2, 0, 0), ZelMathVectorf(0, 2, 0), {0, 0, 0});
    m_viewpoint->AddRep(&plate);
    ZelVisBackgroundEnvData background;
    background._color = ZelVisColor(0, 0, 100, 255);
    m_environment->AddBasicBackground(background);
    ZelVisGlowingData glow;
    glow._activationOnBackground = 1;
    glow._effectCoefOnBackground = 5;
    AddPass([](ZelSupport* support) { return new ZelPassGlowing(support, "Glow"); });
    Show(glow);
    EXPECT_GT(At(1.8f, 0)[2], 20);
    EXPECT_EQ(At(1.8f, 0)[0], 0);
    EXPECT_EQ(At(0, 0), (Color{0, 0, 0}));

    glow._effectCoefOnBackground = 0.5f;
    m_support->SetViewMode(ZelViewHiddenLineCulling, 1);
    Show(glow);
    EXPECT_LT(At(0, 0)[2], 255);
    EXPECT_EQ(At(0, 0), At(3, 0)) << "faces that only hide lines cover no light";
    m_viewpoint->RemoveRep(&plate);
}

// --- Blurred mirrors ---

TEST_F(FramesWithEffects, ABlurredMirrorLooksBlurred)
{
    // On both sides of the picture, up to its middle.
    Plate right(ZelMathPointf(8, -3, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 3, 0), {255, 0, 0});
    Plate left(ZelMathPointf(-8, -3, 0), ZelMathVectorf(0, 0, 6), ZelMathVectorf(0, 3, 0), {255, 0, 0});
    m_viewpoint->AddRep(&right);
    m_viewpoint->AddRep(&left);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    const auto makeMirror = [](float x, float side) {
        const float corners[] = {x - 1, -1, side, x + 1, -1, -side, x + 1, 1, -side, x - 1, 1, side},
                    normal[] = {side, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        return new Zel3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    };
    Zel3DMirrorRep *const blurred = makeMirror(1.5f, 1), *const clear = makeMirror(-1.5f, -1);
    m_viewpoint->AddRep(blurred);
    const auto isClear = [this](float x) { return At(x, 0.15f)[0] == 0 && At(x, -0.15f)[0] == 255; };

    blurred->SetBlurring(3, 3);
    Draw();
    EXPECT_TRUE(isClear(1.5f)) << "no pass for it";

    AddPass([](ZelSupport* support) {
        return new ZelPassAdvancedEffetOnMirroring("AdvancedMirroring", support, "Smooth Mirrors");
    });
    for (const bool two : {false, true}) {
        if (two) m_viewpoint->AddRep(clear);
        Draw();
        EXPECT_GT(At(1.5f, 0.15f)[0], 20) << two;
        EXPECT_LT(At(1.5f, -0.15f)[0], 235) << two;
        EXPECT_EQ(At(1.5f, -0.8f)[0], 255) << two;
        EXPECT_EQ(At(0.6f, -0.8f)[0], 255) << two << ": no dark rim";
        EXPECT_EQ(isClear(-1.5f), two) << "the other one";
    }

    // Kept reflections aren't blurred again and again.
    const Color before = At(1.5f, 0.15f);
    ZelVisDynamicRenderingQualityData quality;
    quality._mirror._noRedraw = true;
    m_support->SetDynamicRenderingQuality(quality);
    m_support->GetLetter()->StartManipulation();
    for (int frame = 0; frame < 3; ++frame) Draw();
    EXPECT_EQ(At(1.5f, 0.15f), before);
    m_support->GetLetter()->StopManipulation();

    blurred->SetBlurring(0, 3);
    Draw();
    EXPECT_TRUE(isClear(1.5f));
    for (Zel3DMirrorRep* const mirror : {blurred, clear}) {
        m_viewpoint->RemoveRep(mirror);
        mirror->Destroy();
    }
    m_viewpoint->RemoveRep(&right);
    m_viewpoint->RemoveRep(&left);
}

// It is drawn among the lines, and they are seen on it however slanted it is.
TEST_F(FramesWithEffects, ABlurredMirrorCoversNoLinesOnIt)
{
    const float corners[] = {-3, -3, 9, 3, -3, 9, 3, -3, -9, -3, -3, -9}, normal[] = {0, 1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DMirrorRep mirror(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    mirror.SetBlurring(3, 3);
    m_viewpoint->AddRep(&mirror);
    m_support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    AddPass([](ZelSupport* support) {
        return new ZelPassAdvancedEffetOnMirroring("AdvancedMirroring", support, "Smooth Mirrors");
    });
    int white[2] = {};
    for (const int on : {0, 1}) {
        m_support->ActivateMirroring(on);
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        for (int i = 0; i < Width * Height; ++i) white[on] += image->GetPixelsToRead()[4 * i] == 255;
    }
    EXPECT_GT(white[0], 200); // its border
    EXPECT_GE(white[1], white[0]);
    m_viewpoint->RemoveRep(&mirror);
}

TEST_F(FramesWithEffects, ABlurredMirrorTakesNothingFromBesideItsPane)
{
    const float corners[] = {-99, -99, 0, 99, -99, 0, 99, 99, 0, -99, 99, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DMirrorRep mirror(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    mirror.SetBlurring(3, 3);
    Plate behindTheEye(ZelMathPointf(0, 0, 200), ZelMathVectorf(900, 0, 0), ZelMathVectorf(0, 900, 0), {255, 0, 0});
    m_viewpoint->AddRep(&mirror);
    m_viewpoint->AddRep(&behindTheEye);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    AddPass([](ZelSupport* support) {
        return new ZelPassAdvancedEffetOnMirroring("AdvancedMirroring", support, "Smooth Mirrors");
    });
    constexpr int left = 20, right = Width - 20;
    m_viewpoint->SetStretchRectangle({left, 0, right - left, Height});
    Draw();
    const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    const unsigned char* const row = image->GetPixelsToRead() + 4 * (Height / 2 * Width);
    EXPECT_EQ(row[4 * (left - 1)], 0);
    for (const int x : {left, Width / 2, right - 1}) EXPECT_EQ(row[4 * x], 255) << x;
    m_viewpoint->SetStretchRectangle({});
    m_viewpoint->RemoveRep(&mirror);
    m_viewpoint->RemoveRep(&behindTheEye);
}

TEST_F(WithEnvironment, AMirrorOnABlurredGroundStaysClear)
{
    const float corners[] = {-4, -4, 0, 4, -4, 0, 4, 4, 0, -4, 4, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    Zel3DMirrorRep mirror(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    ZelGraphicAttributeSet solid;
    solid.SetGeometryKind(ZelKindSkin);
    mirror.SetGraphicAttributes(solid);
    Plate plate(ZelMathPointf(0, 4, 3), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 0, 2), {255, 0, 0});
    m_viewpoint->AddRep(&mirror);
    m_viewpoint->AddRep(&plate);
    Zel3DLightSourceRep light{ZelDirectionalLight, ZelLightInScene, ZelMathPointf(0, 0, 0), ZelMathDirectionf(0, 0, 1),
                              0};
    m_viewpoint->AddRep(&light);
    m_support->SetShadowVersion(ZelVisShadowVersion(5)); // its passes draw between those of mirrors
    m_support->AddShadowingLight(&light);
    m_support->SetShadowOnFlag(1);
    m_viewpoint->Set({15, -40, 25}, {-15, 40, -25}, {0, 0, 1});
    m_viewpoint->SetAngle(6);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->ActivateMirroring(1);
    AddPass([](ZelSupport* support) {
        return new ZelPassAdvancedEffetOnMirroring("AdvancedMirroring", support, "Smooth Mirrors");
    });
    ZelVisPlaneEnvData ground;
    ground._positionMode = ZelVisPlaneEnvData::ZelVisPositionHalfManual;
    ground._origin = ZelMathPointf(0, 0, 0);
    ground._gridActivation = 0;
    std::vector<Color> pictures[2];
    for (const bool blurred : {false, true}) {
        ground._mirrorCoef = blurred;
        ground._mirrorBlur = 16;
        m_environment->SetPlane(ground);
        Show();
        for (float y = -1.5f; y < 1; y += 0.05f)
            for (const float x : {-1.f, -0.5f, 0.f, 0.5f}) pictures[blurred].push_back(At(x, y));
    }
    int differences = 0;
    for (size_t i = 0; i < pictures[0].size(); ++i) differences += pictures[0][i] != pictures[1][i];
    EXPECT_EQ(differences, 0);
    m_viewpoint->RemoveRep(&light);
    m_viewpoint->RemoveRep(&mirror);
    m_viewpoint->RemoveRep(&plate);
}
}
