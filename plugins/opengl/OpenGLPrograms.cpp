#include "plugins/opengl/OpenGLPrograms.h"

#include "plugins/opengl/ZelOpenGLShaderData.h"

#include <cstddef>
#include <cstdio>
#include <iterator>
#include <string>

using namespace zel;

namespace {
// Both stages know the frame. The structs repeat OpenGLFrame.
const char* const common = R"(
struct Light {
    vec4 position;    // to the eye; w 0: the direction to a light at infinity
    vec4 direction;   // of the beam; at infinity, the one of the strongest highlight
    vec4 ambient, diffuse, specular;
    vec4 cone;        // cosines of the inner and the outer angle, number of the shadow
    vec4 attenuation;
};
layout(std140) uniform Frame {
    mat4 projection;
    mat4 toScene;     // from the eye
    vec4 globalAmbient;
    vec4 viewport;    // width and height in pixels; how far lines move towards the middle of pixels; see GetDepthOfCut
    ivec4 counts;     // lights, clipping planes, texels of sections; see Content
    vec4 planes[64];
    Light lights[8];
    mat4 shadows[4];
    vec4 shadowColor; // of the shadow that is drawn alone
    vec4 view;        // for cuts and lines: the lower left corner and the size in pixels
    vec4 shift;       // of this sample; symbols and images stay on their pixels; z 0: the surfaces have lines among
                      // them
    vec4 rank;        // x: of faces in one place the highest is seen
};
const int hiddenLines = 2, hiddenOutlines = 4; // of what the frame's content may be
const float rounding = 1.2e-7;                 // of depths
const float ofLines = 1.0;                     // by so many pixels lines come nearer, and edges by less
// The same for all samples, also on the border between two.
vec2 GetPixel(vec4 clip) { return floor(((clip.xy / clip.w - shift.xy) * 0.5 + 0.5) * viewport.xy + 0.01); }
// In clip space, one pixel's size towards the eye.
float GetStep()
{
    return 2.0 / (projection[1][1] * viewport.y) * (projection[2][3] != 0.0 ? projection[3][2] : projection[2][2]);
}
vec4 Color(uint rgba) { return vec4(rgba & 255u, rgba >> 8 & 255u, rgba >> 16 & 255u, rgba >> 24) / 255.0; }

#if defined(LIT) || defined(PLACED) || defined(CLIPPED) || defined(SECTIONED) || defined(TEXTURED)
#define PLACES
#endif
#if defined(SOLIDS) || defined(CUTS)
#define CUT // solids are asked where they are cut
#endif
#if defined(CUT) || defined(CLOSED) || defined(VOLUME)
#define SIDES
#endif
#ifdef DASH
#define LINE
#endif
#if defined(LINE) && (defined(CLIPPED) || defined(SECTIONED))
#define EDGES // or other lines
#endif
#if defined(LIT) || defined(SIDES) || defined(EDGES)
#define NORMALS
#endif
#if defined(LINE) || (defined(MESH) && !defined(LIT))
#define PLAIN // lines, or wires
#endif
)";

// What sections keep, and the lines of sight along which solids are asked for their cuts
const char* const spaces = R"(
#ifdef SECTIONED
uniform samplerBuffer sections; // see OpenGLSections

bool IsKept(int space, vec3 point, float over)
{
    int part = int(texelFetch(sections, space).y);
    while (part >= 0) {
        int place = space + 4 + 2 * part;
        vec4 plane = texelFetch(sections, place), parts = texelFetch(sections, place + 1);
        part = int(dot(plane.xyz, point) + plane.w + over >= 0.0 ? parts.x : parts.y);
    }
    return part == -1;
}

// What lies so close to a cut is kept as well.
bool IsCutAway(vec3 point, float slack)
{
    for (int space = 0; space < counts.z; space = int(texelFetch(sections, space).x))
        if (!IsKept(space, point, slack) && (slack == 0.0 || !IsKept(space, point, -slack))) return true;
    return false;
}
#endif

#ifdef CUT
// The line of sight through a pixel, exactly the same for all faces there. Its length is one of depth.
void GetSight(vec2 pixel, out vec3 from, out vec3 along)
{
    vec2 place = 2.0 * (pixel - view.xy) / view.zw - 1.0 - projection[3].xy;
    vec2 scale = vec2(projection[0][0], projection[1][1]), slant = projection[2].xy;
    float nearPlane = (-1.0 - projection[3][2]) / projection[2][2];
    bool hasEye = projection[2][3] != 0.0;
    from = hasEye ? vec3(0.0) : vec3((place - nearPlane * slant) / scale, nearPlane);
    along = vec3((hasEye ? place + slant : slant) / scale, -1.0);
}

// Where the sight comes through a surface into what is kept, in lengths of the sight; 0: it doesn't.
float GetDistance(int surface, vec3 from, vec3 sight)
{
    vec4 plane = texelFetch(sections, surface);
    float slope = dot(plane.xyz, sight);
    return slope > 0.0 ? -(dot(plane.xyz, from) + plane.w) / slope : 0.0;
}

// Solids are told apart by numbers made of their paint, which count up to a prime: sums of them and of their powers
// over all solids along the sight stay exact.
const uint prime = 65537u;
const float numberStep = 1.0 / 262144.0;
uint Reduce(uint sum)
{
    uint low = sum & 0xFFFFu, high = sum >> 16;
    return low - high + (low < high ? prime : 0u);
}
#endif
)";

