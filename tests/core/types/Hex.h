/*
 * Turns bytes into text and back, so that tests can state binary data legibly, with two hex digits
 * per byte and a space between bytes.
 */
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/types/MessagePack.h"

namespace Drovix {

/// Bytes as text, such as "93 ca 00".
inline std::string Hex(std::span<const uint8_t> p_bytes) {
    static constexpr char DIGITS[] = "0123456789abcdef";
    std::string text;
    for (const uint8_t byte : p_bytes) {
        if (!text.empty()) text += ' ';
        text.append({DIGITS[byte >> 4], DIGITS[byte & 15]});
    }
    return text;
}

inline std::vector<uint8_t> Bytes(std::string_view p_hex) {
    std::vector<uint8_t> bytes;
    // Steps over two digits and a space; an empty text gives no bytes, and a lone last digit is
    // ignored.
    for (size_t i = 0; i + 1 < p_hex.size(); i += 3)
        bytes.push_back(static_cast<uint8_t>(std::stoi(std::string(p_hex.substr(i, 2)), nullptr, 16)));
    return bytes;
}

}
