// The fragment stage of all shaders that draw meshes or quads.
out vec4 result;

#ifdef SHADOW_TAPS
uniform highp sampler2DShadow shadowMap;

float Sunlit(vec3 at) {
#if SHADOW_TAPS == 1
    float lit = texture(shadowMap, at);
#else
    vec3 a = vec3(1, .4, 0) * sunLight.w, b = vec3(-.4, 1, 0) * sunLight.w;
    float lit = .25 * (texture(shadowMap, at + a) + texture(shadowMap, at - a) + texture(shadowMap, at + b) +
                       texture(shadowMap, at - b));
#endif
    vec3 offset = abs(at - .5);
    return mix(lit, 1., smoothstep(.44, .5, max(max(offset.x, offset.y), offset.z)));
}
#endif

// The colour has the display's gamma and is not multiplied by its alpha.
void Finish(vec3 color, float alpha) {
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