// The surfaces of sections that the eye may see at a pixel, from the nearest one on, as their texels; 0: there are no
// more.
const char* const surfaceFinder = R"(
uniform bool areNext;       // behind others that lie in no solid
uniform sampler2DRect cuts; // they tell then where the next solid begins
const float none = 1e30;
vec4 distances = vec4(none); // of the nearest surfaces, which are the result
float start = 0.0;           // of the search

void AddSurface(int surface, float distance)
{
    vec4 apart = abs(distances - distance);
    if (any(lessThan(apart, vec4(distance * 1e-5)))) return; // where two surfaces meet, both are met
    float last = float(surface);
    for (int i = 0; i < 4; ++i) {
        if (distances[i] < distance) continue;
        float nextDistance = distances[i], next = result[i];
        distances[i] = distance;
        result[i] = last;
        distance = nextDistance;
        last = next;
    }
}

// Whether a surface in a box begins what is kept along the sight.
bool IsEntered(int surface, vec3 from, vec3 sight, out float distance)
{
    distance = GetDistance(surface, from, sight);
    if (distance <= start || distance >= distances[3]) return false;
    vec3 point = from + distance * sight;
    float slack = 2e-6 * dot(abs(point), vec3(1.0)); // no gaps between surfaces
    for (int side = 1; side < 4; ++side) {
        vec4 plane = texelFetch(sections, surface + side);
        if (dot(plane.xyz, point) + plane.w < -slack) return false;
    }
    float behind = max(1e-5 * distance, 1e-6 * dot(abs(point), vec3(1.0)));
    return !IsCutAway(point + behind * sight, 0.0); // by other sections
}

void main()
{
    if (areNext) {
        vec4 cut = texture(cuts, gl_FragCoord.xy);
        if (cut.a < 2.0) discard;
        start = cut.r;
    }
    vec3 from, sight;
    GetSight(gl_FragCoord.xy, from, sight);
    result = vec4(0.0);
    for (int space = 0, end; space < counts.z; space = end) {
        vec4 head = texelFetch(sections, space);
        vec4 x = texelFetch(sections, space + 1), y = texelFetch(sections, space + 2), z = texelFetch(sections, space + 3);
        vec3 origin = vec3(dot(x, vec4(from, 1.0)), dot(y, vec4(from, 1.0)), dot(z, vec4(from, 1.0)));
        vec3 along = vec3(dot(x.xyz, sight), dot(y.xyz, sight), dot(z.xyz, sight));
        vec3 steps = 1.0 / mix(along, vec3(1e-15), lessThan(abs(along), vec3(1e-15)));
        end = int(head.x);
        for (int place = int(head.z); place < end;) {
            vec4 low = texelFetch(sections, place), high = texelFetch(sections, place + 1);
            vec3 a = (low.xyz - origin) * steps, b = (high.xyz - origin) * steps;
            vec3 enters = min(a, b), leaves = max(a, b);
            if (max(max(enters.x, enters.y), max(enters.z, 0.0)) >
                min(min(leaves.x, leaves.y), min(leaves.z, distances[3]))) {
                place = int(low.w);
                continue;
            }
            place += 2;
            float distance;
            for (int left = int(high.w); left > 0; --left, place += 4)
                if (IsEntered(place, from, sight, distance)) AddSurface(place, distance);
        }
    }
    if (result.x == 0.0) discard;
}
)";

const char* const vertexSource = R"(
layout(location = 0) in vec3 position;
layout(location = 1) in uint record; // of a streamed vertex; else the number of its slice
layout(location = 2) in vec4 normal; // w 0: none; of sprites the offset in pixels (symbols: half pixels), then the place
                                     // in the image; of dashes pixels along the line, their fraction, pattern and factor
layout(location = 3) in vec2 coordinates;

uniform usamplerBuffer texels, slices;
uniform int source;       // 0 streamed, 1 slices, 2 instances
uniform int isPlanar;     // 1: the vertices may have the normals of other faces
uniform int firstTexel, firstSlice, firstInstance;
#ifdef PLAIN
uniform vec2 window;      // what it takes of GL's viewport
#endif

flat out uvec4 paint;     // the colour; lit: ambient, diffuse, specular, shininess; symbols: blanking colour, number;
                          // lines: how many pixels they come nearer, where the outside of their solid is
#ifdef PLAIN
flat out vec4 color;      // software drivers cut dashes out with floats, which don't keep all bits of a word
#endif
#ifdef PLACES
out vec3 eyePosition;
out vec3 turnedPosition;  // without the way from the eye, which costs digits
#endif
#if defined(NORMALS) || defined(GRADIENT)
out vec3 eyeNormal;       // or the colour
#endif
#ifdef SIDES
flat out float handedness; // below 0: the matrix mirrors
#endif
#ifdef CUT
flat out vec3 powers;     // of the number by which this solid is told from others
#endif
#if defined(TEXTURED) || defined(SPRITE) || defined(POINT)
out vec2 textureCoordinates;
#endif
#ifdef TEXTURED
flat out uvec4 mapping;   // where coordinates come from, the function, the colour to blend towards
#endif
#ifdef COMPARED
out float raised;         // by how much depth the line or symbol is drawn before the place that counts for it
flat out float room;      // how far it may lie behind a round part and is still seen
#endif
#if defined(COMPARED) && !defined(THIN)
out vec3 middle;          // of it, however wide it is
#endif
#ifdef DASH
noperspective out float along; // the line, in pixels
flat out ivec2 pattern;   // its bits, and how many pixels each one stands for
#endif

