// Outlines, one colour inside the other, around all that has no red; red between 0 and 1 is their halo.

uniform sampler2DRect picture;
uniform float pixelScale;
uniform vec4 firstColor, secondColor, thirdColor;
uniform vec3 widths;
void main()
{
    float here = texture(picture, gl_FragCoord.xy).r;
    if (here == 0.0) discard;
    float reach = min(max(widths.x, max(widths.y, widths.z)), 16.0), nearest = 1000.0;
    for (float y = -floor(reach); y <= reach; ++y)
        for (float x = -floor(reach); x <= reach; ++x)
            if (texture(picture, gl_FragCoord.xy + pixelScale * vec2(x, y)).r == 0.0)
                nearest = min(nearest, length(vec2(x, y)));
    result = nearest <= widths.z   ? thirdColor
             : nearest <= widths.y ? secondColor
             : nearest <= widths.x ? firstColor
                                   : vec4(firstColor.rgb, firstColor.a * (1.0 - here));
}
