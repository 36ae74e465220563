// Along one direction, to both sides; what follows an edge counts as little as the edge.

uniform sampler2DRect occlusion;
uniform vec2 direction, edges; // how much depths and normals tell of edges
uniform float level, strength, pixelScale;
vec3 Normal(vec4 texel)
{
    vec2 n = 2.0 * texel.gb - 1.0;
    return vec3(n, sqrt(max(1.0 - dot(n, n), 0.0)));
}
void main()
{
    vec4 own = texture(occlusion, gl_FragCoord.xy), here = See(gl_FragCoord.xy);
    float sum = own.r, total = 1.0;
    for (float side = -1.0; side <= 1.0 && here.w != 0.0; side += 2.0) {
        float weight = 1.0;
        for (float i = 1.0; i <= level; ++i) {
            vec2 pixel = gl_FragCoord.xy + side * i * pixelScale * direction;
            vec4 there = See(pixel), texel = texture(occlusion, pixel);
            if (there.w == 0.0) break;
            weight *= mix(1.0, 1.0 / (1.0 + abs(there.z - here.z) / radius * strength), edges.x);
            weight *= mix(1.0, clamp(dot(Normal(texel), Normal(own)), 0.0, 1.0), edges.y);
            sum += weight * texel.r;
            total += weight;
        }
    }
    result = isLast > 0.0 ? vec4(shadowColor, sum / total) : vec4(sum / total, own.gb, 1.0);
}