void main()
{
    int place = int(record);
    if (source == 1) place = int(texelFetch(slices, firstSlice + int(record)).x);
    if (source == 2) place = int(texelFetch(slices, firstInstance + gl_InstanceID).x);
    place += firstTexel;

    vec4 x = uintBitsToFloat(texelFetch(texels, place));
    vec4 y = uintBitsToFloat(texelFetch(texels, place + 1));
    vec4 z = uintBitsToFloat(texelFetch(texels, place + 2));
    paint = texelFetch(texels, place + 3);

    vec4 point = vec4(position, 1.0);
    vec3 toEye = vec3(dot(x, point), dot(y, point), dot(z, point));
    gl_Position = projection * vec4(toEye, 1.0);
#ifdef MESH
    // Three steps of the depth buffer; far away, where these are deep, less than a pixel's size. See RankFaces.
    gl_Position.z -= rank.x * min(3.0 * rounding / gl_DepthRange.diff * gl_Position.w, -0.7 * GetStep());
#endif
#ifdef PLACES
    eyePosition = toEye;
    turnedPosition = vec3(dot(x.xyz, position), dot(y.xyz, position), dot(z.xyz, position));
#endif

#ifdef GRADIENT
    eyeNormal = normal.rgb / 32767.0;
#endif
#ifdef NORMALS
#ifdef EDGES
    vec3 outward = vec3(0.0); // of a solid
    if (paint.z != 0u) outward = vec3(paint.zzz >> uvec3(0u, 8u, 16u) & 255u) - 128.0;
#ifndef DASH
    else if (normal.w == 2.0) outward = normal.xyz; // others may have vertices of its faces
#endif
#else
    vec3 outward = normal.w == 0.0 || isPlanar != 0 ? vec3(0.0) : normal.xyz;
#endif
    // Normals take the cofactors, so a mirroring matrix turns them round as it does the surface.
    eyeNormal = vec3(dot(cross(y.xyz, z.xyz), outward), dot(cross(z.xyz, x.xyz), outward),
                     dot(cross(x.xyz, y.xyz), outward));
#endif
#ifdef EDGES
    eyeNormal *= sign(dot(cross(x.xyz, y.xyz), z.xyz)); // outwards in mirrored parts, too
#endif
#ifdef SIDES
    handedness = dot(cross(x.xyz, y.xyz), z.xyz);
#endif
#ifdef CUT
    uint bits = (paint.x & 0xFFFFFFu) * 2654435761u ^ paint.y * 2246822519u ^ paint.z * 3266489917u ^ paint.w;
    uint number = (bits ^ bits >> 15) * 2654435761u >> 16, square = Reduce(number * number);
    powers = vec3(number, square, Reduce(square * number));
#endif

#ifdef SPRITE
    vec2 anchor = GetPixel(gl_Position) + normal.xy;
    gl_Position.xy = (anchor / viewport.xy * 2.0 - 1.0) * gl_Position.w;
    textureCoordinates = normal.zw;
#elif defined(TEXTURED)
    mapping = texelFetch(texels, place + 4);
    vec4 s = uintBitsToFloat(texelFetch(texels, place + 5));
    vec4 t = uintBitsToFloat(texelFetch(texels, place + 6));
    if (mapping.x == 2u) point = toScene * vec4(toEye, 1.0);
    textureCoordinates = mapping.x == 0u ? coordinates : vec2(dot(s, point), dot(t, point));
#endif

#ifdef PLAIN
    color = Color(paint.x);
#endif
#if defined(LINE) || defined(POINT)
#ifndef POINT
    float pixels = uintBitsToFloat(paint.y);
#elif defined(COMPARED)
    float pixels = 1.2; // before all lines
#else
    float pixels = 3.0; // symbols stand upright on what they lie on
#endif
    float wanted = gl_Position.z + pixels * GetStep();
#ifdef COMPARED
    wanted -= 4.0 * rounding / gl_DepthRange.diff * gl_Position.w; // so that GL's own test takes none away
#endif
    wanted = max(wanted, min(gl_Position.z, -gl_Position.w)); // the near plane cuts nothing more
#ifdef COMPARED
    raised = 0.5 * gl_DepthRange.diff * (gl_Position.z - wanted) * shift.z - rounding * gl_Position.w;
    room = pixels < ofLines ? 0.0 : -0.5 * gl_DepthRange.diff * GetStep() * shift.z; // edges have the part's own facets
#endif
    gl_Position.z = wanted;
#endif
#ifdef LINE
    gl_Position.xy += viewport.z * 2.0 / viewport.xy * gl_Position.w;
#endif
#if defined(COMPARED) && !defined(THIN)
    middle = gl_Position.xyw;
#endif
#ifdef PLAIN
    gl_Position.xy *= window;
#endif

#ifdef DASH
    along = normal.x + normal.y / 32767.0;
    pattern = ivec2(normal.zw);
#endif

#ifdef POINT
    // On the middle of a pixel, so that each symbol looks the same everywhere.
    gl_Position.xy = ((GetPixel(gl_Position) + 0.5 + normal.xy * 0.5) / viewport.xy * 2.0 - 1.0) * gl_Position.w;
    textureCoordinates = normal.zw;
#endif
}
)";

const char* const fragmentSource = R"(
#ifdef SHADOW_ALONE
uniform sampler2DShadow shadowMap0;
#endif
uniform sampler2D image;
uniform sampler2D symbols;
#ifdef MIRROR
uniform sampler2DRect reflection; // of the whole window
#endif
#ifdef CUT
uniform sampler2DRect surfaces; // of sections, that the eye may see
#endif
#ifdef CUTS
uniform sampler2DRect solids; // in how many of them each of the nearest cuts lies
#endif

