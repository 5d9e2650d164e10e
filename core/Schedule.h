// Which systems run in a tick, and in which order.
#pragma once
#include <cstdint>
#include <memory>
#include <string_view>

#include "core/CLIOptions.h"
#include "engine/Fields.h"

namespace Drovix {

class ISystem;

/// The three phases of a tick. A client replays During after it has applied a snapshot.
enum class ESimulationOrder : uint8_t { Before, During, After };
VALUES(ESimulationOrder, Before, During, After)

/// Makes a system that SCHEDULED names in its source file, so that the table needs no header of any feature.
template <class T>
std::unique_ptr<ISystem> Make();

/// Rows run by phase, then by ascending order; equal ones in the order of the table.
struct SystemRow {
    ESimulationOrder Phase;
    uint16_t Order;
    ETarget Target;                      ///< the roles that run it
    std::string_view System;             ///< "TimerSystem"
    std::string_view Entity;             ///< "GameEntity", for a system that is written once for several contexts
    std::unique_ptr<ISystem> (*Make)();  ///< null: not built yet, and the program runs without it
};

}
