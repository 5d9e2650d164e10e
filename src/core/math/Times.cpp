/*
 * Converts between clock times, text and times of day. Both clock conversions drop the date and
 * the seconds, so showing a UTC time locally has to add a date again first.
 */
#include "core/math/Times.h"

#include <ctime>

#include "core/base/Format.h"

namespace Drovix::Times {

using std::chrono::system_clock;

DayTime DayTime::UtcOf(system_clock::time_point p_time) {
    const std::time_t seconds = system_clock::to_time_t(p_time);
    std::tm parts{};
    gmtime_r(&seconds, &parts);
    return {parts.tm_hour, parts.tm_min};
}

DayTime DayTime::LocalOf(system_clock::time_point p_time) {
    const std::time_t seconds = system_clock::to_time_t(p_time);
    std::tm parts{};
    localtime_r(&seconds, &parts);
    return {parts.tm_hour, parts.tm_min};
}

// Splits at the first colon, so "12:30:15" fails on the minutes "30:15". Numbers out of range wrap
// through Of instead of failing.
std::optional<DayTime> DayTime::TryParse(std::string_view p_text) {
    const size_t colon = p_text.find(':');
    if (colon == p_text.npos) return std::nullopt;
    const auto hour = ParseNumber<int32_t>(p_text.substr(0, colon));
    const auto minute = ParseNumber<int32_t>(p_text.substr(colon + 1));
    if (!hour || !minute) return std::nullopt;
    return Of(*hour, *minute);
}

std::string DayTime::ToString() const {
    // The width includes the minus sign, so -5 becomes "-05".
    const auto part = [](int32_t p_value) { return Format(p_value < 0 ? "%03d" : "%02d", p_value); };
    return part(Hour) + ":" + part(Minute);
}

std::string DayTime::ToLocalTimeString() const {
    // Midnight in UTC. Today's date decides which offset applies, such as summer time.
    const auto today = std::chrono::floor<std::chrono::days>(system_clock::now());
    return LocalOf(today + std::chrono::minutes(TotalMinutes())).ToString();
}

}