flat in uvec4 paint;
#ifdef PLAIN
flat in vec4 color;
#endif
#ifdef PLACES
in vec3 eyePosition;
in vec3 turnedPosition;
#endif
#if defined(NORMALS) || defined(GRADIENT)
in vec3 eyeNormal;
#endif
#ifdef SIDES
flat in float handedness;
#endif
#ifdef CUT
flat in vec3 powers;
#endif
#if defined(TEXTURED) || defined(SPRITE) || defined(POINT)
in vec2 textureCoordinates;
#endif
#ifdef TEXTURED
flat in uvec4 mapping;
#endif
#ifdef COMPARED
in float raised;
flat in float room;
uniform sampler2DRect surfaces; // their depths
#endif
#if defined(COMPARED) && !defined(THIN)
in vec3 middle;
#endif
#ifdef DASH
noperspective in float along;
flat in ivec2 pattern;
#endif
layout(location = 0) out vec4 result;

#ifdef LIT
#if defined(SHADOWED) && !defined(SHADOW_ALONE)
uniform sampler2D shadowMap0, shadowMap1, shadowMap2, shadowMap3;

float Depth(int map, vec2 place)
{
    if (map == 0) return textureLod(shadowMap0, place, 0.0).r;
    if (map == 1) return textureLod(shadowMap1, place, 0.0).r;
    if (map == 2) return textureLod(shadowMap2, place, 0.0).r;
    return textureLod(shadowMap3, place, 0.0).r;
}

// How much of the light arrives: the mean of the four texels around, so that borders are soft.
float Arriving(int map, vec3 point)
{
    vec4 seen = shadows[map] * vec4(point, 1.0);
    vec3 place = seen.xyz / seen.w;
    if (seen.w <= 0.0 || any(lessThan(place, vec3(0.0))) || any(greaterThan(place, vec3(1.0)))) return 1.0;
    vec2 size = vec2(textureSize(shadowMap0, 0)), texel = place.xy * size - 0.5, part = fract(texel);
    vec2 corner = (floor(texel) + 0.5) / size;
    vec4 lit = vec4(Depth(map, corner), Depth(map, corner + vec2(1.0, 0.0) / size),
                    Depth(map, corner + vec2(0.0, 1.0) / size), Depth(map, corner + 1.0 / size));
    lit = step(place.z, lit);
    return mix(mix(lit.x, lit.y, part.x), mix(lit.z, lit.w, part.x), part.y);
}
#endif
#endif

#ifdef NORMALS
// The surface's own normal looks towards the eye; the vertices' may be turned the other way.
vec3 GetNormal()
{
    vec3 facing = cross(dFdx(turnedPosition), dFdy(turnedPosition));
    vec3 n = dot(eyeNormal, eyeNormal) == 0.0 ? facing : eyeNormal;
    return n * inversesqrt(max(dot(n, n), 1e-30)) * (dot(n, facing) < 0.0 ? -1.0 : 1.0);
}

#ifdef SIDES
// Faces without normals at their vertices are turned as their triangles are.
bool IsInside(vec3 n)
{
    return dot(eyeNormal, eyeNormal) == 0.0 ? gl_FrontFacing == (handedness < 0.0) : dot(eyeNormal, n) * handedness < 0.0;
}
#endif
#endif

#ifdef LIT
vec3 Shade(vec3 point, vec3 n)
{
    vec3 ambient = Color(paint.x).rgb, diffuse = Color(paint.y).rgb, specular = Color(paint.z).rgb;
    float shininess = uintBitsToFloat(paint.w);
    vec3 sum = globalAmbient.rgb * ambient;
    for (int i = 0; i < LIGHTS; ++i) {
        vec3 l = lights[i].position.xyz;
        vec3 h = lights[i].direction.xyz;
        float strength = 1.0;
#ifdef PLACED
        if (lights[i].position.w != 0.0) {
            l -= point;
            float distance = length(l);
            l /= max(distance, 1e-20);
            vec3 a = lights[i].attenuation.xyz;
            strength = 1.0 / max(a.x + distance * (a.y + distance * a.z), 1e-6);
            float along = -dot(l, lights[i].direction.xyz), inner = lights[i].cone.x, outer = lights[i].cone.y;
            if (outer > -1.0) strength *= clamp((along - outer) / max(inner - outer, 1e-5), 0.0, 1.0);
            h = normalize(l + vec3(0.0, 0.0, 1.0));
        }
#endif
        float reflected = max(dot(n, l), 0.0); // what a light only grazes has no highlight, whatever rounding says
        float glance = reflected > 1e-4 ? pow(max(dot(n, h), 0.0), shininess) : 0.0;
#if defined(SHADOWED) && !defined(SHADOW_ALONE)
        if (lights[i].cone.z > 0.0) {
            float arriving = Arriving(int(lights[i].cone.z) - 1, point);
            reflected *= arriving;
            glance *= arriving;
        }
#endif
        sum += strength * (lights[i].ambient.rgb * ambient + lights[i].diffuse.rgb * diffuse * reflected +
                           lights[i].specular.rgb * specular * glance);
    }
    return min(sum, 1.0);
}
#endif

#ifdef CUTS
float GetDepth(vec3 point)
{
    vec4 clip = projection * vec4(point, 1.0);
    return mix(gl_DepthRange.near, gl_DepthRange.far, clip.z / clip.w * 0.5 + 0.5);
}

