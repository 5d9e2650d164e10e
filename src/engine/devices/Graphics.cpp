/*
 * Draws frames and single cameras, and reads pictures back. DrawFrameTo does a whole frame: it
 * sorts the cameras, draws each into its own target or the screen, then lets the overlay draw on
 * top. DrawFrame aims it at the window if that takes plain pixels, and otherwise at a shared
 * screen target that is copied over. DrawFrameInto and TakePicture use the same screen target, so
 * each of them replaces what it held. PixelRequest copies pixels into a buffer first and reads
 * them later.
 */
#include "engine/devices/Graphics.h"

#include <algorithm>

#include "engine/devices/CameraDrawer.h"
#include "engine/devices/Display.h"
#include "engine/input/Screen.h"

namespace Drovix::Engine::Graphics {
namespace {

CameraDrawer& Drawer() {
    static CameraDrawer drawer;
    return drawer;
}

Vector2Int ScreenPixels() { return {static_cast<int32_t>(Screen::Width()), static_cast<int32_t>(Screen::Height())}; }

Output OutputOf(Texture& p_target) { return {Gl::Surface::Of(p_target).Framebuffer, p_target.Size()}; }

/// The target that takes the place of the window when there is none.
Texture& ScreenTarget() {
    // Replaced when the size of the screen changes, so a reference to it shouldn't be kept from
    // one frame to the next.
    static std::shared_ptr<Texture> target;
    if (!target || target->Size() != ScreenPixels()) target = Texture::Target(ScreenPixels().X, ScreenPixels().Y);
    return *target;
}

// Switches the scissor off too, since it would limit the clearing that often follows.
void BeginFlat(const Output& p_output) {
    glBindFramebuffer(GL_FRAMEBUFFER, p_output.Framebuffer);
    glViewport(0, 0, p_output.Size.X, p_output.Size.Y);
    for (const GLenum feature : {GL_DEPTH_TEST, GL_CULL_FACE, GL_SCISSOR_TEST, GL_BLEND}) glDisable(feature);
}

void DrawFrameTo(const Output& p_screen) {
    static std::vector<const Camera*> cameras;  // keeps its memory
    cameras.clear();
    Camera::ForEachShown([&](const Camera& p_camera) {
        if (!p_camera.Get().IsOverlay) cameras.push_back(&p_camera);
    });
    const Camera* main = Camera::Main();
    // False sorts before true: cameras with targets come first, so that later ones can show their
    // pictures. Then Order decides, and among equals the main camera is drawn last, on top.
    std::ranges::sort(cameras, {}, [&](const Camera* p_camera) {
        return std::tuple(!p_camera->Get().Target, p_camera->Get().Order, p_camera == main);
    });
    Stats() = {};
    Gl::Name::DeleteEnded();
    BeginFlat(p_screen);
    glClearBufferfv(GL_COLOR, 0, Float4{0.11f, 0.125f, 0.25f, 1}.data());
    for (const Camera* camera : cameras)
        Drawer().Draw(*camera, camera->Get().Target ? OutputOf(*camera->Get().Target) : p_screen);
    // The cameras may have left another framebuffer, viewport or state.
    BeginFlat(p_screen);
    glEnable(GL_BLEND);
    // Colours already contain their alpha: half-transparent white is 0.5 in all four parts, and
    // half of what lies below is added.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    OnDrawOverlay.Invoke(p_screen.Size);
    glDisable(GL_SCISSOR_TEST);
}

/// Drivers may give a window more than was asked for.
struct WindowSurface {
    bool IsSampled = false;  ///< several samples a pixel: the device copies nothing into it
    bool IsLinear = false;   ///< takes light, and turns it into the values of the display

