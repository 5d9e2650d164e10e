// A thin layer over OpenGL ES 3.0, for source files that draw. Main thread only, and only while a display is open: its
// context then stays until the process ends.
#pragma once
#include <epoxy/gl.h>

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/render/Material.h"

namespace Drovix::Engine::Gl {

enum class EKind : uint8_t { Buffer, Texture, VertexArray, Framebuffer, Renderbuffer };

/// Owns an object of the graphics device. A Name may be destroyed on any thread: the object is deleted before the next
/// picture.
class Name {
public:
    Name() = default;
    explicit Name(EKind p_kind);
    ~Name();
    Name(Name&& p_other) noexcept { *this = std::move(p_other); }
    Name& operator=(Name&& p_other) noexcept {
        std::swap(m_kind, p_other.m_kind);
        std::swap(m_name, p_other.m_name);
        return *this;
    }
    operator GLuint() const { return m_name; }

    static void DeleteEnded();

private:
    EKind m_kind = EKind::Buffer;
    GLuint m_name = 0;
};

/// Fills a buffer with these values, and leaves it bound.
template <class T>
void Fill(GLenum p_target, GLuint p_buffer, const std::vector<T>& p_values, GLenum p_usage = GL_STREAM_DRAW) {
    glBindBuffer(p_target, p_buffer);
    glBufferData(p_target, static_cast<GLsizeiptr>(p_values.size() * sizeof(T)), p_values.data(), p_usage);
}

/// Adds an attribute to the bound vertex array, from the bound buffer. Bytes arrive as 0 to 1.
void Attribute(GLuint p_location, GLint p_count, GLenum p_type, size_t p_stride, size_t p_offset, GLuint p_divisor = 0);

/// A shader program from content/shaders. One file holds both stages: VERTEX is defined for one, FRAGMENT for the
/// other. Version and precision are put before it; `#include "Other.glsl"` works.
class Program {
public:
    /// Builds the program at the first call. Null, and one error in the log, when its file is broken. p_defines is text
    /// that is put before the file: "#define SKIN\n".
    static const Program* Find(std::string_view p_shader, std::span<const std::string> p_keywords = {},
                               std::string_view p_defines = {});

    /// True when the shader draws shadows, so that it has variants for SHADOW_TAPS.
    static bool TakesShadows(const std::string& p_shader);
    /// Where the processor draws into a window, high presets take the cheaper shadows too. Each program takes the
    /// driver a megabyte of memory.
    static int32_t ShadowTaps(int32_t p_wanted);

    /// The line that names it and its variant: see Shaders.h.
    std::string ToText() const;
    static const std::deque<Program>& All();

    GLuint Name() const { return m_name; }
    void Use() const { glUseProgram(m_name); }
    /// Uses the program, and sets each uniform whose name starts with "_" from the values, or else from the shader
    /// globals. Textures take the units from p_firstUnit up; p_map is the "_BaseMap" when the values have none.
    void Apply(const ShaderValues& p_values, Texture* p_map = nullptr, GLint p_firstUnit = 0) const;

    static constexpr GLint SHADOW_UNIT = 15;  ///< belongs to the uniform "shadowMap"
    /// The uniforms that no material sets. A program ignores values for those that it doesn't have.
    struct Locations {
        GLint Bones = -1;
        GLint WorldToClip = -1, Shown = -1;  ///< of the interface
        GLint WorldToMask = -1, Mask = -1;
    };
    const Locations& At() const { return m_at; }

private:
    struct Uniform {
        std::string Name;
        GLint Location = 0;
        GLenum Type = 0;
        GLint Count = 0;
    };
    void Build(const std::string& p_source);
    /// -1 when the program doesn't use it.
    GLint Location(std::string_view p_uniform) const;
    static void SetNumbers(const Uniform& p_uniform, const ShaderValues::Value* p_value);

    std::string m_shader;
    std::vector<std::string> m_keywords;
    std::string m_defines;
    GLuint m_name = 0;
    std::vector<Uniform> m_uniforms;  // those of materials
    std::vector<Uniform> m_others;
    Locations m_at;
    // The uniforms keep these values while other programs are used.
    mutable bool m_isSet = false;
    mutable uint64_t m_values = 0, m_globals = 0;
};

/// Uploads what has changed in the texture, and leaves it bound to the active unit. Colours are multiplied by their
/// alpha. A texture that is still loading is transparent; null is white.
GLuint TextureOf(Texture* p_texture);

/// Something to draw into: colour, depth and stencil.
class Surface {
public:
    /// With one sample, the colour is a texture. Without depth, finished pictures can be copied into it. Does nothing
    /// when all is right already.
    void Resize(Vector2Int p_size, int32_t p_samples = 1, bool p_hasDepth = true);
    void Free() {
        if (Samples > 0) *this = {};
    }
    /// The surface of a Texture::Target.
    static Surface& Of(Texture& p_target);

    Vector2Int Size;
    int32_t Samples = 0;
    bool HasDepth = false;
    Name Framebuffer, Color, Depth;
};

/// A triangle that covers the viewport; the shader makes its corners of gl_VertexID.
void DrawCover();

}
