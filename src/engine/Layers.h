// The names of the physics layers. Given once, before other threads look for them.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Drovix::Engine {

/// The first is that of layer 0. Content gives them at the start of the program.
void SetLayerNames(std::vector<std::string> p_names);
/// -1 when no layer has that name.
int32_t LayerNamed(std::string_view p_name);

}
