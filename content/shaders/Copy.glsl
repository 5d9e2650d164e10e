// Draws _BaseMap over the whole viewport.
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
void main() { result = texture(_BaseMap, mapAt); }
#endif
