// A chart in the interface: shows a history of values on a plain shape, with the newest at the right edge. Chart sets
// the values.
#define PAINTED
#include "Ui.glsl"
#ifdef FRAGMENT
const int COUNT = 128;
uniform float _Values[COUNT];  // the newest first
uniform vec4 _Color00, _Color01, _Color02, _MinMaxValue;
uniform float _BorderOnly, _OneColor, _Line;

float Height(float age) {
    float value = _Values[clamp(int(age), 0, COUNT - 1)];
    return clamp((value - _MinMaxValue.x) / (_MinMaxValue.y - _MinMaxValue.x), 0., 1.);
}

vec4 Paint(vec4 color, vec2 unused) {
    vec2 at = fromCenter / sizeAndPaint.xy * .5 + .5;
    float age = (1. - at.x) * float(COUNT), thickness = 1. / sizeAndPaint.y;
    float height = _Line > 0. ? mix(Height(age), Height(age + 1.), fract(age)) : Height(age);
    vec3 tint = height < .5 ? mix(_Color00.rgb, _Color01.rgb, height * 2.) : mix(_Color01.rgb, _Color02.rgb, height * 2. - 1.);
    if (_OneColor > 0.) tint = _Color00.rgb;
    float rim = clamp(1.5 - abs(at.y - height) / thickness, 0., 1.);
    float below = at.y < height && _BorderOnly == 0. ? (_Line > 0. ? .3 : .7) : 0.;
    return mix(color, vec4(tint, 1) * color.a, max(rim, below));
}
#endif
