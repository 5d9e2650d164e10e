// Bytes as hexadecimal text: two digits for each. Any thread.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace Drovix::Engine {

std::string ToHex(std::span<const uint8_t> p_bytes);
/// False when the text has another length or other characters.
[[nodiscard]] bool FromHex(std::string_view p_text, std::span<uint8_t> p_bytes);

}
