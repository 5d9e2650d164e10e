// Draws things whose colour doesn't depend on the light: sprites, particles, trails, lines.
//
// _BaseColor and _BaseMap multiply the colour. _Tiling repeats the picture along u; _Fade, from 0 to 1, makes
// everything disappear. Keywords for shapes without a picture: DISC is round with a soft edge, BEAM soft on both sides
// of its v. ARC leaves out the last _Arc2 degrees of a clock's face. For effects: STAR has four points, RING is hollow,
// PUFF is a ball lit from above; with HOT the middle is white.
#include "Frame.glsl"

#ifdef VERTEX
#include "Mesh.glsl"
uniform vec4 _BaseColor;
uniform float _Tiling;
uniform float _Fade;
out vec4 shown;
out vec2 mapAt;
out vec4 fog;

void main() {
    vec3 world = WorldPosition(ToWorld());
    gl_Position = worldToClip * vec4(world, 1);
    shown = color * _BaseColor * vec4(mix(vec3(1), tint.rgb, look.x), tint.a * (1. - _Fade));
    mapAt = uv * vec2(_Tiling > 0. ? _Tiling : 1., 1);
    fog = FogAt(world);
    fog.rgb = ToDisplay(fog.rgb);
}

#else
#include "Surface.glsl"
uniform sampler2D _BaseMap;
uniform float _Arc2;
in vec4 shown;
in vec2 mapAt;
in vec4 fog;

void main() {
    vec4 color = shown;
#if defined(MAP)
    color *= Unmultiplied(texture(_BaseMap, mapAt));
#elif defined(DISC)
    color.a *= 1. - smoothstep(.3, .5, distance(mapAt, vec2(.5)));
#elif defined(BEAM)
    color.a *= 1. - smoothstep(.25, .5, abs(mapAt.y - .5));
#elif defined(STAR)
    vec2 arms = sqrt(abs(mapAt * 2. - 1.));
    color.a *= 1. - smoothstep(.92, 1., arms.x + arms.y);
#elif defined(RING)
    float across = distance(mapAt, vec2(.5));
    color.a *= smoothstep(.3, .45, across) * (1. - smoothstep(.47, .5, across));
#elif defined(PUFF)
    vec2 out_ = mapAt - .5;
    float lobes = abs(cos(2.5 * atan(out_.y, out_.x) + 1.));
    color.a *= 1. - smoothstep(.45, .5, length(out_) * (1.16 - .16 * lobes));
    color.rgb *= mix(vec3(1), vec3(.8, .78, .88), smoothstep(.35, .6, distance(mapAt, vec2(.42, .68))));
#endif
#if defined(HOT) && defined(BEAM)
    color.rgb = mix(vec3(1), color.rgb, smoothstep(.04, .22, abs(mapAt.y - .5)));
#elif defined(HOT)
    color.rgb = mix(vec3(1), color.rgb, smoothstep(.06, .24, distance(mapAt, vec2(.5))));
#endif
#ifdef ARC
    color.a *= step(_Arc2, 180. + degrees(atan(mapAt.x - .5, .5 - mapAt.y)));
#endif
#ifdef ADDITIVE
    Finish(color.rgb, color.a * (1. - fog.a));
#else
    Finish(mix(color.rgb, fog.rgb, fog.a), color.a);
#endif
}
#endif
