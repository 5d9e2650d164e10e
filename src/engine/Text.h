#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Drovix {

/// A text that may be absent, which is not the same as empty: they travel and are stored differently.
using Text = std::optional<std::string>;

/// An absent text reads as empty. Valid as long as the text.
inline std::string_view View(const Text& p_text) { return p_text ? std::string_view(*p_text) : std::string_view(); }
inline bool IsEmpty(const Text& p_text) { return !p_text || p_text->empty(); }

}
