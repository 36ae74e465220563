// The pixels of whatever frames draw. Mappings and functions of textures have the numbers of ZelMaterialTypes.h.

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
bool IsSeen(); // HiddenLines.glsl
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
    lit = step(lit, vec4(place.z));
    return mix(mix(lit.x, lit.y, part.x), mix(lit.z, lit.w, part.x), part.y);
}
#endif
#endif

#ifdef NORMALS
// The surface's own normal looks towards the eye; the vertices' may be turned the other way. It is told by places from
// the part's origin or from the eye, whichever is nearer: far from it, those of neighbouring pixels differ by rounding.
vec3 GetNormal()
{
    vec3 facing = cross(dFdx(turnedPosition), dFdy(turnedPosition));
    vec3 fromEye = cross(dFdx(eyePosition), dFdy(eyePosition));
    if (dot(eyePosition, eyePosition) < dot(turnedPosition, turnedPosition)) facing = fromEye;
    vec3 n = dot(eyeNormal, eyeNormal) == 0.0 ? facing : eyeNormal;
    return n * inversesqrt(max(dot(n, n), 1e-37)) * (dot(n, facing) < 0.0 ? -1.0 : 1.0);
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
        float glance = dot(n, h); // 0 has no power of 0, which is what dull surfaces ask for
        glance = reflected > 1e-4 && glance > 0.0 ? pow(glance, shininess) : 0.0;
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
    return mix(gl_DepthRange.near, gl_DepthRange.far, clip.z / clip.w);
}

// Moved back as faces are, by so many times what the depth changes to the next pixel, and a little more, so that faces in
// the cut are seen.
float GetDepthOfCut(vec3 point, vec3 n, vec2 toNext)
{
    vec3 from, along;
    GetSight(gl_FragCoord.xy + toNext, from, along);
    float depth = GetDepth(point);
    float change = abs(GetDepth(from + dot(point - from, n) / dot(along, n) * along) - depth);
    return depth + viewport.w * change + max(viewport.w, -2e-6) * depth;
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

#if defined(CLIPPED) || defined(SECTIONED)
bool IsGone(vec3 place, float slack)
{
#ifdef CLIPPED
    if (IsClipped(place, slack)) return true;
#endif
#ifdef SECTIONED
    if (IsCutAway(place, slack)) return true;
#endif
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

void main()
{
#ifdef COMPARED
    if (IsSeen() == (counts.w == hiddenLines || counts.w == hiddenOutlines)) discard;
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
    float end = max(GetDepth(eyePosition), gl_DepthRange.near);
    gl_FragDepth = 0.5 * (end + (isAround ? gl_DepthRange.far : gl_DepthRange.near));
    vec3 n = -texelFetch(sections, int(found[first])).xyz;
    float depthOfCut = min(GetDepthOfCut(point, n, vec2(1.0, 0.0)), GetDepthOfCut(point, n, vec2(0.0, 1.0)));
#elif defined(PLACES)
    vec3 point = eyePosition;
#endif

#if (defined(LIT) || defined(VOLUME)) && !defined(CUTS)
    vec3 n = GetNormal(); // asks the next pixels, which may be discarded below
#endif
#if (defined(CLIPPED) || defined(SECTIONED)) && !defined(CUTS)
    // What lies in a cut is seen. But of solids the side counts that they lie on.
    vec3 place = point;
    float slack = 1e-6 * (length(point) + length(toScene[3].xyz)); // for rounding
#ifdef VOLUME
    place += IsInside(n) ? slack * n : -slack * n;
    slack = 0.0;
#endif
#ifdef EDGES
    if (dot(eyeNormal, eyeNormal) > 0.0) place -= 4.0 * slack * normalize(eyeNormal);
#endif
    if (IsGone(place, slack)) discard;
#ifdef VOLUME
    // Rounding lets faces reach beyond a cut by a part of a pixel, and glass would be seen there, as it comes first.
    vec3 beyond = (dFdx(point) + dFdy(point)) / 128.0;
    for (float i = 0.0; i < 2.0 * rank.x; ++i)
        if (IsGone(place + (2.0 * i - 1.0) * beyond, slack)) discard;
#endif
#endif
#if defined(CLOSED) && !defined(CUTS)
    // Rounding moves steep sides, and what lies behind them would show at the border. Where triangles are turned
    // otherwise than their normals, nobody knows the outside.
    if (IsInside(n) && gl_FrontFacing == (handedness < 0.0)) discard;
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
    vec4 ink = texelFetch(symbols, ivec2(textureCoordinates), 0);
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
        result = vec4(texel.rgb, result.a * texel.a);
#endif
#ifdef MIRROR
    result.rgb = texture(reflection, gl_FragCoord.xy).rgb;
#endif
#ifdef CUTS
    result.a = depthOfCut;
#endif
}
