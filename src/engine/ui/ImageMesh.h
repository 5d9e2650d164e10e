// Builds the meshes of images, in all their modes.
#pragma once
#include "engine/ui/Image.h"

namespace Drovix::Engine {

struct ImageJob {
    const ImageSettings& Settings;
    Engine::Brush Brush;
    Engine::Sprite* Sprite;  ///< null, or ready
    Color Start, End;
    const Object& Owner;
};
void BuildImage(UiMesh& p_mesh, const ImageJob& p_job);

inline float UnitsPerPixel(const ImageSettings& p_settings) { return 1 / std::max(p_settings.PixelsPerUnit, 0.01f); }
/// Tells which point of the sprite is drawn at a point of the area, in shares.
Vector2 SharesOfSprite(const ImageSettings& p_settings, Vector2 p_spriteSize, const Rect& p_area, Vector2 p_point);

}
