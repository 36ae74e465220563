// What sections keep, and the lines of sight along which solids are asked for their cuts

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
    float nearPlane = (1.0 - projection[3][2]) / projection[2][2];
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
