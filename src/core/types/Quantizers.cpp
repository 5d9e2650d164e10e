#include "core/types/Quantizers.h"

#include <charconv>
#include <string>

#include "core/base/JDebug.h"
#include "core/math/Numbers.h"

namespace Drovix::Networking::Quantizers {

static std::string TextOf(float p_value) {
    char text[32];
    return {text, std::to_chars(text, std::end(text), p_value).ptr};
}

static void WarnOfClamping(float p_value, float p_maxValue) {
    JDebug::LogWarning("Abs of p_value : " + TextOf(p_value) + " was bigger of p_maxValue : " + TextOf(p_maxValue));
}

template <std::signed_integral TSteps>
void FloatSerializer<TSteps>::Serialize(MessagePackWriter& p_writer, float p_value, float p_maxValue) {
    if (std::abs(p_value) > p_maxValue) WarnOfClamping(p_value, p_maxValue);
    p_writer.Int(StepsOf(p_value, p_maxValue));
}

/// The number is cut off, not rounded, so that the value that is read is never larger than the one that was written.
/// Not-a-number becomes 0.
template <std::signed_integral TSteps>
TSteps FloatSerializer<TSteps>::StepsOf(float p_value, float p_maxValue) {
    return ToInteger<TSteps>(Clamp(p_value, -p_maxValue, p_maxValue) / p_maxValue * SCALE);
}

template struct FloatSerializer<int8_t>;
template struct FloatSerializer<int16_t>;

}
