// The effects that the driver has, by the names under which environments ask for them.
#include "plugins/opengl/OpenGLEffects.h"

#include "plugins/opengl/OpenGLShaders.h"

#include <string_view>

using namespace zel;
using namespace OpenGLShaders;

namespace {
struct Effect {
    std::string_view name;
    const char* shared; // with others
    const char* switches;
    const char* source;
};
constexpr Effect effects[] = {
    {"AdvancedHighlight.fx", "", "", Outlines},
    {"Glow.fx", Grain, "", Glow},
    {"HighlightGlow.fx", "", "", Halo},
    {"SSAO.fx", Sight, "", Occlusion},
    {"SSAOSmooth.fx", Sight, "", SmoothedOcclusion},
    {"SmoothTexture.fx", "", "", SmoothedPicture},
    {"shaderInfiniteEnv.fx", Grain, "#define CURVE(x) x\n", Sky},
    {"shaderInfinite2Env.fx", Grain, "#define CURVE(x) sqrt(x)\n", Sky},
    {"shaderInfinite3Env.fx", Grain, "#define CURVE(x) smoothstep(0.0, 1.0, x)\n", Sky},
    {"shaderInfiniteLightEnv.fx", "", "", Sun},
    {"shaderInfiniteLightWithPlaneEnv.fx", "", "#define WITH_PLANE\n", Sun},
    {"shaderMultiTextureInfinitePlaneEnv.fx", "", "", MixedGround},
};
}

std::string OpenGLEffects::FindSource(const char* name)
{
    if (name)
        for (const Effect& effect : effects)
            if (effect.name == name) return std::string(effect.shared) + effect.switches + effect.source;
    return {};
}
