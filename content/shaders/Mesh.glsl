// The vertex stage of all shaders that draw meshes or quads.
layout(location = 0) in vec3 position;
layout(location = 1) in vec4 normalAndOpenness;  // the openness is baked occlusion
layout(location = 2) in vec2 uv;
layout(location = 3) in vec4 color;
layout(location = 4) in vec4 look;  // shares of tint, glow, gloss and wind
layout(location = 8) in mat3x4 pose;  // the rows of the matrix
layout(location = 11) in vec4 tint;

uniform float _WindTime;
uniform float _WindAmplitude;

#ifdef SKIN
layout(location = 6) in vec4 boneNumbers;
layout(location = 7) in vec4 boneWeights;
uniform vec4 bones[192];

mat3x4 Bone(float number) {
    int row = 3 * int(number * 255. + .5);
    return mat3x4(bones[row], bones[row + 1], bones[row + 2]);
}
mat3x4 Bent() {
    mat3x4 rows = Bone(boneNumbers.x) * boneWeights.x + Bone(boneNumbers.y) * boneWeights.y;
#ifdef FOUR_BONES
    rows += Bone(boneNumbers.z) * boneWeights.z + Bone(boneNumbers.w) * boneWeights.w;
#endif
    return rows;
}
#else
mat3x4 Bent() { return pose; }
#endif

#ifdef FADING
flat out float shownShare;
#endif
mat3x4 ToWorld() {
#ifdef FADING
    shownShare = tint.a;
#endif
    return Bent();
}

vec3 WorldPosition(mat3x4 toWorld) {
    vec3 world = vec4(position, 1) * toWorld;
    world.x += look.w * _WindAmplitude * sin(_WindTime * TAU + world.x * .4 + world.z * .3);
    return world;
}

// The cofactors give the right normal even when the axes have different scales.
vec3 WorldNormal(mat3x4 toWorld) {
    vec3 x = toWorld[0].xyz, y = toWorld[1].xyz, z = toWorld[2].xyz, yz = cross(y, z);
    return normalize(normalAndOpenness.xyz * mat3(yz, cross(z, x), cross(x, y))) * sign(dot(x, yz));
}
