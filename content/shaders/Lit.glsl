// Draws things in the light of sun and sky. Each vertex computes its colour in the sun and in the shadow, and a pixel
// only chooses between the two. On flat faces and small round parts, nobody sees the difference.
//
// _BaseColor and _BaseMap multiply the colour, and _Glow is added to the glow of the vertices. With the keyword
// CUT_OUT, pixels with less than half alpha are not drawn.
//
// A shader that includes this one may define DRESSED and, after it, Dress; with MAP also PAINTED and Paint.
#include "Frame.glsl"

#ifdef VERTEX
#define BETWEEN out
#else
#define BETWEEN in
#endif
BETWEEN vec4 inSun;  // with the display's gamma; a: alpha
#ifdef SHADOW_TAPS
BETWEEN vec3 inShadow;
BETWEEN vec3 shadowAt;
#endif
#ifdef MAP
BETWEEN vec2 mapAt;
BETWEEN vec4 fog;
#endif

#ifdef VERTEX
#include "Mesh.glsl"
uniform vec4 _BaseColor;
uniform float _Glow;
void Dress(vec3 n, inout vec3 world, inout vec3 surface, inout float open);

// A screen shows no more than white. Without this, what glows would lose its hue: gold and amber would be lemon yellow.
vec3 KeepHue(vec3 light, float glow) {
    return light / mix(1., max(max(light.r, light.g), max(light.b, 1.)), glow);
}

void main() {
    mat3x4 toWorld = ToWorld();
    vec3 world = WorldPosition(toWorld), n = WorldNormal(toWorld), toEye = normalize(eye.xyz - world);
    vec3 surface = color.rgb * _BaseColor.rgb * mix(vec3(1), tint.rgb, look.x);
    float open = normalAndOpenness.w;
#ifdef DRESSED
    Dress(n, world, surface, open);
#endif
    gl_Position = worldToClip * vec4(world, 1);

    vec3 albedo = ToLinear(surface);
    float glow = min(look.y + _Glow, 1.), facing = dot(n, toSun.xyz);
    vec3 ambient = mix(ambientEquator.rgb, n.y > 0. ? ambientSky.rgb : ambientGround.rgb, abs(n.y));
    float grazing = 1. - max(dot(n, toEye), 0.);
    float rim = .3 * grazing * grazing * grazing * (1. - n.y * n.y) * open * (1. - glow);
    vec3 shade = albedo * (ambient * mix(open, 1., glow) + glow * 1.3) + rim * (albedo + .25) * fogAbove.rgb;
    float glint = look.z * .25 * pow(max(dot(n, normalize(toEye + toSun.xyz)), 0.), 20.);
    vec3 sun = sunLight.rgb * smoothstep(0., .15, facing) *
               (albedo * (.3 + .7 * max(facing, 0.)) * mix(open, 1., .55) + glint);

    vec4 haze = FogAt(world);
#ifdef MAP
    // The picture must not darken the fog in front of it.
    mapAt = uv;
    fog = vec4(ToDisplay(haze.rgb), haze.a);
    haze.a = 0.;
#endif
    inSun = vec4(ToDisplay(mix(KeepHue(shade + sun, glow), haze.rgb, haze.a)), color.a * _BaseColor.a * tint.a);
#ifdef SHADOW_TAPS
    inShadow = ToDisplay(mix(KeepHue(shade, glow), haze.rgb, haze.a));
    shadowAt = (worldToShadow * vec4(world + n * toSun.w, 1)).xyz * .5 + .5;
#endif
}

#else
#include "Surface.glsl"
#ifdef SHADOW_TAPS
#include "Sunlit.glsl"
#endif
#ifdef PAINTED
vec4 Paint();
#elif defined(MAP)
uniform sampler2D _BaseMap;
vec4 Paint() { return Unmultiplied(texture(_BaseMap, mapAt)); }
#endif

void main() {
    vec4 color = inSun;
#ifdef SHADOW_TAPS
    color.rgb = mix(inShadow, inSun.rgb, Sunlit(shadowAt));
#endif
#ifdef MAP
    color *= Paint();
    color.rgb = sqrt(mix(color.rgb * color.rgb, fog.rgb * fog.rgb, fog.a));
#endif
    Finish(color.rgb, color.a);
}
#endif