// Moved back as faces are, so that lines on the cut are seen: by so many times what the depth changes to the next pixel,
// and a little more, so that faces in the cut are seen, too.
float GetDepthOfCut(vec3 point, vec3 n, vec2 toNext)
{
    vec3 from, along;
    GetSight(gl_FragCoord.xy + toNext, from, along);
    float depth = GetDepth(point);
    float change = abs(GetDepth(from + dot(point - from, n) / dot(along, n) * along) - depth);
    return depth + viewport.w * 1.1 * change + min(viewport.w, 1e-6);
}
#endif

#ifdef PLACES
bool IsClipped(vec3 point, float slack)
{
    for (int i = 0; i < counts.y; ++i)
        if (dot(planes[i], vec4(point, 1.0)) < -slack) return true;
    return false;
}
#endif

#ifdef CUTS
// Whether this solid is one of those that a cut lies in, of which so many can be told apart: without it, the sums must
// be those of one solid less, as Newton's identities tell. What the sight enters and leaves behind the cut has gone out
// of them.
bool IsAround(vec3 sums, int most)
{
    int count = int(sums.x);
    vec3 others = vec3(fract(sums.x) / numberStep, max(sums.yz, 0.0)) - powers + float(prime);
    uint a = Reduce(uint(others.x)), b = Reduce(uint(others.y)), c = Reduce(uint(others.z)), square = Reduce(a * a);
    if (count == 3) a = Reduce(Reduce(a * Reduce(square + 3u * (prime - b))) + 2u * c);
    if (count == 2) a = Reduce(square + prime - b);
    return count <= most && a == 0u;
}
#endif

#ifdef COMPARED
// The place may lie beside the view, where another one is.
float GetDepthAt(vec2 place) { return texture(surfaces, clamp(place, view.xy + 0.5, view.xy + view.zw - 0.5)).r; }

// What the depth changes to the next pixels, and the depth itself, in pixels' sizes. Prints have more pixels.
vec3 GetPlane(vec2 place)
{
    float depth = GetDepthAt(place), next = view.w / viewport.y;
    vec2 beside = vec2(GetDepthAt(place + vec2(next, 0.0)), GetDepthAt(place + vec2(0.0, next)));
    return vec3(beside - depth, depth) / (room * gl_FragCoord.w);
}

// Whether the surface soon meets another one that is turned by 2 to 27 degrees, as the facets of round parts are.
bool IsRound(vec2 place)
{
    vec3 here = GetPlane(place);
    float least = 0.03 + 1.5 * rounding / (room * gl_FragCoord.w);
    for (vec2 way = vec2(1.0, 0.0); length(way) < 64.0; way = 1.2 * vec2(-way.y, way.x)) { // all around, ever farther
        vec3 there = GetPlane(place + way * view.w / viewport.y);
        float turn = distance(here.xy, there.xy) / (1.0 + dot(here.xy, there.xy)), rise = there.z - here.z;
        bool meet = (dot(here.xy, way) - rise) * (rise - dot(there.xy, way)) >= 0.0; // between both places
        if (meet && turn > least && turn < 0.5) return true;
    }
    return false;
}

// Where the line or symbol lies, but for rounding. What is drawn over others is compared as it is drawn.
// What is laid on a round part has other facets than that, and runs below some of them: there it counts as lying on the
// surface. But an even sheet hides whatever lies behind it.
float GetOwnDepth(float surface, vec2 place)
{
    float depth = gl_FragCoord.z + raised * gl_FragCoord.w;
    bool isJustBelow = depth > surface && depth <= surface + room * gl_FragCoord.w;
    return isJustBelow && IsRound(place) ? surface : depth;
}

#ifndef THIN
vec2 GetMiddle() { return view.xy + (middle.xy / middle.z * 0.5 + 0.5) * view.zw; }
#endif
#endif

#ifdef BESIDE
// The depth in a pixel beside a place on the line; 0 where that has been cut away.
float GetSurface(vec2 place, vec2 aside)
{
#if defined(CLIPPED) || defined(SECTIONED)
    vec2 way = (floor(place + aside) + 0.5 - place) / view.zw * 2.0 * middle.z;
    vec3 there = eyePosition + vec3(way / vec2(projection[0][0], projection[1][1]), 0.0);
#endif
#ifdef CLIPPED
    if (IsClipped(there, 0.0)) return 0.0;
#endif
#ifdef SECTIONED
    if (IsCutAway(there, 0.0)) return 0.0;
#endif
    return GetDepthAt(place + aside);
}

