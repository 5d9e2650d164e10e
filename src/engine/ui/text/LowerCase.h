#pragma once
#include <string>

namespace Drovix::Engine {

/// The letter in lower case, for Latin, Greek and Cyrillic letters. It doesn't depend on the device's locale.
/// The services keep an index by the results: a change of the table needs an entry with REINDEX in Database.cpp.
char32_t LowerCase(char32_t p_letter);
std::u32string LowerCase(std::u32string p_text);

}
