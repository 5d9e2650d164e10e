// Conversions between numbers. Converting a float that its target cannot hold is undefined in C++, so it is done here.
#pragma once
#include <charconv>
#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

namespace Drovix {

/// Cuts off toward zero. A number outside of the type's range becomes the nearest value in it, and not-a-number becomes
/// 0.
template <std::integral TInteger>
constexpr TInteger ToInteger(std::floating_point auto p_value) {
    using Float = decltype(p_value);
    using Limits = std::numeric_limits<TInteger>;
    if (p_value != p_value) return 0;
    if (p_value >= static_cast<Float>(Limits::max())) return Limits::max();
    if (p_value <= static_cast<Float>(Limits::min())) return Limits::min();
    return static_cast<TInteger>(p_value);
}

/// Rounds to the nearest integer, and exact halves to the even one. Otherwise like ToInteger.
template <std::integral TInteger>
constexpr TInteger RoundToInteger(std::floating_point auto p_value) {
    using Float = decltype(p_value);
    constexpr Float WHOLE_FROM = int64_t{1} << (std::numeric_limits<Float>::digits - 1);  // no fractions above
    if (!(p_value > -WHOLE_FROM && p_value < WHOLE_FROM)) return ToInteger<TInteger>(p_value);
    const auto whole = static_cast<int64_t>(p_value);
    const Float rest = p_value - static_cast<Float>(whole);
    const bool isOdd = whole % 2 != 0;
    const int64_t up = rest > 0.5f || (rest == 0.5f && isOdd);
    const int64_t down = rest < -0.5f || (rest == -0.5f && isOdd);
    return ToInteger<TInteger>(static_cast<Float>(whole + up - down));
}

/// The whole text must be a number of that type; blanks around it and a leading sign are fine. Integers may have a base
/// other than 10. The decimal point doesn't depend on the device's language.
template <class TNumber, std::same_as<int>... TBase>
std::optional<TNumber> ParseNumber(std::string_view p_text, TBase... p_base) {
    constexpr std::string_view BLANKS = " \t\n\v\f\r";
    const size_t first = p_text.find_first_not_of(BLANKS);
    if (first == p_text.npos) return std::nullopt;
    p_text = p_text.substr(first, p_text.find_last_not_of(BLANKS) + 1 - first);
    if (p_text.starts_with('+') && !p_text.starts_with("+-")) p_text.remove_prefix(1);
    TNumber value = 0;
    const char* end = p_text.data() + p_text.size();
    const auto [stop, error] = std::from_chars(p_text.data(), end, value, p_base...);
    return error == std::errc() && stop == end ? std::optional(value) : std::nullopt;
}

}
