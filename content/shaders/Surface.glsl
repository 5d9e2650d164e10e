// The fragment stage of all shaders that draw meshes or quads.
out vec4 result;

#ifdef FADING
flat in float shownShare;

// Spreads the pixels of a share evenly. With a negative share, it takes all others: two versions of a thing can then go
// over into each other without gaps.
bool IsShown() {
    float rank = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(.06711056, .00583715))));
    return shownShare < 0. ? rank >= -shownShare : rank < shownShare;
}
#endif

// The colour has the display's gamma and is not multiplied by its alpha.
void Finish(vec3 color, float alpha) {
#ifdef FADING
    if (!IsShown()) discard;
#endif
#ifdef CUT_OUT
    if (alpha < .5) discard;
#endif
#if defined(ADDITIVE)
    result = vec4(color * alpha, 0);
#elif defined(TRANSPARENT)
    result = vec4(min(color, 1.) * alpha, alpha);
#else
    result = vec4(color, 1);
#endif
}

// Textures are multiplied by their alpha.
vec4 Unmultiplied(vec4 texel) { return vec4(texel.rgb / max(texel.a, .001), texel.a); }
