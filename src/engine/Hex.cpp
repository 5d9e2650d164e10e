/*
 * Converts through libsodium; when reading, the size of the target decides which text length is
 * accepted.
 */
#include "engine/Hex.h"

#include <sodium.h>

namespace Drovix::Engine {

std::string ToHex(std::span<const uint8_t> p_bytes) {
    std::string text(p_bytes.size() * 2, 0);
    // The extra byte is the closing zero, which lands on the string's own terminator.
    sodium_bin2hex(text.data(), text.size() + 1, p_bytes.data(), p_bytes.size());
    return text;
}

bool FromHex(std::string_view p_text, std::span<uint8_t> p_bytes) {
    size_t count = 0;
    return p_text.size() == p_bytes.size() * 2 &&
           sodium_hex2bin(p_bytes.data(), p_bytes.size(), p_text.data(), p_text.size(), nullptr, &count, nullptr) ==
               0 &&
           count == p_bytes.size();
}

}
