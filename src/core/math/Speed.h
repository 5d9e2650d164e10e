// Physical rates, as components and configurations hold them.
#pragma once
#include <compare>
#include <string>

#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix {

// Holds one number in metres per second, which comparisons and arithmetic use directly; a bare
// Speed{5} is therefore 5 m/s, and other units go through the conversions.
struct Speed {
    float MPS = 0;  ///< metres per second

    // An hour has 3600 seconds and a kilometre 1000 metres, hence 3.6: 36 km/h become 10 m/s.
    static constexpr Speed FromKMPH(float p_value) { return {p_value / 3.6f}; }
    constexpr float KMPH() const { return MPS * 3.6f; }  ///< kilometres per hour
    static Speed FromMPT(float p_value);
    float MPT() const;             ///< metres per tick of this process; a relay's ticks are shorter
    std::string ToString() const;  ///< "12.3 m/s"

    // The threshold is in metres per second and is itself excluded: 5 and 6 are not near each
    // other at a threshold of 1, and with 0 even equal speeds fail.
    constexpr bool Approximately(Speed p_other, float p_threshold) const {
        const float difference = MPS - p_other.MPS;
        return difference < p_threshold && -difference < p_threshold;
    }
    friend constexpr auto operator<=>(Speed, Speed) = default;
    friend constexpr Speed operator+(Speed p_left, Speed p_right) { return {p_left.MPS + p_right.MPS}; }
    // Multiplies the plain numbers and still returns a Speed, so one side acts as a factor: 5 m/s
    // times 2 m/s gives 10 m/s.
    friend constexpr Speed operator*(Speed p_left, Speed p_right) { return {p_left.MPS * p_right.MPS}; }
    friend constexpr Speed operator*(Speed p_speed, float p_factor) { return {p_speed.MPS * p_factor}; }
    friend constexpr Speed operator*(float p_factor, Speed p_speed) { return p_speed * p_factor; }
};
FIELDS(Speed, MPS)

constexpr Speed Lerp(Speed p_from, Speed p_to, float p_fraction) { return {Lerp(p_from.MPS, p_to.MPS, p_fraction)}; }

// Follows the pattern of Speed, but can only be tested for equality, not ordered.
struct Acceleration {
    float MPS2 = 0;  ///< metres per second squared

    static constexpr Acceleration FromKMPHPS(float p_value) { return {p_value / 3.6f}; }
    constexpr float KMPHPS() const { return MPS2 * 3.6f; }  ///< kilometres per hour gained per second
    std::string ToString() const;                           ///< "9.8 m/s²"

    // Borrows the comparison of Speed for its plain numbers, so the threshold is in metres per
    // second squared and is excluded here too.
    constexpr bool Approximately(Acceleration p_other, float p_threshold) const {
        return Speed{MPS2}.Approximately({p_other.MPS2}, p_threshold);
    }
    friend constexpr bool operator==(Acceleration, Acceleration) = default;
    friend constexpr Acceleration operator+(Acceleration p_left, Acceleration p_right) {
        return {p_left.MPS2 + p_right.MPS2};
    }
    friend constexpr Acceleration operator*(Acceleration p_left, Acceleration p_right) {
        return {p_left.MPS2 * p_right.MPS2};
    }
    friend constexpr Acceleration operator*(Acceleration p_value, float p_factor) { return {p_value.MPS2 * p_factor}; }
    friend constexpr Acceleration operator*(float p_factor, Acceleration p_value) { return p_value * p_factor; }
};
FIELDS(Acceleration, MPS2)

WIRE_STRUCT(Speed, Acceleration)

}
