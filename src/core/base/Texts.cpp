/*
 * Cuts texts to a length, writes amounts and countdown parts, and hashes strings. Cutting and
 * hashing walk UTF-8 through the same decoder, so they agree on where a character ends and how
 * many UTF-16 units it takes. Amounts are rounded in integers before the commas go in, and the
 * three countdown parts share one formatter. Nothing here keeps state between calls.
 */
#include "core/base/Texts.h"

#include <sodium.h>

#include <bit>
#include <cstring>
#include <vector>

#include "core/base/Format.h"

namespace Drovix {

/// A character of a UTF-8 text. A byte that begins none counts as one by itself.
struct Character {
    uint32_t Code;
    size_t Bytes;

    size_t Units() const { return Code > 0xFFFF ? 2 : 1; }
};

// The text must not be empty. Bytes is at least 1 in each result, so a loop that skips that many
// ends even on broken input.
static Character FirstCharacter(std::string_view p_text) {
    const auto first = static_cast<uint8_t>(p_text[0]);
    // The leading one bits tell the length: 0 for ASCII, 1 for a continuation byte, 2 to 4 for a
    // longer character.
    const auto length = static_cast<size_t>(std::countl_one(first));
    if (length < 2 || length > 4 || length > p_text.size()) return {first, 1};
    // Keeps the payload bits of the first byte; each later byte adds six. E2 82 AC gives 0x2,
    // 0x82, then 0x20AC.
    uint32_t code = first & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        const auto next = static_cast<uint8_t>(p_text[i]);
        if (next >> 6 != 2) return {first, 1};
        code = code << 6 | (next & 0x3F);
    }
    return {code, length};
}

std::string StringExtension::Truncate(std::string_view p_text, int32_t p_max, std::string_view p_default) {
    if (p_text.empty()) return std::string(p_default);
    int64_t room = p_max;
    size_t end = 0;
    while (end < p_text.size()) {
        const Character next = FirstCharacter(p_text.substr(end));
        room -= static_cast<int64_t>(next.Units());
        // A character of two units that meets one free unit is dropped whole. A negative maximum
        // gives an empty text.
        if (room < 0) break;
        end += next.Bytes;
    }
    return std::string(p_text.substr(0, end));
}

std::string LongExtension::Grouped(std::string p_number) {
    const int64_t first = p_number.starts_with('-');
    // Going from the right keeps the places further left valid. The sign is no digit, so "-123456"
    // becomes "-123,456", not "-,123,456".
    for (auto i = static_cast<int64_t>(p_number.size()) - 3; i > first; i -= 3)
        p_number.insert(static_cast<size_t>(i), 1, ',');
    return p_number;
}

/// Rounds halves up.
static int64_t Divide(int64_t p_value, int64_t p_by) { return p_value / p_by + (p_value % p_by * 2 >= p_by); }

/// Writes a number with one decimal, or with none when that would be zero.
static std::string WithDecimal(int64_t p_tenths) {
    const int whole = static_cast<int>(p_tenths / 10), decimal = static_cast<int>(p_tenths % 10);
    return decimal == 0 ? std::to_string(whole) : Format("%d.%d", whole, decimal);
}

// Rounding comes after the choice of the range, so 99,999 becomes "100K". Negative amounts reach
// the last line and are written in full.
std::string LongExtension::KiloFormat(int64_t p_value) {
    if (p_value >= 100'000'000) return Grouped(std::to_string(Divide(p_value, 1'000'000))) + "M";
    if (p_value >= 10'000'000) return WithDecimal(Divide(p_value, 100'000)) + "M";
    if (p_value >= 100'000) return Grouped(std::to_string(Divide(p_value, 1'000))) + "K";
    if (p_value >= 10'000) return WithDecimal(Divide(p_value, 100)) + "K";
    return Grouped(std::to_string(p_value));
}

static std::string TimePart(int64_t p_part, bool p_isShown, bool p_canReturnEmpty, std::string_view p_format,
                            char p_unit) {
    if (!p_isShown) return p_canReturnEmpty ? "" : Format("00%c", p_unit);
    const int digits = p_format.starts_with('%') ? 1 : static_cast<int>(p_format.size());
    return Format("%0*d%c", digits, static_cast<int>(p_part), p_unit);
}

std::string TimeSpanExtensions::GetHoursString(std::chrono::seconds p_span, bool p_canReturnEmpty,
                                               std::string_view p_format) {
    // Whole days are dropped: 90,000 seconds are 25 hours and give 1.
    const int64_t hours = p_span.count() / 3600 % 24;
    return TimePart(hours, hours > 0, p_canReturnEmpty, p_format, 'h');
}

std::string TimeSpanExtensions::GetMinutesString(std::chrono::seconds p_span, bool p_canReturnEmpty,
                                                 std::string_view p_format) {
    const int64_t minutes = p_span.count() / 60 % 60;
    return TimePart(minutes, minutes > 0, p_canReturnEmpty, p_format, 'm');
}

std::string TimeSpanExtensions::GetSecondsString(std::chrono::seconds p_span, bool p_canReturnEmpty,
                                                 std::string_view p_format) {
    const int64_t seconds = p_span.count() % 60;
    const bool isShown = seconds > 0 && p_span.count() / 3600 % 24 < 1;
    return TimePart(seconds, isShown, p_canReturnEmpty, p_format, 's');
}

int64_t Hash::GetLongHashCode(std::string_view p_text) {
    if (p_text.empty()) return 0;
    std::vector<uint8_t> units;  // UTF-16, the lower byte first
    const auto add = [&](uint32_t p_unit) {
        units.push_back(static_cast<uint8_t>(p_unit));
        units.push_back(static_cast<uint8_t>(p_unit >> 8));
    };
    while (!p_text.empty()) {
        const Character next = FirstCharacter(p_text);
        p_text.remove_prefix(next.Bytes);
        // A surrogate pair, the high half first: 0x1F600 becomes D83D DE00.
        if (next.Units() == 2) add(0xD800 + ((next.Code - 0x10000) >> 10));
        add(next.Units() == 2 ? 0xDC00 + (next.Code & 0x3FF) : next.Code);
    }
    uint8_t digest[crypto_hash_sha256_BYTES];
    crypto_hash_sha256(digest, units.data(), units.size());
    int64_t words[4];
    std::memcpy(words, digest, sizeof words);
    // The third word takes no part; including it would change the hashes.
    return words[0] ^ words[1] ^ words[3];
}

}
