// Cameras look along the forward axis of their object. Everything except drawing works without a device.
#pragma once
#include <array>
#include <memory>
#include <vector>

#include "engine/Values.h"
#include "engine/render/Enlisted.h"
#include "engine/render/Matrix4.h"

namespace Drovix::Engine {

class Camera;
class Texture;

enum class EBackground : uint8_t { Sky, Color };
VALUES(EBackground, Sky, Color)

struct CameraSettings {
    float FieldOfView = 55;      ///< degrees from bottom to top
    float OrthographicSize = 0;  ///< above 0: no perspective; the camera sees so many metres above and below its axis
    float Near = 0.1f;
    float Far = 400;
    Rect Viewport{0, 0, 1, 1};  ///< fractions of the screen or of its target, from the bottom left
    LayerMask CullingMask{-1};
    std::array<float, 32> LayerCullDistances{};  ///< 0: as far as the camera sees
    bool CullsSpherically = false;               ///< LayerCullDistances count from the camera, not along its axis
    EBackground Background = EBackground::Sky;
    Color BackgroundColor;  ///< may be transparent in a target
    bool HasShadows = true;
    bool HasFog = true;
    int32_t Order = 0;  ///< cameras with a higher order are drawn later
    /// An overlay is drawn only as part of another camera's stack: over that camera's picture, in its viewport, in
    /// front of everything.
    bool IsOverlay = false;
    std::vector<Ref<Camera>> Stack;
    std::shared_ptr<Texture> Target;  ///< a Texture::Target; without one, the screen
};
FIELDS(CameraSettings, FieldOfView, OrthographicSize, Near, Far, Viewport, CullingMask, LayerCullDistances,
       CullsSpherically, Background, BackgroundColor, HasShadows, HasFog, Order, IsOverlay, Stack, Target)

struct CameraRay {
    Vector3 Origin;     ///< lies on the near plane
    Vector3 Direction;  ///< of length 1
};

/// A camera draws in each frame while it is enabled. Graphics::Render draws any camera at once.
class Camera final : public ComponentWith<CameraSettings, Enlisted<Camera>> {
public:
    using ComponentWith::ComponentWith;

    /// The enabled camera that is drawn last to the screen, without counting overlays, or null.
    static Camera* Main();

    /// camera.Change([](CameraSettings& p_settings) { p_settings.FieldOfView = 40; })
    void Change(auto&& p_edit) {
        CameraSettings settings = Get();
        p_edit(settings);
        Set(std::move(settings));
    }

    /// The viewport in pixels of the screen or of the target.
    Rect PixelRect() const;
    float Aspect() const;
    /// The place and direction of the camera, without the scale of its object.
    Matrix Pose() const;
    Matrix4 WorldToClip(float p_aspect) const;

    // z is the distance along the camera's axis. It is negative behind the camera, where x and y are mirrored.
    Vector3 WorldToViewport(Vector3 p_point) const;  ///< 0 to 1 inside of the viewport
    Vector3 WorldToScreen(Vector3 p_point) const;    ///< pixels
    Vector3 ViewportToWorld(Vector3 p_point) const;
    Vector3 ScreenToWorld(Vector3 p_point) const;
    CameraRay ViewportRay(Vector2 p_point) const;
    CameraRay ScreenRay(Vector2 p_pixel) const;

private:
    /// Half the width and height that the camera sees at that distance.
    Vector2 HalfSizeAt(float p_distance) const;
    Vector2 ScreenToViewport(Vector2 p_pixel) const;
};

}
