/*
 * Keeps one list of layer names, in which the position of a name is the number of its layer.
 */
#include "engine/Layers.h"

#include <algorithm>

namespace Drovix::Engine {

static std::vector<std::string>& Names() {
    static auto& names = *new std::vector<std::string>;
    return names;
}

void SetLayerNames(std::vector<std::string> p_names) { Names() = std::move(p_names); }

int32_t LayerNamed(std::string_view p_name) {
    const auto found = std::ranges::find(Names(), p_name);
    // An empty name gives -1 even if the list contains one.
    return found == Names().end() || p_name.empty() ? -1 : static_cast<int32_t>(found - Names().begin());
}

}
