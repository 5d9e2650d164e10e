#pragma once
#include <atomic>
#include <cstdlib>

namespace Drovix {

/// For developers who measure: each option switches off one step of the replication. Environment variables set them at
/// the start.
struct NetworkOptimizationOptions {
    /// Changes are not noticed: snapshots show the world as it was at the start. Read when a role starts.
    static inline std::atomic<bool> DisableSnapData = std::getenv("DROVIX_DISABLE_SNAPDATA") != nullptr;
    /// Every client sees every entity.
    static inline std::atomic<bool> DisableSnapFilters = std::getenv("DROVIX_DISABLE_SNAPFILTERS") != nullptr;
    /// Every snapshot is a full one.
    static inline std::atomic<bool> DisableSnapDiff = std::getenv("DROVIX_DISABLE_SNAPDIFF") != nullptr;
};

}
