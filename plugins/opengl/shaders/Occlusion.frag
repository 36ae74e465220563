// Rays from each point into the space before its surface: those that end behind something find it in the shade. With
// the occlusion goes the normal, for the steps that smooth it.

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
