// Names that look like those of others. The library ICU knows the letters of all alphabets.
#pragma once
#include <string>
#include <string_view>

namespace Drovix::Services {

/// True when everybody can see and read each letter of the name, and none is from another alphabet than the rest. Only
/// Chinese, Japanese and Korean names also have Latin letters.
bool IsLegible(std::string_view p_name);

/// A text that is the same for all names that look alike, such as "Iris" and "lris". It is stored with each name, so a
/// newer ICU counts only for new names.
std::string LookOf(std::string_view p_name);

}
