// A wall of light that thins out towards its top, 1 above its foot, with waves that rise in it. With LINE, a white line
// shows where it stands to players who can't tell its colour from that of the ground.
#include "Frame.glsl"

#ifdef VERTEX
#include "Mesh.glsl"
out vec4 shown;
out float height;
out float wave;

void main() {
    vec3 world = WorldPosition(ToWorld());
    gl_Position = worldToClip * vec4(world, 1);
    shown = vec4(tint.rgb, tint.a * (1. - FogAt(world).a));
    height = position.y;
    wave = world.y * 9. - mod(eye.w * 2.5, TAU);
}

#else
#include "Surface.glsl"
in vec4 shown;
in float height;
in float wave;

void main() {
    float light = shown.a * (1. - height) * (1. - height) * (.8 + .2 * sin(wave));
#ifdef LINE
    float line = step(abs(height - .25), .017);
    Finish(mix(shown.rgb, vec3(1), line), mix(light, shown.a, line));
#else
    Finish(shown.rgb, light);
#endif
}
#endif
