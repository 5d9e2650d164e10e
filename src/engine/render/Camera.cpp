/*
 * Converts between world, viewport and screen, and picks the main camera. Screen functions go
 * through viewport coordinates, using PixelRect, and the viewport functions share HalfSizeAt, so
 * both directions agree for perspective and orthographic cameras.
 */
#include "engine/render/Camera.h"

#include "engine/input/Screen.h"
#include "engine/render/Texture.h"

namespace Drovix::Engine {

Camera* Camera::Main() {
    Camera* main = nullptr;
    ForEachShown([&](Camera& p_camera) {
        const CameraSettings& settings = p_camera.Get();
        // Among cameras of equal order, the one visited last wins.
        if (!settings.IsOverlay && !settings.Target && (!main || settings.Order >= main->Get().Order)) main = &p_camera;
    });
    return main;
}

Rect Camera::PixelRect() const {
    auto [width, height] = Screen::Size();
    if (const auto& target = Get().Target) {
        width = static_cast<float>(target->Size().X);
        height = static_cast<float>(target->Size().Y);
    }
    const Rect& part = Get().Viewport;
    return {part.X * width, part.Y * height, part.Width * width, part.Height * height};
}

float Camera::Aspect() const {
    const Rect pixels = PixelRect();
    return pixels.Width > 0 && pixels.Height > 0 ? pixels.Width / pixels.Height : 1;
}

Matrix Camera::Pose() const { return Matrix::From(Owner().WorldPosition(), Owner().WorldRotation()); }

Matrix4 Camera::WorldToClip(float p_aspect) const {
    // This is half the height: size 5 at aspect 2 shows 20 by 10 metres.
    const float size = Get().OrthographicSize;
    const Matrix4 projection =
        size > 0
            ? Matrix4::Orthographic({-size * p_aspect, -size, 2 * size * p_aspect, 2 * size}, Get().Near, Get().Far)
            : Matrix4::Perspective(Get().FieldOfView, p_aspect, Get().Near, Get().Far);
    return projection * Matrix4::From(Pose().Inverse());
}

Vector2 Camera::HalfSizeAt(float p_distance) const {
    // With 90 degrees, half the height equals the distance: 10 m away it is 10, and at aspect 1.5
    // half the width is 15.
    const float height = Get().OrthographicSize > 0 ? Get().OrthographicSize
                                                    : p_distance * std::tan(Get().FieldOfView * DEGREES_TO_RADIANS / 2);
    return {height * Aspect(), height};
}

Vector3 Camera::WorldToViewport(Vector3 p_point) const {
    const Vector3 seen = Owner().WorldRotation().Inverse() * (p_point - Owner().WorldPosition());
    const Vector2 half = HalfSizeAt(seen.Z);
    // In perspective, a point level with the camera has distance 0, and the division below would
    // fail.
    if (half.Y == 0) return {};
    return {0.5f + seen.X / half.X / 2, 0.5f + seen.Y / half.Y / 2, seen.Z};
}

Vector3 Camera::WorldToScreen(Vector3 p_point) const {
    const Vector3 point = WorldToViewport(p_point);
    const Rect pixels = PixelRect();
    return {pixels.X + point.X * pixels.Width, pixels.Y + point.Y * pixels.Height, point.Z};
}

Vector3 Camera::ViewportToWorld(Vector3 p_point) const {
    const Vector2 half = HalfSizeAt(p_point.Z);
    // Maps 0 to 1 onto -1 to 1 around the axis: X = 0.75 lies half of the half width to the right.
    return Pose().Point({(2 * p_point.X - 1) * half.X, (2 * p_point.Y - 1) * half.Y, p_point.Z});
}

Vector2 Camera::ScreenToViewport(Vector2 p_pixel) const {
    const Rect pixels = PixelRect();
    // An empty viewport has no pixels to divide by, so its centre stands for every pixel.
    if (pixels.Width <= 0 || pixels.Height <= 0) return {0.5f, 0.5f};
    return {(p_pixel.X - pixels.X) / pixels.Width, (p_pixel.Y - pixels.Y) / pixels.Height};
}

Vector3 Camera::ScreenToWorld(Vector3 p_point) const {
    const Vector2 point = ScreenToViewport({p_point.X, p_point.Y});
    return ViewportToWorld({point.X, point.Y, p_point.Z});
}

CameraRay Camera::ViewportRay(Vector2 p_point) const {
    // Zero leaves the direction straight ahead, since orthographic rays are parallel and differ
    // only in their origin. In perspective, the half size at 1 m matches the direction's z of 1.
    const Vector2 half = Get().OrthographicSize > 0 ? Vector2{} : HalfSizeAt(1);
    const Vector3 direction{(2 * p_point.X - 1) * half.X, (2 * p_point.Y - 1) * half.Y, 1};
    return {ViewportToWorld({p_point.X, p_point.Y, Get().Near}), Owner().WorldRotation() * direction.Normalized()};
}

CameraRay Camera::ScreenRay(Vector2 p_pixel) const { return ViewportRay(ScreenToViewport(p_pixel)); }

}
