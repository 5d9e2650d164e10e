// Only the sources that read authored files need this header. Others need ContentFile.h.
#pragma once
#include <nlohmann/json.hpp>
#include <string_view>

namespace Drovix::Assets {

/// Keeps the members in the order of the text.
using ContentJson = nlohmann::ordered_json;

/// Also refuses a member that an object has twice: one of them would be lost without a word. Throws a JsonError.
ContentJson ParseContent(std::string_view p_text);

}
