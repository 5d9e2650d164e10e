#pragma once
#include <cstddef>
#include <vector>

#include "core/math/Random.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix {

/// Colours that belong together: a flat tint, a gradient, the choices for a skin.
struct ColorPalette {
    std::vector<Color> Colors;

    /// The first colour if there is none at that place; black when the palette is empty.
    Color operator[](size_t p_index) const {
        if (Colors.empty()) return {0, 0, 0, 1};
        return Colors[p_index < Colors.size() ? p_index : 0];
    }
    size_t Count() const { return Colors.size(); }
    Color Random() const { return ListExtension::Random(Colors); }  ///< throws when it has none
    bool IsValidForGradientImage() const { return Colors.size() == 1 || Colors.size() == 2; }
};
FIELDS(ColorPalette, Colors)

}
