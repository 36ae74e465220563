// What all effects begin with; see OpenGLEffects.h

in vec3 place;
in vec4 color;
in vec2 coordinates;
layout(location = 0) out vec4 result;
