// A map mixes two textures, and how much the ground reflects.

uniform sampler2D mapTexture, texture0, texture1;
uniform sampler2DRect reflection;
uniform vec4 mapTransform, transform0, transform1; // cosine and sine by the scale, translation
uniform vec2 mirrorRatios;
vec2 Place(vec4 t) { return vec2(t.x * place.x + t.y * place.y, t.x * place.y - t.y * place.x) + t.zw; }
void main()
{
    float part = texture(mapTexture, Place(mapTransform)).r;
    vec3 ground = mix(texture(texture0, Place(transform0)).rgb, texture(texture1, Place(transform1)).rgb, part);
    result = vec4(color.rgb * ground, color.a);
    float mirror = mix(mirrorRatios.x, mirrorRatios.y, part);
    if (mirror > 0.0) result.rgb = mix(result.rgb, texture(reflection, gl_FragCoord.xy).rgb, min(mirror, 1.0));
}