// Half the pixels of a contour lie over the surface, and where this bends away it is already nearer there. So lines are
// also compared with what lies beside them, unless it is the same even surface that goes on there.
bool IsSeen(float surface, float change)
{
    vec2 place = GetMiddle();
    vec2 along = abs(dFdx(place)) + abs(dFdy(place));
    vec2 across = along.x < along.y ? vec2(1.0, 0.0) : vec2(0.0, 1.0);
    float here = GetSurface(place, vec2(0.0));
    float before = GetSurface(place, -across), after = GetSurface(place, across);
    if (here == 0.0) here = max(GetSurface(place, -across.yx), GetSurface(place, across.yx));
    if (here == 0.0) here = max(before, after);
    if (here == 0.0) here = surface;
    float depth = GetOwnDepth(here, place);
    if (depth <= here) return true;
    float part = dot(fract(place), across); // the line runs between this pixel and the next or the last one
    bool isBeside = (part > 0.45 && depth <= after) || (part < 0.55 && depth <= before);
    return isBeside && before > 0.0 && after > 0.0 && abs(before - 2.0 * here + after) >= 0.1 * abs(before - after);
}
#elif defined(THIN)
bool IsSeen(float surface, float change) { return GetOwnDepth(surface, gl_FragCoord.xy) <= surface; }
#elif defined(COMPARED)
// Whether an even surface runs from the middle, where it has this depth, to this pixel: then it goes on behind one of
// them as it does between. On round parts it rises by up to a third more or less there.
bool IsEven(float surface, float atMiddle)
{
    vec2 place = floor(GetMiddle()) + 0.5;
    float behind = GetDepthAt(2.0 * place - gl_FragCoord.xy), beyond = GetDepthAt(2.0 * gl_FragCoord.xy - place);
    float rise = atMiddle - surface, most = 0.3 * abs(rise) + 2.0 * rounding;
    return abs(surface - beyond - rise) <= most || abs(behind - atMiddle - rise) <= most;
}

// However steep a face is, lines and symbols lie flat on it. But parts that stand before them cover what hangs over.
bool IsSeen(float surface, float change)
{
    float here = GetDepthAt(GetMiddle()), depth = GetOwnDepth(here, GetMiddle());
    float atMiddle = min(here, depth + change); // a contour may run through that pixel
    bool isEven = IsEven(surface, atMiddle);
    gl_FragDepth = gl_FragCoord.z;
    if (depth > here) { // A symbol goes with its point. But what hides the middle of a line may end beside it.
#ifdef POINT
        return false;
#else
        return depth <= surface && !isEven;
#endif
    }
    // What comes nearer by less than 1.5 pixels' size with each pixel, as faces of 56 degrees do, is no part before it.
    float evenly = -0.5 * gl_DepthRange.diff * distance(gl_FragCoord.xy, GetMiddle()) * GetStep() * gl_FragCoord.w;
    if (isEven) gl_FragDepth += surface - atMiddle;
    if (isEven || gl_FragCoord.z - surface <= 1.5 * evenly) gl_FragDepth = min(gl_FragDepth, surface - rounding);
    return true;
}
#endif