    static const WindowSurface& Get() {
        static const WindowSurface surface = Ask();
        return surface;
    }

private:
    static WindowSurface Ask() {
        GLint samples = 0, encoding = GL_LINEAR;
        // Both questions are about the framebuffer that is bound, and 0 is the window.
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glGetIntegerv(GL_SAMPLES, &samples);
        glGetFramebufferAttachmentParameteriv(GL_FRAMEBUFFER, GL_BACK, GL_FRAMEBUFFER_ATTACHMENT_COLOR_ENCODING,
                                              &encoding);
        return {samples > 1, encoding == GL_SRGB};
    }
};

/// Leaves a margin of so many pixels on each side.
void DrawCopy(Texture& p_from, const Output& p_to, std::string_view p_defines = {}, Vector2Int p_margin = {}) {
    const Gl::Program* program = Gl::Program::Find("Copy", {}, p_defines);
    if (!program) return;
    BeginFlat(p_to);
    // A margin of 240 in a width of 1920 leaves 1440, starting at 240. What lies outside keeps its
    // pixels.
    glViewport(p_margin.X, p_margin.Y, p_to.Size.X - 2 * p_margin.X, p_to.Size.Y - 2 * p_margin.Y);
    program->Use();
    // There are no values of a material, so p_from serves as "_BaseMap".
    program->Apply({}, &p_from);
    Gl::DrawCover();
}

// Divides the alpha out of a colour: 64 at alpha 128 becomes 127. Alpha 0 would divide by zero,
// and a part larger than its alpha ends at 255.
Color32 Unmultiplied(Color32 p_color) {
    if (p_color.A == 255 || p_color.A == 0) return p_color;
    const auto part = [&](uint8_t p_part) { return static_cast<uint8_t>(std::min(p_part * 255 / p_color.A, 255)); };
    return {part(p_color.R), part(p_color.G), part(p_color.B), p_color.A};
}

}

void DrawFrame() {
    if (!Display::IsOpen()) return;
    const Output window{0, ScreenPixels()};
    // The window's surface is asked about only if there is a window. Without one, the frame stays
    // in the screen target.
    const bool isPlain = Display::HasWindow() && !WindowSurface::Get().IsSampled && !WindowSurface::Get().IsLinear;
    DrawFrameTo(isPlain ? window : OutputOf(ScreenTarget()));
    if (Display::HasWindow() && !isPlain)
        DrawCopy(ScreenTarget(), window, WindowSurface::Get().IsLinear ? "#define TO_LINEAR\n" : "");
}

void DrawFrameInto(Texture& p_target) {
    if (!Display::IsOpen()) return;
    DrawFrameTo(OutputOf(ScreenTarget()));
    const Output target = OutputOf(p_target);
    BeginFlat(target);
    glClearBufferfv(GL_COLOR, 0, Float4{0, 0, 0, 1}.data());
    const auto width = static_cast<float>(target.Size.X), height = static_cast<float>(target.Size.Y);
    // A screen of 1920x1080 in 1280x960 is scaled by the smaller ratio, 0.667, to 1280x720. Of the
    // 240 free rows, 120 go above and 120 below.
    const float scale = std::min(width / Screen::Width(), height / Screen::Height());
    // The sides of a video are even numbers, so its shape is never quite that of the screen.
    const auto bar = [](float p_free) { return p_free < 8 ? 0 : static_cast<int32_t>(p_free / 2); };
    DrawCopy(ScreenTarget(), target, {},
             {bar(width - scale * Screen::Width()), bar(height - scale * Screen::Height())});
}

Pixels TakePicture() {
    if (!Display::IsOpen()) return ReadPixels(ScreenTarget());
    DrawFrameTo(OutputOf(ScreenTarget()));
    Pixels picture = ReadPixels(ScreenTarget());
    // A picture of the screen is opaque, whatever alpha the drawing left in the target.
    for (Color32& color : picture.Values) color.A = 255;
    return picture;
}

void Render(const Camera& p_camera) {
    if (!Display::IsOpen() || !p_camera.Get().Target) return;
    Gl::Name::DeleteEnded();
    Drawer().Draw(p_camera, OutputOf(*p_camera.Get().Target));
}

// Lends the camera a target and a full viewport, draws, and gives it its old settings back. The
// local pointer keeps the target alive until it is read.
Pixels Photograph(Camera& p_camera, Vector2Int p_size) {
    const CameraSettings before = p_camera.Get();
    const auto target = Texture::Target(p_size.X, p_size.Y);
    p_camera.Change([&](CameraSettings& p_settings) {
        p_settings.Target = target;
        p_settings.Viewport = {0, 0, 1, 1};
    });
    Render(p_camera);
    p_camera.Set(before);
    return ReadPixels(*target);
}

void Copy(Texture& p_from, Texture& p_target) {
    if (Display::IsOpen()) DrawCopy(p_from, OutputOf(p_target));
}

struct PixelRequest::Transfer {
    // The fence has no owner of its own, unlike the buffer. A null fence is ignored.
    ~Transfer() { glDeleteSync(Fence); }
    Gl::Name Buffer{Gl::EKind::Buffer};
    GLsizeiptr Bytes = 0;
    GLsync Fence = nullptr;
};

PixelRequest::PixelRequest(Texture& p_target) : m_size(p_target.Size()) {
    if (!Display::IsOpen() || !p_target.IsTarget()) return;
    m_transfer = std::make_unique<Transfer>();
    // Widened before multiplying, at 4 bytes a pixel.
    m_transfer->Bytes = GLsizeiptr{m_size.X} * m_size.Y * 4;
    glBindFramebuffer(GL_FRAMEBUFFER, OutputOf(p_target).Framebuffer);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, m_transfer->Buffer);
    glBufferData(GL_PIXEL_PACK_BUFFER, m_transfer->Bytes, nullptr, GL_STREAM_READ);
    // With a pack buffer bound, the null is an offset into it, and the call returns without
    // waiting for the pixels.
    glReadPixels(0, 0, m_size.X, m_size.Y, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    // Left bound, it would turn the pointer of any later glReadPixels into an offset.
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    m_transfer->Fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

// Stands here because the header doesn't know Transfer, which unique_ptr needs complete to delete
// it.
PixelRequest::~PixelRequest() = default;

bool PixelRequest::IsDone() const {
    // Asks without waiting. The flush sends the fence to the device, or it might never be reached.
    // A failed wait counts as done, so nobody polls forever.
    return !m_transfer || glClientWaitSync(m_transfer->Fence, GL_SYNC_FLUSH_COMMANDS_BIT, 0) != GL_TIMEOUT_EXPIRED;
}

Pixels PixelRequest::Take() const {
    Pixels picture(m_size.X, m_size.Y);
    if (!m_transfer) return picture;
    glBindBuffer(GL_PIXEL_PACK_BUFFER, m_transfer->Buffer);
    // Mapping waits until the device has written the buffer.
    const auto* next =
        static_cast<const Color32*>(glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, m_transfer->Bytes, GL_MAP_READ_BIT));
    // The device starts with the bottom row: at a height of 3, rows fill in the order 2, 1, 0. If
    // mapping fails, the picture stays as it was made.
    for (int32_t row = m_size.Y - 1; next && row >= 0; --row)
        for (int32_t x = 0; x < m_size.X; ++x) picture.At(x, row) = Unmultiplied(*next++);
    glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    return picture;
}

FrameStats& Stats() {
    static FrameStats stats;
    return stats;
}

}
