// The shape that an effect is drawn on. Its inputs have their numbers in OpenGLEffects.cpp.

layout(location = 0) in vec3 vertexPlace;
layout(location = 1) in vec4 vertexColor;
layout(location = 2) in vec2 vertexCoordinates;
uniform mat4 toClip;
out vec3 place;
out vec4 color;
out vec2 coordinates;
void main()
{
    place = vertexPlace;
    color = vertexColor;
    coordinates = vertexCoordinates;
    gl_Position = toClip * vec4(vertexPlace, 1.0);
    gl_Position.z += SIGNED * (gl_Position.z - gl_Position.w);
}
