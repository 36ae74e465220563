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

// A disc, and a halo that is brightest beside it; the ground hides what lies below.
constexpr char sun[] = R"(
uniform vec3 planeNormal, lightDirection;
uniform float cosAngle, cosAngleHalo;
uniform vec4 sunColor, haloColor;
void main()
{
    vec3 sight = normalize(place);
    float near = -dot(sight, lightDirection);
    float disc = smoothstep(cosAngle, mix(cosAngle, 1.0, 0.1), near);
    float halo = clamp((near - cosAngleHalo) / max(cosAngle - cosAngleHalo, 1e-6), 0.0, 1.0);
    result = mix(vec4(haloColor.rgb, haloColor.a * halo * halo), sunColor, disc);
#ifdef WITH_PLANE
    result.a *= smoothstep(-0.005, 0.0, dot(sight, planeNormal));
#endif
}
)";

// A map mixes two textures, and how much the ground reflects.
constexpr char mixedGround[] = R"(
uniform sampler2D mapTexture, texture0, texture1;
uniform sampler2DRect reflection;
uniform vec4 mapTransform, transform0, transform1; // cosine and sine by the scale, translation
uniform vec2 mirrorRatios;
vec2 Place(vec4 t) { return vec2(t.x * place.x + t.y * place.y, t.x * place.y - t.y * place.x) + t.zw; }
void main()
{
    float part = texture(mapTexture, Place(mapTransform)).r;
    vec3 ground = mix(texture(texture0, Place(transform0)).rgb, texture(texture1, Place(transform1)).rgb, part);
    result = vec4(color.rgb * ground, color.a);
    float mirror = mix(mirrorRatios.x, mirrorRatios.y, part);
    if (mirror > 0.0) result.rgb = mix(result.rgb, texture(reflection, gl_FragCoord.xy).rgb, min(mirror, 1.0));
}
)";

// Outlines, one colour inside the other, around all that has no red; red between 0 and 1 is their halo.
constexpr char outlines[] = R"(
uniform sampler2DRect picture;
uniform vec4 firstColor, secondColor, thirdColor;
uniform vec3 widths;
void main()
{
    float here = texture(picture, gl_FragCoord.xy).r;
    if (here == 0.0) discard;
    float reach = min(max(widths.x, max(widths.y, widths.z)), 16.0), nearest = 1000.0;
    for (float y = -floor(reach); y <= reach; ++y)
        for (float x = -floor(reach); x <= reach; ++x)
            if (texture(picture, gl_FragCoord.xy + vec2(x, y)).r == 0.0) nearest = min(nearest, length(vec2(x, y)));
    result = nearest <= widths.z   ? thirdColor
             : nearest <= widths.y ? secondColor
             : nearest <= widths.x ? firstColor
                                   : vec4(firstColor.rgb, firstColor.a * (1.0 - here));
}
)";

constexpr char halo[] = R"(
uniform sampler2DRect advancedEffectOnTexture;
void main()
{
    const int reach = 4;
    result = vec4(0.0);
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x)
            result += texture(advancedEffectOnTexture, gl_FragCoord.xy + vec2(x, y));
    result /= float((2 * reach + 1) * (2 * reach + 1));
    result.r = max(result.r, 1.0 / 255.0); // 0 is what it surrounds
}
)";

// Light spreads by two pixels at a time.
constexpr char glow[] = R"(
uniform sampler2DRect advancedEffectOnTexture;
void main()
{
    result = vec4(0.0);
    for (int y = -2; y <= 2; ++y)
        for (int x = -2; x <= 2; ++x)
            result += float((3 - abs(x)) * (3 - abs(y))) * texture(advancedEffectOnTexture, gl_FragCoord.xy + vec2(x, y));
    result /= 81.0;
}
)";

// As far as the level says, in pixels. What is transparent isn't part of the picture.
constexpr char smoothed[] = R"(
uniform sampler2DRect advancedEffectOnTexture;
uniform float level;
void main()
{
    float reach = clamp(ceil(level), 1.0, 8.0);
    vec4 sum = vec4(0.0);
    for (float y = -reach; y <= reach; ++y)
        for (float x = -reach; x <= reach; ++x) {
            vec4 texel = texture(advancedEffectOnTexture, gl_FragCoord.xy + level / reach * vec2(x, y));
            sum += vec4(texel.rgb * texel.a, texel.a);
        }
    result = vec4(sum.rgb / max(sum.a, 1e-6), 1.0);
}
)";

struct Effect {
    std::string_view name;
    const char* switches;
    const char* source;
};
constexpr Effect effects[] = {
    {"AdvancedHighlight.fx", "", outlines},
    {"Glow.fx", "", glow},
    {"HighlightGlow.fx", "", halo},
    {"SmoothTexture.fx", "", smoothed},
    {"shaderInfiniteEnv.fx", "#define CURVE(x) x\n", sky},
    {"shaderInfinite2Env.fx", "#define CURVE(x) sqrt(x)\n", sky},
    {"shaderInfinite3Env.fx", "#define CURVE(x) smoothstep(0.0, 1.0, x)\n", sky},
    {"shaderInfiniteLightEnv.fx", "", sun},
    {"shaderInfiniteLightWithPlaneEnv.fx", "#define WITH_PLANE\n", sun},
    {"shaderMultiTextureInfinitePlaneEnv.fx", "", mixedGround},
};
}

std::string ZelOpenGLEffects::FindSource(const char* name)
{
    if (name)
        for (const Effect& effect : effects)
            if (effect.name == name) return std::string(effect.switches) + effect.source;
    return {};
}
