// Multiplies a graphic of the interface by a gradient from left to right. GradientUtil sets the values.
#define PAINTED
#include "Ui.glsl"
#ifdef FRAGMENT
uniform vec4 _GradientStartColor, _GradientEndColor;
uniform float _GradientStartPosition, _GradientEndPosition;

vec4 Paint(vec4 color, vec2 at) {
    float way = (at.x - _GradientStartPosition) / max(_GradientEndPosition - _GradientStartPosition, 1e-4);
    vec4 tint = mix(_GradientStartColor, _GradientEndColor, clamp(way, 0., 1.));
    return color * vec4(tint.rgb, 1) * tint.a;
}
#endif
