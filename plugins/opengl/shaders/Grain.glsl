// Glow is drawn in whole steps and made stronger afterwards. Grain of less than a step keeps these from being seen.
vec3 GetGrain()
{ return vec3((fract(sin(dot(gl_FragCoord.xy, vec2(12.9898, 78.233))) * 43758.5453) - 0.5) / 255.0); }
