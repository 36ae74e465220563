// The effects that the driver has, by the names under which environments ask for them.
#include "plugins/opengl/ZelOpenGLEffects.h"

#include <string_view>

namespace {
// From the colour of the horizon to that of the zenith; below the horizon the same again.
constexpr char sky[] = R"(
uniform vec3 direction; // down
uniform vec4 skyColor, skyLineColor;
uniform float invSkyLineRatio, skyIntensity;
void main()
{
    float height = asin(clamp(abs(dot(normalize(place), direction)), 0.0, 1.0)) / 1.5707963;
    float part = clamp(height * invSkyLineRatio, 0.0, 1.0);
    result = mix(skyLineColor, skyColor, CURVE(part));
    result.rgb *= skyIntensity;
}
)";

struct Effect {
    std::string_view name;
    const char* switches;
    const char* source;
};
constexpr Effect effects[] = {
    {"shaderInfiniteEnv.fx", "#define CURVE(x) x\n", sky},
    {"shaderInfinite2Env.fx", "#define CURVE(x) sqrt(x)\n", sky},
    {"shaderInfinite3Env.fx", "#define CURVE(x) smoothstep(0.0, 1.0, x)\n", sky},
};
}

std::string ZelOpenGLEffects::FindSource(const char* name)
{
    if (name)
        for (const Effect& effect : effects)
            if (effect.name == name) return std::string(effect.switches) + effect.source;
    return {};
}
