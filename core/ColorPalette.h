#pragma once
#include <vector>

#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix {

/// Colours that belong together: a flat tint, a gradient, the choices for a skin.
struct ColorPalette {
    std::vector<Color> Colors;
};
FIELDS(ColorPalette, Colors)

}
