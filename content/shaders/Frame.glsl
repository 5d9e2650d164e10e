// The values of the present picture, for all shaders. These colours are in linear light.
layout(std140) uniform Frame {
    mat4 worldToClip;
    mat4 worldToShadow;
    vec4 eye;        // w: seconds
    vec4 viewRight;  // w: half the width that the camera sees at a distance of 1
    vec4 viewUp;     // w: half that height
    vec4 viewForward;
    vec4 toSun;      // w: how far a surface is lifted out of its own shadow
    vec4 sunLight;   // w: the width of a texel of the shadow map, which is 1 wide
    vec4 ambientSky;
    vec4 ambientEquator;
    vec4 ambientGround;
    vec4 fogAbove;   // also the colour of the horizon
    vec4 fogBelow;
    vec4 fogRanges;  // where it starts, 1 / its depth; the height where it starts to thin, 1 / the height that takes
};

const float TAU = 6.2831853;

// There is only gamma and no tone curve, so that the palette looks as it was made.
vec3 ToDisplay(vec3 light) { return pow(light, vec3(1. / 2.2)); }
vec3 ToLinear(vec3 color) { return pow(color, vec3(2.2)); }

// The fog between the eye and a place: its colour, and how much it hides. High things like peaks and clouds have less
// fog.
vec4 FogAt(vec3 world) {
    float height = smoothstep(0., 1., (world.y - fogRanges.z) * fogRanges.w);
    float depth = clamp((distance(eye.xyz, world) - fogRanges.x) * fogRanges.y, 0., 1.);
    return vec4(mix(fogBelow.rgb, fogAbove.rgb, height), depth * mix(1., .25, height));
}
