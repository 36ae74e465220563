// From the colour of the horizon to that of the zenith; below the horizon the same again.

uniform vec3 direction; // down
uniform vec4 skyColor, skyLineColor;
uniform float invSkyLineRatio, skyIntensity, grain;
void main()
{
    float height = asin(clamp(abs(dot(normalize(place), direction)), 0.0, 1.0)) / 1.5707963;
    float part = clamp(height * invSkyLineRatio, 0.0, 1.0);
    result = mix(skyLineColor, skyColor, CURVE(part));
    // A faint sky is blended, and must leave whole steps of grain.
    result.rgb = result.rgb * skyIntensity + grain * GetGrain() / max(result.a, 0.01);
}
