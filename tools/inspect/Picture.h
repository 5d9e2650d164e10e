// For the rows of KINDS in Picture.cpp: what `inspect picture` can draw.
#pragma once
#include <optional>

#include "engine/render/Lighting.h"

namespace Drovix::Inspect {

/// Each is NAME=VALUE on the command line.
struct PictureOptions {
    std::optional<Vector3> From;
    Vector3 At;
    float FieldOfView = 0;
    bool Backlit = false;
    Vector2Int Size{1280, 720};
    Engine::ERenderPreset Preset = Engine::ERenderPreset::High;
    std::optional<Color> Tint;
    float Seconds = 1;  ///< of game time before the picture
};
FIELDS(PictureOptions, From, At, FieldOfView, Backlit, Size, Preset, Tint, Seconds)

/// Runs frames until all that is in sight has been loaded, and that long beyond.
void Settle(float p_seconds);

}
