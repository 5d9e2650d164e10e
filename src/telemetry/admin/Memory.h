// The memory that the process uses. Main thread only.
#pragma once
#include <cstdint>
#include <string>

namespace Drovix {
class Contexts;
}

namespace Drovix::Debugging {

/// Bytes.
struct MemoryCounters {
    int64_t HeapUsed = 0, HeapHeld = 0;  ///< by the allocator
    int64_t Resident = 0, Reserved = 0;  ///< by the whole process

    static MemoryCounters Read();
};

/// A text such as "1024 bytes", "1.00 KB" or "10.0 KB".
std::string ShortSize(int64_t p_bytes);

/// Indented JSON that has, for each context, the number of entities and components that wait to be used again.
std::string PoolStatistics(Contexts& p_role);

namespace MemorySnapshotter {
/// A ZIP archive with counts: entities, and instances of each component. It contains no values.
std::string HeapSnapshot(Contexts& p_role);
}

}
