#pragma once
#include <string>
#include <string_view>

namespace Drovix::Engine {

/// The letter in lower case, for Latin, Greek and Cyrillic letters. It doesn't depend on the device's locale.
/// The services store names in this form: after a change of the table, they must be stored again (Database.cpp).
char32_t LowerCase(char32_t p_letter);
std::u32string LowerCase(std::u32string p_text);
/// The same for a text in UTF-8.
std::string LowerCase(std::string_view p_text);

}
