// Lights of a scene: what renders get of them, and how the copies for display walls end.
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/ZelRepWeakRef.h"

#include <gtest/gtest.h>

TEST(LightSourceRep, ThePrimitiveFollowsTheParametersThatAreAccepted)
{
    Zel3DLightSourceRep light;
    light.SetApplicativeMode(1);
    const Zel3DLightSourceGP* before = light.GetLightSourceGP();
    light.SetType(ZelDirectionalLight);
    EXPECT_EQ(light.GetLightSourceGP(), before); // the type that it has

    const struct {
        float angle, parameter, storedAngle, storedParameter;
    } cases[] = {{180, -1, 180, 0}, {45, 2, 45, 2}, {91, 3, 45, 3}, {360, NAN, 360, 3}, {-1, 0, 360, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.angle);
        light.SetSpotLightParameters(c.angle, c.parameter);
        EXPECT_EQ(light.GetLightSourceGP()->GetLight().cutOff, c.storedAngle);
        EXPECT_EQ(light.GetLightSourceGP()->GetLight().exponent, c.storedParameter);
    }

    const float red[] = {1, 0, 0, 1};
    light.SetColorParameters(nullptr, red, nullptr);
    light.SetLocationParameters({1, 2, 3}, {0, 0, -1});
    const Zel3DLightSourceGP::Light& seen = light.GetLightSourceGP()->GetLight();
    EXPECT_EQ(seen.ambient[0], 0);
    EXPECT_EQ(seen.diffuse[1], 0);
    EXPECT_EQ(seen.specular[0], 0.7f);
    EXPECT_EQ(seen.position.z, 3);
    EXPECT_EQ(light.GetLightSourceGP()->GetApplicativeMode(), 1u);
}

TEST(LightSourceRep, ACopyHasAShadowTextureOfItsOwn)
{
    Zel3DLightSourceRep light, copy;
    auto* shared = new ZelTexturePixelImage(2, 2, ZelPixelImageRGB);
    light.SetShadowTexture(shared);
    light.SetShadowTexture(shared);
    copy.SetShadowTexture(shared);
    EXPECT_EQ(shared->GetReferenceNumber(), 2);
    copy = light;
    EXPECT_EQ(shared->GetReferenceNumber(), 1);
    ASSERT_NE(copy.GetShadowTextureToModify(), nullptr);
    EXPECT_NE(copy.GetShadowTextureToModify(), shared);
    const auto& itself = copy;
    copy = itself;
    EXPECT_EQ(copy.GetShadowTextureToModify()->GetReferenceNumber(), 1);
}

TEST(LightSourceRep, ASlaveEndsOnceWithItsLastParentWhateverEndsFirst)
{
    enum End { Removal, Emptying, DestructionOfTheBag, DestructionOfTheLight };
    for (const End end : {Removal, Emptying, DestructionOfTheBag, DestructionOfTheLight}) {
        SCOPED_TRACE(end);
        auto *first = new Zel3DBagRep, *second = new Zel3DBagRep;
        auto* slave = new Zel3DSlaveLightSourceRep;
        ZelRepWeakRef* life = slave->GetRepWeakRef();
        first->AddChild(*slave);
        second->AddChild(*slave);
        first->RemoveChild(*slave);
        EXPECT_EQ(life->GiveRep(), slave);

        if (end == Removal) second->RemoveChild(*slave);
        if (end == Emptying) second->Empty();
        if (end == DestructionOfTheLight) slave->Destroy();
        if (end == DestructionOfTheBag)
            second->Destroy();
        else
            EXPECT_EQ(second->GetChildren()->Count(), 0);
        EXPECT_EQ(life->GiveRep(), nullptr);
        life->Release();
        if (end != DestructionOfTheBag) second->Destroy();
        first->Destroy();
    }
    auto* const levels = new Zel3DLodRep;
    levels->AddLod(new Zel3DSlaveLightSourceRep, 0);
    levels->Destroy();
}
