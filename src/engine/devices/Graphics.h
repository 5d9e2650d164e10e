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

/// Every enabled camera, those with targets first, then the overlay: into the window, or off screen. The display calls
/// it for each frame of a window.
void DrawFrame();
/// The same, stretched over all of a target.
void DrawFrameInto(Texture& p_target);
/// The frame as it is now, in the size of the screen.
Pixels TakePicture();

/// For the interface, after all cameras, with the size of the screen: framebuffer and viewport are set, blending is
/// premultiplied, depth and culling are off. It may leave all that changed.
inline JAction<Vector2Int> OnDrawOverlay;

/// Into its target, now, also when it is disabled.
void Render(const Camera& p_camera);
/// What that camera sees now, in any size.
Pixels Photograph(Camera& p_camera, Vector2Int p_size);
/// Stretched over all of a target.
void Copy(Texture& p_from, Texture& p_target);

/// The pixels of a target as they are now, without waiting for the device.
class PixelRequest {
public:
    explicit PixelRequest(Texture& p_target);
    ~PixelRequest();

    bool IsDone() const;
    /// Waits when it is not done.
    Pixels Take() const;

private:
    struct Transfer;
    Vector2Int m_size;
    std::unique_ptr<Transfer> m_transfer;
};
inline Pixels ReadPixels(Texture& p_target) { return PixelRequest(p_target).Take(); }

/// Of the scene in the last frame, with its shadows.
struct FrameStats {
    uint32_t DrawCalls = 0;
    uint64_t Triangles = 0;
};
FrameStats& Stats();

}
