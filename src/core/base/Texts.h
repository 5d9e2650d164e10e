// Short texts for labels. Lengths of texts count 16-bit units, as the backend and other clients count them.
#pragma once
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace Drovix {

namespace StringExtension {
/// The first p_max units, but never half a character. For an empty text, the default.
std::string Truncate(std::string_view p_text, int32_t p_max, std::string_view p_default = "Default");
}

namespace ArrayExtention {
/// The first place of that text, or -1.
inline int32_t GetIndex(std::span<const std::string> p_array, std::string_view p_text) {
    const auto found = std::ranges::find(p_array, p_text);
    return found == p_array.end() ? -1 : static_cast<int32_t>(found - p_array.begin());
}
}

namespace LongExtension {
/// "1234" becomes "1,234".
std::string Grouped(std::string p_number);
/// An amount in few characters: 9,999 · 12.3K · 123K · 12.3M · 1,234M.
std::string KiloFormat(int64_t p_value);
}

/// Parts of a countdown: "1h", "05m". The format says how the number looks: "%h" plain, "hh" with two digits; likewise
/// m and s. A part that is zero is empty, or "00h" when it must not be.
namespace TimeSpanExtensions {
std::string GetHoursString(std::chrono::seconds p_span, bool p_canReturnEmpty, std::string_view p_format);
std::string GetMinutesString(std::chrono::seconds p_span, bool p_canReturnEmpty, std::string_view p_format);
/// Seconds are left out when the time is an hour or more.
std::string GetSecondsString(std::chrono::seconds p_span, bool p_canReturnEmpty, std::string_view p_format);
}

namespace Hash {
/// A hash that is the same on every device and in every run; 0 for an empty text.
int64_t GetLongHashCode(std::string_view p_text);
}

}
