#include "core/math/Speed.h"

#include <cmath>

#include "core/base/Format.h"
#include "core/loop/GameUpdate.h"
#include "core/math/Times.h"

namespace Drovix {

static float TicksPerSecond() {
    const GameUpdate* update = GameUpdate::Instance();
    return update ? update->BaseTickRate : Times::Duration::TICKS_PER_SECOND;
}

/// Shows one decimal. It is rounded here, because the format would round halves to the even digit.
static std::string WithUnit(float p_value, const char* p_unit) {
    return Format("%.1f %s", std::round(p_value * 10.0) / 10, p_unit);
}

Speed Speed::FromMPT(float p_value) { return {TicksPerSecond() * p_value}; }
float Speed::MPT() const { return MPS / TicksPerSecond(); }
std::string Speed::ToString() const { return WithUnit(MPS, "m/s"); }

std::string Acceleration::ToString() const { return WithUnit(MPS2, "m/s²"); }

}
