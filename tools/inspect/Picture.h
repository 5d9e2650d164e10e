// The functions that `inspect picture` draws with. KINDS in Picture.cpp has a row for each kind of asset.
#pragma once
#include <optional>

#include "core/assets/AssetLoad.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"

namespace Drovix::Inspect {

/// Each option is NAME=VALUE on the command line.
struct PictureOptions {
    std::optional<Vector3> From;
    Vector3 At;
    float FieldOfView = 0;
    bool Backlit = false;
    Vector2Int Size{1280, 720};
    Engine::ERenderPreset Preset = Engine::ERenderPreset::High;
    std::optional<Color> Tint;
    Text Language;      ///< of the texts
    float Seconds = 1;  ///< of game time before the picture
    Text Figure;        ///< for an animation: the object or model that plays it
    std::string Clips;  ///< draws only the clips whose names start like this
    int32_t Frames = 8;
    float Heading = 215;  ///< of the camera that draws them
};
FIELDS(PictureOptions, From, At, FieldOfView, Backlit, Size, Preset, Tint, Language, Seconds, Figure, Clips, Frames,
       Heading)

/// Runs frames until everything in sight has been loaded, and then for p_seconds more.
void Settle(float p_seconds);

void Aim(Engine::Camera& p_camera, Vector3 p_from, Vector3 p_at);
/// The sun stands 38 degrees high, behind the right shoulder of the camera; for a backlit picture, in front of it.
void PlaceSun(const Engine::Camera& p_camera, bool p_isBacklit);
/// The box around all meshes of all scenes.
Bounds BoxOfAll();
/// Adds a lawn that shows the shadow of what is in the box, and sets the camera for that distance from it.
void Stage(Engine::Camera& p_camera, const Bounds& p_box, float p_distance);

/// Draws a row of frames for each clip.
Engine::Pixels DrawClips(Assets::AssetLoad& p_asset, const PictureOptions& p_options);

}
