// Of solids and of the ground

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
        sum += textureLod(map, vec3(place.xy + beside, max(place.z + dot(slope, beside), 0.0)), 0.0);
    }
    return arriving * (1.0 - sum / samples);
}
