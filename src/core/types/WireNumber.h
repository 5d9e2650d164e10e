// Tells whether two builds of the game understand each other's messages.
#pragma once
#include <cstdint>

namespace Drovix {

/// It goes up when older games would misread a message, and tests/tools/inspect/WireTest.cpp says when that is so. They
/// can read new members and new components. It also goes up when an input that a `Stranger` may send begins to need a
/// login, or no longer does: only inputs that need one are sealed. The first games made such a number from all their
/// types, and it was always smaller than this one.
inline constexpr uint64_t WIRE_NUMBER = 10'000'000'000'001;

enum class EWireAge : uint8_t { Same, Older, Newer };
/// Says whether the other build is older or newer than this one.
constexpr EWireAge AgeOf(uint64_t p_wireNumber) {
    return p_wireNumber == WIRE_NUMBER  ? EWireAge::Same
           : p_wireNumber < WIRE_NUMBER ? EWireAge::Older
                                        : EWireAge::Newer;
}

}
