// How much of the sun reaches a place of the shadow map. Only shaders that include this file have a variant for each
// number of SHADOW_TAPS, which the preset chooses.
uniform highp sampler2DShadow shadowMap;

float Sunlit(vec3 at) {
#if SHADOW_TAPS == 1
    // One tap shows whether an edge is here. Only there, and up to 7 m from the eye, four more taps make it smooth.
    vec2 way = vec2(0);
    float lit = 0., taps = 0.;
    do {
        lit += texture(shadowMap, vec3(at.xy + way, at.z));
        way = taps == 0. ? vec2(.5 * sunLight.w) : vec2(-way.y, way.x);
        taps += 1.;
        // With a constant limit, a processor that draws would unroll the loop and compute all taps for each pixel.
    } while (lit > 0. && lit < taps && taps < 5. - sunLight.w && gl_FragCoord.w > 1. / 7.);
    if (taps > 1.) lit = clamp(lit - 2., 0., 1.);
#else
    // Four taps with these weights blur evenly over three texels. Without weights, the edges would have teeth.
    vec2 place = at.xy / sunLight.w + .5, corner = floor(place), way = place - corner;
    vec2 near = 3. - 2. * way, far = 1. + 2. * way;
    vec2 a = (corner - 1.5 + (2. - way) / near) * sunLight.w, b = (corner + .5 + way / far) * sunLight.w;
    float above = near.x * texture(shadowMap, vec3(a, at.z)) + far.x * texture(shadowMap, vec3(b.x, a.y, at.z));
    float below = near.x * texture(shadowMap, vec3(a.x, b.y, at.z)) + far.x * texture(shadowMap, vec3(b, at.z));
    float lit = (near.y * above + far.y * below) / 16.;
#endif
    vec3 offset = abs(at - .5);
    return mix(lit, 1., smoothstep(.44, .5, max(max(offset.x, offset.y), offset.z)));
}
