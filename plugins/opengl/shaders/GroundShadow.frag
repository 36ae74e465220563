// The shadow of a light on the ground

uniform sampler2DShadow map;
uniform mat4 toMap, toEye;
uniform vec4 lightPosition, shadowColor;
uniform vec3 beam;
uniform vec2 cone;
void main()
{
    float shade = GetShade(map, toMap, (toEye * vec4(place, 1.0)).xyz, normalize(toEye[2].xyz), lightPosition, beam, cone);
    result = vec4(shadowColor.rgb, shadowColor.a * shade * color.a);
}
