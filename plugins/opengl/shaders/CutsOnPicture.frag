// Cuts that were drawn aside, with their depths

uniform sampler2DRect cuts;
uniform vec4 shadow; // its colour, where nothing else is shown
void main()
{
    vec4 cut = texture(cuts, gl_FragCoord.xy);
    if (cut.a >= 1.0) discard;
    gl_FragDepth = cut.a;
    result = shadow.a > 0.0 ? vec4(shadow.rgb, cut.r) : vec4(cut.rgb, 1.0);
}
