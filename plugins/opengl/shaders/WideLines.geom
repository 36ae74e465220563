// Lines that are wider than GL draws them. They end as others do: upright or level, whichever is nearer.

layout(lines) in;
layout(triangle_strip, max_vertices = 4) out;

uniform vec2 halfWidth; // in GL's viewport, if they run upright or level

in Ends {
    flat uvec4 paint;
    flat vec4 color;
#ifdef PLACES
    vec3 eyePosition, turnedPosition;
#endif
#ifdef NORMALS
    vec3 eyeNormal;
#endif
#ifdef COMPARED
    float raised;
    flat float steps, room;
    vec3 middle;
#endif
#ifdef DASH
    noperspective float along;
    flat ivec2 pattern;
#endif
} ends[];

flat out uvec4 paint;
flat out vec4 color;
#ifdef PLACES
out vec3 eyePosition, turnedPosition;
#endif
#ifdef NORMALS
out vec3 eyeNormal;
#endif
#ifdef COMPARED
out float raised;
flat out float steps, room;
out vec3 middle;
#endif
#ifdef DASH
noperspective out float along;
flat out ivec2 pattern;
#endif

void main()
{
    vec4 from = gl_in[0].gl_Position, to = gl_in[1].gl_Position;
    vec2 way = abs(to.xy * from.w - from.xy * to.w) / halfWidth; // also where an end lies behind the eye
    vec2 aside = way.x < way.y ? vec2(halfWidth.x, 0.0) : vec2(0.0, halfWidth.y);
    for (int i = 0; i < 4; ++i) {
        int end = i / 2;
        gl_Position = gl_in[end].gl_Position;
        gl_Position.xy += (i % 2 == 0 ? aside : -aside) * gl_Position.w;
        paint = ends[end].paint;
        color = ends[end].color;
#ifdef PLACES
        eyePosition = ends[end].eyePosition;
        turnedPosition = ends[end].turnedPosition;
#endif
#ifdef NORMALS
        eyeNormal = ends[end].eyeNormal;
#endif
#ifdef COMPARED
        raised = ends[end].raised;
        steps = ends[end].steps;
        room = ends[end].room;
        middle = ends[end].middle;
#endif
#ifdef DASH
        along = ends[end].along;
        pattern = ends[end].pattern;
#endif
        EmitVertex();
    }
}
