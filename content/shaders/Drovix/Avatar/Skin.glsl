// The body of an avatar, with brows, lips and hair painted on the head. Their pictures are masks: red becomes the
// colour of the body part, green becomes white, and black becomes dark. A missing picture reads as white, so areas with
// blue aren't painted.
//
// The pictures cover a square of half a metre around the head, seen from the front. Only the picture of the hair is
// laid around the head: its left edge is at the nose, its right edge at the back of the neck.
#define DRESSED
#define PAINTED
#define MAP
#include "Lit.glsl"

BETWEEN vec3 onHead;
BETWEEN vec3 bare;

#ifdef VERTEX
uniform float _Arms, _Legs, _Feet, _Chest, _Hips;

// Skin below clothes is moved inwards, so that it can't show through them in any pose. The numbers are those of
// AvatarBody.
float Covered() {
    float y = position.y;
    if (y > 1.385) return 0.;
    if (abs(position.x) > .19 && y > .7) return float(y > mix(1.4, .9, _Arms));
    return y > 1. ? _Chest : y > .8 ? _Hips : y > .2 ? float(y > mix(.8, .19, _Legs)) : _Feet;
}

void Dress(vec3 n, inout vec3 world, inout vec3 surface, inout float open) {
    world -= n * .02 * Covered();
    onHead = (position - vec3(0, 1.61, 0)) * 2.;
    bare = color.rgb * mix(vec3(1), _BaseColor.rgb, look.x);
    surface = vec3(1);
}

#else
uniform sampler2D _HeadMap, _BrowsMap, _LipsMap, _BeardMap, _HairMap;
uniform float _Frown;  // 1 turns the corners of the mouth down
uniform vec4 _BrowsColor, _LipsColor, _BeardColor, _HairColor;

vec3 Over(vec3 below, vec4 mask, vec3 dye) {
    vec3 paint = mask.r * dye + mask.g + (mask.a - mask.r - mask.g) * vec3(.36, .11, .18);
    return mask.b > .5 ? below : below * (1. - mask.a) + paint;
}

vec4 Paint() {
    vec2 front = vec2(.5 - onHead.x, .5 + onHead.y), around = vec2(atan(abs(onHead.x), onHead.z) * 2. / TAU, front.y);
    vec3 face = Over(bare, texture(_HeadMap, front), bare * vec3(.98, .62, .6));
    face = Over(face, texture(_BeardMap, front), _BeardColor.rgb);
    vec2 mouth = vec2(front.x, mix(front.y, .46 - front.y, _Frown));
    face = Over(face, texture(_LipsMap, mouth), _LipsColor.rgb);
    face = Over(face, texture(_BrowsMap, front), _BrowsColor.rgb);
    vec3 head = Over(onHead.z > 0. ? face : bare, texture(_HairMap, around), _HairColor.rgb);
    return vec4(onHead.y > -.43 ? head : bare, 1);
}
#endif
