// The systems that run in a tick, in their order.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "core/base/CLIOptions.h"
#include "engine/Fields.h"

namespace Drovix {

class Contexts;
class ISystem;

/// The three phases of a tick. A client replays During after it has applied a snapshot.
enum class ESimulationOrder : uint8_t { Before, During, After };
VALUES(ESimulationOrder, Before, During, After)

/// Makes a system for a row. `SCHEDULED(T)` in the source file of the system defines it, so that the tables need no
/// header of any feature. When that line is missing, the linker's error shows the name of this function, which says
/// what to do.
template <class T>
struct NeedsSCHEDULED {
    static std::unique_ptr<ISystem> InItsSourceFile(Contexts& p_role);
};

struct FeatureRow;

/// A row runs this: a system, or a feature, which is a list of rows.
struct Runnable {
    std::string_view Name;    ///< "TimerSystem"
    std::string_view Entity;  ///< "GameEntity", for a system that is written once for several contexts
    std::unique_ptr<ISystem> (*Make)(Contexts&) = nullptr;
    std::span<const FeatureRow> (*Rows)() = nullptr;
};

/// A member of a feature. They run in the order of their list.
struct FeatureRow {
    std::string_view Condition;  ///< "Server && ManageHQ"
    bool (*Applies)(ETarget p_role);
    Runnable System;
};

/// The rows of a phase run in the order of their table.
struct SystemRow {
    ESimulationOrder Phase;
    ETarget Target;  ///< the roles that run it
    Runnable System;
};

}
