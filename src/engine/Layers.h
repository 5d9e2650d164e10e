// The names of the physics layers. They are set once, before other threads read them.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Drovix::Engine {

/// The first name belongs to layer 0. The names come from the content, at the start of the program.
void SetLayerNames(std::vector<std::string> p_names);
/// -1 when no layer has that name.
int32_t LayerNamed(std::string_view p_name);

}
