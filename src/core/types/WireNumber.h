// A build's knowledge of the wire, as one number: two builds with the same number understand each other's messages.
#pragma once
#include <cstdint>

namespace Drovix {

/// It is made from the types of `AllTypes()` that travel: the upper half counts their members, the lower half changes
/// with each name, key and type. So of two numbers the larger one is that of the newer build, if they differ in the
/// upper half. Never 0. Any thread.
uint64_t WireNumber();

enum class EWireAge : uint8_t { Same, Older, Newer, Other };
/// Says whether the other build is older or newer than this one. `Other` means that both have equally many members, but
/// not the same ones.
EWireAge AgeOf(uint64_t p_wireNumber);

}
