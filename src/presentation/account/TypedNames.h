// Helpers for the forms in which a player types a name.
#pragma once
#include <algorithm>
#include <string>

#include "backend/users/DisplayNames.h"
#include "data/world/Users.h"
#include "engine/Clock.h"
#include "engine/ui/text/LowerCase.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::Users::UI {

/// Removes what nobody sees, such as spaces, and makes all letters after the first one lower case.
inline std::string NormalizedName(std::string_view p_typed) {
    std::u32string name = Engine::DecodeUtf8(p_typed);
    std::erase_if(name, IsInvisible);
    for (size_t i = 1; i < name.size(); ++i) name[i] = Engine::LowerCase(name[i]);
    if (name.ends_with(U'σ')) name.back() = U'ς';  // Greek has another small sigma for the end of a word
    return Engine::EncodeUtf8(name);
}

/// Finds the server's refusal of a name that was just sent.
class NameAttempt {
public:
    /// A refusal of the same name that is here already is from an earlier attempt. It counts only when the server has
    /// had time for another answer.
    NameAttempt(std::string p_name, const RefusedName* p_present)
        : m_name(std::move(p_name)), m_countsFrom(Engine::SecondsSinceStart() + (IsAbout(p_present) ? 2 : 0)) {}

    const RefusedName* RefusalIn(const RefusedName* p_last) const {
        return IsAbout(p_last) && Engine::SecondsSinceStart() >= m_countsFrom ? p_last : nullptr;
    }

private:
    bool IsAbout(const RefusedName* p_refused) const { return p_refused && View(p_refused->DisplayName) == m_name; }

    std::string m_name;
    double m_countsFrom;
};

/// Counts as the backend does, in units of UTF-16.
inline ptrdiff_t LengthOfName(std::string_view p_name) {
    const std::u32string name = Engine::DecodeUtf8(p_name);
    return std::ssize(name) + std::ranges::count_if(name, [](char32_t p_letter) { return p_letter > 0xffff; });
}

}
