// Around what has no red; Outlines.frag colours it.

uniform sampler2DRect advancedEffectOnTexture;
uniform float pixelScale;
void main()
{
    const int reach = 4;
    result = vec4(0.0);
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x)
            result += texture(advancedEffectOnTexture, gl_FragCoord.xy + pixelScale * vec2(x, y));
    result /= float((2 * reach + 1) * (2 * reach + 1));
    result.r = max(result.r, 1.0 / 255.0); // 0 is what it surrounds
}
