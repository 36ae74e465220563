// The effects that the driver has, by the names under which environments ask for them.
#include "plugins/opengl/OpenGLEffects.h"

#include <string_view>

using namespace zel;

namespace {
// Glow is drawn in whole steps and made stronger afterwards. Grain of less than a step keeps these from being seen.
#define GRAIN                                                                                                          \
    "vec3 GetGrain()\n"                                                                                                \
    "{ return vec3((fract(sin(dot(gl_FragCoord.xy, vec2(12.9898, 78.233))) * 43758.5453) - 0.5) / 255.0); }\n"

// From the colour of the horizon to that of the zenith; below the horizon the same again.
constexpr char sky[] = R"(
uniform vec3 direction; // down
uniform vec4 skyColor, skyLineColor;
uniform float invSkyLineRatio, skyIntensity, grain;
void main()
{
    float height = asin(clamp(abs(dot(normalize(place), direction)), 0.0, 1.0)) / 1.5707963;
    float part = clamp(height * invSkyLineRatio, 0.0, 1.0);
    result = mix(skyLineColor, skyColor, CURVE(part));
    // A faint sky is blended, and must leave whole steps of grain.
    result.rgb = result.rgb * skyIntensity + grain * GetGrain() / max(result.a, 0.01);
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
uniform float pixelScale;
uniform vec4 firstColor, secondColor, thirdColor;
uniform vec3 widths;
void main()
{
    float here = texture(picture, gl_FragCoord.xy).r;
    if (here == 0.0) discard;
    float reach = min(max(widths.x, max(widths.y, widths.z)), 16.0), nearest = 1000.0;
    for (float y = -floor(reach); y <= reach; ++y)
        for (float x = -floor(reach); x <= reach; ++x)
            if (texture(picture, gl_FragCoord.xy + pixelScale * vec2(x, y)).r == 0.0)
                nearest = min(nearest, length(vec2(x, y)));
    result = nearest <= widths.z   ? thirdColor
             : nearest <= widths.y ? secondColor
             : nearest <= widths.x ? firstColor
                                   : vec4(firstColor.rgb, firstColor.a * (1.0 - here));
}
)";

constexpr char halo[] = R"(
uniform sampler2DRect advancedEffectOnTexture;
uniform float pixelScale;
void main()
{
    const int reach = 4;
    result = vec4(0.0);
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x)
            result += texture(advancedEffectOnTexture, gl_FragCoord.xy + pixelScale * vec2(x, y));
    result /= float((2 * reach + 1) * (2 * reach + 1));
    result.r = max(result.r, 1.0 / 255.0); // 0 is what it surrounds
}
)";

// Light spreads by two pixels at a time.
constexpr char glow[] = R"(
uniform sampler2DRect advancedEffectOnTexture;
uniform float pixelScale;
void main()
{
    result = vec4(0.0);
    for (int y = -2; y <= 2; ++y)
        for (int x = -2; x <= 2; ++x)
            result += float((3 - abs(x)) * (3 - abs(y))) *
                      texture(advancedEffectOnTexture, gl_FragCoord.xy + pixelScale * vec2(x, y));
    result /= 81.0;
    result.rgb += GetGrain();
}
)";

// As far as the level says, in pixels. What is transparent isn't part of the picture.
constexpr char smoothed[] = R"(
uniform sampler2DRect advancedEffectOnTexture;
uniform float level;
uniform vec4 view; // its corners: beside it the window may show something else
void main()
{
    float reach = clamp(ceil(level), 1.0, 8.0);
    vec4 sum = vec4(0.0);
    for (float y = -reach; y <= reach; ++y)
        for (float x = -reach; x <= reach; ++x) {
            vec2 pixel = clamp(gl_FragCoord.xy + level / reach * vec2(x, y), view.xy + 0.5, view.zw - 0.5);
            vec4 texel = texture(advancedEffectOnTexture, pixel);
            sum += vec4(texel.rgb * texel.a, texel.a);
        }
    result = vec4(sum.rgb / max(sum.a, 1e-6), 1.0);
}
)";

// What the eye sees at a pixel, from its own place; w is 0 where there is nothing.
constexpr char sight[] = R"(
uniform sampler2DRect picture; // of depths
uniform mat4 projection;
uniform vec2 halfView; // in pixels
uniform vec3 shadowColor;
uniform float radius, isLast;
vec4 See(vec2 pixel)
{
    pixel = floor(pixel) + 0.5;
    if (any(lessThan(pixel, vec2(0.0))) || any(greaterThan(pixel, vec2(textureSize(picture))))) return vec4(0.0);
    float depth = texture(picture, pixel).r;
    if (depth == 1.0) return vec4(0.0);
    depth = 2.0 * depth - 1.0;
    float z = (projection[3][2] - depth * projection[3][3]) / (depth * projection[2][3] - projection[2][2]);
    vec2 inView = (place.xy + (pixel - gl_FragCoord.xy) / halfView) * (projection[2][3] * z + projection[3][3]);
    inView -= projection[2].xy * z + projection[3].xy;
    return vec4(inView / vec2(projection[0][0], projection[1][1]), z, 1.0);
}
)";

