// A disc, and a halo that is brightest beside it; the ground hides what lies below.

uniform vec3 planeNormal, lightDirection;
uniform float cosAngle, cosAngleHalo;
uniform vec4 sunColor, haloColor;
void main()
{
    vec3 sight = normalize(place);
    float near = -dot(sight, lightDirection);
    float disc = smoothstep(cosAngle, mix(cosAngle, 1.0, 0.1), near);
    float halo = clamp((near - cosAngleHalo) / max(cosAngle - cosAngleHalo, 1e-6), 0.0, 1.0);
    result = mix(vec4(haloColor.rgb, haloColor.a * halo * halo), sunColor, disc);
#ifdef WITH_PLANE
    result.a *= smoothstep(-0.005, 0.0, dot(sight, planeNormal));
#endif
}
