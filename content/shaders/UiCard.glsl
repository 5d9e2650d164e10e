// The picture of a card: light moves over it, and rare cards glitter more. _Time is in seconds.
#define PAINTED
#include "Ui.glsl"
#ifdef FRAGMENT
uniform float _Time;

vec4 Paint(vec4 color, vec2 at) {
    float along = at.x + at.y * .6;
    float sweep = 1. - smoothstep(0., .16, abs(along - fract(_Time * .3) * 4. + .4));
    vec3 light = vec3(sweep * .22);
#if defined(_RARITY_RARE) || defined(_RARITY_EPIC) || defined(_RARITY_LEGENDARY)
    vec2 cells = at * vec2(8, 6);
    float chance = fract(sin(dot(floor(cells), vec2(12.9898, 78.233))) * 43758.5453);
    vec2 fromStar = abs(fract(cells) - .5);
    float size = max(sin(_Time * 2. + chance * 40.) - .8, 0.) * 3.2;
    light += 1. - smoothstep(size - .1, size, sqrt(fromStar.x) + sqrt(fromStar.y));
#endif
#if defined(_RARITY_EPIC) || defined(_RARITY_LEGENDARY)
    vec3 rainbow = .5 + .5 * cos(along * 7. - _Time * 1.5 + vec3(0, 2.1, 4.2));
#ifdef _RARITY_LEGENDARY
    light += rainbow * .3 * color.rgb;
#else
    light += rainbow * .15 * color.rgb;
#endif
#endif
    return vec4(min(color.rgb + light * color.a, color.a), color.a);
}
#endif