// Rays from each point into the space before its surface: those that end behind something find it in the shade. With
// the occlusion goes the normal, for the steps that smooth it.
constexpr char occlusion[] = R"(
uniform vec2 radiusOnScreen; // at least and at most, in parts of the view
uniform float directions, hasRandomRadius, attenuation, contrast, slot;
float Noise(float seed) // the same in each part of a window
{
    vec2 pixel = floor((place.xy + 1.0) * halfView) + 0.5;
    return fract(sin(dot(pixel, vec2(12.9898, 78.233)) + 37.7 * seed) * 43758.5453);
}
vec3 Follow(vec3 here, vec2 step) // the surface to the next pixel, not over its edge
{
    vec4 next = See(gl_FragCoord.xy + step), last = See(gl_FragCoord.xy - step);
    bool forwards = last.w == 0.0 || (next.w != 0.0 && abs(next.z - here.z) <= abs(here.z - last.z));
    return forwards ? next.xyz - here : here - last.xyz;
}
void main()
{
    result = vec4(0.0, 0.5, 0.5, 1.0 - isLast);
    vec4 here = See(gl_FragCoord.xy);
    if (here.w == 0.0) return;
    vec3 normal = cross(Follow(here.xyz, vec2(1.0, 0.0)), Follow(here.xyz, vec2(0.0, 1.0)));
    normal /= max(length(normal), 1e-30);
    float onScreen = 0.5 * radius * projection[0][0] / (projection[2][3] * here.z + projection[3][3]);
    float reach = radius * clamp(onScreen, radiusOnScreen.x, radiusOnScreen.y) / onScreen;
    vec3 random = normalize(vec3(Noise(0.0), Noise(1.0), Noise(2.0)) - 0.4999);
    float sum = 0.0;
    for (float i = 0.0; i < directions; ++i) {
        float up = 1.0 - (2.0 * i + 1.0) / directions, turn = 2.399963 * i; // evenly over a sphere
        vec3 ray = reflect(vec3(sqrt(1.0 - up * up) * vec2(cos(turn), sin(turn)), up), random);
        float part = 0.1 + 0.9 * (hasRandomRadius > 0.0 ? Noise(3.0 + i) : fract(0.618034 * i));
        vec3 end = here.xyz + reach * part * sign(dot(ray, normal)) * ray;
        vec4 onPicture = projection * vec4(end, 1.0);
        vec4 seen = See(gl_FragCoord.xy + (onPicture.xy / onPicture.w - place.xy) * halfView);
        vec3 toSeen = seen.xyz - here.xyz; // nothing where the ray stays in its pixel
        if (seen.w == 0.0 || seen.z <= end.z || dot(normal, toSeen) <= slot * length(toSeen)) continue;
        float apart = (here.z - seen.z) / reach;
        sum += 1.0 / (attenuation * apart * apart + 1.0);
    }
    float shade = min(sum / directions * contrast, 1.0);
    result = isLast > 0.0 ? vec4(shadowColor, shade) : vec4(shade, 0.5 * normal.xy + 0.5, 1.0);
}
)";

// Along one direction, to both sides; what follows an edge counts as little as the edge.
constexpr char smoothedOcclusion[] = R"(
uniform sampler2DRect occlusion;
uniform vec2 direction, edges; // how much depths and normals tell of edges
uniform float level, strength, pixelScale;
vec3 Normal(vec4 texel)
{
    vec2 n = 2.0 * texel.gb - 1.0;
    return vec3(n, sqrt(max(1.0 - dot(n, n), 0.0)));
}
void main()
{
    vec4 own = texture(occlusion, gl_FragCoord.xy), here = See(gl_FragCoord.xy);
    float sum = own.r, total = 1.0;
    for (float side = -1.0; side <= 1.0 && here.w != 0.0; side += 2.0) {
        float weight = 1.0;
        for (float i = 1.0; i <= level; ++i) {
            vec2 pixel = gl_FragCoord.xy + side * i * pixelScale * direction;
            vec4 there = See(pixel), texel = texture(occlusion, pixel);
            if (there.w == 0.0) break;
            weight *= mix(1.0, 1.0 / (1.0 + abs(there.z - here.z) / radius * strength), edges.x);
            weight *= mix(1.0, clamp(dot(Normal(texel), Normal(own)), 0.0, 1.0), edges.y);
            sum += weight * texel.r;
            total += weight;
        }
    }
    result = isLast > 0.0 ? vec4(shadowColor, sum / total) : vec4(sum / total, own.gb, 1.0);
}
)";

struct Effect {
    std::string_view name;
    const char* head; // switches, or what several share
    const char* source;
};
constexpr Effect effects[] = {
    {"AdvancedHighlight.fx", "", outlines},
    {"Glow.fx", GRAIN, glow},
    {"HighlightGlow.fx", "", halo},
    {"SSAO.fx", sight, occlusion},
    {"SSAOSmooth.fx", sight, smoothedOcclusion},
    {"SmoothTexture.fx", "", smoothed},
    {"shaderInfiniteEnv.fx", GRAIN "#define CURVE(x) x\n", sky},
    {"shaderInfinite2Env.fx", GRAIN "#define CURVE(x) sqrt(x)\n", sky},
    {"shaderInfinite3Env.fx", GRAIN "#define CURVE(x) smoothstep(0.0, 1.0, x)\n", sky},
    {"shaderInfiniteLightEnv.fx", "", sun},
    {"shaderInfiniteLightWithPlaneEnv.fx", "#define WITH_PLANE\n", sun},
    {"shaderMultiTextureInfinitePlaneEnv.fx", "", mixedGround},
};
}

std::string OpenGLEffects::FindSource(const char* name)
{
    if (name)
        for (const Effect& effect : effects)
            if (effect.name == name) return std::string(effect.head) + effect.source;
    return {};
}
