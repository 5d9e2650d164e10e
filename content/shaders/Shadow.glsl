// Draws the shadow map, which holds the distance of things from the sun.
#ifdef VERTEX
#include "Frame.glsl"
#include "Mesh.glsl"
void main() { gl_Position = worldToShadow * vec4(WorldPosition(ToWorld()), 1); }
#else
void main() {}
#endif
