#pragma once
#include "core/math/ColorPalette.h"
#include "engine/ui/Image.h"

namespace Drovix::UI {

struct GradientImageSettings : Engine::ImageSettings {
    ColorPalette Palette;
};
DERIVED_FIELDS(GradientImageSettings, Engine::ImageSettings, Palette)

/// An image whose colour is multiplied by a palette of one colour, or of two from left to right. Any other palette is
/// ignored.
class GradientImage final : public Engine::Extending<GradientImageSettings, Engine::Image> {
public:
    const ColorPalette& Palette() const { return Own().Palette; }
    void SetPalette(const ColorPalette& p_palette);
    Color GradientStart() const { return Tinted(0); }
    Color GradientEnd() const { return Tinted(1); }

private:
    std::pair<Color, Color> Colors() const override { return {GradientStart(), GradientEnd()}; }
    Color Tinted(size_t p_index) const;
};

/// Functions for materials whose shaders draw the gradient themselves.
namespace GradientUtil {

inline constexpr std::string_view START_COLOR = "_GradientStartColor", END_COLOR = "_GradientEndColor",
                                  START_POSITION = "_GradientStartPosition", END_POSITION = "_GradientEndPosition",
                                  MINMAXUV = "_MinMaxUVX";

void SetGradientColors(Engine::Material& p_material, Color p_start, Color p_end);
void SetGradientPositions(Engine::Material& p_material, float p_start, float p_end);
/// In shaders of the interface, the coordinates of every sprite go from 0 to 1, wherever it is in its atlas.
void SetGradientSprite(Engine::Material& p_material);

}

}
