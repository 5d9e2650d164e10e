#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Drovix {

/// A text that may be absent. Absent and empty are different: they are sent and stored differently.
using Text = std::optional<std::string>;

/// Returns an empty view for an absent text. Valid as long as the text.
inline std::string_view View(const Text& p_text) { return p_text ? std::string_view(*p_text) : std::string_view(); }
inline bool IsEmpty(const Text& p_text) { return !p_text || p_text->empty(); }

}
