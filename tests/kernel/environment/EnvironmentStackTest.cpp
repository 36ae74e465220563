#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <random>

#include <gtest/gtest.h>

namespace {
using Environment = ZelRef<ZelVisInfiniteEnvironment>;

// What an environment imposes on a support and its main viewpoint.
struct Look {
    float background[3], ambient[3];
    unsigned int ambientActivation;
    const ZelGraphicMaterial* material;
    int projection, gravity;

    explicit Look(const ZelSupport& support)
        : ambientActivation(support.GetAmbientActivation()), material(support.GetGraphicMaterial()),
          projection(support.GetMain3DViewpoint()->GetProjectionType()),
          gravity(support.GetMain3DViewpoint()->GetGravityMode())
    {
        support.GetBackgroundColor(&background[0], &background[1], &background[2]);
        std::copy_n(support.GetGlobalAmbientLight(), 3, ambient);
    }
    std::string GetText() const
    {
        std::string text;
        for (float value : {background[0], background[1], background[2], ambient[0], ambient[1], ambient[2]})
            text += std::to_string(std::lround(value * 100)) + " ";
        return text + std::to_string(ambientActivation) + (material ? " material " : " none ") +
               std::to_string(projection) + std::to_string(gravity);
    }
};

class EnvironmentStack : public testing::Test {
protected:
    EnvironmentStack()
    {
        auto* viewpoint = new Zel3DViewpoint;
        viewpoint->SetMainViewpoint(1);
        viewpoint->SetGravityMode(ZelNoGravity);
        m_support.AddViewpoint(viewpoint, 1);
        m_material->AddReference();
        SetOwnLook(0.5f);
    }
    ~EnvironmentStack() override
    {
        m_support.SetInfiniteEnvironment(nullptr);
        m_material->SubReference();
        m_material->Destroy();
    }
    void SetOwnLook(float value)
    {
        m_support.SetBackgroundColor(value, 0.25f, 0);
        m_support.SetGlobalAmbientLight(value, value, 0);
        m_support.SetAmbientActivation(value > 0.3f);
        m_support.SetGraphicMaterial(value > 0.6f ? m_material : nullptr);
    }
    std::string GetLook() { return Look(m_support).GetText(); }

