// Draws _BaseMap over the whole viewport. With TO_LINEAR, the device turns light into the display's values once more, as
// some do in their windows; the shader undoes that.
#ifdef VERTEX
out vec2 mapAt;
void main() {
    mapAt = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.;
    gl_Position = vec4(mapAt * 2. - 1., 0, 1);
}
#else
uniform sampler2D _BaseMap;
in vec2 mapAt;
out vec4 result;
void main() {
    result = texture(_BaseMap, mapAt);
#ifdef TO_LINEAR
    vec3 dark = result.rgb / 12.92, bright = pow((result.rgb + .055) / 1.055, vec3(2.4));
    result.rgb = mix(bright, dark, lessThanEqual(result.rgb, vec3(.04045)));
#endif
}
#endif
