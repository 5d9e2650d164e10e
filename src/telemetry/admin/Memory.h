// What the process holds. Main thread only.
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

/// "1024 bytes", "1.00 KB", "10.0 KB"
std::string ShortSize(int64_t p_bytes);

/// As indented JSON: for each context the entities and components that wait to be used again.
std::string PoolStatistics(Contexts& p_role);

namespace MemorySnapshotter {
/// A ZIP archive with counts: entities, and instances of each component. No value is in it.
std::string HeapSnapshot(Contexts& p_role);
}

}