    ZelGraphicMaterial* m_material = new ZelGraphicMaterial;
    ZelSupport m_support{100, 100, nullptr};
};

TEST_F(EnvironmentStack, ImposesTheTopOneAndGivesBackWhatWasSetMeanwhile)
{
    const std::string own = GetLook();
    m_support.SetInfiniteEnvironment("DarkBlue");
    EXPECT_EQ(GetLook(), "0 15 25 30 30 30 1 none 00") << "the colour at the horizon";
    EXPECT_TRUE(m_support.GetInfiniteEnvironmentRootName() == "DarkBlue");
    m_support.PushInfiniteEnvironment("ZivarEdarOdivirerer");
    EXPECT_EQ(Look(m_support).projection, ZelPerspective);
    m_support.PopInfiniteEnvironment();
    EXPECT_EQ(GetLook(), "0 15 25 30 30 30 1 none 00");
    m_support.SetInfiniteEnvironment(nullptr);
    EXPECT_EQ(GetLook(), own);

    // In any order of changes, what was set last is there in the end.
    const auto overload =
        ZelRef<ZelVisInfiniteEnvDeactivationOverload>::Take(ZelVisInfiniteEnvDeactivationOverload::Create());
    std::mt19937 random(1);
    for (int run = 0; run < 40; ++run) {
        float value = 0;
        for (int step = 0; step < 12; ++step) {
            constexpr const char* names[] = {"Shiny", "LightBlue", "Neon", "None", "Unknown"};
            const char* const name = names[random() % 5];
            switch (random() % 8) {
            case 0: m_support.SetInfiniteEnvironment(name); break;
            case 1: m_support.PushInfiniteEnvironment(name); break;
            case 2: m_support.PopInfiniteEnvironment(); break;
            case 3: m_support.PushOverloadInfiniteEnvironment(overload.Get()); break;
            case 4: m_support.PopOverloadInfiniteEnvironment(nullptr); break;
            case 5: overload->DeactivateLighting(); break;
            case 6: overload->RestoreLightingActivation(); break;
            case 7: SetOwnLook(value = float(random() % 10) / 10); break;
            }
        }
        m_support.SetInfiniteEnvironment(nullptr);
        for (int i = 0; i < 12; ++i) m_support.PopInfiniteEnvironment();
        m_support.PopOverloadInfiniteEnvironment(nullptr);
        const std::string found = GetLook();
        if (value > 0) SetOwnLook(value);
        EXPECT_EQ(found, GetLook()) << run;
    }
}

TEST_F(EnvironmentStack, LeavesTheUsersViewAloneWhenOnlyColoursChange)
{
    const auto environment = Environment::Take(ZelVisInfiniteEnvironment::Create("LightBlue"));
    m_support.SetInfiniteEnvironment(environment.Get());
    EXPECT_EQ(Look(m_support).projection, ZelParallel);
    m_support.GetMain3DViewpoint()->SetProjectionType(ZelPerspective);
    environment->ModifySky(0, {});
    m_support.UpdateInfiniteEnvironment();
    EXPECT_EQ(Look(m_support).projection, ZelPerspective);
    m_support.SetInfiniteEnvironment("Icy");
    EXPECT_EQ(Look(m_support).gravity, ZelGravityInSteps);
}

TEST_F(EnvironmentStack, HoldsEveryMainViewpoint)
{
    Zel3DViewpoint* const first = m_support.GetMain3DViewpoint();
    const auto add = [&](ZelProjectionType projection) {
        auto* const viewpoint = new Zel3DViewpoint;
        viewpoint->SetMainViewpoint(1);
        viewpoint->SetProjectionType(projection);
        m_support.AddViewpoint(viewpoint, 1);
        return viewpoint;
    };
    first->SetProjectionType(ZelPerspective);
    Zel3DViewpoint* const second = add(ZelParallel);
    Zel3DViewpoint* const third = add(ZelPerspective);
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    m_support.SetInfiniteEnvironment("LightBlue");
    m_support.InitAlgoData(frame.Get());
    Zel3DViewpoint* const late = add(ZelPerspective);
    m_support.InitAlgoData(frame.Get());
    for (const Zel3DViewpoint* viewpoint : {first, second, third, late})
        EXPECT_EQ(viewpoint->GetProjectionType(), ZelParallel);

    m_support.RemoveViewpoint(late); // has its own view elsewhere, and here the next time
    EXPECT_EQ(late->GetProjectionType(), ZelPerspective);
    m_support.InitAlgoData(frame.Get());
    m_support.AddViewpoint(late, 1);
    m_support.InitAlgoData(frame.Get());
    EXPECT_EQ(late->GetProjectionType(), ZelParallel);

    m_support.SetInfiniteEnvironment(nullptr);
    m_support.InitAlgoData(frame.Get());
    for (const Zel3DViewpoint* viewpoint : {first, third, late})
        EXPECT_EQ(viewpoint->GetProjectionType(), ZelPerspective);
    EXPECT_EQ(second->GetProjectionType(), ZelParallel) << "as it was before";
}

TEST_F(EnvironmentStack, AnswersWhatIsInForce)
{
    const auto ask = [&](const char* name) { return m_support.IsEnvironmentActivated(name); };
    EXPECT_EQ(ask("DefaultLights") * 10 + ask("PushEnv"), 10);
    m_support.SetInfiniteEnvironment("AdvancedShiny");
    EXPECT_EQ(ask(nullptr), 1);
    EXPECT_EQ(ask("DefaultBackground") + ask("DefaultLights") + ask("DefaultProjection") + ask("DefaultGravity"), 0);
    EXPECT_EQ(m_support.IsGlowingActivated() + m_support.IsSSAOActivated(), 2);
    EXPECT_TRUE(m_support.GetMirroring());

    // An overload changes a copy.
    const auto overload =
        ZelRef<ZelVisInfiniteEnvDeactivationOverload>::Take(ZelVisInfiniteEnvDeactivationOverload::Create());
    overload->DeactivateGlow();
    m_support.PushOverloadInfiniteEnvironment(overload.Get());
    EXPECT_EQ(m_support.IsGlowingActivated(), 0);
    overload->RestoreGlowActivation();
    EXPECT_EQ(m_support.IsGlowingActivated(), 1);
    overload->DeactivateBackground();
    EXPECT_EQ(ask("DefaultBackground"), 1);
    m_support.PopOverloadInfiniteEnvironment(overload.Get());
    EXPECT_EQ(ask("DefaultBackground"), 0);

    // Both supports follow an environment that they share.
    const auto shared = Environment::Take(ZelVisInfiniteEnvironment::Create("LightBlue"));
    ZelSupport other(10, 10, nullptr);
    for (ZelSupport* support : {&m_support, &other}) support->SetInfiniteEnvironment(shared.Get());
    shared->SetOverloadBg(0);
    EXPECT_EQ(ask("DefaultBackground") + other.IsEnvironmentActivated("DefaultBackground"), 2);
    EXPECT_FALSE(m_support.GetMirroring());
}

TEST_F(EnvironmentStack, ShowsAGridWhenThereIsNothingElse)
{
    m_support.ActivateGridPlane(1, {0, 1, 0}, {1, 0, 0});
    m_support.ModifyGridPlane(0, {1, 2, 3}, 50);
    const auto getPlane = [&] {
        ZelVisPlaneEnvData plane;
        plane._activation = 0;
        const Environment shown = Environment::Take(m_support.GetCloneOfInfiniteEnvironment());
        if (shown) shown->GetPlaneData(plane);
        return plane;
    };
    EXPECT_EQ(getPlane()._radius, 50);
    EXPECT_EQ(getPlane()._gridNum, 30u);
    EXPECT_EQ(getPlane()._normal.y, 1);
    m_support.SetInfiniteEnvironment("LightBlue");
    EXPECT_EQ(getPlane()._gridNum, 20u);
    m_support.SetInfiniteEnvironment(nullptr);
    EXPECT_EQ(getPlane()._gridNum, 30u);
    m_support.ActivateGridPlane(0, {0, 1, 0}, {1, 0, 0});
    EXPECT_EQ(getPlane()._activation, 0u);
}

TEST_F(EnvironmentStack, GoesOnInCopiesOfTheSupport)
{
    const std::string own = GetLook();
    m_support.SetInfiniteEnvironment("LightBlue");
    {
        ZelSupport copy(m_support);
        EXPECT_EQ(Look(copy).GetText(), GetLook());
        const std::string before = GetLook();
        copy.SetInfiniteEnvironment(nullptr);
        const size_t colors = own.size() - 2;
        EXPECT_EQ(Look(copy).GetText().substr(0, colors), own.substr(0, colors)) << "what the first one had before";
        EXPECT_EQ(GetLook(), before) << "which still shows the view";
        const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
        copy.InitAlgoData(frame.Get());
        EXPECT_EQ(frame->Get3DViewpointWithEffectList()[0]->GetProjectionType(), ZelPerspective);
    }
    EXPECT_EQ(m_support.GetMain3DViewpoint()->GetProjectionType(), ZelParallel);
    const auto changed = Environment::Take(ZelVisInfiniteEnvironment::Create("LightBlue"));
    m_support.SetInfiniteEnvironment(changed.Get());
    changed->SetOverloadBg(0);
    {
        const ZelSupport copy(m_support); // before the next frame
        m_support.UpdateInfiniteEnvironment();
        EXPECT_EQ(Look(copy).GetText(), GetLook());
    }
    m_support.SetInfiniteEnvironment(nullptr);
    EXPECT_EQ(GetLook(), own);

    ZelSupport other(10, 10, nullptr);
    m_support.PushInfiniteEnvironment("Icy");
    other.CloneInfiniteEnvironment(m_support);
    EXPECT_EQ(other.IsEnvironmentActivated("PushEnv"), 1);
    m_support.CloneInfiniteEnvironment(ZelSupport(10, 10, nullptr));
    EXPECT_EQ(GetLook(), own);
}

// Without light of its own, the ground takes the light that the user has asked for, however dim the scene is now.
TEST_F(EnvironmentStack, LightsItsGroundAsTheUserWants)
{
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    const auto getBrightness = [&] {
        m_support.InitAlgoData(frame.Get());
        return frame->GetInfiniteEnvironment()->GetPlane()->_groundColor.Luminance();
    };
    m_support.SetAmbientActivation(1);
    m_support.SetGlobalAmbientLight(0.25f, 0.25f, 0.25f);
    m_support.DimScene(true);
    m_support.SetInfiniteEnvironment("Unknown");
    const float asked = getBrightness();
    EXPECT_GT(asked, 0);
    m_support.SetGlobalAmbientLight(0.5f, 0.5f, 0.5f);
    EXPECT_NEAR(getBrightness(), 2 * asked, 0.01f);
    m_support.SetAmbientActivation(0);
    EXPECT_EQ(getBrightness(), 0);
}

TEST_F(EnvironmentStack, GivesFramesWhatTheyDraw)
{
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    m_support.InitAlgoData(frame.Get());
    EXPECT_FALSE(frame->GetInfiniteEnvironment());
    m_support.SetInfiniteEnvironment("Heat");
    m_support.InitAlgoData(frame.Get());
    ASSERT_TRUE(frame->GetInfiniteEnvironment());
    EXPECT_TRUE(frame->GetInfiniteEnvUpdateData());

    // Ambient occlusion takes part with its coefficient.
    const auto occluded = Environment::Take(ZelVisInfiniteEnvironment::Create());
    ZelVisGlobalIlluminationEnvData illumination;
    for (const float coefficient : {1.f, 0.f}) {
        illumination._coef = coefficient;
        occluded->SetGlobalIllumination(illumination, ZelVisSSAOGIEnvData());
        m_support.SetInfiniteEnvironment(occluded.Get());
        m_support.InitAlgoData(frame.Get());
        EXPECT_EQ(frame->GetInfiniteEnvironment()->GetSSAO() != nullptr, coefficient > 0);
    }
    m_support.SetInfiniteEnvironment("Heat");
    m_support.InitAlgoData(frame.Get());

    // Backgrounds lie in the order of their priorities: picture, sun, ground.
    const list<ZelVisInfiniteBackground>& backgrounds = frame->GetInfiniteEnvironment()->GetBackgrounds();
    for (int i = 1; i < backgrounds.Count(); ++i) EXPECT_GE(backgrounds[i]->_priority, backgrounds[i - 1]->_priority);
}
}
