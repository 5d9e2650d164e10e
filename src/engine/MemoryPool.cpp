#include "engine/MemoryPool.h"

#include <algorithm>
#include <bit>
#include <new>
#include <utility>

#include "engine/MainThread.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>

/// The sanitizer remembers who took each piece of memory, and keeps freed pieces for a while. By default it remembers
/// 30 callers and keeps 256 MB, which costs up to a quarter of the time. ASAN_OPTIONS can still set other values.
/// The last option turns off a search for the variables of threads. It expects an older C library, and sometimes takes
/// other data for an address. The leak checker then crashes at the end of the program.
extern "C" const char* __asan_default_options() {
    return "malloc_context_size=10:quarantine_size_mb=64:intercept_tls_get_addr=0";
}
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

namespace Drovix::Engine {

void* MemoryPool::Take() {
    Place* place = nullptr;
    if (IsMainThread()) {
        if (!m_main && m_sharedCount.load(std::memory_order_relaxed) > 0) FetchSharedPlaces();
        if ((place = m_main)) {
            m_main = place->Next;
            m_mainCount.store(m_mainCount.load(std::memory_order_relaxed) - 1, std::memory_order_relaxed);
        }
    } else {
        const std::lock_guard lock(m_lock);
        if ((place = m_shared)) {
            m_shared = place->Next;
            --m_sharedCount;
        }
    }
    if (!place) return TakeNew();
    ASAN_UNPOISON_MEMORY_REGION(place, m_size);
    return place;
}

/// After one request there are usually more, so the main thread also gets some memory for later.
void* MemoryPool::TakeNew() {
    constexpr size_t BYTES_FOR_LATER = 2048;
    if (IsMainThread())
        for (size_t bytes = m_size; bytes < BYTES_FOR_LATER; bytes += m_size) Return(::operator new(m_size));
    return ::operator new(m_size);
}

void MemoryPool::Return(void* p_memory) {
    // With this mark, the address sanitizer finds code that still reads the old value.
    ASAN_POISON_MEMORY_REGION(static_cast<char*>(p_memory) + sizeof(Place), m_size - sizeof(Place));
    if (IsMainThread()) {
        Place* place = new (p_memory) Place{m_main};
        if (!m_main) m_mainLast = place;
        m_main = place;
        const size_t count = m_mainCount.load(std::memory_order_relaxed) + 1;
        m_mainCount.store(count, std::memory_order_relaxed);
        if (count > MOST_KEPT) ShareMainPlaces();
    } else {
        const std::lock_guard lock(m_lock);
        Place* place = new (p_memory) Place{m_shared};
        if (!m_shared) m_sharedLast = place;
        m_shared = place;
        ++m_sharedCount;
    }
}

void MemoryPool::ShareMainPlaces() {
    const std::lock_guard lock(m_lock);
    if (!m_shared) m_sharedLast = m_mainLast;
    m_mainLast->Next = m_shared;
    m_shared = m_main;
    m_sharedCount += m_mainCount;
    m_main = nullptr;
    m_mainCount = 0;
}

void MemoryPool::FetchSharedPlaces() {
    const std::lock_guard lock(m_lock);
    if (!m_shared) return;
    size_t count = 1;
    m_main = m_mainLast = m_shared;
    for (; count < MOST_FETCHED && m_mainLast->Next; ++count) m_mainLast = m_mainLast->Next;
    m_shared = std::exchange(m_mainLast->Next, nullptr);
    m_sharedCount -= count;
    m_mainCount = count;
}

void MemoryPool::Clear() {
    if (m_main) ShareMainPlaces();
    Place* place = nullptr;
    {
        const std::lock_guard lock(m_lock);
        place = m_shared;
        m_shared = nullptr;
        m_sharedCount = 0;
    }
    while (place) {
        Place* next = place->Next;
        ASAN_UNPOISON_MEMORY_REGION(place, m_size);
        ::operator delete(place);
        place = next;
    }
}

/// Null for sizes that are rarely used.
static MemoryPool* PoolFor(size_t p_size) {
    static constinit MemoryPool s_pools[] = {MemoryPool(16),   MemoryPool(32),   MemoryPool(64),   MemoryPool(128),
                                             MemoryPool(256),  MemoryPool(512),  MemoryPool(1024), MemoryPool(2048),
                                             MemoryPool(4096), MemoryPool(8192), MemoryPool(16384)};
    const size_t number = std::bit_width((std::max<size_t>(p_size, 1) - 1) / 16);
    return number < std::size(s_pools) ? &s_pools[number] : nullptr;
}

void* TakeMemory(size_t p_size) {
    MemoryPool* const pool = PoolFor(p_size);
    return pool ? pool->Take() : ::operator new(p_size);
}

void ReturnMemory(void* p_memory, size_t p_size) noexcept {
    if (!p_memory) return;
    if (MemoryPool* const pool = PoolFor(p_size))
        pool->Return(p_memory);
    else
        ::operator delete(p_memory);
}

}
