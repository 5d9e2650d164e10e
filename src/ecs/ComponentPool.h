#pragma once
#include <atomic>
#include <cstddef>
#include <mutex>

namespace Drovix {

/// Free memory for the instances of one component type, shared by the contexts of all roles. Any thread.
/// The main thread, which does nearly all of the work, has a list of its own and takes no lock.
class ComponentPool {
public:
    constexpr explicit ComponentPool(size_t p_size) : m_size(p_size) {}
    ComponentPool(const ComponentPool&) = delete;
    ComponentPool& operator=(const ComponentPool&) = delete;

    void* Take();
    void Return(void* p_memory);

    /// Free places kept for later.
    size_t Count() const { return m_mainCount.load(std::memory_order_relaxed) + m_sharedCount.load(); }
    /// Gives the free places back to the system. Main thread only.
    void Clear();

private:
    struct Place {
        Place* Next;
    };
    /// A worker that only takes would starve beside a main thread that only returns: above this many, places move.
    static constexpr size_t MAIN_LIMIT = 512;

    void ShareMainPlaces();
    void FetchSharedPlaces();

    const size_t m_size;
    Place* m_main = nullptr;
    Place* m_mainLast = nullptr;
    std::atomic<size_t> m_mainCount = 0;  // written by the main thread only; statistics read it from any
    std::mutex m_lock;
    Place* m_shared = nullptr;
    Place* m_sharedLast = nullptr;
    std::atomic<size_t> m_sharedCount = 0;
};

}
