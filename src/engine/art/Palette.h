#pragma once
#include <map>
#include <string>

#include "engine/Math.h"

namespace Drovix::Engine {

/// The colours that models and landscapes name: {"grass": "#93c94a"}.
struct Palette {
    std::map<std::string, std::string> Colors;

    /// The colour with this name, or of a text such as "#rrggbb". Throws an ArtError.
    Color operator[](const std::string& p_color) const;
};

}
