// The sky, with the sun in it. Its colour goes from that of the fog at the horizon to _ZenithColor above.
#include "Frame.glsl"

#ifdef VERTEX
uniform vec4 _ZenithColor;
out vec3 direction;
flat out vec3 zenith;

void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4. - 1.;
    gl_Position = vec4(corner, 1, 1);
    direction = viewForward.xyz + viewRight.xyz * viewRight.w * corner.x + viewUp.xyz * viewUp.w * corner.y;
    zenith = ToLinear(_ZenithColor.rgb);
}

#else
in vec3 direction;
flat in vec3 zenith;
out vec4 result;

void main() {
    vec3 ahead = normalize(direction);
    float near = max(dot(ahead, toSun.xyz), 0.), near3 = near * near * near, glow = pow(near, 300.);
    vec3 horizon = mix(fogBelow.rgb, fogAbove.rgb, smoothstep(0., .12, ahead.y));
    vec3 sky = mix(zenith, horizon, exp(-max(ahead.y - .06, 0.) * 4.5));
    result = vec4(ToDisplay(sky + sunLight.rgb * (near3 * near3 * .25 + glow * .5 + smoothstep(.9988, .9992, near) * 4.)), 1);
}
#endif
