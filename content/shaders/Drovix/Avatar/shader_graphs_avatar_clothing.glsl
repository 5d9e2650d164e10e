// What avatars wear: _BaseColor dyes only what has a share of tint, so that a buckle stays brass.
// _VertexShadowStrength deepens the baked occlusion.
#define DRESSED
#include "Lit.glsl"

#ifdef VERTEX
uniform float _VertexShadowStrength;

void Dress(vec3 n, inout vec3 world, inout vec3 surface, inout float open) {
    surface = color.rgb * mix(vec3(1), _BaseColor.rgb, look.x);
    open = mix(open, open * open, .5 * _VertexShadowStrength);
}
#endif
