// The clothes of avatars. _BaseColor dyes only parts that have a share of tint, so that a buckle stays brass.
// _VertexShadowStrength makes the baked occlusion darker.
#define DRESSED
#include "Lit.glsl"

#ifdef VERTEX
uniform float _VertexShadowStrength;

void Dress(vec3 n, inout vec3 world, inout vec3 surface, inout float open) {
    surface = color.rgb * mix(vec3(1), _BaseColor.rgb, look.x);
    open = mix(open, open * open, .5 * _VertexShadowStrength);
}
#endif
