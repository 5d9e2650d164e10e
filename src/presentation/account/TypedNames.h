// Helpers for the forms in which a player types a name.
#pragma once
#include <algorithm>
#include <string>

#include "data/world/Users.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::Users::UI {

/// Removes spaces, and makes all letters after the first one lower case. It knows the alphabets of our languages, and
/// doesn't depend on the device's locale.
inline std::string NormalizedName(std::string_view p_typed) {
    std::u32string name = Engine::DecodeUtf8(p_typed);
    std::erase(name, U' ');
    for (size_t i = 1; i < name.size(); ++i) {
        const char32_t letter = name[i];
        const bool isCapital =
            (letter >= U'A' && letter <= U'Z') || (letter >= U'À' && letter <= U'Þ' && letter != U'×');
        name[i] = isCapital ? letter + 32 : letter == U'Œ' ? U'œ' : letter;
    }
    return Engine::EncodeUtf8(name);
}

/// The server's refusal of that name, if it has refused it.
inline const RefusedName* RefusalOf(const RefusedName* p_last, std::string_view p_name) {
    return p_last && View(p_last->DisplayName) == p_name ? p_last : nullptr;
}

/// Counts as the backend does, in units of UTF-16.
inline ptrdiff_t LengthOfName(std::string_view p_name) {
    const std::u32string name = Engine::DecodeUtf8(p_name);
    return std::ssize(name) + std::ranges::count_if(name, [](char32_t p_letter) { return p_letter > 0xffff; });
}

}
