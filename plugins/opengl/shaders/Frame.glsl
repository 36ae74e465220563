// What both stages know of the frame, as OpenGLFrame has it: the structs, their sizes and the numbers of contents.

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
    vec4 rank;        // x: of faces in one place the highest is seen; y: pixels of symbols for one of the window;
                      // z: the highest level of a flat surface; w: the number of planes that have any
    vec4 drawings[32]; // these planes; when all are used, there may be more
};
const int hiddenLines = 2, hiddenOutlines = 4; // of what the frame's content may be
const float rounding = 1.2e-7;                 // of any number
const float ofLines = 1.0;                     // by so many pixels lines come nearer, and edges by less
// The same for all samples, also on the border between two.
vec2 GetPlace(vec4 clip, vec2 size) { return ((clip.xy / clip.w - shift.xy) * 0.5 + 0.5) * size + 0.01; }
vec2 GetPixel(vec4 clip) { return floor(GetPlace(clip, viewport.xy)); }
// In clip space, where what is nearer has the greater depth: one pixel's size towards the eye, and what rounding does to
// depths. In perspective that is a part of the distance, else one of the whole range.
float GetStep()
{
    return 2.0 / (projection[1][1] * viewport.y) * (projection[2][3] != 0.0 ? projection[3][2] : projection[2][2]);
}
float GetRounding(float w)
{
    float own = max(abs(projection[3][2]), projection[3][3]);
    return rounding * (own + (SIGNED + gl_DepthRange.near / gl_DepthRange.diff) * w);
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
