// The vertices of whatever frames draw, as OpenGLVertex has them. OpenGLPrograms defines the shape and the switches.

layout(location = 0) in vec3 position;
layout(location = 1) in uint record; // of a streamed vertex; else the number of its slice
layout(location = 2) in vec4 normal; // w 0: none, below that the level of a flat surface; of sprites the offset in
                                     // pixels (symbols: 32nds), then the place in the image; of dashes pixels along the
                                     // line, their fraction, pattern and factor
layout(location = 3) in vec2 coordinates;

invariant gl_Position; // in all programs, as what is drawn over its own picture has to lie at the same depths

uniform usamplerBuffer texels, slices;
uniform int source;       // 0 streamed, 1 slices, 2 instances
uniform int isPlanar;     // 1: the vertices may have the normals of other faces
uniform int firstTexel, firstSlice, firstInstance;
#ifdef PLAIN
uniform vec2 window;      // what it takes of GL's viewport
#endif

#ifdef WIDE
out Ends {                // as WideLines.geom takes them
#endif
flat out uvec4 paint;     // the colour; lit: ambient, diffuse, specular, shininess; symbols: blanking colour;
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
flat out float steps;     // how many pixels' sizes are as deep as the whole depth buffer
flat out float room;      // so many of them it may lie behind a round part and is still seen
out float noise;          // what rounding does to its depth
out vec2 middle;          // of it, in clip space, however wide it is
#endif
#ifdef DASH
noperspective out float along; // the line, in pixels
flat out ivec2 pattern;   // its bits, and how many pixels each one stands for
#endif
#ifdef WIDE
};
#endif

#if !defined(MESH) && !defined(GRADIENT)
// Or so close before one that its surfaces might hide it. What lies behind it would shine through walls there, and edges
// also before it, as those of ribs through their plating.
bool IsOnDrawing(vec3 toEye, float distance, vec3 origin)
{
#ifdef LINE
    bool isEdge = uintBitsToFloat(paint.y) < ofLines;
#else
    const bool isEdge = false;
#endif
    if (int(rank.w) == drawings.length() && !isEdge) return true;
    float rounded = 8.0 * rounding * (length(toEye) + max(length(origin), length(toScene[3].xyz)));
    float most = isEdge ? rounded : 0.3 * rank.z * 2.0 / (projection[1][1] * viewport.y) * distance + rounded;
    for (int i = 0; i < int(rank.w); ++i) {
        float before = dot(drawings[i], vec4(toEye, 1.0));
        if (before > -rounded && before < most) return true;
    }
    return false;
}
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
    // Places are rounded as parts of their distance from the part's origin and the scene's. Some lie at the eye.
    vec3 origin = vec3(x.w, y.w, z.w);
    float moved = rounding * max(length(origin), length(toScene[3].xyz));
    moved *= projection[2][3] != 0.0 ? projection[3][2] / max(length(toEye), 1e-30) : projection[2][2];
    float rounded = min(GetRounding(gl_Position.w) + moved, GetStep());
#ifdef MESH
    gl_Position.z += rank.x * min(4.0 * GetRounding(gl_Position.w), 2.0 * GetStep()); // see RankFaces
#endif
#if defined(MESH) || defined(GRADIENT)
    float level = max(-normal.w, 0.0);
#else
    float level = IsOnDrawing(toEye, gl_Position.w, origin) ? rank.z : 0.0;
#endif
    // Levels are apart by what rounding does to depths and corners, and no more: the highest would hide a carpet on the
    // plan. Far from the origin that is a part of a pixel's size at most, or it would shine through walls.
    gl_Position.z += level * min(4.0 * rounded + 0.002 * GetStep(), 0.22 * GetStep());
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
    vec3 outward = normal.w <= 0.0 || isPlanar != 0 ? vec3(0.0) : normal.xyz;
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
    float pixels = 2.4; // before all lines, as OpenGLDrawing raises them
#else
    float pixels = 3.0; // symbols stand upright on what they lie on
#endif
    float wanted = gl_Position.z + pixels * GetStep();
#ifdef COMPARED
    wanted += 4.0 * rounded; // so that GL's own test takes none away
#endif
    wanted = min(wanted, max(gl_Position.z, gl_Position.w)); // the near plane cuts nothing more
#ifdef COMPARED
    raised = gl_DepthRange.diff * ((gl_Position.z - wanted) * shift.z + rounded);
    float larger = view.w / viewport.y; // prints have more pixels
    steps = larger / (gl_DepthRange.diff * GetStep());
    room = pixels < ofLines ? 0.0 : larger * shift.z; // edges have the part's own facets
#endif
    gl_Position.z = wanted;
#endif
#ifdef LINE
    gl_Position.xy += viewport.z * 2.0 / viewport.xy * gl_Position.w;
#endif
#ifdef COMPARED
    middle = gl_Position.xy; // so that it is rounded as the line is, also where that passes close by the eye
    noise = gl_DepthRange.diff * GetRounding(gl_Position.w);
#endif
#ifdef PLAIN
    gl_Position.xy *= window;
#endif

#ifdef DASH
    along = normal.x + normal.y / 32767.0;
    pattern = ivec2(normal.zw);
#endif

#ifdef POINT
    // On whole pixels, so that each symbol looks the same everywhere.
    vec2 size = viewport.xy * rank.y, anchor = GetPlace(gl_Position, size);
    vec2 corner = floor(anchor) + floor(fract(anchor) + 0.5 + normal.xy / 32.0);
    gl_Position.xy = (corner / size * 2.0 - 1.0) * gl_Position.w;
    textureCoordinates = normal.zw;
#endif
    gl_Position.z += SIGNED * (gl_Position.z - gl_Position.w);
}