void main()
{
#ifdef COMPARED
    float surface = texture(surfaces, gl_FragCoord.xy).r;
    bool isSeen = IsSeen(surface, fwidth(surface));
    if (isSeen == (counts.w == hiddenLines || counts.w == hiddenOutlines)) discard;
#ifdef BESIDE
    gl_FragDepth = isSeen ? min(gl_FragCoord.z, surface - rounding) : gl_FragCoord.z;
#endif
#endif
#ifdef DASH
    if ((pattern.x >> (int(max(along, 0.0)) / pattern.y & 15) & 1) == 0) discard;
#endif
#ifdef CUT
    // Whatever has been cut away: a cut lies in a solid when the sight leaves more of its faces behind it than it enters.
    vec3 origin, sight;
    GetSight(gl_FragCoord.xy, origin, sight);
    float here = (origin.z - eyePosition.z) * 0.99999; // faces on a cut aren't behind it
    bool leaves = IsInside(GetNormal());
    vec4 found = texture(surfaces, gl_FragCoord.xy);
    if (found.x == 0.0 || GetDistance(int(found.x), origin, sight) >= here) discard;
#endif
#ifdef SOLIDS
    result = vec4(0.0);
    for (int i = 0; i < 4 && found[i] > 0.0; ++i) {
        float distance = GetDistance(int(found[i]), origin, sight);
        if (distance < here && !IsClipped(origin + 1.00001 * distance * sight, 0.0))
            result[i] = (leaves ? 1.0 : -1.0) * (1.0 + powers.x * numberStep);
    }
    if (found.z == 0.0) result.zw = sign(result.xy) * powers.y;
    if (found.y == 0.0) result.y = sign(result.x) * powers.z;
    return;
#endif

#ifdef CUTS
    if (!leaves && found.w == 0.0) discard;
    vec4 around = texture(solids, gl_FragCoord.xy);
    vec3 point;
    int first = 0;
    for (; first < 4 && found[first] > 0.0; ++first) {
        float distance = GetDistance(int(found[first]), origin, sight);
        if (distance >= here) discard;
        point = origin + distance * sight;
        if (around[first] > 0.5 && !IsClipped(origin + 1.00001 * distance * sight, 0.0)) break;
    }
    if (first == 4) { // none lies in a solid, so the search goes on where the next one begins
        if (leaves) discard;
        result = vec4(here, 0.0, 0.0, 2.0);
        gl_FragDepth = gl_FragCoord.z;
        return;
    }
    if (!leaves || found[first] == 0.0) discard;
    // Of several solids around the cut the one that ends first is seen.
    bool isAround = found.z == 0.0 ? IsAround(vec3(around[first], around[first + 2], around.y), found.y == 0.0 ? 3 : 2)
                                   : IsAround(vec3(around[first], 0.0, 0.0), 1);
    gl_FragDepth = 0.5 * (min(GetDepth(eyePosition), gl_DepthRange.far) + (isAround ? 0.0 : gl_DepthRange.far));
    vec3 n = -texelFetch(sections, int(found[first])).xyz;
    float depthOfCut = max(GetDepthOfCut(point, n, vec2(1.0, 0.0)), GetDepthOfCut(point, n, vec2(0.0, 1.0)));
#elif defined(PLACES)
    vec3 point = eyePosition;
#endif

#if (defined(CLIPPED) || defined(SECTIONED)) && !defined(CUTS)
    // What lies in a cut is seen. But of solids the side counts that they lie on.
    vec3 place = point;
    float slack = 1e-6 * (length(point) + length(toScene[3].xyz)); // for rounding
#ifdef VOLUME
    vec3 towardsEye = GetNormal();
    place += IsInside(towardsEye) ? slack * towardsEye : -slack * towardsEye;
    slack = 0.0;
#endif
#ifdef EDGES
    if (dot(eyeNormal, eyeNormal) > 0.0) place -= 4.0 * slack * normalize(eyeNormal);
#endif
#ifdef CLIPPED
    if (IsClipped(place, slack)) discard;
#endif
#ifdef SECTIONED
    if (IsCutAway(place, slack)) discard;
#endif
#endif
#if defined(LIT) && !defined(CUTS)
    vec3 n = GetNormal();
#ifdef CLOSED
    // Steep sides are moved back so that their edges are seen, and what lies behind them would show at the border. Where
    // triangles are turned otherwise than their normals, nobody knows the outside.
    if (IsInside(n) && gl_FrontFacing == (handedness < 0.0)) discard;
#endif
#endif

#ifdef SHADOW_ALONE
    result = vec4(0.0);
#if defined(SHADOWED) && !defined(MIRROR)
    float shade = GetShade(shadowMap0, shadows[0], point, n, lights[0].position,
                           lights[0].direction.xyz, lights[0].cone.xy);
    result = vec4(shadowColor.rgb, shadowColor.a * shade);
#endif
#ifdef CUTS
    result = vec4(result.aaa, depthOfCut);
#endif
    return;
#endif

#ifdef PLAIN
    result = color;
#else
    result = Color(paint.x);
#endif
#ifdef GRADIENT
    result.rgb = eyeNormal;
#endif
#ifdef POINT
    ivec2 texel = ivec2(textureCoordinates);
    vec4 ink = texelFetch(symbols, ivec2(texel.x, texel.y + 15 * int(paint.w)), 0);
    if (ink.r + ink.g == 0.0) discard;
    if (ink.r == 0.0) result = Color(paint.y);
#endif
#ifdef LIT
    result.rgb = Shade(point, n);
#endif

#ifdef SPRITE
    vec4 pixel = texelFetch(image, ivec2(textureCoordinates), 0);
#ifdef TEXTURED
    result = pixel;
    if (pixel.a == 0.0) discard;
#else
    if (pixel.r == 0.0) discard;
#endif
#elif defined(TEXTURED)
    vec2 inImage = textureCoordinates;
#ifdef LIT
    if (mapping.x == 3u) { // what the eye sees reflected
        vec3 r = reflect(normalize(eyePosition), n) + vec3(0.0, 0.0, 1.0);
        inImage = r.xy * 0.5 * inversesqrt(max(dot(r, r), 1e-20)) + 0.5;
    }
#endif
    vec4 texel = texture(image, inImage);
    if (mapping.y == 0u)
        result.rgb = mix(result.rgb, texel.rgb, texel.a);
    else if (mapping.y == 1u)
        result *= texel;
    else if (mapping.y == 2u)
        result = vec4(mix(result.rgb, Color(mapping.z).rgb, texel.rgb), result.a * texel.a);
    else
        result = texel;
#endif
#ifdef MIRROR
    result.rgb = texture(reflection, gl_FragCoord.xy).rgb;
#endif
#ifdef CUTS
    result.a = depthOfCut;
#endif
}
)";

GLuint Compile(GLenum stage, const std::string& switches, const char* source)
{
    const char* const pieces[] = {
        "#version 330 compatibility\n", switches.c_str(), common, spaces, OpenGLPrograms::SoftShadow, source};
    const GLuint shader = glCreateShader(stage);
    glShaderSource(shader, 6, pieces, nullptr);
    glCompileShader(shader);

    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (!compiled) {
        char text[1024] = "";
        glGetShaderInfoLog(shader, sizeof text, nullptr, text);
        std::fprintf(stderr, "ZelVisOpenGL: a shader was refused: %s\n", text);
    }
    return shader;
}

void Link(OpenGLProgram& program, const std::string& switches)
{
    program.id = glCreateProgram();
    for (const GLuint shader :
         {Compile(GL_VERTEX_SHADER, switches, vertexSource), Compile(GL_FRAGMENT_SHADER, switches, fragmentSource)}) {
        glAttachShader(program.id, shader);
        glDeleteShader(shader); // goes with the program
    }
    glLinkProgram(program.id);

    GLint linked = 0;
    glGetProgramiv(program.id, GL_LINK_STATUS, &linked);
    if (!linked) {
        char text[1024] = "";
        glGetProgramInfoLog(program.id, sizeof text, nullptr, text);
        std::fprintf(stderr, "ZelVisOpenGL: a program was refused: %s\n", text);
        return;
    }

    glUseProgram(program.id);
    glUniformBlockBinding(program.id, glGetUniformBlockIndex(program.id, "Frame"), OpenGLPrograms::FrameBlock);
    glUniform1i(glGetUniformLocation(program.id, "image"), OpenGLPrograms::ImageUnit);
    glUniform1i(glGetUniformLocation(program.id, "texels"), OpenGLPrograms::TexelUnit);
    glUniform1i(glGetUniformLocation(program.id, "slices"), OpenGLPrograms::SliceUnit);
    glUniform1i(glGetUniformLocation(program.id, "symbols"), OpenGLPrograms::SymbolUnit);
    glUniform1i(glGetUniformLocation(program.id, "sections"), OpenGLPrograms::SectionUnit);
    for (const char* const picture : {"reflection", "solids"})
        glUniform1i(glGetUniformLocation(program.id, picture), OpenGLPrograms::MirrorUnit);
    glUniform1i(glGetUniformLocation(program.id, "surfaces"), OpenGLPrograms::SurfaceUnit);
    for (int i = 0; i < OpenGLPrograms::MaxShadows; ++i) {
        const std::string name = "shadowMap" + std::to_string(i);
        glUniform1i(glGetUniformLocation(program.id, name.c_str()), OpenGLPrograms::ShadowUnit + i);
    }
    program.source = glGetUniformLocation(program.id, "source");
    program.isPlanar = glGetUniformLocation(program.id, "isPlanar");
    program.firstTexel = glGetUniformLocation(program.id, "firstTexel");
    program.firstSlice = glGetUniformLocation(program.id, "firstSlice");
    program.window = glGetUniformLocation(program.id, "window");
    program.firstInstance = glGetUniformLocation(program.id, "firstInstance");
}
}

