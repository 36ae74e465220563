// The surfaces of sections that the eye may see at a pixel, from the nearest one on, as their texels; 0: there are no
// more.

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
