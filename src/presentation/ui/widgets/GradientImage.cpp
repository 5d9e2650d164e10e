/*
 * Tints an image with its palette, and writes gradient values into materials for shaders that draw
 * the gradient themselves.
 */
#include "presentation/ui/widgets/GradientImage.h"

#include "core/views/Listed.h"
#include "engine/render/Material.h"

namespace Drovix::UI {

void GradientImage::SetPalette(const ColorPalette& p_palette) {
    // Equal colours return early, so that setting the same palette again doesn't make the vertices
    // dirty.
    if (p_palette.Colors == Palette().Colors) return;
    Own().Palette = p_palette;
    SetVerticesDirty();
}

Color GradientImage::Tinted(size_t p_index) const {
    // The palette is checked before it is indexed. With an invalid one both ends get the plain
    // image colour.
    return Palette().IsValidForGradientImage() ? Engine::Multiply(Palette()[p_index], GetColor()) : GetColor();
}

void GradientUtil::SetGradientColors(Engine::Material& p_material, Color p_start, Color p_end) {
    p_material.SetColor(START_COLOR, p_start);
    p_material.SetColor(END_COLOR, p_end);
}

void GradientUtil::SetGradientPositions(Engine::Material& p_material, float p_start, float p_end) {
    p_material.SetFloat(START_POSITION, p_start);
    p_material.SetFloat(END_POSITION, p_end);
}

void GradientUtil::SetGradientSprite(Engine::Material& p_material) { p_material.SetVector(MINMAXUV, {0, 1, 0, 0}); }

}

LISTED(UI::GradientImage)
