/*
 * Recycles the memory of component instances through two linked lists, whose links lie in the free
 * places themselves. The main thread uses its own list without the lock, and all other threads
 * share a second list under it. Whole chains move between them: to the shared list when the main
 * one grows too long, and back when the main one is empty.
 */
#include "ecs/ComponentPool.h"

#include <new>

#include "engine/MainThread.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

namespace Drovix {

void* ComponentPool::Take() {
    Place* place = nullptr;
    if (Engine::IsMainThread()) {
        // The count is read without the lock and is only a hint. If a worker takes the last place
        // meanwhile, the fetch brings an empty list and new memory is allocated below.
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
    if (!place) return ::operator new(m_size);
    ASAN_UNPOISON_MEMORY_REGION(place, m_size);
    return place;
}

void ComponentPool::Return(void* p_memory) {
    // A reader that still holds a reference to the old value is caught here instead of reading the next one.
    ASAN_POISON_MEMORY_REGION(static_cast<char*>(p_memory) + sizeof(Place), m_size - sizeof(Place));
    if (Engine::IsMainThread()) {
        Place* place = new (p_memory) Place{m_main};
        if (!m_main) m_mainLast = place;
        m_main = place;
        const size_t count = m_mainCount.load(std::memory_order_relaxed) + 1;
        m_mainCount.store(count, std::memory_order_relaxed);
        // With the limit of 512, the 513th free place sends all 513 to the shared list.
        if (count > MAIN_LIMIT) ShareMainPlaces();
    } else {
        const std::lock_guard lock(m_lock);
        Place* place = new (p_memory) Place{m_shared};
        if (!m_shared) m_sharedLast = place;
        m_shared = place;
        ++m_sharedCount;
    }
}

void ComponentPool::ShareMainPlaces() {
    const std::lock_guard lock(m_lock);
    if (!m_shared) m_sharedLast = m_mainLast;
    // Remembering the last place lets a chain of any length be joined in one step. The main list
    // must not be empty here, because m_mainLast is then out of date.
    m_mainLast->Next = m_shared;
    m_shared = m_main;
    m_sharedCount += m_mainCount;
    m_main = nullptr;
    m_mainCount = 0;
}

void ComponentPool::FetchSharedPlaces() {
    const std::lock_guard lock(m_lock);
    m_main = m_shared;
    m_mainLast = m_sharedLast;
    m_mainCount = m_sharedCount.load();
    m_shared = nullptr;
    m_sharedCount = 0;
}

void ComponentPool::Clear() {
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

}
