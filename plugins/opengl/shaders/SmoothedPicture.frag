// As far as the level says, in pixels. What is transparent isn't part of the picture.

uniform sampler2DRect advancedEffectOnTexture;
uniform float level;
uniform vec4 view; // its corners: beside it the window may show something else
void main()
{
    float reach = clamp(ceil(level), 1.0, 8.0);
    vec4 sum = vec4(0.0);
    for (float y = -reach; y <= reach; ++y)
        for (float x = -reach; x <= reach; ++x) {
            vec2 pixel = clamp(gl_FragCoord.xy + level / reach * vec2(x, y), view.xy + 0.5, view.zw - 0.5);
            vec4 texel = texture(advancedEffectOnTexture, pixel);
            sum += vec4(texel.rgb * texel.a, texel.a);
        }
    result = vec4(sum.rgb / max(sum.a, 1e-6), 1.0);
}
