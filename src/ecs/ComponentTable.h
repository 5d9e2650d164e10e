#pragma once
#include <bit>
#include <cstdint>

#include "ecs/Component.h"
#include "ecs/Fwd.h"

namespace Drovix {

/// The components of one entity: a bit for each number, and the instances packed in number order, found by counting
/// bits. Ten components take some 300 bytes; with a slot for each number they would take 5,600.
class ComponentTable {
public:
    static constexpr size_t MAX_NUMBERS = 768;

    ComponentTable() = default;
    ~ComponentTable() { FreeHeap(); }  // the entity has released every instance before
    ComponentTable(const ComponentTable&) = delete;
    ComponentTable& operator=(const ComponentTable&) = delete;

    bool Has(ComponentNumber p_number) const { return m_words[p_number / 64] >> (p_number % 64) & 1; }
    size_t Count() const { return m_before[WORDS]; }

    /// Null when absent. The pointer to the pointer holds until the next Insert or Erase.
    ComponentInstance** Find(ComponentNumber p_number) const {
        return Has(p_number) ? Packed() + PlaceOf(p_number) : nullptr;
    }
    /// Takes over the hold, and returns the instance.
    ComponentInstance* Insert(ComponentNumber p_number, AnyComponent p_component);
    ComponentInstance* Erase(ComponentNumber p_number);

    /// The lowest number present, or NO_NUMBER.
    ComponentNumber First() const { return Next(0); }
    /// The lowest number present that is not below p_from.
    ComponentNumber Next(ComponentNumber p_from) const;

private:
    static constexpr size_t WORDS = MAX_NUMBERS / 64;
    /// Up to so many components need no second block of memory, which saves a cache miss at each access. That is enough
    /// for most entities.
    static constexpr size_t INLINE = 11;

    /// In a larger block, the place before the first one holds the number of places.
    size_t Capacity() const { return m_heap ? reinterpret_cast<uintptr_t>(m_heap[-1]) : INLINE; }
    void FreeHeap() {
        if (m_heap) Engine::ReturnMemory(m_heap - 1, (Capacity() + 1) * sizeof(ComponentInstance*));
    }

    ComponentInstance** Packed() const { return m_heap ? m_heap : m_inline; }

    size_t PlaceOf(ComponentNumber p_number) const {
        const uint64_t below = (uint64_t{1} << (p_number % 64)) - 1;
        return m_before[p_number / 64] + std::popcount(m_words[p_number / 64] & below);
    }
    /// Counts one component more or less in a word. There are sixteen counts of one byte, so that one vector
    /// instruction changes them all.
    void CountIn(size_t p_word, int p_change) {
        const auto word = static_cast<uint8_t>(p_word), change = static_cast<uint8_t>(p_change);
        for (uint8_t i = 0; i < sizeof(m_before); ++i) m_before[i] += i > word ? change : 0;
    }

    alignas(16) uint8_t m_before[16] = {};  ///< components in the words before; at WORDS, all of them
    ComponentInstance** m_heap = nullptr;   ///< once there are more than INLINE
    uint64_t m_words[WORDS] = {};
    mutable ComponentInstance* m_inline[INLINE];
};

}
