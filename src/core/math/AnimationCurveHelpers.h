#pragma once
#include "engine/Values.h"

namespace Drovix::AnimationCurveHelpers {

/// The time of the last key. std::out_of_range without keys.
inline float GetDuration(const Curve& p_curve) { return p_curve.Keys.at(p_curve.Keys.size() - 1).Time; }

}
