/*
 * Keeps the components of one entity as a packed array of pointers, sorted by component number. A
 * bit per number in m_words says what is present, and m_before holds for each word how many
 * components the words below it have. Insert and Erase must change array, bits and counts
 * together, or lookups land on the wrong pointer.
 */
#include "ecs/ComponentTable.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "ecs/Errors.h"

namespace Drovix {

void ComponentTable::Insert(ComponentNumber p_number, ComponentInstance* p_instance) {
    if (m_count == m_capacity) {
        // The count is kept in eight bits, so growth stops at 255: a capacity of 128 becomes 255,
        // not 256.
        if (m_capacity == 255) throw EntityError("An entity has 255 components", "Split it into several entities.");
        const size_t capacity = std::min<size_t>(255, m_capacity * 2);
        // With no heap block yet, realloc acts as malloc, and the inline pointers are copied over
        // below. If it fails, the old block is still valid and the table unchanged.
        void* heap = std::realloc(m_heap, capacity * sizeof(ComponentInstance*));
        if (!heap) throw std::bad_alloc();
        if (!m_heap) std::memcpy(heap, m_inline, sizeof(m_inline));
        m_heap = static_cast<ComponentInstance**>(heap);
        m_capacity = static_cast<uint8_t>(capacity);
    }
    const size_t place = PlaceOf(p_number);
    ComponentInstance** packed = Packed();
    // Moves from the end backwards, so that no pointer is overwritten before it has been copied.
    for (size_t i = m_count; i > place; --i) packed[i] = packed[i - 1];
    packed[place] = p_instance;
    m_words[p_number / 64] |= uint64_t{1} << (p_number % 64);
    // Number 70 is bit 6 of word 1, so only the counts of word 2 and above rise.
    for (size_t word = p_number / 64 + 1; word < WORDS; ++word) ++m_before[word];
    ++m_count;
}

// The number has to be present: nothing here tests it. The caller takes over the hold on the
// returned instance.
ComponentInstance* ComponentTable::Erase(ComponentNumber p_number) {
    const size_t place = PlaceOf(p_number);
    ComponentInstance** packed = Packed();
    ComponentInstance* instance = packed[place];
    --m_count;
    for (size_t i = place; i < m_count; ++i) packed[i] = packed[i + 1];
    m_words[p_number / 64] &= ~(uint64_t{1} << (p_number % 64));
    for (size_t word = p_number / 64 + 1; word < WORDS; ++word) --m_before[word];
    return instance;
}

ComponentNumber ComponentTable::Next(ComponentNumber p_from) const {
    size_t word = p_from / 64;
    if (word >= WORDS) return NO_NUMBER;
    // Drops the bits below p_from but keeps its own, so a caller that walks on has to pass the
    // last number plus one.
    uint64_t bits = m_words[word] & ~uint64_t{0} << (p_from % 64);
    while (!bits) {
        if (++word == WORDS) return NO_NUMBER;
        bits = m_words[word];
    }
    return static_cast<ComponentNumber>(word * 64 + std::countr_zero(bits));
}

}
