/*
 * Manages OpenGL objects and the device's copies of textures. A Name owns one object, and its end
 * only puts it on a shared list, which DeleteEnded empties later. TextureOf creates a picture's
 * copy at first use and afterwards sends only the changed parts; for a target, it hands out the
 * colour texture of a Surface. Binding is a side effect of most functions here, but
 * Surface::Resize restores the framebuffer for drawing.
 */
#include "engine/devices/Gl.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <span>

namespace Drovix::Engine::Gl {
namespace {

struct Ended {
    std::mutex Mutex;
    std::vector<std::pair<EKind, GLuint>> Names;

    /// The list is never destroyed: static meshes and textures still use it when the program ends.
    static Ended& Instance() {
        static auto& ended = *new Ended;
        return ended;
    }
};

struct Uploaded {
    Name Texture;
    Vector2Int Size;
};

void SetSampling(const Sampling& p_sampling) {
    const GLint larger = p_sampling.IsSmooth ? GL_LINEAR : GL_NEAREST;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, larger);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, p_sampling.HasMipmaps ? GL_LINEAR_MIPMAP_LINEAR : larger);
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, axis, p_sampling.Repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE);
}

/// The size of a texture can't change afterwards. In return, the driver needn't guess how many mipmaps will come.
void Allocate(Vector2Int p_size, const Sampling& p_sampling) {
    const auto longest = static_cast<uint32_t>(std::max(p_size.X, p_size.Y));
    // The bit width is the number of levels down to a single pixel: 256 and 300 both give 9.
    glTexStorage2D(GL_TEXTURE_2D, p_sampling.HasMipmaps ? std::bit_width(longest) : 1, GL_RGBA8, p_size.X, p_size.Y);
    SetSampling(p_sampling);
}

/// Filtering mixes neighbouring pixels: without the multiplication by alpha, invisible ones would colour the edges.
Color32 Weigh(Color32 p_color) {
    // Adding 127 rounds to the nearest value: 3 at an alpha of 128 is about 1.5 and becomes 2,
    // where plain division would give 1.
    const auto weigh = [&](uint8_t p_value) { return static_cast<uint8_t>((p_value * p_color.A + 127) / 255); };
    return p_color.A == 255 ? p_color : Color32{weigh(p_color.R), weigh(p_color.G), weigh(p_color.B), p_color.A};
}

void Upload(const Texture::Part& p_part, int32_t p_height) {
    const Pixels& picture = *p_part.Picture;
    // To get new memory for a whole picture would take longer than all other steps.
    constexpr int32_t PIXELS_AT_ONCE = 1 << 14;
    // A picture 1024 pixels wide goes in bands of 16 rows. One wider than 16384 still gets a row
    // at a time, and a width of 0 doesn't divide by zero.
    const int32_t rowsAtOnce = std::max(PIXELS_AT_ONCE / std::max(picture.Width, 1), 1);
    const auto width = static_cast<size_t>(picture.Width);
    std::vector<Color32> values(width * std::min(rowsAtOnce, picture.Height));
    for (int32_t end = picture.Height; end > 0; end -= rowsAtOnce) {
        const int32_t first = std::max(end - rowsAtOnce, 0);
        auto value = values.begin();
        // Rows are copied in reverse, because pictures start at the top and OpenGL's textures at
        // the bottom. With 10 rows at Row 20 of a texture 100 high, the band starts at 100 - 20 -
        // 10 = 70, and the picture's first row lands in 79.
        for (int32_t row = end - 1; row >= first; --row)
            value = std::ranges::transform(std::span(picture.Values).subspan(row * width, width), value, Weigh).out;
        glTexSubImage2D(GL_TEXTURE_2D, 0, p_part.X, p_height - p_part.Row - end, picture.Width, end - first, GL_RGBA,
                        GL_UNSIGNED_BYTE, values.data());
    }
}

template <class T>
T& CopyOnDevice(const Texture& p_texture) {
    // The stored pointer doesn't tell its type, so a texture must keep to one T: Surface for
    // targets, Uploaded for others.
    if (!p_texture.OnDevice.Value) p_texture.OnDevice.Value = std::make_shared<T>();
    return *static_cast<T*>(p_texture.OnDevice.Value.get());
}

// Attaches to the framebuffer that is bound, so the caller binds that first. A sample count of 0
// asks for plain storage.
Name Renderbuffer(GLenum p_attachment, GLenum p_format, Vector2Int p_size, int32_t p_samples) {
    Name name(EKind::Renderbuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, name);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, p_samples > 1 ? p_samples : 0, p_format, p_size.X, p_size.Y);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, p_attachment, GL_RENDERBUFFER, name);
    return name;
}

}

Name::Name(EKind p_kind) : m_kind(p_kind) {
    // The kind is the index, so this array and the one in DeleteEnded must follow the order of
    // EKind.
    const std::array make{glGenBuffers, glGenTextures, glGenVertexArrays, glGenFramebuffers, glGenRenderbuffers};
    make[static_cast<size_t>(p_kind)](1, &m_name);
}

