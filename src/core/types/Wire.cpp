#include "core/types/Wire.h"

namespace Drovix::Wire {

/// Returns the size in bytes of the letter with which the text begins. Returns 0 when the text begins with invalid
/// UTF-8: p_broken is then the number of bytes to leave out.
static size_t LetterSize(std::string_view p_text, size_t& p_broken) {
    const auto byte = [&](size_t p_index) {
        return p_index < p_text.size() ? static_cast<uint8_t>(p_text[p_index]) : uint8_t{0};
    };
    const uint8_t first = byte(0);
    p_broken = 1;
    if (first < 0x80) return 1;
    const size_t size = first < 0xc2 ? 0 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : first < 0xf5 ? 4 : 0;
    if (size == 0) return 0;
    // The limits of the second byte exclude letters that could be written shorter, halves of surrogate pairs, and
    // numbers beyond the last letter.
    const uint8_t low = first == 0xe0 ? 0xa0 : first == 0xf0 ? 0x90 : 0x80;
    const uint8_t high = first == 0xed ? 0x9f : first == 0xf4 ? 0x8f : 0xbf;
    if (byte(1) < low || byte(1) > high) return 0;
    for (p_broken = 2; p_broken < size; ++p_broken)
        if ((byte(p_broken) & 0xc0) != 0x80) return 0;
    return size;
}

void Codec<std::string>::Read(MessagePackReader& p_reader, std::string& p_value) {
    p_value.clear();
    if (p_reader.TryNil()) return;
    std::string_view text = p_reader.String();
    size_t valid = 0, broken = 0;
    while (valid < text.size()) {
        if (const size_t size = LetterSize(text.substr(valid), broken)) {
            valid += size;
            continue;
        }
        p_value.append(text.substr(0, valid)).append("\xef\xbf\xbd");
        text.remove_prefix(valid + broken);
        valid = 0;
    }
    p_value.append(text);
}

}
