// Draws the whole interface: shapes, sprites and letters (engine/ui/drawing/UiMesh.h). Colours keep the display's
// gamma.
//
// The shader of a material for the interface defines PAINTED, includes this file, and has in its fragment stage
//     vec4 Paint(vec4 color, vec2 at)
// which gets the colour, multiplied by its alpha, and the place in the picture from 0 to 1, and gives such a colour.
#ifdef VERTEX
#define PASS out
#else
#define PASS in
#endif
PASS vec2 mapAt;
PASS vec2 fromCenter;
PASS vec4 fill;
flat PASS vec4 edge;
flat PASS vec4 shape;  // radius, softness, border, lip
flat PASS vec3 sizeAndPaint;
#ifdef MASKED
PASS vec2 inMask;
#endif

#ifdef VERTEX
layout(location = 0) in vec3 position;
layout(location = 1) in vec2 uv;
layout(location = 2) in vec4 fillColor;
layout(location = 3) in vec4 edgeColor;
layout(location = 4) in vec4 box;
layout(location = 5) in vec4 measures;
layout(location = 6) in float paint;
uniform mat4 worldToClip, worldToMask;

void main() {
    gl_Position = worldToClip * vec4(position, 1);
    mapAt = uv;
    fromCenter = box.xy;
    fill = vec4(fillColor.rgb, 1) * fillColor.a;
    edge = vec4(edgeColor.rgb, 1) * edgeColor.a;
    shape = measures;
    sizeAndPaint = vec3(box.zw, round(paint * 255.));
#ifdef MASKED
    inMask = (worldToMask * vec4(position, 1)).xy;
#endif
}
#else
const float SHAPE = 0., SILHOUETTE = 2., LETTER = 3.;
uniform sampler2D _BaseMap;
uniform vec3 mask;  // half its size, radius
uniform vec4 shown;
out vec4 result;

#ifdef PAINTED
vec4 Paint(vec4 color, vec2 at);
#endif

float Outside(vec2 at, vec2 halfSize, float radius) {
    radius = clamp(radius, 0., min(halfSize.x, halfSize.y));
    vec2 beyond = abs(at) - halfSize + radius;
    return length(max(beyond, 0.)) + min(max(beyond.x, beyond.y), 0.) - radius;
}
float PixelOf(vec2 at) { return max(length(vec4(dFdx(at), dFdy(at))) * .7071, 1e-6); }
float Cover(float outside, float rim) { return clamp(.5 - outside / rim, 0., 1.); }

void main() {
    float paint = sizeAndPaint.z, border = shape.z, pixel = PixelOf(fromCenter);
    vec4 texel = texture(_BaseMap, mapAt);
    vec4 color = fill * (paint == SHAPE || paint == LETTER ? vec4(1) : paint == SILHOUETTE ? texel.aaaa : texel);
#ifdef PAINTED
    color = Paint(color, (mapAt - shown.xy) / shown.zw);
#endif
    float outside = Outside(fromCenter, sizeAndPaint.xy, shape.x);
    if (paint == LETTER) {
        outside = (.5 - texel.a) * border - shape.x;
        pixel = min(pixel, border - 2. * shape.x);  // otherwise letters far away would have a grey square behind them
    } else if (border < 0.) {
        outside = max(outside, border - outside);
    } else if (border > 0.) {
        vec2 lip = vec2(0, shape.w / 2.);
        color = mix(edge, color, Cover(Outside(fromCenter - lip, sizeAndPaint.xy - border - lip, shape.x - border), pixel));
    }
    float cover = Cover(outside, max(shape.y, pixel));
    result = color * (shape.y > pixel ? smoothstep(0., 1., cover) : cover);
#ifdef MASKED
    result *= Cover(Outside(inMask, mask.xy, mask.z), PixelOf(inMask));
#endif
}
#endif
