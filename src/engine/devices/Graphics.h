// Pictures of what the cameras see. Without an open display (Display.h) nothing is drawn, and what is read back is
// transparent. Main thread only.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/JAction.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {
class Camera;
class Texture;
}

namespace Drovix::Engine::Graphics {

/// Draws every enabled camera, first those with targets, and then the overlay, into the window or off screen. The
/// display calls it for each frame of a window.
void DrawFrame();
/// Draws the same frame as large as it fits into a target, between black bars.
void DrawFrameInto(Texture& p_target);
/// Draws the frame as it is now, in the size of the screen.
Pixels TakePicture();

/// Raised after all cameras with the size of the screen, so that the interface draws itself. Framebuffer and viewport
/// are set, blending is premultiplied, depth and culling are off. Listeners may leave all that changed.
inline JAction<Vector2Int> OnDrawOverlay;

/// Draws the camera into its target at once, even if it is disabled.
void Render(const Camera& p_camera);
/// Draws what the camera sees now, in any size.
Pixels Photograph(Camera& p_camera, Vector2Int p_size);
/// Copies a picture, stretched over all of the target.
void Copy(Texture& p_from, Texture& p_target);

/// The pixels of a target as they are now, without waiting for the device.
class PixelRequest {
public:
    explicit PixelRequest(Texture& p_target);
    ~PixelRequest();

    bool IsDone() const;
    /// Waits until the pixels are there.
    Pixels Take() const;

private:
    struct Transfer;
    Vector2Int m_size;
    std::unique_ptr<Transfer> m_transfer;
};
inline Pixels ReadPixels(Texture& p_target) { return PixelRequest(p_target).Take(); }

/// The cost of the scene in the last frame, with its shadows.
struct FrameStats {
    uint32_t DrawCalls = 0;
    uint64_t Triangles = 0;
};
FrameStats& Stats();

}
