// A shadow on the ground that is a picture

uniform sampler2D image;
uniform mat4 toImage;
uniform float strength;
void main()
{
    vec4 dark = texture(image, (toImage * vec4(place, 1.0)).xy + 0.5);
    result = vec4(dark.rgb, dark.a * strength * color.a);
}
