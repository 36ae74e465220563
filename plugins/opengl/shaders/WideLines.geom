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
    float noise;
    vec2 middle;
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
out float noise;
out vec2 middle;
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
        int end = i / 2, other = 1 - end;
        vec4 here = gl_in[end].gl_Position, there = gl_in[other].gl_Position;
        // Behind the eye both sides change places, so the line ends before.
        float part = here.w < 0.0 && there.w > 0.0 ? here.w / (here.w - there.w) : 0.0;
        gl_Position = mix(here, there, part);
        gl_Position.xy += (i % 2 == 0 ? aside : -aside) * gl_Position.w;
        paint = ends[end].paint;
        color = ends[end].color;
#ifdef PLACES
        eyePosition = mix(ends[end].eyePosition, ends[other].eyePosition, part);
        turnedPosition = mix(ends[end].turnedPosition, ends[other].turnedPosition, part);
#endif
#ifdef NORMALS
        eyeNormal = mix(ends[end].eyeNormal, ends[other].eyeNormal, part);
#endif
#ifdef COMPARED
        raised = mix(ends[end].raised, ends[other].raised, part);
        steps = ends[end].steps;
        room = ends[end].room;
        noise = mix(ends[end].noise, ends[other].noise, part);
        middle = mix(ends[end].middle, ends[other].middle, part);
#endif
#ifdef DASH
        along = ends[end].along; // dashes end before the eye
        pattern = ends[end].pattern;
#endif
        EmitVertex();
    }
}
