// The last and widest pass, of light that is added to what is there.

uniform sampler2DRect picture;
uniform float size, strength;
void main()
{
    const float reach = 4.0;
    vec3 sum = vec3(0.0);
    float total = 0.0;
    for (float y = -reach; y <= reach; ++y)
        for (float x = -reach; x <= reach; ++x) {
            float weight = exp(-(x * x + y * y) / 6.0);
            sum += weight * texture(picture, gl_FragCoord.xy + size / reach * vec2(x, y)).rgb;
            total += weight;
        }
    result = vec4(sum * strength / total, 1.0);
}
