#include "plugins/opengl/OpenGLEffects.h"

#include "kernel/gpu/ZelShaderEffect.h"
#include "tests/plugins/opengl/OffScreen.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {
constexpr float identity[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
constexpr float window[] = {-1, -1, 0, 1, -1, 0, -1, 1, 0, 1, 1, 0};
constexpr OpenGLEffects::Shape wholeWindow{GL_TRIANGLE_STRIP, 4, nullptr, window};

TEST(ShaderEffects, DrawWithTheParametersOfTheirNames)
{
    const OffScreen screen(4, 4);
    OpenGLEffects effects;
    const ZelShaderEffect* const mixed = ZelShaderEffect::Declare(
        "Mixed.fx", "uniform vec4 tint; uniform float part; void main() { result = tint * part * color; }");
    ASSERT_TRUE(effects.Use(*mixed));
    effects.Set("tint", {1, 0.5f, 0, 1});
    effects.Set("part", {1});
    effects.Set("unknown", {1, 2});
    effects.Draw(wholeWindow, identity);
    EXPECT_EQ(screen.Read(1, 1), (OffScreen::Color{255, 128, 0, 255}));
}

TEST(ShaderEffects, LeaveThePictureAsItIsWhenTheyAreRefused)
{
    const OffScreen screen(4, 4);
    OpenGLEffects effects;
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(effects.Use(*ZelShaderEffect::Declare("Broken.fx", "void main() { nonsense }")));
        effects.Set("part", {1});
        effects.Draw(wholeWindow, identity);
    }
    EXPECT_EQ(screen.Read(1, 1), (OffScreen::Color{0, 0, 0, 0}));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST(ShaderEffects, OfTheDriverAreAllAccepted)
{
    const OffScreen screen(4, 4);
    OpenGLEffects effects;
    for (const char* const name :
         {"shaderInfiniteEnv.fx", "shaderInfinite2Env.fx", "shaderInfinite3Env.fx", "shaderInfiniteLightEnv.fx",
          "shaderInfiniteLightWithPlaneEnv.fx", "shaderMultiTextureInfinitePlaneEnv.fx"}) {
        const ZelShaderEffect* const effect = ZelShaderEffect::Find(name);
        ASSERT_TRUE(effect) << name;
        EXPECT_TRUE(effects.Use(*effect)) << name;
    }
    EXPECT_FALSE(ZelShaderEffect::Find("NobodyKnows.fx"));
}
}
