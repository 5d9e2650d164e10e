/*
 * Evaluates a curve of keyframes: a time outside the keys is first brought back between them as
 * the wrap mode says, then the two keys around it are blended by cubic Hermite interpolation. Keys
 * must be sorted by time, and without keys the result is 0.
 */
#include "engine/Values.h"

#include <algorithm>
#include <cmath>

namespace Drovix {

/// Converts a time before or after the curve to the equal time inside it.
static float Wrapped(float p_time, float p_first, float p_last, ECurveWrap p_wrap) {
    const float length = p_last - p_first;
    if (length <= 0) return p_first;
    const float turns = (p_time - p_first) / length;
    const float rest = turns - std::floor(turns);
    switch (p_wrap) {
        case ECurveWrap::Loop:
            return p_first + rest * length;
        case ECurveWrap::PingPong: {
            // With keys from 0 to 2, a time of -0.5 makes -0.25 turns: floor gives -1, which is
            // odd, so the rest of 0.75 becomes 0.25 and the time 0.5.
            const bool isBackwards = static_cast<int64_t>(std::floor(turns)) % 2 != 0;
            return p_first + (isBackwards ? 1 - rest : rest) * length;
        }
        default:
            return std::clamp(p_time, p_first, p_last);
    }
}

float Curve::Evaluate(float p_time) const {
    if (Keys.empty()) return 0;
    const float first = Keys.front().Time;
    const float last = Keys.back().Time;
    float time = p_time;
    if (time < first) time = Wrapped(time, first, last, PreWrap);
    if (time > last) time = Wrapped(time, first, last, PostWrap);

    // Finds the first key strictly later than the time, so length stays above 0 even when keys
    // share a time.
    const auto next = std::ranges::upper_bound(Keys, time, {}, &KeyFrame::Time);
    if (next == Keys.end()) return Keys.back().Value;
    if (next == Keys.begin()) return Keys.front().Value;
    const KeyFrame& from = *(next - 1);
    const float length = next->Time - from.Time;
    // An infinite tangent means a step.
    if (std::isinf(from.OutTangent) || std::isinf(next->InTangent)) return from.Value;
    const float t = (time - from.Time) / length;
    const float t2 = t * t;
    const float t3 = t2 * t;
    return (2 * t3 - 3 * t2 + 1) * from.Value + (t3 - 2 * t2 + t) * from.OutTangent * length +
           (3 * t2 - 2 * t3) * next->Value + (t3 - t2) * next->InTangent * length;
}

}