// Deletes nothing itself: a name may end on a thread without the OpenGL context, where the call
// would not work.
Name::~Name() {
    if (m_name == 0) return;
    const std::lock_guard lock(Ended::Instance().Mutex);
    Ended::Instance().Names.emplace_back(m_kind, m_name);
}

// Needs the thread that has the context. The lock keeps names that end meanwhile from being lost
// in the clearing.
void Name::DeleteEnded() {
    const std::lock_guard lock(Ended::Instance().Mutex);
    const std::array remove{glDeleteBuffers, glDeleteTextures, glDeleteVertexArrays, glDeleteFramebuffers,
                            glDeleteRenderbuffers};
    for (const auto& [kind, name] : Ended::Instance().Names) remove[static_cast<size_t>(kind)](1, &name);
    Ended::Instance().Names.clear();
}

void Attribute(GLuint p_location, GLint p_count, GLenum p_type, size_t p_stride, size_t p_offset, GLuint p_divisor) {
    glEnableVertexAttribArray(p_location);
    // Reads from the bound array buffer, and the offset counts bytes in it. Types other than float
    // are normalised: an unsigned byte of 255 arrives as 1.
    glVertexAttribPointer(p_location, p_count, p_type, p_type != GL_FLOAT, static_cast<GLsizei>(p_stride),
                          reinterpret_cast<const void*>(p_offset));
    // 0 moves on with each vertex, 1 with each instance.
    glVertexAttribDivisor(p_location, p_divisor);
}

GLuint TextureOf(Texture* p_texture) {
    // These two have mipmaps, like most pictures. Otherwise a driver that compiles would need another program for them.
    static Texture white(Pixels(4, 4, {})), awaited(Pixels(4, 4));
    // Null gives the white texture, and one that has no size yet gives the awaited one, so callers
    // get something to bind in both cases.
    Texture& texture = !p_texture ? white : p_texture->Size().X > 0 ? *p_texture : awaited;
    if (texture.IsTarget()) {
        glBindTexture(GL_TEXTURE_2D, Surface::Of(texture).Color);
        return Surface::Of(texture).Color;
    }
    Uploaded& uploaded = CopyOnDevice<Uploaded>(texture);
    const bool isNew = uploaded.Size != texture.Size();
    // Storage from glTexStorage2D can't be resized, so another size needs another texture.
    if (isNew) uploaded = {Name(EKind::Texture), texture.Size()};
    glBindTexture(GL_TEXTURE_2D, uploaded.Texture);
    if (isNew) Allocate(uploaded.Size, texture.GetSampling());
    const std::vector<Texture::Part> changed = texture.TakeChangedParts();
    for (const Texture::Part& part : changed) Upload(part, uploaded.Size.Y);
    // Upload writes only the largest level. The smaller ones are made from it once, after the last
    // part.
    if (!changed.empty() && texture.GetSampling().HasMipmaps) glGenerateMipmap(GL_TEXTURE_2D);
    return uploaded.Texture;
}

void Surface::Resize(Vector2Int p_size, int32_t p_samples, bool p_hasDepth) {
    if (p_size == Size && p_samples == Samples && p_hasDepth == HasDepth) return;
    Size = p_size;
    // Keeps the number asked for, not the limited one. On a device with at most 4 samples, a
    // request for 8 would otherwise look like a change in every frame.
    Samples = p_samples;
    HasDepth = p_hasDepth;
    // A target may be resized in the middle of a picture, when something first shows it.
    GLint drawnTo = 0, mostSamples = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &drawnTo);
    glGetIntegerv(GL_MAX_SAMPLES, &mostSamples);
    const int32_t samples = std::min(p_samples, mostSamples);
    Framebuffer = Name(EKind::Framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, Framebuffer);
    if (p_samples > 1) {
        Color = Renderbuffer(GL_COLOR_ATTACHMENT0, GL_RGBA8, Size, samples);
    } else {
        Color = Name(EKind::Texture);
        glBindTexture(GL_TEXTURE_2D, Color);
        Allocate(Size, {.HasMipmaps = false});
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, Color, 0);
    }
    Depth = HasDepth ? Renderbuffer(GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH24_STENCIL8, Size, samples) : Name();
    const bool wasClipping = glIsEnabled(GL_SCISSOR_TEST);
    // Clearing obeys the scissor, and new storage has undefined contents, so a leftover scissor
    // would leave garbage around the cleared part.
    glDisable(GL_SCISSOR_TEST);
    glClearBufferfv(GL_COLOR, 0, Float4{}.data());
    if (wasClipping) glEnable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_FRAMEBUFFER, drawnTo);
}

Surface& Surface::Of(Texture& p_target) {
    Surface& surface = CopyOnDevice<Surface>(p_target);
    // Follows a target that has changed its size. Otherwise Resize returns at once and the picture
    // stays.
    surface.Resize(p_target.Size());
    return surface;
}

void DrawCover() {
    // An empty vertex array keeps the attributes of earlier draw calls out. The vertex shader must
    // work out the three corners from the vertex's number.
    static const Name noAttributes(EKind::VertexArray);
    glBindVertexArray(noAttributes);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

}
