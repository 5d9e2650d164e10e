#pragma once
#include <cstdint>
#include <string_view>

#include "data/backend/Channels.h"

namespace Drovix::Users {

enum class ENameFault : uint8_t { None, TooShort, TooLong, HasSpace, Reserved };
VALUES(ENameFault, None, TooShort, TooLong, HasSpace, Reserved)

/// True for blanks and control characters. The backend refuses names that look like others.
bool IsInvisible(char32_t p_letter);

/// The rules for a name that a player chooses. Only the backend knows whether it is a bad word.
ENameFault CheckDisplayName(std::string_view p_name, const DB::BackendConfigComponent& p_config);

}