const char OpenGLPrograms::SoftShadow[] = R"(
// How much of a light something else keeps from a surface: the mean over a disc of the map, within which the surface
// rises and falls. All places are those of the eye; beam and cone as lights have them.
float GetShade(sampler2DShadow map, mat4 toMap, vec3 point, vec3 normal, vec4 position, vec3 beam, vec2 cone)
{
    vec3 toLight = position.w == 0.0 ? position.xyz : normalize(position.xyz - point);
    float arriving = smoothstep(0.0, 0.2, dot(normal, toLight)); // what looks away is dark without any shadow
    if (cone.y > -1.0) arriving *= clamp((-dot(toLight, beam) - cone.y) / max(cone.x - cone.y, 1e-5), 0.0, 1.0);
    vec4 seen = toMap * vec4(point, 1.0);
    if (arriving == 0.0 || seen.w <= 0.0) return 0.0;

    vec3 place = seen.xyz / seen.w;
    vec3 u = cross(normal, abs(normal.x) < 0.6 ? vec3(1.0, 0.0, 0.0) : vec3(0.0, 1.0, 0.0)), v = cross(normal, u);
    vec4 a = toMap * vec4(u, 0.0), b = toMap * vec4(v, 0.0);
    a.xyz -= place * a.w;
    b.xyz -= place * b.w;
    float area = a.x * b.y - a.y * b.x;
    vec2 slope = area == 0.0 ? vec2(0.0) : vec2(a.z * b.y - b.z * a.y, b.z * a.x - a.z * b.x) / area;

    const float samples = 32.0;
    float radius = 5.0 / float(textureSize(map, 0).x); // larger maps have finer shadows
    float sum = 0.0;
    for (float i = 0.5; i < samples; ++i) {
        vec2 beside = radius * sqrt(i / samples) * vec2(cos(2.399963 * i), sin(2.399963 * i));
        sum += textureLod(map, vec3(place.xy + beside, min(place.z + dot(slope, beside), 1.0)), 0.0);
    }
    return arriving * (1.0 - sum / samples);
}
)";

const char* OpenGLPrograms::GetSurfaceFinder()
{
    static const std::string source = std::string("#define SECTIONED\n#define CUT\n") + common + spaces + surfaceFinder;
    return source.c_str();
}

OpenGLPrograms::~OpenGLPrograms()
{
    for (const auto& shape : m_programs)
        for (const auto& [switches, byLights] : shape)
            for (const OpenGLProgram& program : byLights) glDeleteProgram(program.id);
}

const OpenGLProgram& OpenGLPrograms::Get(OpenGLShape shape, unsigned switches, int lights)
{
    static constexpr const char* shapes[] = {"MESH", "GRADIENT", "LINE", "DASH", "POINT", "SPRITE"};
    static constexpr const char* names[] = {"CLIPPED", "TEXTURED", "LIT",       "PLACED",       "SHADOWED",
                                            "MIRROR",  "CLOSED",   "SECTIONED", "SHADOW_ALONE", "SOLIDS",
                                            "CUTS",    "BESIDE",   "VOLUME",    "COMPARED",     "THIN"};
    static_assert(1u << std::size(names) == SwitchCount);
    OpenGLProgram& program = m_programs[int(shape)][switches][size_t(lights)];
    if (!program.id) {
        std::string text = "#define LIGHTS " + std::to_string(lights) + "\n#define " + shapes[int(shape)] + "\n";
        for (size_t i = 0; i < std::size(names); ++i)
            if (switches >> i & 1) text += std::string("#define ") + names[i] + "\n";
        Link(program, text);
    }
    return program;
}

void OpenGLPrograms::SetVertexFormat()
{
    const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    constexpr GLsizei stride = sizeof(OpenGLVertex);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, stride, at(offsetof(OpenGLVertex, position)));
    glVertexAttribIPointer(1, 1, GL_UNSIGNED_INT, stride, at(offsetof(OpenGLVertex, record)));
    glVertexAttribPointer(2, 4, GL_SHORT, GL_FALSE, stride, at(offsetof(OpenGLVertex, normal)));
    for (GLuint attribute = 0; attribute < 3; ++attribute) glEnableVertexAttribArray(attribute);
}

void OpenGLPrograms::SetCoordinateFormat()
{
    glVertexAttribPointer(3, 2, GL_FLOAT, GL_FALSE, 2 * sizeof(float), nullptr);
    glEnableVertexAttribArray(3);
}
