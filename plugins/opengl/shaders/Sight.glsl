// What the eye sees at a pixel, from its own place; w is 0 where there is nothing.

uniform sampler2DRect picture; // of depths
uniform mat4 projection;
uniform vec2 halfView; // in pixels
uniform vec3 shadowColor;
uniform float radius, isLast;
vec4 See(vec2 pixel)
{
    pixel = floor(pixel) + 0.5;
    if (any(lessThan(pixel, vec2(0.0))) || any(greaterThan(pixel, vec2(textureSize(picture))))) return vec4(0.0);
    float depth = texture(picture, pixel).r;
    if (depth <= 0.0) return vec4(0.0);
    float z = (projection[3][2] - depth * projection[3][3]) / (depth * projection[2][3] - projection[2][2]);
    vec2 inView = (place.xy + (pixel - gl_FragCoord.xy) / halfView) * (projection[2][3] * z + projection[3][3]);
    inView -= projection[2].xy * z + projection[3].xy;
    return vec4(inView / vec2(projection[0][0], projection[1][1]), z, 1.0);
}
