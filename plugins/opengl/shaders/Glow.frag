// Light spreads by two pixels at a time.

uniform sampler2DRect advancedEffectOnTexture;
uniform float pixelScale;
void main()
{
    result = vec4(0.0);
    for (int y = -2; y <= 2; ++y)
        for (int x = -2; x <= 2; ++x)
            result += float((3 - abs(x)) * (3 - abs(y))) *
                      texture(advancedEffectOnTexture, gl_FragCoord.xy + pixelScale * vec2(x, y));
    result /= 81.0;
    result.rgb += GetGrain();
}
