#pragma once
#include <cstdint>
#include <string_view>

#include "data/backend/Channels.h"

namespace Drovix::Users {

enum class ENameFault : uint8_t { None, TooShort, TooLong, HasSpace, Reserved };
VALUES(ENameFault, None, TooShort, TooLong, HasSpace, Reserved)

/// True for spaces, for letters that have no picture, and for accents that are letters of their own: "ë" can be written
/// as one letter or as two. With one of these, two players could seem to have one name.
bool IsInvisible(char32_t p_letter);

/// The rules for a name that a player chooses. Only the backend knows whether it is a bad word.
ENameFault CheckDisplayName(std::string_view p_name, const DB::BackendConfigComponent& p_config);

}
