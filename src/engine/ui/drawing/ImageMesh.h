// The geometry of images, in all their modes.
#pragma once
#include "engine/ui/Image.h"

namespace Drovix::Engine {

struct ImageJob {
    const ImageSettings& Settings;
    Engine::Brush Brush;
    Engine::Sprite* Sprite;  ///< ready, or none
    Color Start, End;
    const Object& Owner;
};
void BuildImage(UiMesh& p_mesh, const ImageJob& p_job);

inline float UnitsPerPixel(const ImageSettings& p_settings) { return 1 / std::max(p_settings.PixelsPerUnit, 0.01f); }
/// The point of the sprite that is drawn at a point of the area.
Vector2 SharesOfSprite(const ImageSettings& p_settings, Vector2 p_spriteSize, const Rect& p_area, Vector2 p_point);

}
