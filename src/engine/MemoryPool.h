// Memory for objects that come and go while the game runs. Freed places are kept for the next request. So a tick takes
// nothing from the heap, which may need any amount of time.
//
//     PooledVector<Hit> RaycastAll(...);      // a list that lives for a moment
//     struct Job : InPool { ... };            // what std::make_unique makes of it comes from the pool
//     PooledMap<uint64_t, Cell> m_cells;      // whose entries come and go
#pragma once
#include <atomic>
#include <cstddef>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace Drovix::Engine {

/// Free places of one size, for all roles of the process. Any thread. The main thread does nearly all of the work, so
/// it has a list of its own, and needs no lock.
class MemoryPool {
public:
    constexpr explicit MemoryPool(size_t p_size) : m_size(p_size) {}
    MemoryPool(const MemoryPool&) = delete;
    MemoryPool& operator=(const MemoryPool&) = delete;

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
    /// If the main thread kept everything that it gets, a worker that only takes places would never find a free one. So
    /// above this number the main thread shares its places, and it fetches only as many as it will need soon.
    static constexpr size_t MOST_KEPT = 512, MOST_FETCHED = 256;

    void* TakeNew();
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

/// Takes memory from the pool of the next power of two. Large pieces come from the heap. Any thread.
void* TakeMemory(size_t p_size);
/// p_size must be the size that was requested.
void ReturnMemory(void* p_memory, size_t p_size) noexcept;

/// The allocator of a container.
template <class T>
struct Pooled {
    using value_type = T;
    static_assert(alignof(T) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);

    Pooled() = default;
    template <class TOther>
    Pooled(const Pooled<TOther>&) {}
    T* allocate(size_t p_count) { return static_cast<T*>(TakeMemory(p_count * sizeof(T))); }
    void deallocate(T* p_memory, size_t p_count) noexcept { ReturnMemory(p_memory, p_count * sizeof(T)); }
    friend bool operator==(Pooled, Pooled) { return true; }
};

template <class T>
using PooledVector = std::vector<T, Pooled<T>>;
template <class TKey, class T, class THash = std::hash<TKey>, class TEqual = std::equal_to<TKey>>
using PooledMap = std::unordered_map<TKey, T, THash, TEqual, Pooled<std::pair<const TKey, T>>>;

/// The base of a type whose instances are made one by one.
struct InPool {
    static void* operator new(size_t p_size) { return TakeMemory(p_size); }
    static void operator delete(void* p_memory, size_t p_size) { ReturnMemory(p_memory, p_size); }
};

}
